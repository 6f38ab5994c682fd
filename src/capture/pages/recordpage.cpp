/*
 * Edits how recordings are named, where they go and how long they may be, with Rows deciding which
 * parts are visible. Hidden rows are still filled from Naming, so Apply writes their old values
 * back unchanged. Apply gathers everything in a copy of the settings and hands it to Naming only
 * after the folder has been accepted.
 */
#include "capture/pages/recordpage.h"

#include "capture/pages/formatdlgs.h"
#include "capture/pages/recordlimits.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/outputnames.h"
#include "view/save/outputrows.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

class CRecordPage::NameRows : public OutputRows {
public:
    NameRows(Shell& shell, Rows rows);
    QString Commit(RecordSettings& settings); // gives the folder; throws a Failure

private:
    QPushButton* AddOptions();
    QString SampleFile() const override;
};

CRecordPage::NameRows::NameRows(Shell& shell, Rows rows)
    : OutputRows(shell, {u"SER"_s, u"AVI"_s, u"MP4"_s}) // by RecordSettings::ext
{
    Naming& naming = shell.GetNaming();
    m_folderEdit->SetPath(naming.recordFolder.isEmpty() ? naming.GetSaveFolder(u"Record"_s, false)
                                                        : naming.recordFolder);
    // findData gives -1 for a mode that isn't in the list, and the first entry is taken instead.
    m_subfolder->setCurrentIndex(std::max(0, m_subfolder->findData(naming.record.subfolderMode)));
    m_prefix->setText(naming.record.title);
    m_nameFormat->setCurrentIndex(naming.record.format);
    m_type->setCurrentIndex(naming.record.ext);
    UpdateSample();

    // AddOptions adds its row while this array is filled, so the row exists before the loop sets
    // its visibility. It also comes after the type is chosen, which decides whether the button is
    // enabled.
    const std::pair<QWidget*, Rows> parts[] = {{m_folderEdit, Directory}, {m_subfolder, Directory},
                                               {m_prefix, Names},         {m_nameFormat, Names},
                                               {m_type, Names},           {AddOptions(), Names}};
    // With rows == Names, 2 & 1 is 0 and hides the folder, while 2 & 2 shows the prefix.
    for (const auto& [field, part] : parts)
        m_form->setRowVisible(field, rows & part);
}

QPushButton* CRecordPage::NameRows::AddOptions()
{
    auto* button = new QPushButton(u"Opt&ion..."_s);
    button->setObjectName(u"options"_s);
    // Otherwise Enter in a field could press this button instead of OK.
    button->setAutoDefault(false);
    button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    AddField({}, button);
    const auto enable = [=, this] { button->setEnabled(m_type->currentText() == u"MP4"); };
    // Called once directly, as the type was set before the connection exists.
    enable();
    connect(m_type, &QComboBox::currentIndexChanged, button, enable);
    connect(button, &QPushButton::clicked, this, [this] { trelm_record_options(this, m_shell.GetServices().profile); });
    return button;
}

QString CRecordPage::NameRows::SampleFile() const
{
    // The dash parts the title from a number: "Moon" gives "Moon-" and then the sample name. An
    // empty title gets no leading dash.
    const QString dash = IsNumbered() && !Title().isEmpty() ? u"-"_s : QString();
    return Title() + dash + SampleName(m_nameFormat->currentIndex()) + u'.' + m_type->currentText().toLower();
}

// Fills settings before the folder is checked, so a Failure leaves them changed. Callers should
// pass a copy.
QString CRecordPage::NameRows::Commit(RecordSettings& settings)
{
    settings.title = Title();
    settings.format = m_nameFormat->currentIndex();
    settings.ext = m_type->currentIndex();
    settings.subfolderMode = m_subfolder->currentData().toInt();
    return ValidateFolderEdit();
}

CRecordPage::CRecordPage(Shell& shell, Rows rows)
    : m_shell(shell), m_names(new NameRows(shell, rows)), m_rename(new QCheckBox(u"Show the rename &dialog"_s))
{
    auto* form = new QFormLayout(this);
    form->addRow(m_names);
    form->addRow(m_rename);
    form->setRowVisible(m_rename, rows & Rename);
    m_rename->setChecked(shell.GetNaming().renameRecord);
    // Without Limits the pointer stays null, and the stored limits pass through Apply untouched.
    if (rows & Limits) m_limits = new RecordLimitRows(form, shell.GetNaming().record);
    glossan_dialog(this, "IDD_RECORD");

    connect(m_names, &OutputRows::Changed, this, &CRecordPage::Modified);
    connect(m_rename, &QCheckBox::toggled, this, &CRecordPage::Modified);
    if (m_limits) connect(m_limits, &RecordLimitRows::Changed, this, &CRecordPage::Modified);
}

void CRecordPage::Apply()
{
    CommitNumbers(this);
    Naming& naming = m_shell.GetNaming();
    // A copy, so that a Failure from Commit leaves Naming as it was.
    RecordSettings settings = naming.record;
    const QString folder = m_names->Commit(settings);
    if (m_limits) m_limits->Store(settings);
    naming.renameRecord = m_rename->isChecked();
    naming.SetRecord(settings, folder);
    naming.Store();
}
