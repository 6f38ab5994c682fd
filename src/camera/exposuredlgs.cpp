/*
 * Lets the user type an exposure time or a gain, and refuses what doesn't fit without closing the
 * dialog. Each subclass adds its fields with AddField and then calls Finish, which adds the range
 * and the buttons. OK runs accept, which calls the subclass's Parse; that reads the fields through
 * Typed and checks the number against the limits. A refusal travels as a Failure from any of these
 * steps up to Guarded in accept.
 */
#include "camera/exposuredlgs.h"

#include "base/text.h"
#include "camera/exposure.h"
#include "platform/glossan/glossan.h"
#include "widgets/numedit.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {
constexpr const char* kTimeName = "IDD_EXPOSURETIME";
constexpr auto kRefuse = CNumEdit::Policy::Refuse;
const QString kTimeTitle = u"Exposure Time"_s, kMs = u"ms"_s;

// Selects the faulty text before it throws, so that the next key typed replaces it. The field is
// null when no single one is to blame.
[[noreturn]] void Refuse(CNumEdit* field, const Failure& failure)
{
    if (field) {
        field->setFocus();
        field->selectAll();
    }
    throw failure;
}

enum class Digits { Whole, Decimal };

// As it was typed, in whatever range; 0 for an empty field.
double Typed(CNumEdit* field, Digits digits, const char* invalid = "ids_exptimeinvalid")
{
    double number = 0;
    if (field->IsEmpty()) return number;
    // A whole number may still be typed with decimals of zero, as the test is on its value and not
    // its text.
    if (!TextToNumber(field->text(), &number) || (digits == Digits::Whole && number != std::floor(number)))
        Refuse(field, Failure(invalid));
    return number;
}

// 1.001 times 1000 is just below 1001 in binary.
double Truncated(double microseconds)
{
    // The addition is far below a microsecond, so it mends binary error only: 1001.5 still becomes
    // 1001.
    return std::floor(microseconds + 1e-4);
}

QString Between(const QString& minimum, const QString& maximum)
{
    return u'[' + JoinNumbers({minimum, maximum}) + u']';
}

QString ShortestMilliseconds(OptionValue time)
{
    // Gives as many decimals as the time needs: 1250 has two and reads 1.25, 1500 has one, 2000
    // none.
    return NumberToText(time / 1000.0, time % 10 ? 3 : time % 100 ? 2 : time % 1000 ? 1 : 0);
}
} // namespace

Failure ExposureRangeError(OptionValue minimum, OptionValue maximum)
{
    return Failure("ids_exptimeoutofrange", {FormatExposureTime(minimum), FormatExposureTime(maximum)});
}

double TypedExposureTime(CNumEdit* seconds, CNumEdit* milliseconds, CNumEdit* microseconds)
{
    // The microseconds are read first, so of several faulty fields they get the focus. Fractions
    // are cut once, from the sum: 1 s, 250.5 ms and 20 us make 1,250,520.
    double time = Typed(microseconds, Digits::Whole);
    time += Typed(milliseconds, Digits::Decimal) * 1000;
    time += Typed(seconds, Digits::Decimal) * 1'000'000;
    return Truncated(time);
}

// Until an OK succeeds, Result() gives back the current value the dialog was opened with.
CValueEntryDlg::CValueEntryDlg(const EntryLimits& limits, QWidget* parent)
    : QDialog(parent), m_limits(limits), m_fields(new QHBoxLayout), m_result(limits.current)
{
    (new QVBoxLayout(this))->addLayout(m_fields);
}

// Returns the field so that subclasses can store it in the same expression. The layout makes it a
// child of the dialog, which Finish relies on to find it.
CNumEdit* CValueEntryDlg::AddField(CNumEdit* field, const QString& unit)
{
    m_fields->addWidget(field, 1);
    if (unit.isEmpty()) return field;
    auto* label = new QLabel(unit);
    label->setBuddy(field); // else screen readers would call the next field by it
    m_fields->addWidget(label);
    return field;
}

// Must come last in a subclass's constructor: it puts its rows below the fields and looks for the
// one to focus by the values already set.
void CValueEntryDlg::Finish(const char* name, const QString& title, const QString& range)
{
    setWindowTitle(title);
    layout()->addWidget(new QLabel(u"%1: %2"_s.arg(glossan_string("ids_range"), range)));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept); // Parse has the messages, not the fields
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    layout()->addWidget(buttons);
    glossan_dialog(this, name);
    resize(sizeHint().expandedTo({fontMetrics().averageCharWidth() * 40, 0}));
    // Who types another number means the one that stands there, not the empty seconds before it.
    const QList<CNumEdit*> fields = findChildren<CNumEdit*>();
    const auto held = std::ranges::find_if(fields, [](const CNumEdit* field) { return field->GetValue() != 0; });
    // With 0 in every field the first one is taken, so a dialog needs at least one.
    CNumEdit* first = held == fields.end() ? fields.first() : *held;
    first->setFocus();
    first->selectAll();
}

void CValueEntryDlg::accept()
{
    // If Parse throws, m_result isn't assigned and the dialog stays open.
    if (Guarded([this] { m_result = Parse(); })) QDialog::accept();
}

bool CValueEntryDlg::Accepts(double value) const
{
    return (m_limits.zeroAllowed && value == 0) || (value >= m_limits.minimum && value <= m_limits.maximum);
}

