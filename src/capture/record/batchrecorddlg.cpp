/*
 * Asks for the number, the pause and the limits of a batch, but doesn't start it: Number and Pause
 * are there for the caller. The boxes are filled from the profile and the limit rows from the
 * naming settings; accept writes both back, and cancelling leaves them as they were.
 */
#include "capture/record/batchrecorddlg.h"

#include "capture/record/recordlimits.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/settingbox.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kNumber{"BatchRecord", "Number", 10, 2, 10000};
// "Inteval" is the key in the profile; under another spelling, values stored so far wouldn't be
// found.
constexpr IntSetting kPause{"BatchRecord", "Inteval", 10, 0, 36000};

} // namespace

CBatchRecordDlg::CBatchRecordDlg(Shell& shell) : QDialog(shell.Window()), m_shell(shell)
{
    setWindowTitle(u"Batch Recording"_s);
    const Profile& profile = shell.GetServices().profile;
    auto* form = new QFormLayout(this);
    m_number = MakeSettingBox(profile, kNumber);
    form->addRow(u"&Number of recordings:"_s, m_number);
    m_pause = MakeSettingBox(profile, kPause, u"s"_s);
    form->addRow(u"&Pause between them:"_s, m_pause);
    m_limits = new RecordLimitRows(form, shell.GetNaming().record);
    m_hint = new QLabel(u"Without a limit, each recording goes on until you stop it."_s);
    form->addRow(m_hint);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    buttons->button(QDialogButtonBox::Ok)->setText(u"&Start"_s);
    form->addRow(buttons);
    glossan_dialog(this, "IDD_BATCHRECORD");
    connect(m_limits, &RecordLimitRows::Changed, this, &CBatchRecordDlg::ShowHint);
    // Changed comes only with an edit, so the first state is set by hand.
    ShowHint();
}

void CBatchRecordDlg::ShowHint()
{
    // A scratch copy, of which only the two switches are read; nothing is saved here.
    RecordSettings settings;
    m_limits->Store(settings);
    m_hint->setVisible(!settings.limitTimeOn && !settings.limitFrameOn);
    adjustSize();
}

int CBatchRecordDlg::Number() const
{
    return m_number->GetInt();
}

int CBatchRecordDlg::Pause() const
{
    return m_pause->GetInt();
}

void CBatchRecordDlg::accept()
{
    Profile& profile = m_shell.GetServices().profile;
    profile.Set(kNumber, Number());
    profile.Set(kPause, Pause());
    Naming& naming = m_shell.GetNaming();
    // Starts from the present settings, because Store fills in the limits alone and the rest must
    // survive.
    RecordSettings settings = naming.record;
    m_limits->Store(settings);
    naming.SetRecord(settings);
    QDialog::accept();
}
