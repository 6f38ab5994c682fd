#include "view/save/sequenceoption.h"

#include "files/formats/naming.h"
#include "files/formats/savetypes.h"
#include "platform/glossan/glossan.h"
#include "platform/quandril/quandril.h"
#include "view/save/outputnames.h"
#include "view/save/saveoptions.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

static QString SectionOf(bool astronomy)
{
    return astronomy ? QStringLiteral("Autoastro") : QStringLiteral("Auto");
}

CSequenceOption::CSequenceOption(Shell& shell, bool raw, const Numbering& numbering)
    : CSequenceOption(shell, raw, SectionOf(shell.GetServices().Astronomy()), numbering)
{
}

CSequenceOption::CSequenceOption(Shell& shell, bool raw, const QString& section)
    : CSequenceOption(shell, raw, section, std::nullopt)
{
}

CSequenceOption::CSequenceOption(Shell& shell, bool raw, const QString& section,
                                 const std::optional<Numbering>& numbering)
    : m_shell(shell), m_astronomy(shell.GetServices().Astronomy()), m_raw(raw), m_section(section),
      m_numbering(numbering)
{
    AddRows();
    ShowValues();
    ShowSample();
    for (QComboBox* box : {m_subfolder, m_nameFormat, m_type})
        connect(box, &QComboBox::currentIndexChanged, this, &CSequenceOption::Changed);
    connect(m_folderEdit, &CPathEdit::Changed, this, &CSequenceOption::Changed);
    connect(m_prefix, &QLineEdit::textChanged, this, &CSequenceOption::Changed);
    connect(m_startsWith, &QCheckBox::toggled, this, &CSequenceOption::Changed);
    connect(m_start, &CNumEdit::ValueChanged, this, &CSequenceOption::Changed);
    connect(this, &CSequenceOption::Changed, this, &CSequenceOption::ShowSample);
}

void CSequenceOption::AddRows()
{
    auto* form = new QFormLayout(this);
    form->setContentsMargins({});
    m_folderEdit = new CPathEdit(CPathEdit::Kind::Folder);
    m_folderEdit->setObjectName(QStringLiteral("folder"));
    m_folderEdit->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    form->addRow(QStringLiteral("B&ase:"), m_folderEdit);
    m_subfolder = new QComboBox;
    m_subfolder->setObjectName(QStringLiteral("subfolder"));
    m_subfolder->addItems(Subfolders(m_astronomy));
    form->addRow(QStringLiteral("&Sub:"), m_subfolder);
    m_prefix = new QLineEdit;
    m_prefix->setObjectName(QStringLiteral("prefix"));
    form->addRow(QStringLiteral("File &Prefix:"), m_prefix);
    m_nameFormat = new QComboBox;
    m_nameFormat->setObjectName(QStringLiteral("nameFormat"));
    m_nameFormat->addItems(NameFormats());
    form->addRow(QStringLiteral("&Name Format:"), m_nameFormat);
    m_startsWith = new QCheckBox(QStringLiteral("The sequence &begins with:"));
    const IntSetting start = m_numbering.value_or(kAutoNumbering).start;
    m_start = new CNumEdit(start.min, start.max, CNumEdit::Policy::Refuse);
    form->addRow(m_startsWith, m_start);
    form->setRowVisible(m_start, m_numbering.has_value());
    m_type = new QComboBox;
    m_type->setObjectName(QStringLiteral("type"));
    m_type->addItems(m_raw ? RawSaveFormats(m_astronomy)
                           : ImageSaveFormats(m_shell.GetServices().profile, m_astronomy));
    form->addRow(QStringLiteral("File &Type:"), m_type);
    m_sample = new QLabel;
    m_sample->setObjectName(QStringLiteral("sample"));
    m_sample->setTextFormat(Qt::PlainText);
    m_sample->setWordWrap(true);
    m_sample->setTextInteractionFlags(Qt::TextSelectableByMouse);
    form->addRow(QStringLiteral("Sample:"), m_sample);
}