OptionValue CValueEntryDlg::CheckedTime(double time, CNumEdit* field) const
{
    // The check is made on the double, before the conversion: a huge number could not be held by
    // an OptionValue.
    if (!Accepts(time)) Refuse(field, ExposureRangeError(m_limits.minimum, m_limits.maximum));
    return OptionValue(time);
}

// The limits are turned from microseconds into milliseconds, and Parse turns the entry back.
CExposureTimeDlg::CExposureTimeDlg(const EntryLimits& limits, QWidget* parent)
    : CValueEntryDlg(limits, parent),
      m_time(AddField(new CNumEdit(limits.minimum / 1000.0, limits.maximum / 1000.0, 3, kRefuse), kMs))
{
    const auto text = [](OptionValue time) { return NumberToText(time / 1000.0, 3); };
    // A step of 0.001 ms is one microsecond.
    m_time->SetDelta(0.001);
    m_time->SetText(text(limits.current));
    Finish(kTimeName, kTimeTitle, Between(text(limits.minimum), text(limits.maximum)) + u' ' + kMs);
}

OptionValue CExposureTimeDlg::Parse()
{
    if (m_time->IsEmpty() && !m_limits.zeroAllowed) Refuse(m_time, Failure("ids_exptimeempty"));
    // Rounds to the nearest microsecond, where CExposureTimeSamDlg cuts: 1.0006 becomes 1001 here
    // and 1000 there. An empty field gets this far only if 0 is allowed, and counts as 0.
    return CheckedTime(std::round(Typed(m_time, Digits::Decimal) * 1000), m_time);
}

CExposureTimeSecDlg::CExposureTimeSecDlg(const EntryLimits& limits, QWidget* parent) : CValueEntryDlg(limits, parent)
{
    const auto add = [this](OptionValue most, OptionValue value, const QString& unit) {
        CNumEdit* field = AddField(new CNumEdit(0.0, double(most), 0, kRefuse), unit);
        // Six characters hold 999999, the most that the two smaller units accept.
        field->findChild<QLineEdit*>()->setMaxLength(6);
        field->SetValue(double(value));
        return field;
    };
    m_seconds = add(limits.maximum / 1'000'000, limits.current / 1'000'000, u"s"_s);
    // The starting value is split by unit, so 1,250,020 shows as 1, 250 and 20. The field itself
    // takes more than 999, so that 1500 ms can be typed without touching the seconds.
    m_milliseconds = add(999'999, limits.current / 1000 % 1000, kMs);
    m_microseconds = add(999'999, limits.current % 1000, glossan_string("ids_us"));
    Finish(kTimeName, kTimeTitle, Between(FormatExposureTime(limits.minimum), FormatExposureTime(limits.maximum)));
}

OptionValue CExposureTimeSecDlg::Parse()
{
    // Passes no field, since the sum may be out of range through any of the three.
    return CheckedTime(TypedExposureTime(m_seconds, m_milliseconds, m_microseconds), nullptr);
}

CExposureTimeFbsHisDlg::CExposureTimeFbsHisDlg(const EntryLimits& limits, QWidget* parent)
    : CValueEntryDlg(limits, parent)
{
    const int minimum = int(limits.minimum / 1000), maximum = int(limits.maximum / 1000);
    m_time = AddField(new CNumEdit(minimum, maximum, kRefuse), kMs);
    m_time->SetValue(int(limits.current / 1000));
    Finish(kTimeName, kTimeTitle, Between(QString::number(minimum), QString::number(maximum)) + u' ' + kMs);
}

OptionValue CExposureTimeFbsHisDlg::Parse()
{
    // An empty field reads as 0 and then passes or fails like a typed 0.
    return CheckedTime(Typed(m_time, Digits::Whole) * 1000, m_time);
}

CExposureTimeSamDlg::CExposureTimeSamDlg(const EntryLimits& limits, QWidget* parent)
    : CValueEntryDlg({limits.minimum, limits.maximum, limits.current}, parent),
      m_time(AddField(new CNumEdit(limits.minimum / 1000.0, limits.maximum / 1000.0, 0, kRefuse), kMs))
{
    m_time->ShowSpinButtons(false);
    m_time->SetText(ShortestMilliseconds(limits.current));
    Finish(kTimeName, kTimeTitle,
           Between(ShortestMilliseconds(limits.minimum), ShortestMilliseconds(limits.maximum)) + u' ' + kMs);
}

OptionValue CExposureTimeSamDlg::Parse()
{
    // Zero isn't passed on as allowed by this constructor, so an empty field gets its own message
    // rather than the one about the range.
    if (m_time->IsEmpty()) Refuse(m_time, Failure("ids_exptimeempty"));
    return CheckedTime(Truncated(Typed(m_time, Digits::Decimal) * 1000), m_time);
}

CGainDlg::CGainDlg(const EntryLimits& limits, QWidget* parent)
    : CValueEntryDlg(limits, parent),
      m_gain(AddField(new CNumEdit(int(limits.minimum), int(limits.maximum), kRefuse), {}))
{
    m_gain->SetText(QString::number(limits.current));
    Finish("IDD_GAIN", u"Gain"_s, Between(QString::number(limits.minimum), QString::number(limits.maximum)));
}

OptionValue CGainDlg::Parse()
{
    const double gain = Typed(m_gain, Digits::Whole, "ids_inputv");
    // CheckedTime is of no use here, because its message would write the limits as exposure times.
    if (Accepts(gain)) return OptionValue(gain);
    Refuse(m_gain, Failure("ids_outofrange", {QString::number(m_limits.minimum), QString::number(m_limits.maximum)}));
}
