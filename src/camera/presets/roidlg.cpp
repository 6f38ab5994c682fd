/*
 * Shows a small form for a rectangle and lets it close with OK only when the four numbers fit the
 * image. The constructor builds the fields through AddField and keeps the image size for later. On
 * OK, accept gathers the messages of ErrorOf and ErrorOfSum, shows the first that isn't empty and
 * stays open; otherwise the caller can read the result from Rect.
 */
#include "camera/presets/roidlg.h"

#include "base/text.h"
#include "capture/live/roipresets.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

namespace {

QString OutOfRange(double minimum, double maximum)
{
    return glossan_string("ids_outofrange", {NumberToText(minimum, 0), NumberToText(maximum, 0)});
}

// What is wrong with a field; empty: nothing.
QString ErrorOf(const CNumEdit& field)
{
    const auto [minimum, maximum] = field.GetRange();
    double value = 0;
    // Text that is no number, odd numbers and fractions all end here, as 7 and 6.5 leave a
    // remainder when divided by 2.
    if (!TextToNumber(field.text(), &value) || std::fmod(value, 2) != 0) return glossan_string("ids_even");
    // The offsets start at 0, so a minimum of kMinRoiSize marks a width or a height, which gets
    // its own message when too small.
    if (value < minimum && minimum == kMinRoiSize) return glossan_string("ids_roitosmall");
    return value < minimum || value > maximum ? OutOfRange(minimum, maximum) : QString();
}

// With an offset of 600, a width of 200 and a limit of 640, the second line of the message ends in
// "= 800 > 640". A sum equal to the limit is accepted.
QString ErrorOfSum(const char* offset, const char* length, int sum, int limit)
{
    if (sum <= limit) return {};
    return u"%1\n%2 + %3 = %4 > %5"_s.arg(OutOfRange(0, limit), glossan_string(offset), glossan_string(length),
                                          QString::number(sum), QString::number(limit));
}

} // namespace

CRoiDlg::CRoiDlg(QWidget* parent, const QRect& rect, QSize image) : QDialog(parent), m_image(image)
{
    setWindowTitle(u"ROI"_s);
    auto* form = new QFormLayout(this);
    m_x = AddField(u"&X Offset:"_s, rect.x(), 0, image.width());
    m_y = AddField(u"&Y Offset:"_s, rect.y(), 0, image.height());
    m_width = AddField(u"&Width:"_s, rect.width(), kMinRoiSize, image.width());
    m_height = AddField(u"&Height:"_s, rect.height(), kMinRoiSize, image.height());
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel); // accept checks the fields
    connect(buttons, &QDialogButtonBox::accepted, this, &CRoiDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &CRoiDlg::reject);
    form->addRow(buttons);
    glossan_dialog(this, "IDD_ROI");
}

CNumEdit* CRoiDlg::AddField(const QString& label, int value, int minimum, int maximum)
{
    // An image smaller than kMinRoiSize would give a maximum below the minimum, so the maximum is
    // raised to it.
    auto* field = new CNumEdit(minimum, std::max(minimum, maximum), CNumEdit::Policy::Refuse);
    field->SetDelta(2);
    // A number that SetValue turns down is still shown as text, and accept judges it later.
    if (!field->SetValue(value)) field->SetText(QString::number(value));
    // The cast relies on the constructor having made the form layout before its first call of this
    // method.
    static_cast<QFormLayout*>(layout())->addRow(label, field);
    return field;
}

QRect CRoiDlg::Rect() const
{
    return {m_x->GetInt(), m_y->GetInt(), m_width->GetInt(), m_height->GetInt()};
}

void CRoiDlg::accept()
{
    const QRect rect = Rect();
    // The order decides which message comes first. The sums stand last, so they are reported only
    // once each number is right by itself, and they lead the user to the length, not the offset.
    const std::pair<CNumEdit*, QString> checks[] = {
        {m_x, ErrorOf(*m_x)},
        {m_y, ErrorOf(*m_y)},
        {m_width, ErrorOf(*m_width)},
        {m_height, ErrorOf(*m_height)},
        {m_width, ErrorOfSum("ids_xoff", "ids_width", rect.x() + rect.width(), m_image.width())},
        {m_height, ErrorOfSum("ids_yoff", "ids_height", rect.y() + rect.height(), m_image.height())}};
    for (const auto& [field, error] : checks) {
        if (error.isEmpty()) continue;
        field->setFocus();
        field->selectAll();
        return ShowMessage(this, error);
    }
    QDialog::accept();
}
