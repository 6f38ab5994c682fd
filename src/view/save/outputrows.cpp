/*
 * Lays out the fields for folder, subfolder, prefix, name format and type, and keeps a sample path
 * below them up to date. A change in one of them emits Changed, which also runs UpdateSample.
 * Derived classes supply the file name through SampleFile and call ValidateFolderEdit before they
 * use the answers.
 */
#include "view/save/outputrows.h"

#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/outputnames.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

OutputRows::OutputRows(Shell& shell, const QStringList& types)
    : m_shell(shell), m_form(new QFormLayout(this)), m_folderEdit(new CPathEdit(CPathEdit::Kind::Folder)),
      m_subfolder(new QComboBox), m_prefix(new QLineEdit), m_nameFormat(new QComboBox), m_type(new QComboBox),
      m_sample(new QLabel)
{
    const auto addRow = [this](const QString& label, QWidget* field, const char* name) {
        field->setObjectName(QLatin1String(name));
        m_form->addRow(label, field);
    };
    m_form->setContentsMargins({});
    addRow(u"B&ase:"_s, m_folderEdit, "folder");
    addRow(u"&Sub:"_s, m_subfolder, "subfolder");
    addRow(u"File &Prefix:"_s, m_prefix, "prefix");
    addRow(u"&Name Format:"_s, m_nameFormat, "nameFormat");
    addRow(u"File T&ype:"_s, m_type, "type");
    addRow(u"Sample:"_s, m_sample, "sample");

    m_folderEdit->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    const bool targets = shell.GetServices().Astronomy();
    // Each item carries its mode as data, since row and mode can differ: without targets, the rows
    // 0, 1 and 2 get the modes 0, 2 and 3.
    for (int index = 0; const QString& text : Subfolders(targets)) {
        m_subfolder->addItem(text, targets || index == 0 ? index : index + 1); // mode 1 is the target alone
        ++index;
    }
    m_nameFormat->addItems(NameFormats());
    m_type->addItems(types);
    m_sample->setWordWrap(true);
    m_sample->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long name can't widen the dialog
    m_sample->setTextInteractionFlags(Qt::TextSelectableByMouse);

    // Connected after the boxes are filled. Filling them would otherwise emit Changed and reach
    // SampleFile, which is pure virtual while this constructor runs. The sample therefore stays
    // empty until a later change or a call of UpdateSample.
    for (QComboBox* box : {m_subfolder, m_nameFormat, m_type})
        connect(box, &QComboBox::currentIndexChanged, this, &OutputRows::Changed);
    connect(m_folderEdit, &CPathEdit::Changed, this, &OutputRows::Changed);
    connect(m_prefix, &QLineEdit::textChanged, this, &OutputRows::Changed);
    // textEdited comes only from the user's typing, so a prefix that is set by code doesn't raise
    // a message.
    connect(m_prefix, &QLineEdit::textEdited, this, [this] {
        if (const char* problem = TitleProblem()) ReportFailure(Failure(problem));
    });
    connect(this, &OutputRows::Changed, this, &OutputRows::UpdateSample);
}

void OutputRows::AddField(const QString& label, QWidget* field)
{
    // Goes in before the last row, which is the sample, so several added fields keep the order of
    // their calls.
    m_form->insertRow(m_form->rowCount() - 1, label, field);
}

QString OutputRows::Title() const
{
    return m_prefix->text().trimmed();
}

const char* OutputRows::TitleProblem() const
{
    // Null when the prefix can be used. It is checked as Title() gives it, without the spaces
    // around it.
    return FileNameProblem(Title(), kMaxTitleBytes);
}

bool OutputRows::IsNumbered() const
{
    return m_nameFormat->currentIndex() == kNumberedNames;
}

void OutputRows::UpdateSample()
{
    // The problem takes the place of the sample, so no path is shown that couldn't be used.
    if (const char* problem = TitleProblem()) return m_sample->setText(glossan_string(problem));
    const int mode = m_subfolder->currentData().toInt();
    m_sample->setText(m_shell.GetNaming().AppendOutputSubfolder(m_folderEdit->Path(), mode) + u'/' + SampleFile());
    // Only a visible label has been laid out, so before that its width says nothing about how the
    // text wraps.
    if (isVisible()) m_sample->setMinimumHeight(m_sample->heightForWidth(m_sample->width())); // the dialog grows
}

QString OutputRows::ValidateFolderEdit()
{
    // The focus moves before each check, because a Failure leaves at once and the user should land
    // in the field it is about.
    m_folderEdit->setFocus();
    const QString folder = MakeOutputFolder(m_shell, m_folderEdit->Path());
    m_prefix->setFocus();
    // The folder has been made by now and stays, even if the prefix is refused.
    if (const char* problem = TitleProblem()) throw Failure(problem);
    return folder;
}
