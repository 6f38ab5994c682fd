#include "widgets/dialogs.h"

#include "base/answer.h"
#include "platform/glossan/glossan.h"
#include "widgets/filedialogs.h"
#include "widgets/icons.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

QDialogButtonBox* MakeOkCancel(QDialog* dialog, QDialogButtonBox::StandardButton ok)
{
    auto* buttons = new QDialogButtonBox(ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, [dialog] {
        if (Guarded([dialog] { CommitNumbers(dialog); })) dialog->accept();
    });
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return buttons;
}

QPushButton* AddButton(QLayout& layout, const char* objectName, const QString& text, std::function<void()> action)
{
    auto* button = new QPushButton(text);
    button->setObjectName(QLatin1String(objectName));
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, button, [action = std::move(action)] { Guarded(action); });
    layout.addWidget(button);
    return button;
}

CNameDlg::CNameDlg(QWidget* parent, NameQuestion question, const char* dialog)
    : QDialog(parent), m_question(std::move(question)), m_edit(new QLineEdit(m_question.text))
{
    setWindowTitle(m_question.title.isEmpty() ? u"Name"_s : m_question.title);
    m_edit->setMaxLength(m_question.maxLength);
    m_edit->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    auto* form = new QFormLayout(this);
    form->addRow(m_question.label.isEmpty() ? u"&Name:"_s : m_question.label, m_edit);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    form->addRow(buttons);
    glossan_dialog(this, dialog);

    const auto enableOk = [this, ok = buttons->button(QDialogButtonBox::Ok)] {
        ok->setEnabled((!m_question.required || !Name().isEmpty()) && (!m_question.valid || m_question.valid(Name())));
    };
    connect(m_edit, &QLineEdit::textChanged, this, enableOk);
    enableOk();
}

void CNameDlg::accept()
{
    if (!m_question.isTaken || !m_question.isTaken(Name())) return QDialog::accept();
    m_edit->setFocus();
    m_edit->selectAll();
    ShowMessage(this, glossan_string("ids_errsamename"));
}

std::optional<QString> AskName(QWidget* parent, const NameQuestion& question)
{
    CNameDlg dialog(parent, question);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.Name()) : std::nullopt;
}

CPathEdit::CPathEdit(Kind kind, QWidget* parent) : QWidget(parent), m_kind(kind), m_edit(new QLineEdit)
{
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_edit);
    setFocusProxy(m_edit);
    setFocusPolicy(Qt::StrongFocus); // the key of its label passes over a widget without
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* browse = new QToolButton;
    browse->setIcon(ProgramIcon("document-open-folder"));
    browse->setToolTip(glossan_string("ids_browse"));
    browse->setAccessibleName(browse->toolTip());
    browse->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    layout->addWidget(browse);
    connect(browse, &QToolButton::clicked, this, [this] { Guarded([this] { Browse(); }); });
    connect(m_edit, &QLineEdit::textChanged, this, &CPathEdit::Changed);
}

QString CPathEdit::Path() const
{
    const QString path = m_edit->text().trimmed();
    const bool fromHome = path == u"~" || path.startsWith(u"~/"_s); // as in a shell, not a folder of that name
    return fromHome ? QDir::homePath() + path.sliced(1) : path;
}

void CPathEdit::SetPath(const QString& path)
{
    m_edit->setText(path);
}

// The folder, or the nearest one above it. A file dialog takes one that is missing for the name of a file.
static QString ExistingFolder(QString folder)
{
    while (!folder.isEmpty() && !QFileInfo::exists(folder))
        folder = QFileInfo(folder).path();
    return folder;
}

void CPathEdit::Browse()
{
    const bool isFolder = m_kind == Kind::Folder, isNew = m_kind == Kind::SaveFile;
    const auto findStart = [path = Path(), base = m_base, isFolder] {
        const QString start = base.isEmpty() ? path : QDir(ExistingFolder(base)).filePath(path);
        return isFolder ? ExistingFolder(start) : start;
    };
    const QString title = QFileDialog::tr(isFolder ? "Find Directory" : isNew ? "Save As" : "Open");
    QFileDialog dialog = MakeFileDialog(this, title, {AnswerOr(QString(), findStart)}, m_filter);
    QString path;
    if (isNew) {
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.setOption(QFileDialog::DontConfirmOverwrite);
        if (dialog.exec() == QDialog::Accepted) path = dialog.selectedFiles().value(0);
    } else {
        dialog.setDefaultSuffix(ExtensionOf(m_filter)); // for a name that is typed without one
        if (isFolder) dialog.setFileMode(QFileDialog::Directory);
        path = ChooseOpenPaths(dialog).value(0);
    }
    if (!path.isEmpty()) SetPath(path);
}
