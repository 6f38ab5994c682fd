#include "widgets/filedialogs.h"

#include "base/answer.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"

#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QRegularExpression>
#include <QSettings>
#include <QStandardPaths>
#include <QUrl>
#include <array>
#include <future>
#include <mntent.h>

using namespace Qt::StringLiterals;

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
constexpr const char *kHistory = "FileDialog/history", *kPlaces = "FileDialog/shortcuts";

static QStringList KeptFolders(const QSettings& dialogs)
{
    QStringList folders;
    for (const char* key : {kHistory, kPlaces})
        for (const QString& url : dialogs.value(key).toStringList())
            folders += QUrl(url).toLocalFile();
    return folders;
}

// Also those that are missing: they may be on a drive that will be plugged in again.
static QStringList AnsweringFolders(const QStringList& folders)
{
    return Matching(folders, [](const QString& folder) { return QFileInfo::exists(folder), true; });
}

static std::vector<std::pair<qsizetype, QString>> hiddenPlaces; // with their rows, from the last one on

static void HideAllBut(const QStringList& folders, QSettings& dialogs)
{
    const auto isSilent = [&folders](const QString& url) { return !folders.contains(QUrl(url).toLocalFile()); };
    QStringList history = dialogs.value(kHistory).toStringList(), places = dialogs.value(kPlaces).toStringList();
    if (history.removeIf(isSilent) > 0) dialogs.setValue(kHistory, history);
    const qsizetype all = places.size();
    for (qsizetype row = all - 1; row >= 0; --row)
        if (isSilent(places[row])) hiddenPlaces.emplace_back(row, places.takeAt(row));
    if (places.size() < all) dialogs.setValue(kPlaces, places);
}

void ShowHiddenPlaces()
{
    if (hiddenPlaces.empty()) return;
    QSettings dialogs(QSettings::UserScope, u"QtProject"_s);
    QStringList places = dialogs.value(kPlaces).toStringList();
    for (; !hiddenPlaces.empty(); hiddenPlaces.pop_back())
        places.insert(std::min(hiddenPlaces.back().first, places.size()), hiddenPlaces.back().second);
    dialogs.setValue(kPlaces, places);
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
    constexpr const char* kLastFolder = "FileDialog/lastVisited";
    const auto look = [] { return QSettings(QSettings::UserScope, u"QtProject"_s), QDir::home().exists(), true; };
    if (!AnswerOr(false, look)) throw SystemFailure(ETIMEDOUT, QDir::homePath()); // the dialog would wait for ever
    QSettings dialogs(QSettings::UserScope, u"QtProject"_s);
    auto answering = std::async(std::launch::async, AnsweringFolders, KeptFolders(dialogs));

    const QString last = QUrl(dialogs.value(kLastFolder).toString()).toLocalFile();
    const QStringList places = Matching({proposed, last, QDir::homePath(), PicturesFolder()}, CanBeListed);
    if (!places.contains(last)) dialogs.remove(kLastFolder);
    HideAllBut(answering.get(), dialogs);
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
    QString path = dialog.selectedFiles().value(0);
    if (HasQuotes(typed)) {
        path = dialog.directory().filePath(typed);
        const QString extension = dialog.defaultSuffix();
        if (!extension.isEmpty() && QFileInfo(path).suffix().isEmpty()) path += u'.' + extension;
    }
    while (path.endsWith(u' ')) // a slip, which would make the extension another one
        path.chop(1);
    return path;
}

// Whether the name ends as one of the dialog's types does. With "all files", the user names it as he likes.
static bool HasExtension(const QFileDialog& dialog, const QString& path)
{
    static const QRegularExpression type(uR"(\(\*(\.[^()* ]+)\)$)"_s);
    return !type.match(dialog.selectedNameFilter()).hasMatch() ||
           std::ranges::any_of(dialog.nameFilters(), [&path](const QString& filter) {
               const QString extension = type.match(filter).captured(1);
               return !extension.isEmpty() && path.endsWith(extension, Qt::CaseInsensitive);
           });
}

// Qt adds the extension only to names without any dot, and not to "slide 1.2".
static QString NamedPath(const QFileDialog& dialog)
{
    const QString path = ChosenPath(dialog);
    return HasExtension(dialog, path) ? path : path + u'.' + dialog.defaultSuffix();
}

QString ChooseSavePath(QFileDialog& dialog)
{
    dialog.setOption(QFileDialog::DontConfirmOverwrite); // it would ask about a name that lacks its extension
    while (dialog.exec() == QDialog::Accepted)
        if (const QString path = NamedPath(dialog); MayReplaceFile(dialog.parentWidget(), path)) return path;
    return {};
}

QString AskSavePathOf(QWidget* parent, const QString& name, const QString& extension, const QString& filter)
{
    QFileDialog dialog(parent, {}, StartPlace(), filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(extension);
    dialog.selectFile(name);
    return ChooseSavePath(dialog);
}

QString AskSavePath(QWidget* parent, const FileType& type, const QString& proposed, ExistingFile existing)
{
    QFileDialog dialog(parent, {}, StartPlace(proposed), type.Filter());
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(type.extension);
    if (existing == ExistingFile::Confirm) return ChooseSavePath(dialog);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    return dialog.exec() == QDialog::Accepted ? NamedPath(dialog) : QString();
}
