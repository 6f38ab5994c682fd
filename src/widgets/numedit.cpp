#include "widgets/numedit.h"

#include "base/failure.h"
#include "base/text.h"
#include "widgets/decimalkey.h"

#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QSlider>
#include <QStyleOptionSpinBox>
#include <QTabWidget>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {
// Brings forward the tabs that hide a field.
void Reveal(QWidget* field)
{
    for (QWidget* parent = field->parentWidget(); parent; parent = parent->parentWidget())
        if (auto* tabs = qobject_cast<QTabWidget*>(parent))
            for (int i = 0; i < tabs->count(); ++i)
                if (tabs->widget(i)->isAncestorOf(field)) tabs->setCurrentIndex(i);
}

bool IsNegative(const QString& text)
{
    return text.startsWith(u'-') || text.startsWith(QLocale().negativeSign());
}

// The click on OK ends the typing, too: nobody would see there that an old number has come back.
bool IsInDialogWithOk(const QWidget* field)
{
    const auto* dialog = qobject_cast<QDialog*>(field->window());
    const auto* buttons = dialog ? dialog->findChild<QDialogButtonBox*>() : nullptr;
    return buttons && (buttons->button(QDialogButtonBox::Ok) || buttons->button(QDialogButtonBox::Save));
}

int SliderPosition(const CNumEdit* edit, double value)
{
    return qRound(value / edit->GetDelta());
}

class DoubleClickFilter : public QObject {
public:
    explicit DoubleClickFilter(QLineEdit* field) : QObject(field), m_field(field) {}

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::MouseButtonDblClick) m_isDoubleClick = true;
        if (event->type() == QEvent::MouseButtonRelease && std::exchange(m_isDoubleClick, false)) m_field->selectAll();
        return event->type() == QEvent::MouseMove && m_isDoubleClick; // however unsteady the hand
    }

private:
    QLineEdit* m_field;
    bool m_isDoubleClick = false; // until its button is released
};
} // namespace

void SelectAllByDoubleClick(QLineEdit* field)
{
    field->installEventFilter(new DoubleClickFilter(field));
}

CNumEdit::CNumEdit(int minimum, int maximum, Policy policy, QWidget* parent)
    : CNumEdit(double(minimum), double(maximum), 0, policy, parent)
{
    m_whole = true;
    SetFailureKeys("ids_intminmax", "ids_intminmax");
}

CNumEdit::CNumEdit(double minimum, double maximum, int decimals, Policy policy, QWidget* parent)
    : QAbstractSpinBox(parent), m_minimum(minimum), m_maximum(maximum), m_decimals(decimals), m_policy(policy)
{
    setInputMethodHints(Qt::ImhFormattedNumbersOnly);
    LocalizeDecimalKey(this);
    lineEdit()->setLayoutDirection(Qt::LeftToRight); // as numbers are written in all languages, with their unit behind
    SetValue(std::max(minimum, std::min(0.0, maximum)));
    SelectAllByDoubleClick(lineEdit());
    connect(lineEdit(), &QLineEdit::textEdited, this, &CNumEdit::OnTextEdited);
    connect(this, &QAbstractSpinBox::editingFinished, this, [this] {
        if (!Refuses()) Commit();
    });
}

void CNumEdit::SetRange(double minimum, double maximum)
{
    m_minimum = minimum;
    m_maximum = maximum;
    updateGeometry();
    update();
}

void CNumEdit::ShowSpinButtons(bool show)
{
    setButtonSymbols(show ? UpDownArrows : NoButtons);
}

void CNumEdit::SetSuffix(const QString& unit)
{
    if (!m_suffix) {
        m_suffix = new QLabel;
        m_suffix->setForegroundRole(QPalette::PlaceholderText);
        auto* layout = new QHBoxLayout(lineEdit());
        layout->setContentsMargins(0, 0, 2, 0);
        layout->addWidget(m_suffix, 0, Qt::AlignRight);
    }
    m_suffix->setText(unit.trimmed());
    MakeRoomForSuffix();
}

void CNumEdit::MakeRoomForSuffix()
{
    lineEdit()->setTextMargins(0, 0, m_suffix->sizeHint().width() + 4, 0);
    updateGeometry();
}

bool CNumEdit::event(QEvent* event)
{
    if (event->type() == QEvent::Polish && m_suffix) MakeRoomForSuffix(); // it may have been translated meanwhile
    const bool isSpace =
        event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Space;
    return !isSpace && QAbstractSpinBox::event(event); // no number needs it, but it plays a video
}

// What is typed then replaces the number. Qt only selects it after Tab.
void CNumEdit::focusInEvent(QFocusEvent* event)
{
    QAbstractSpinBox::focusInEvent(event);
    const Qt::FocusReason reason = event->reason();
    if (reason == Qt::OtherFocusReason || reason == Qt::MouseFocusReason) selectAll(); // a click in the text ends it
}