void CSequenceOption::AddField(const QString& label, QWidget* field)
{
    auto* form = static_cast<QFormLayout*>(layout());
    form->insertRow(form->rowCount() - 1, label, field);
}

void CSequenceOption::ShowValues()
{
    Naming& naming = m_shell.GetNaming();
    const Profile& profile = m_shell.GetServices().profile;
    const QString folder = m_astronomy ? naming.autoastro.folder : QString();
    m_folderEdit->SetPath(folder.isEmpty() ? naming.GetSaveFolder(m_section, false) : folder);
    m_subfolder->setCurrentIndex(m_astronomy ? naming.autoastro.subfolderMode : naming.automatic.dateFolderMode);
    m_prefix->setText(naming.automatic.title);
    m_nameFormat->setCurrentIndex(naming.automatic.nameFormat);
    m_type->setCurrentIndex(std::max(0, m_type->findText(ExtensionSetting(), Qt::MatchStartsWith)));
    if (!m_numbering) return;
    m_startsWith->setChecked(profile.Get(m_numbering->startsWith));
    m_start->SetValue(profile.Get(m_numbering->start));
}

bool CSequenceOption::IsNumbered() const
{
    return m_nameFormat->currentIndex() == kNumberedNames;
}

QString& CSequenceOption::ExtensionSetting() const
{
    AutoNamingSettings& naming = m_shell.GetNaming().automatic;
    return m_raw ? naming.rawExtension : naming.imageExtension;
}

QString CSequenceOption::Extension() const
{
    return StripFormatDescription(m_type->currentText());
}

void CSequenceOption::SetSamplePicture(const PackedDib& picture)
{
    m_samplePicture = picture;
    ShowSample();
}

// The path that the first image would get.
void CSequenceOption::ShowSample()
{
    m_startsWith->setEnabled(IsNumbered());
    m_start->setEnabled(IsNumbered());
    const QString prefix = m_prefix->text().trimmed();
    if (!IsValidFileName(prefix)) {
        m_sample->setText(glossan_string("ids_filenr"));
        return;
    }
    const int number = m_startsWith->isChecked() ? m_start->GetInt() : 1;
    const QString name = SampleName(m_nameFormat->currentIndex(), number);
    const Naming& naming = m_shell.GetNaming();
    const int mode = m_subfolder->currentIndex();
    const QString base = m_folderEdit->Path();
    const QString folder = m_astronomy ? naming.AppendOutputSubfolder(base, mode) : naming.AppendDateFolder(base, mode);
    const QString extension =
        m_samplePicture && !m_raw ? LosslessExtension(Extension(), m_samplePicture, {}, m_astronomy) : Extension();
    QString text = QStringLiteral("%1/%2%3.%4").arg(folder, prefix, name, extension);
    if (extension != Extension()) text += u'\n' + glossan_string("ids_typereplaced", {Extension(), extension});
    m_sample->setText(text);
    if (isVisible()) m_sample->setMinimumHeight(m_sample->heightForWidth(m_sample->width())); // the dialog grows
}

void CSequenceOption::Commit()
{
    m_folderEdit->setFocus();
    m_folder = MakeOutputFolder(m_shell, m_folderEdit->Path());
    m_prefix->setFocus();
    if (!IsValidFileName(m_prefix->text())) throw Failure("ids_filenr");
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
    profile.WriteProfileInt(SectionOf(m_astronomy), QStringLiteral("Subdir"), m_subfolder->currentIndex());
    profile.WriteProfileString(m_section, QStringLiteral("Path"), m_folder);

    naming.automatic.title = m_prefix->text().trimmed();
    naming.automatic.nameFormat = m_nameFormat->currentIndex();
    ExtensionSetting() = Extension();
    if (m_astronomy) {
        naming.autoastro.folder = m_folder;
        naming.autoastro.subfolderMode = m_subfolder->currentIndex();
    } else {
        naming.automatic.dateFolderMode = m_subfolder->currentIndex();
    }
}
