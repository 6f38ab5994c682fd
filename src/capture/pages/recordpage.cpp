#include "capture/pages/recordpage.h"

#include "capture/pages/recordlimits.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/outputnames.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

CRecordPage::CRecordPage(Shell& shell, Rows rows) : m_shell(shell)
{
    AddRows(rows);
    ShowValues();
    ShowSample();
    glossan_dialog(this, "IDD_RECORD");

    const auto changed = [this] {
        ShowSample();
        emit Modified();
    };
    for (QComboBox* box : {m_subfolder, m_nameFormat, m_container})
        connect(box, &QComboBox::currentIndexChanged, this, changed);
    connect(m_folder, &CPathEdit::Changed, this, changed);
    connect(m_title, &QLineEdit::textChanged, this, changed);
    connect(m_rename, &QCheckBox::toggled, this, &CRecordPage::Modified);
    if (m_limits) connect(m_limits, &RecordLimitRows::Changed, this, &CRecordPage::Modified);
}

void CRecordPage::AddRows(Rows rows)
{
    auto* form = new QFormLayout(this);
    m_folder = new CPathEdit(CPathEdit::Kind::Folder);
    m_folder->setObjectName(QStringLiteral("folder"));
    m_folder->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    form->addRow(u"&Folder:"_s, m_folder);
    m_subfolder = new QComboBox;
    m_subfolder->setObjectName(QStringLiteral("subfolder"));
    form->addRow(u"&Sub-folder:"_s, m_subfolder);
    m_title = new QLineEdit;
    m_title->setObjectName(QStringLiteral("prefix"));
    form->addRow(u"File &prefix:"_s, m_title);
    m_nameFormat = new QComboBox;
    m_nameFormat->setObjectName(QStringLiteral("nameFormat"));
    m_nameFormat->addItems(NameFormats());
    form->addRow(u"&Name format:"_s, m_nameFormat);
    m_container = new QComboBox;
    m_container->setObjectName(QStringLiteral("type"));
    m_container->addItems({u"SER"_s, u"AVI"_s, u"MP4"_s}); // by RecordSettings::ext
    form->addRow(u"File t&ype:"_s, m_container);
    m_sample = new QLabel;
    m_sample->setTextFormat(Qt::PlainText);
    m_sample->setWordWrap(true);
    form->addRow(u"Sample:"_s, m_sample);
    m_rename = new QCheckBox(u"Show the rename &dialog"_s);
    form->addRow(m_rename);
    const std::pair<QWidget*, Rows> parts[] = {{m_folder, Directory}, {m_subfolder, Directory}, {m_title, Names},
                                               {m_nameFormat, Names}, {m_container, Names},     {m_rename, Rename}};
    for (const auto& [field, part] : parts)
        form->setRowVisible(field, rows & part);
    if (rows & Limits) m_limits = new RecordLimitRows(form, m_shell.GetNaming().record);
}

void CRecordPage::ShowValues()
{
    Naming& naming = m_shell.GetNaming();
    const bool astronomy = m_shell.GetServices().Astronomy();
    const QStringList subfolders = Subfolders(astronomy);
    for (int i = 0; i < subfolders.size(); ++i)
        m_subfolder->addItem(subfolders[i], astronomy || i == 0 ? i : i + 1); // those without targets have gaps
    m_subfolder->setCurrentIndex(std::max(0, m_subfolder->findData(naming.record.subfolderMode)));
    m_folder->SetPath(naming.recordFolder.isEmpty() ? naming.GetSaveFolder(u"Record"_s, false) : naming.recordFolder);
    m_title->setText(naming.record.title);
    m_nameFormat->setCurrentIndex(naming.record.format);
    m_container->setCurrentIndex(naming.record.ext);
    m_rename->setChecked(naming.renameRecord);
}

QString CRecordPage::Title() const
{
    return m_title->text().trimmed();
}

// The path that the next recording would get.
void CRecordPage::ShowSample()
{
    if (!IsValidFileName(Title())) return m_sample->setText(glossan_string("ids_filenr"));
    const int format = m_nameFormat->currentIndex();
    const QString dash = format == kNumberedNames && !Title().isEmpty() ? u"-"_s : QString();
    const QString folder =
        m_shell.GetNaming().AppendOutputSubfolder(m_folder->Path(), m_subfolder->currentData().toInt());
    m_sample->setText(folder + u'/' + Title() + dash + SampleName(format) + u'.' +
                      m_container->currentText().toLower());
}

void CRecordPage::Apply()
{
    CommitNumbers(this);
    Naming& naming = m_shell.GetNaming();
    RecordSettings settings = naming.record;
    m_folder->setFocus();
    const QString folder = MakeOutputFolder(m_shell, m_folder->Path());
    m_title->setFocus();
    if (!IsValidFileName(Title())) throw Failure("ids_filenr");
    settings.title = Title();
    settings.format = m_nameFormat->currentIndex();
    settings.ext = m_container->currentIndex();
    settings.subfolderMode = m_subfolder->currentData().toInt();
    if (m_limits) m_limits->Store(settings);
    naming.renameRecord = m_rename->isChecked();
    naming.SetRecord(settings, folder);
    naming.Store();
}
