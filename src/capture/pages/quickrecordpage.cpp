/*
 * Switches quick recording on or off and opens parts of CRecordPage in dialogs of their own for
 * file names and folders. The two check boxes take effect in Apply, one in the profile and the
 * other in Naming. The nested dialogs store their settings with their own OK, so cancelling this
 * page later doesn't take them back.
 */
#include "capture/pages/quickrecordpage.h"

#include "capture/pages/pagedialog.h"
#include "capture/pages/recordpage.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>

using namespace Qt::StringLiterals;

CQuickRecordPage::CQuickRecordPage(Shell& shell)
    : m_shell(shell), m_enabled(new QCheckBox(u"&Enable"_s)), m_rename(new QCheckBox(u"Show the rename &dialog"_s))
{
    m_enabled->setObjectName(u"quickRecord"_s);
    m_enabled->setChecked(shell.GetServices().profile.Get(kQuickRecord));
    m_rename->setChecked(shell.GetNaming().renameRecord);
    // Set by hand, because the connection below reacts only to later changes.
    m_rename->setEnabled(m_enabled->isChecked());

    const auto edit = [this](const QString& title, CRecordPage::Rows rows) {
        // A new page is built for each click and shows what Naming holds at that time. It goes
        // away with the temporary dialog once exec returns.
        PageDialog(this, glossan_dlgtext("IDD_RECORD", title), new CRecordPage(m_shell, rows)).exec();
    };
    auto* layout = new QVBoxLayout(this);
    auto* buttons = new QHBoxLayout;
    layout->addWidget(m_enabled);
    layout->addWidget(m_rename);
    layout->addLayout(buttons);
    // Captures edit by value, since the local lambda is gone when the button is clicked.
    AddButton(*buttons, "names", u"File &Name Options..."_s, [=] { edit(u"File Name Options"_s, CRecordPage::Names); });
    AddButton(*buttons, "directory", u"Di&rectory Options..."_s,
              [=] { edit(u"Directory Options"_s, CRecordPage::Directory); });
    buttons->addStretch();
    layout->addWidget(MakeTip(
        u"When Quick Record is enabled, the record wizard will not be shown. When start quick recording:\n"
        "1. The file name and directory will be auto generated according to \"File Name Options\" and \"Directory "
        "Options\";\n"
        "2. The bitrate is equal to the default bitrate (calculated based on video width, height, and frame rate) "
        "multiplied by the bitrate scaling percentage used for the last recording;\n"
        "3. The others (such as the codec, time-lapse, etc) will be the same with the last used."_s));
    layout->addStretch();
    glossan_dialog(this, "IDD_RECORD");

    connect(m_enabled, &QCheckBox::toggled, m_rename, &QWidget::setEnabled);
    // Connected after the boxes have their stored states, so that opening the page doesn't count
    // as a change.
    for (QCheckBox* box : {m_enabled, m_rename})
        connect(box, &QCheckBox::toggled, this, &CQuickRecordPage::Modified);
}

void CQuickRecordPage::Apply()
{
    m_shell.GetServices().profile.Set(kQuickRecord, m_enabled->isChecked());
    // Also stored while the box is disabled, so the choice survives switching quick recording off.
    m_shell.GetNaming().renameRecord = m_rename->isChecked();
    m_shell.GetNaming().Store();
}
