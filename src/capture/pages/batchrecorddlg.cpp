#include "capture/pages/batchrecorddlg.h"

#include "capture/pages/pagedialog.h"
#include "capture/pages/recordlimits.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"

#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

CBatchRecordDlg::CBatchRecordDlg(Profile& profile, Naming* naming) : m_settings(profile), m_naming(naming)
{
    auto* form = new QFormLayout(this);
    for (const auto& [label, setting] :
         {std::pair(u"&Number of videos:"_s, kBatchNumber), {u"&Time inteval (Second(s)):"_s, kBatchPause}}) {
        CNumEdit* number = m_settings.MakeNumber(setting);
        number->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
        form->addRow(label, number);
    }
    if (naming) {
        m_limits = new RecordLimitRows(form, naming->record);
        form->addRow(m_endless = MakeTip(u"Without a limit, each video goes on until you stop it."_s));
    } else {
        form->addRow(MakeTip(u"Each video ends at the time or frame limit of recordings, or when you stop it."_s));
    }
    glossan_dialog(this, "IDD_BATCHRECORD");
    connect(&m_settings, &SettingControls::Modified, this, &CBatchRecordDlg::Modified);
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
    m_settings.Store();
    if (m_naming) m_naming->SetRecord(Limited(), {});
}
