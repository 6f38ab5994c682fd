#include "files/browser/fileoperations.h"

#include "base/answer.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "view/stillimage.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QDir>
#include <QGuiApplication>
#include <QMessageBox>
#include <QMimeData>
#include <QUrl>
#include <QUuid>
#include <filesystem>

using namespace Qt::StringLiterals;

namespace {
namespace fs = std::filesystem;

// There are two ways to say that files were cut, and the second has another name on MATE.
const QString kCutFlagType = u"application/x-kde-cutselection"_s;
const QString kFileListTypes[] = {u"x-special/gnome-copied-files"_s, u"x-special/mate-copied-files"_s};

struct FilesMime : QMimeData {
    bool areCut = false;
};

struct Transfer {
    QString from, to;
    bool replaces = false; // the user has to agree to it
};

fs::path NativePath(const QString& path)
{
    return QFile::encodeName(path).constData();
}

bool IsNameTaken(const QString& path) // also by a shortcut that leads nowhere
{
    const QFileInfo file(path);
    return file.exists() || file.isSymLink();
}

QString RealFolderOf(const QString& path)
{
    return QFileInfo(path).dir().canonicalPath();
}

// Nothing for a file that is there already.
std::optional<Transfer> PlanTransfer(const QString& from, const QDir& folder, Qt::DropAction action)
{
    const QString ownName = QFileInfo(from).fileName();
    const bool links = action == Qt::LinkAction;
    const QString name = links && !ownName.endsWith(".lnk"_L1, Qt::CaseInsensitive) ? ownName + u".lnk"_s : ownName;
    const QString to = folder.filePath(name);
    if (!IsNameTaken(to)) return Transfer{from, to};

    // Nothing may take the place of itself, or of the file to which it leads.
    const QString place = folder.canonicalPath() + u'/' + name;
    if (place == RealFolderOf(from) + u'/' + ownName || place == QFileInfo(from).canonicalFilePath())
        return action == Qt::CopyAction ? std::optional(Transfer{from, FreePath(to)}) : std::nullopt;
    return Transfer{from, to, true};
}

// The user's answers for the files whose names are taken. One can hold for all that follow.
class ReplaceQuestions {
public:
    ReplaceQuestions(Shell& shell, Qt::DropAction action, bool areSeveral)
        : m_shell(shell), m_text(action == Qt::LinkAction ? "ids_browseshutcut" : "ids_savedlgreplace"),
          m_buttons(QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel)
    {
        if (areSeveral) m_buttons |= QMessageBox::YesToAll | QMessageBox::NoToAll;
    }

    bool MayReplace(const QString& path)
    {
        CheckNotShown(m_shell, path);
        if (m_answerForAll) return *m_answerForAll;
        QMessageBox box(QMessageBox::Question, QGuiApplication::applicationDisplayName(),
                        glossan_string(m_text, {QFileInfo(path).fileName()}), m_buttons, m_shell.Window());
        box.setDefaultButton(QMessageBox::No);
        const int answer = box.exec();
        if (answer == QMessageBox::Cancel || !box.clickedButton()) throw Cancelled(); // none: the program ends
        const bool replaces = answer == QMessageBox::Yes || answer == QMessageBox::YesToAll;
        if (answer == QMessageBox::YesToAll || answer == QMessageBox::NoToAll) m_answerForAll = replaces;
        return replaces;
    }

private:
    Shell& m_shell;
    const char* m_text;
    QMessageBox::StandardButtons m_buttons;
    std::optional<bool> m_answerForAll;
};

// Creates a file under a temporary name and renames it, so that a failure leaves neither half a file nor a gap.
void PutInPlace(const fs::path& place, const std::function<void(const fs::path&)>& make)
{
    const fs::path beside = place.parent_path() / ("." + QUuid::createUuid().toString(QUuid::Id128).toStdString());
    const auto tidy = qScopeGuard([&] {
        std::error_code ignored;
        fs::remove_all(beside, ignored);
    });
    make(beside);
    fs::rename(beside, place);
}

// The library calls every write that fails an input/output error. The system's own number, such as that of a full disk,
// is still there.
void CopyContent(const fs::path& from, const fs::path& to)
{
    std::error_code error;
    errno = 0;
    fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
    if (error == std::errc::io_error && errno) error.assign(errno, std::generic_category());
    if (error) throw fs::filesystem_error("copy", error);
}

void CopyEntry(const fs::path& from, const fs::path& to)
{
    PutInPlace(to, [&](const fs::path& copy) {
        if (fs::is_symlink(from)) return fs::create_symlink(fs::canonical(from), copy);
        CopyContent(from, copy);
        fs::last_write_time(copy, fs::last_write_time(from)); // it tells when a picture was taken
    });
}

// False when there is a copy, but the original can't be deleted, as on a write-protected card.
bool MoveEntry(const fs::path& from, const fs::path& to)
{
    // A shortcut is made anew, as it may lead to its file by a relative path. So is what goes to another drive.
    std::error_code error;
    if (!fs::is_symlink(from)) {
        fs::rename(from, to, error);
        if (!error) return true;
        const std::errc copied[] = {std::errc::cross_device_link, std::errc::read_only_file_system,
                                    std::errc::permission_denied, std::errc::operation_not_permitted};
        if (std::ranges::none_of(copied, [&](std::errc one) { return error == one; }))
            throw fs::filesystem_error("rename", error);
    }
    CopyEntry(from, to);
    fs::remove_all(from, error);
    return !error;
}

// False when a file that was to be moved is in both places now.
bool RunTransfer(const Transfer& transfer, Qt::DropAction action)
{
    if (!transfer.replaces && IsNameTaken(transfer.to)) throw SystemFailure(EEXIST, transfer.to);
    const fs::path from = NativePath(transfer.from), to = NativePath(transfer.to);
    try {
        if (action == Qt::LinkAction) {
            PutInPlace(to, [&](const fs::path& link) { fs::create_symlink(fs::canonical(from), link); });
            return true;
        }
        const QFileInfo source(transfer.from);
        if (source.isDir() && (RealFolderOf(transfer.to) + u'/').startsWith(source.canonicalFilePath() + u'/'))
            throw Failure("ids_browseintoitself", {transfer.from});
        if (action == Qt::MoveAction) return MoveEntry(from, to);
        CopyEntry(from, to);
        return true;
    } catch (const fs::filesystem_error& error) {
        throw Failure("ids_browsepastefail", {transfer.from, QFileInfo(transfer.to).path()},
                      QString::fromStdString(error.code().message()));
    }
}

// Images whose files are moved go with them, or they would be saved in the old place.
class FollowingImages {
public:
    FollowingImages(Shell& shell, const std::vector<Transfer>& transfers)
    {
        for (const Transfer& transfer : transfers)
            if (ChildWindow* window = WindowShowing(shell, transfer.from); window && window->View())
                m_images.emplace_back(window->View()->Still(), transfer.to);
    }
    ~FollowingImages()
    {
        for (const auto& [image, to] : m_images)
            if (image && AnswerOr(false, [from = image->Path(), to = to] {
                    return !QFileInfo::exists(from) && QFileInfo::exists(to);
                }))
                image->SetPath(to, image->File());
    }

private:
    std::vector<std::pair<QPointer<StillImage>, QString>> m_images;
};

template <class Entries, class Work> void WorkThrough(Shell& shell, const char* what, Entries entries, Work work)
{
    const auto workThrough = [=](Progress& progress) {
        for (int done = 0; const auto& entry : entries) {
            progress.ThrowIfCancelled();
            work(entry);
            progress.Report(++done, double(entries.size()));
        }
        return true;
    };
    RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string(what), Leavable(workThrough));
}
} // namespace

