/*
 * Asks for a delay in two fields, either of which may stay empty and then counts as 0, and turns
 * the result into milliseconds or a short text.
 */
#include "camera/trigger/delaydlg.h"

#include "camera/trigger/pagefields.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

// The length is the number of digits of the largest value, so change both together.
constexpr int kMaxFieldValue = 999'999, kMaxFieldLength = 6;

CDelayDlg::CDelayDlg(QWidget* parent)
    : QDialog(parent), m_seconds(new CNumEdit(0.0, double(kMaxFieldValue), 0, CNumEdit::Policy::Refuse)),
      m_milliseconds(MakeWholeField("milliseconds", 0, kMaxFieldValue, kMaxFieldLength, u"0"_s))
{
    m_seconds->setObjectName("seconds");
    m_seconds->SetFailureKeys("ids_outofrange", "ids_inputv");
    AllowEmpty(m_seconds, kMaxFieldLength, u"0"_s);
    auto* grid = new QGridLayout(this);
    for (int column = 0; const auto& [field, unit] : {std::pair(m_seconds, u"s"_s), {m_milliseconds, u"ms"_s}}) {
        auto* label = new QLabel(unit);
        label->setBuddy(field); // else screen readers would call the next field by it
        grid->addWidget(field, 0, column++);
        grid->addWidget(label, 0, column++);
    }
    // Spans four columns: two fields, each with its unit.
    grid->addWidget(MakeOkCancel(this), 1, 0, 1, 4);
    glossan_dialog(this, "IDD_DELAY");
    setWindowTitle(glossan_string("ids_delay"));
}

// 1.5 seconds and 200 milliseconds give 1700. The largest sum, 1,000,998,999, fits into 32 bits.
// The conversion cuts off decimals, hence the slack.
uint32_t CDelayDlg::ReadDelay() const
{
    constexpr double kSlack = 1e-4; // 1.001 times 1000 is just below 1001 in binary
    return uint32_t(CommitUnlessEmpty(m_seconds).value_or(0) * 1000 + CommitUnlessEmpty(m_milliseconds).value_or(0) +
                    kSlack);
}

// Leaves out a part that is zero: 1000 gives "1s" and 500 gives "500ms".
QString FormatDelay(uint32_t milliseconds)
{
    QString text;
    if (milliseconds >= 1000) text += u"%1s"_s.arg(milliseconds / 1000);
    if (milliseconds % 1000) text += u"%1ms"_s.arg(milliseconds % 1000);
    return text;
}