void CNumEdit::SetFailureKeys(const char* outOfRange, const char* notANumber)
{
    m_outOfRangeKey = outOfRange;
    m_notANumberKey = notANumber;
}

int CNumEdit::DecimalsFor(double value) const
{
    if (m_whole) return 0;
    const QStringList parts = QString::number(value, 'g', 6).split(u'e');
    const qsizetype point = parts[0].indexOf(u'.');
    const int decimals = (point < 0 ? 0 : int(parts[0].size() - point - 1)) - parts.value(1).toInt();
    return std::max(m_decimals, decimals);
}

// After Return, the next number replaces this one, also if it was emptied.
void CNumEdit::Show(const QString& shown)
{
    if (shown == text()) return;
    const bool isSelected = lineEdit()->hasSelectedText() || (hasFocus() && IsEmpty());
    lineEdit()->setText(shown);
    if (isSelected) selectAll();
}

bool CNumEdit::SetValue(double value)
{
    if (!(value >= m_minimum && value <= m_maximum)) return false;
    m_decimals = DecimalsFor(value);
    Show(NumberToText(value + 0.0, m_decimals)); // the sum has no negative zero
    m_committed = value;
    m_committed = GetValue();
    Announce(m_committed);
    return true;
}

double CNumEdit::GetValue() const
{
    double value = m_committed;
    Parse(text(), &value);
    return std::max(m_minimum, std::min(value, m_maximum));
}

void CNumEdit::SetText(const QString& text)
{
    Show(text);
    if (IsValid() == Validity::Valid) Commit();
}

void CNumEdit::stepBy(int steps)
{
    ChangeAmount(steps);
    if (hasFocus()) selectAll(); // as in Qt's own
    emit Stepped();
}

// What is typed at the slider replaces the number, and Tab goes on from there.
bool CNumEdit::eventFilter(QObject* slider, QEvent* event)
{
    const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
    const bool isTab = key && (key->key() == Qt::Key_Tab || key->key() == Qt::Key_Backtab);
    if (!isTab && (!key || key->text().trimmed().isEmpty())) return QAbstractSpinBox::eventFilter(slider, event);
    setFocus();
    QCoreApplication::sendEvent(this, event);
    return true; // also where the dialog took it
}

void CNumEdit::ChangeAmount(int steps)
{
    // Rounded, since 0.3 - 3 x 0.1 isn't 0 in binary and would be shown with 22 decimals.
    const double scale = std::pow(10.0, DecimalsFor(m_step));
    const double value = std::round((GetValue() + steps * m_step) * scale) / scale;
    SetValue(std::max(m_minimum, std::min(value, m_maximum)));
}

bool CNumEdit::Parse(const QString& text, double* value) const
{
    double number = 0;
    if (!TextToNumber(text, &number)) return false;
    if (m_whole && (number != std::floor(number) || text.contains(DecimalSeparator()))) return false;
    *value = number;
    return true;
}

bool CNumEdit::Refuses() const
{
    const Validity validity = IsValid();
    if (m_policy == Policy::Refuse || m_policy == Policy::Restore) return validity != Validity::Valid;
    return validity == Validity::NotANumber && IsInDialogWithOk(this);
}

// More digits make of "12" a number in 12..13, 120..130, 1200..1300 and so on, and of "1.2" one in 1.2..1.3.
bool CNumEdit::CanGrowIntoRange(const QString& text, double value) const
{
    const double low = IsNegative(text) ? -m_maximum : m_minimum;
    const double high = IsNegative(text) ? -m_minimum : m_maximum;
    const double size = std::abs(value);
    if (const qsizetype point = text.indexOf(DecimalSeparator()); point >= 0)
        return size <= high && low < size + std::pow(10.0, double(point + 1 - text.size()));
    for (double scale = 1; size * scale <= high && std::isfinite(scale); scale *= 10)
        if (low < (size + 1) * scale) return true;
    return false;
}

CNumEdit::Validity CNumEdit::IsValid(const QString& text) const
{
    const QString typed = text.trimmed();
    double value = 0;
    if (Parse(typed, &value)) {
        if (value >= m_minimum && value <= m_maximum) return Validity::Valid;
        return CanGrowIntoRange(typed, value) ? Validity::Unfinished : Validity::OutOfRange;
    }
    return Parse(typed + u'0', &value) ? Validity::Unfinished : Validity::NotANumber;
}

