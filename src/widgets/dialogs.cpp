#include "widgets/dialogs.h"

#include "base/answer.h"
#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QRegularExpression>
#include <QSettings>
#include <QStandardPaths>
#include <QUrl>
#include <QVBoxLayout>
#include <array>
#include <future>
#include <mntent.h>

using namespace Qt::StringLiterals;

QDialogButtonBox* MakeOkCancel(QDialog* dialog)
{
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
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
    m_edit->selectAll();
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

QString FileType::Filter() const
{
    return u"%1 (*.%2);;%3 (*)"_s.arg(glossan_dlgtext("IDD_FILETYPES", name), extension,
                                      glossan_string("ids_allfiles"));
}

// All are asked at once: each one that doesn't answer takes a second.
static QStringList Matching(const QStringList& paths, bool (*matches)(const QString& path))
{
    std::vector<std::future<bool>> answers;
    for (const QString& path : paths)
        answers.push_back(
            std::async(std::launch::async, [=] { return AnswerOr(false, [=] { return matches(path); }); }));
    QStringList matching;
    for (qsizetype i = 0; i < paths.size(); ++i)
        if (answers[size_t(i)].get()) matching += paths[i];
    return matching;
}

QStringList ExistingFolders(const QStringList& folders)
{
    return Matching(folders, [](const QString& folder) { return QFileInfo(folder).isDir(); });
}

QString PicturesFolder()
{
    return AnswerOr(QString(), [] { return QStandardPaths::writableLocation(QStandardPaths::PicturesLocation); });
}

// Whether a dialog can list this folder, or that of this file. When it closes, it waits for all drives in the list.
static bool CanBeListed(const QString& path)
{
    const QFileInfo info(path), folder(info.isDir() ? path : info.path());
    if (!folder.isDir()) return false;
    const QString place = folder.canonicalFilePath();
    const std::unique_ptr<FILE, int (*)(FILE*)> drives(setmntent("/proc/self/mounts", "r"), endmntent);
    mntent drive{};
    std::array<char, 4096> text{};
    while (drives && getmntent_r(drives.get(), &drive, text.data(), int(text.size())))
        if (const QFileInfo root(QFile::decodeName(drive.mnt_dir)); root.path() == place) root.isDir();
    return true;
}

// The folders to go back to, and the places at the side. They are kept for the dialogs of all Qt programs.
constexpr const char* kKeptFolders[] = {"history", "shortcuts"};

static QStringList KeptFolders(const QSettings& dialogs)
{
    QStringList folders;
    for (const char* key : kKeptFolders)
        for (const QString& url : dialogs.value(key).toStringList())
            folders += QUrl(url).toLocalFile();
    return folders;
}

static void KeepOnly(const QStringList& folders, QSettings& dialogs)
{
    const auto isGone = [&folders](const QString& url) {
        const QString folder = QUrl(url).toLocalFile();
        return !folder.isEmpty() && !folders.contains(folder);
    };
    for (const char* key : kKeptFolders)
        if (QStringList urls = dialogs.value(key).toStringList(); urls.removeIf(isGone) > 0)
            dialogs.setValue(key, urls);
}

// Whatever folder it is told, a new dialog first looks at that of the last one. Only another dialog can change which
// that is.
static void ForgetLastFolder()
{
    static QFileDialog* const other = new QFileDialog; // stays: a new one would look there, too
    if (NameEdit(*other)) other->setDirectory(QString());
}

QString StartPlace(const QString& proposed)
{
    constexpr const char* kLastFolder = "lastVisited";
    const auto look = [] { return QSettings(QSettings::UserScope, u"QtProject"_s), QDir::home().exists(), true; };
    if (!AnswerOr(false, look)) throw SystemFailure(ETIMEDOUT, QDir::homePath()); // the dialog would wait for ever
    QSettings dialogs(QSettings::UserScope, u"QtProject"_s);
    dialogs.beginGroup(u"FileDialog"_s);
    auto existing = std::async(std::launch::async, ExistingFolders, KeptFolders(dialogs));

    const QString last = QUrl(dialogs.value(kLastFolder).toString()).toLocalFile();
    const QStringList places = Matching({proposed, last, QDir::homePath(), PicturesFolder()}, CanBeListed);
    if (!places.contains(last)) dialogs.remove(kLastFolder);
    KeepOnly(existing.get(), dialogs);
    ForgetLastFolder();

    const QString place = places.value(0, QDir::rootPath());
    const QFileInfo named(proposed); // a path, or a folder
    return place == proposed || named.suffix().isEmpty() ? place : QDir(place).filePath(named.fileName());
}

QString AskOpenPath(QWidget* parent, const FileType& type, const QString& folder)
{
    return QFileDialog::getOpenFileName(parent, {}, StartPlace(folder), type.Filter());
}

bool MayReplaceFile(QWidget* parent, const QString& path)
{
    return !AnswerOr(true, [path] { return QFileInfo::exists(path); }) ||
           AskYesNo(parent, glossan_string("ids_savedlgreplace", {path}), DefaultAnswer::No);
}

QLineEdit* NameEdit(const QFileDialog& dialog)
{
    return dialog.findChild<QLineEdit*>(u"fileNameEdit"_s);
}

// Whether quotes are part of the name, and don't just stand around it.
static bool HasQuotes(const QString& typed)
{
    const bool isQuoted = typed.count(u'"') == 2 && typed.startsWith(u'"') && typed.endsWith(u'"');
    return typed.contains(u'"') && !isQuoted;
}

bool ConfirmsOverwrite(QFileDialog& dialog)
{
    const QLineEdit* edit = NameEdit(dialog);
    const auto leaveToCaller = [&dialog](bool leave) { dialog.setOption(QFileDialog::DontConfirmOverwrite, leave); };
    leaveToCaller(!edit || HasQuotes(edit->text()));
    if (edit)
        QObject::connect(edit, &QLineEdit::textChanged, &dialog,
                         [leaveToCaller](const QString& typed) { leaveToCaller(HasQuotes(typed)); });
    return edit;
}

QString ChosenPath(const QFileDialog& dialog)
{
    const QLineEdit* edit = NameEdit(dialog);
    const QString typed = edit ? edit->text() : QString();
    if (!HasQuotes(typed)) return dialog.selectedFiles().value(0);
    const QString path = dialog.directory().filePath(typed), extension = dialog.defaultSuffix();
    return extension.isEmpty() || !QFileInfo(path).suffix().isEmpty() ? path : path + u'.' + extension;
}

QString ChooseSavePath(QFileDialog& dialog)
{
    const bool asksItself = ConfirmsOverwrite(dialog);
    while (dialog.exec() == QDialog::Accepted) {
        const QString path = ChosenPath(dialog);
        const bool hasAsked = asksItself && path == dialog.selectedFiles().value(0);
        if (hasAsked || MayReplaceFile(dialog.parentWidget(), path)) return path;
    }
    return {};
}

QString AskSavePath(QWidget* parent, const FileType& type, const QString& proposed, ExistingFile existing)
{
    QFileDialog dialog(parent, {}, StartPlace(proposed), type.Filter());
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(type.extension);
    if (existing == ExistingFile::Confirm) return ChooseSavePath(dialog);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    return dialog.exec() == QDialog::Accepted ? ChosenPath(dialog) : QString();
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

// A name that is typed without an extension gets the first one of the filter.
static QString BrowseForFile(QWidget* parent, const QString& start, const QString& filter)
{
    static const QRegularExpression extension(u"\\*\\.(\\w+)"_s);
    QFileDialog dialog(parent, {}, start, filter);
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setDefaultSuffix(extension.match(filter).captured(1));
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

void CPathEdit::Browse()
{
    const auto findStart = [path = Path(), base = m_base, isFolder = m_kind == Kind::Folder] {
        const QString start = base.isEmpty() ? path : QDir(ExistingFolder(base)).filePath(path);
        return isFolder ? ExistingFolder(start) : start;
    };
    const QString start = StartPlace(AnswerOr(QString(), findStart));
    QString path;
    switch (m_kind) {
    case Kind::Folder:
        path = QFileDialog::getExistingDirectory(this, {}, start);
        break;
    case Kind::OpenFile:
        path = BrowseForFile(this, start, m_filter);
        break;
    case Kind::SaveFile:
        path = QFileDialog::getSaveFileName(this, {}, start, m_filter, nullptr, QFileDialog::DontConfirmOverwrite);
        break;
    }
    if (!path.isEmpty()) SetPath(path);
}
