#include "capture/pages/batchrecorddlg.h"

#include "capture/pages/pagedialog.h"
#include "capture/pages/recordlimits.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "widgets/settingbox.h"

#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

CBatchRecordDlg::CBatchRecordDlg(Profile& profile, Naming* naming)
    : m_profile(profile), m_naming(naming), m_number(MakeSettingBox(profile, kBatchNumber)),
      m_pause(MakeSettingBox(profile, kBatchPause))
{
    auto* form = new QFormLayout(this);
    form->addRow(u"&Number of videos:"_s, m_number);
    form->addRow(u"&Time inteval (Second(s)):"_s, m_pause);
    if (naming) {
        m_limits = new RecordLimitRows(form, naming->record);
        form->addRow(m_endless = MakeTip(u"Without a limit, each video goes on until you stop it."_s));
    } else {
        form->addRow(MakeTip(u"Each video ends at the time or frame limit of recordings, or when you stop it."_s));
    }
    glossan_dialog(this, "IDD_BATCHRECORD");
    for (CNumEdit* number : {m_number, m_pause}) {
        number->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
        connect(number, &CNumEdit::ValueChanged, this, &CBatchRecordDlg::Modified);
        connect(number, &CNumEdit::TextEdited, this, &CBatchRecordDlg::Modified);
    }
    if (m_limits) {
        connect(m_limits, &RecordLimitRows::Changed, this, &CBatchRecordDlg::ShowWarning);
        ShowWarning();
    }
}

RecordSettings CBatchRecordDlg::Limited() const
{
    RecordSettings settings = m_naming->record;
    m_limits->Store(settings);
    return settings;
}

void CBatchRecordDlg::ShowWarning()
{
    const RecordSettings settings = Limited();
    m_endless->setVisible(!settings.limitTimeOn && !settings.limitFrameOn);
}

void CBatchRecordDlg::Apply()
{
    m_profile.Set(kBatchNumber, m_number->GetInt());
    m_profile.Set(kBatchPause, m_pause->GetInt());
    if (m_naming) m_naming->SetRecord(Limited(), {});
}