void CNumEdit::OnTextEdited(const QString& text)
{
    const Validity validity = IsValid(text);
    if (m_policy == Policy::Undo && text.contains(u' ')) {
        const int cursor = int(text.left(lineEdit()->cursorPosition()).remove(u' ').size());
        lineEdit()->setText(QString(text).remove(u' '));
        lineEdit()->setCursorPosition(cursor);
    } else if (m_policy == Policy::Undo && validity != Validity::Valid && validity != Validity::Unfinished) {
        SetValue(std::max(m_minimum, std::min(m_announced, m_maximum)));
        selectAll();
        return;
    }
    if (IsValid() == Validity::Valid) {
        m_decimals = DecimalsFor(GetValue());
        Announce(GetValue());
    }
    emit TextEdited();
}

void CNumEdit::Announce(double value)
{
    update(); // the spin buttons
    if (std::exchange(m_announced, value) != value) emit ValueChanged(value);
}

double CNumEdit::Commit()
{
    if (IsValid() == Validity::Valid) {
        Announce(m_committed = GetValue());
    } else if (!Refuses()) {
        SetValue(GetValue());
    } else {
        Reveal(this);
        setFocus();
        selectAll();
        double value = 0;
        const char* key = Parse(text(), &value) ? m_outOfRangeKey : m_notANumberKey;
        if (m_policy == Policy::Restore) SetValue(m_committed);
        if (QLatin1String(key) != "ids_intminmax"_L1 && QLatin1String(key) != "ids_outofrange"_L1) throw Failure(key);
        throw Failure(
            key, {NumberToText(m_minimum, DecimalsFor(m_minimum)), NumberToText(m_maximum, DecimalsFor(m_maximum))});
    }
    return GetValue();
}

QAbstractSpinBox::StepEnabled CNumEdit::stepEnabled() const
{
    StepEnabled enabled = StepNone;
    if (buttonSymbols() == NoButtons) return enabled; // the wheel must not change a length unseen
    enabled.setFlag(StepUpEnabled, !isReadOnly() && GetValue() < m_maximum);
    enabled.setFlag(StepDownEnabled, !isReadOnly() && GetValue() > m_minimum);
    return enabled;
}

QSize CNumEdit::sizeHint() const
{
    constexpr qsizetype kMinDigits = 3, kMaxDigits = 10;
    const qsizetype digits =
        std::max(NumberToText(m_minimum, m_decimals).size(), NumberToText(m_maximum, m_decimals).size());
    const int width = fontMetrics().horizontalAdvance(u'0') * int(std::clamp(digits, kMinDigits, kMaxDigits) + 1);
    QStyleOptionSpinBox option;
    initStyleOption(&option);
    const QSize contents(width + lineEdit()->textMargins().right(), lineEdit()->sizeHint().height());
    return style()->sizeFromContents(QStyle::CT_SpinBox, &option, contents, this);
}

CNumEdit* MakeRealNumberEdit(const QString& text)
{
    constexpr double kMaximum = std::numeric_limits<double>::max();
    auto* edit = new CNumEdit(-kMaximum, kMaximum, 0, CNumEdit::Policy::Refuse);
    edit->ShowSpinButtons(false);
    edit->SetFailureKeys("ids_inputv", "ids_inputv");
    edit->SetText(text);
    return edit;
}

void CommitNumbers(QWidget* parent)
{
    for (CNumEdit* edit : parent->findChildren<CNumEdit*>()) {
        const QLineEdit* line = edit->findChild<QLineEdit*>(); // a placeholder says what an empty field stands for
        if (edit->IsEmpty() && !line->placeholderText().isEmpty()) continue;
        if (edit->isEnabled() && !edit->isHidden() && edit->window() == parent->window()) edit->Commit();
    }
}

void MatchSlider(const CNumEdit* edit, QSlider* slider)
{
    const QSignalBlocker blocker(slider);
    const auto [minimum, maximum] = edit->GetRange();
    slider->setRange(SliderPosition(edit, minimum), SliderPosition(edit, maximum));
    slider->setValue(SliderPosition(edit, edit->GetValue()));
}

void CoupleSlider(CNumEdit* edit, QSlider* slider)
{
    slider->setFocusPolicy(Qt::ClickFocus); // Tab goes to the field alone
    slider->installEventFilter(edit);
    MatchSlider(edit, slider);
    QObject::connect(edit, &CNumEdit::ValueChanged, slider,
                     [edit, slider](double value) { slider->setValue(SliderPosition(edit, value)); });
    QObject::connect(slider, &QSlider::valueChanged, edit, [edit](int position) {
        // A slider that only follows the field must not round what is being typed.
        if (position == SliderPosition(edit, edit->GetValue())) return;
        const auto [minimum, maximum] = edit->GetRange();
        edit->SetValue(std::max(minimum, std::min(position * edit->GetDelta(), maximum)));
        if (edit->hasFocus()) edit->selectAll();
    });
}
