#include "app/miscpage.h"

#include "app/settings.h"
#include "files/formats/naming.h"
#include "measure/calibration/graylayer.h"
#include "platform/glossan/glossan.h"
#include "view/settings.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

CMiscPage::CMiscPage(Shell& shell)
    : m_shell(shell), m_language(new QComboBox), m_external(new CPathEdit(CPathEdit::Kind::OpenFile)),
      m_renameQuickSave(new QCheckBox(u"Ask for the &name at each quick save"_s)),
      m_graySum(new QCheckBox(u"Show the &sum in gray calibrations"_s)),
      m_grayDeviation(new QCheckBox(u"Show the standard &deviation in gray calibrations"_s))
{
    const Profile& profile = shell.GetServices().profile;
    auto* form = new QFormLayout(this);

    m_language->addItem(u"As the system"_s, u"auto"_s);
    const QStringList languages = glossan_list();
    for (const QString& language : languages)
        m_language->addItem(glossan_name(language), language);
    m_language->setCurrentIndex(std::max(0, m_language->findData(profile.Get(ShellSettings::kLanguageName))));
    if (languages.size() > 1) {
        form->addRow(u"&Language:"_s, m_language);
        form->addRow(QString(), new QLabel(u"Another language appears with the next start."_s));
    }

    m_external->SetPath(profile.Get(ViewSettings::kExternalProgram));
    m_external->setToolTip(u"Images are opened with it by Open in External Program"_s);
    form->addRow(u"&External program:"_s, m_external);
    m_renameQuickSave->setChecked(shell.GetNaming().renameQuickSave);
    form->addRow(QString(), m_renameQuickSave);
    const int gray = profile.Get(kGrayLabelSetting);
    m_graySum->setChecked(gray & GraySum);
    m_grayDeviation->setChecked(gray & GrayDeviation);
    for (QCheckBox* box : {m_graySum, m_grayDeviation}) {
        form->addRow(QString(), box);
        form->setRowVisible(box, !shell.GetServices().Astronomy());
    }
    glossan_dialog(this, "IDD_MISCPAGE");

    connect(m_language, &QComboBox::currentIndexChanged, this, &CMiscPage::Modified);
    connect(m_external, &CPathEdit::Changed, this, &CMiscPage::Modified);
    for (const QCheckBox* box : {m_renameQuickSave, m_graySum, m_grayDeviation})
        connect(box, &QCheckBox::toggled, this, &CMiscPage::Modified);
}

void CMiscPage::Apply()
{
    const QString program = m_external->Path();
    if (!program.isEmpty() && QStandardPaths::findExecutable(program).isEmpty()) {
        m_external->setFocus();
        throw Failure("ids_notaprogram", {program});
    }
    Profile& profile = m_shell.GetServices().profile;
    profile.Set(ShellSettings::kLanguageName, m_language->currentData().toString());
    profile.Set(ViewSettings::kExternalProgram, program);
    m_shell.GetNaming().renameQuickSave = m_renameQuickSave->isChecked();
    profile.Set(kGrayLabelSetting,
                (m_graySum->isChecked() ? GraySum : 0) | (m_grayDeviation->isChecked() ? GrayDeviation : 0));
}
