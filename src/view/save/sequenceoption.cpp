#include "view/save/sequenceoption.h"

#include "files/formats/naming.h"
#include "files/formats/savetypes.h"
#include "platform/glossan/glossan.h"
#include "view/save/outputnames.h"
#include "view/save/saveoptions.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>

static QStringList TypesOf(const Services& services, bool raw)
{
    return raw ? RawSaveFormats(services.Astronomy()) : ImageSaveFormats(services.profile, services.Astronomy());
}

CSequenceOption::CSequenceOption(Shell& shell, bool raw, const Numbering& numbering)
    : CSequenceOption(shell, raw, shell.GetNaming().AutomaticSection(), numbering)
{
}

CSequenceOption::CSequenceOption(Shell& shell, bool raw, const QString& section)
    : CSequenceOption(shell, raw, section, std::nullopt)
{
}

CSequenceOption::CSequenceOption(Shell& shell, bool raw, const QString& section,
                                 const std::optional<Numbering>& numbering)
    : OutputRows(shell, TypesOf(shell.GetServices(), raw)), m_raw(raw), m_section(section), m_numbering(numbering)
{
    AddFirstNumber();
    InitControls();
    UpdateSample();
}

void CSequenceOption::AddFirstNumber()
{
    m_startsWith = new QCheckBox(QStringLiteral("The se&quence begins with:"));
    const IntSetting start = m_numbering.value_or(kAutoNumbering).start;
    m_start = new CNumEdit(start.min, start.max, CNumEdit::Policy::Refuse);
    m_form->insertRow(m_form->rowCount() - 2, m_startsWith, m_start); // below the name format
    m_form->setRowVisible(m_start, m_numbering.has_value());
    setTabOrder(m_nameFormat, m_startsWith);
    setTabOrder(m_startsWith, m_start);
    const auto enable = [this] {
        m_startsWith->setEnabled(IsNumbered());
        m_start->setEnabled(IsNumbered());
    };
    enable();
    connect(m_nameFormat, &QComboBox::currentIndexChanged, this, enable);
    connect(m_startsWith, &QCheckBox::toggled, this, &CSequenceOption::Changed);
    connect(m_start, &CNumEdit::ValueChanged, this, &CSequenceOption::Changed);
}

void CSequenceOption::InitControls()
{
    const Naming& naming = m_shell.GetNaming();
    const QString& extension = m_raw ? naming.automatic.rawExtension : naming.automatic.imageExtension;
    const Profile& profile = m_shell.GetServices().profile;
    m_folderEdit->SetPath(naming.GetSaveFolder(m_section, false));
    m_subfolder->setCurrentIndex(m_subfolder->findData(naming.automatic.subfolderMode));
    m_prefix->setText(naming.automatic.title);
    m_nameFormat->setCurrentIndex(naming.automatic.nameFormat);
    m_type->setCurrentIndex(std::max(0, m_type->findText(extension, Qt::MatchStartsWith)));
    if (!m_numbering) return;
    m_startsWith->setChecked(profile.Get(m_numbering->startsWith));
    m_start->SetValue(profile.Get(m_numbering->start));
}

QString CSequenceOption::Extension() const
{
    return StripFormatDescription(m_type->currentText());
}

void CSequenceOption::AddSamplePicture(const PackedDib& picture, const ImageInfo& info)
{
    if (picture && !m_raw) m_samplePictures.emplace_back(picture, info);
    UpdateSample();
}

QString CSequenceOption::SampleFile() const
{
    const int number = m_startsWith->isChecked() ? m_start->GetInt() : 1;
    QString extension = Extension();
    for (const auto& [picture, info] : m_samplePictures)
        if (extension == Extension())
            extension = LosslessExtension(extension, picture, info, m_shell.GetServices().Astronomy());
    const QString file = Title() + SampleName(m_nameFormat->currentIndex(), number) + u'.' + extension;
    return extension == Extension() ? file
                                    : file + u'\n' + glossan_string("ids_typereplaced", {Extension(), extension});
}

void CSequenceOption::Commit()
{
    m_folder = ValidateFolderEdit();
    Store();
}

void CSequenceOption::Store()
{
    Naming& naming = m_shell.GetNaming();
    Profile& profile = m_shell.GetServices().profile;
    if (m_numbering && IsNumbered()) {
        profile.Set(m_numbering->startsWith, m_startsWith->isChecked());
        if (m_startsWith->isChecked()) {
            m_firstNumber = unsigned(m_start->GetInt());
            profile.Set(m_numbering->start, m_start->GetInt());
        }
    }
    AutoNamingSettings settings = naming.automatic;
    settings.title = Title();
    settings.nameFormat = m_nameFormat->currentIndex();
    settings.subfolderMode = m_subfolder->currentData().toInt();
    (m_raw ? settings.rawExtension : settings.imageExtension) = Extension();
    naming.SetAutomatic(settings, m_section, m_folder);
}