void DeleteFiles(Shell& shell, const QStringList& paths, Deletion deletion)
{
    const bool toTrash = deletion == Deletion::ToTrash;
    const QString what = paths.size() == 1 ? QFileInfo(paths.first()).fileName()
                                           : glossan_string("ids_browsefiles", {QString::number(paths.size())});
    if (!AskYesNo(shell.Window(), glossan_string(toTrash ? "ids_browsetrash" : "ids_browseerase", {what}),
                  toTrash ? DefaultAnswer::Yes : DefaultAnswer::No))
        return;
    WorkThrough(shell, "ids_browsedeleting", paths, [toTrash](const QString& path) {
        if (QFile file(path); !(toTrash ? file.moveToTrash() : file.remove()))
            throw Failure(toTrash ? "ids_browsetrashfail" : "ids_browseerasefail", {path}, file.errorString());
    });
}

void PasteFiles(Shell& shell, const QStringList& paths, const QString& folder, Qt::DropAction action)
{
    const auto plan = [=](Progress& progress) {
        std::vector<Transfer> transfers;
        for (const QString& path : paths) {
            progress.ThrowIfCancelled();
            if (auto transfer = PlanTransfer(QDir::cleanPath(path), folder, action)) transfers.push_back(*transfer);
        }
        return transfers;
    };
    std::vector<Transfer> transfers =
        RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string("ids_browsepasting"), Leavable(plan));
    ReplaceQuestions questions(shell, action, std::ranges::count(transfers, true, &Transfer::replaces) > 1);
    std::erase_if(transfers, [&](const Transfer& one) { return one.replaces && !questions.MayReplace(one.to); });
    std::optional<FollowingImages> following;
    if (action == Qt::MoveAction) following.emplace(shell, transfers);
    const auto hasKeptOriginals = std::make_shared<std::atomic<bool>>(false);
    WorkThrough(shell, "ids_browsepasting", transfers, [=](const Transfer& one) {
        if (!RunTransfer(one, action)) *hasKeptOriginals = true;
    });
    if (*hasKeptOriginals)
        ShowMessage(shell.Window(), glossan_string("ids_browsestay", {QFileInfo(transfers.front().from).path()}));
}

QMimeData* MimeOfFiles(const QStringList& paths, bool areCut)
{
    QList<QUrl> urls;
    QByteArray list = areCut ? "cut" : "copy";
    for (const QString& path : paths) {
        urls << QUrl::fromLocalFile(path);
        list += '\n' + urls.last().toEncoded();
    }
    auto* data = new FilesMime;
    data->areCut = areCut;
    data->setUrls(urls);
    for (const QString& type : kFileListTypes)
        data->setData(type, list);
    data->setData(kCutFlagType, areCut ? "1" : "0");
    return data;
}

QStringList FilesOfMime(const QMimeData* data)
{
    QStringList paths;
    for (const QUrl& url : data ? data->urls() : QList<QUrl>())
        if (url.isLocalFile()) paths << url.toLocalFile();
    return paths;
}

bool AreCutFiles(const QMimeData& data)
{
    const auto tellsCut = [&data](const QString& type) { return data.data(type).startsWith("cut\n"); };
    return data.data(kCutFlagType).startsWith('1') || std::ranges::any_of(kFileListTypes, tellsCut);
}

bool AreOwnCutFiles(const QMimeData* data)
{
    const auto* own = dynamic_cast<const FilesMime*>(data);
    return own && own->areCut;
}
