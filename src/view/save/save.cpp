#include "view/save/save.h"

#include "base/answer.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/keepopen.h"
#include "view/losses.h"
#include "view/save/batchsavedlg.h"
#include "view/save/outputnames.h"
#include "view/save/renamedlg.h"
#include "view/save/rescuefolders.h"
#include "view/save/savedlg.h"
#include "view/save/saverun.h"
#include "view/settings.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "view/videoview.h"
#include "widgets/desktop.h"
#include "widgets/messages.h"

#include <QDir>
#include <QFileInfo>
#include <QProcess>

namespace {

bool NeedsSaving(const CScopeView& view)
{
    const StillImage* document = DocumentOf(view);
    return document && document->IsModified();
}

// Runs one of the ways to save. False when it came to nothing; a failure has been shown then.
bool Succeeds(const std::function<bool()>& save)
{
    bool saved = false;
    Guarded([&] { saved = save(); });
    return saved;
}

// Not when the file holds more than the image that was read from it.
bool MayOverwrite(const StillImage& image, bool astronomy)
{
    return WritableFormatOf(image.Path(), astronomy) && !image.FileHoldsMore();
}

// Where its file is no longer as the image knows it, the user decides.
bool ConfirmIfChanged(Shell& shell, CScopeView& view)
{
    const KeepOpen keepOpen(view);
    const StillImage& image = *view.Still();
    const QString path = image.Path();
    const FileStamp file = RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string("ids_saving"),
                                           Leavable([path](Progress&) { return FileStamp::Of(path); }));
    return file == image.File() || file == FileStamp() ||
           AskYesNo(shell.Window(), glossan_string("ids_filechanged", {path}), DefaultAnswer::No);
}

// Saves an image back to where it came from, such as the database. It can't be saved there under another name, so the
// user decides about losses.
bool SaveToOrigin(Shell& shell, CScopeView& view)
{
    const KeepOpen keepOpen(view);
    if (view.Still()->FileHoldsMore() &&
        !AskYesNo(shell.Window(), glossan_string("ids_originholdsmore"), DefaultAnswer::No))
        return false;
    const ImageToSave picture(view);
    view.Still()->GetSaveBack()(picture.image, picture.info);
    view.Still()->ClearReadLosses();
    view.Still()->MarkSaved(picture.version);
    view.NotifyPictureSaved(picture.info, {});
    return true;
}

// The name that the file dialog proposes.
QString ProposedPath(const CScopeView& view, bool astronomy)
{
    const StillImage* still = view.Still();
    if (!still) return glossan_string("ids_untitled");
    const QString path = still->Path();
    if (path.isEmpty()) return still->Title();
    if (WritableFormatOf(path, astronomy))
        return AnswerOr(path, [path, mayOverwrite = MayOverwrite(*still, astronomy), file = still->File()] {
            return mayOverwrite && FileStamp::Of(path) == file ? path : FreePath(path);
        });
    return QFileInfo(path).dir().filePath(QFileInfo(path).completeBaseName());
}

// Gives an automatic name the type of a format that holds all of the picture, and returns the options of that.
SaveOptions ChooseType(Shell& shell, const ImageToSave& picture, Naming::StillName& name)
{
    const bool astronomy = shell.GetServices().Astronomy();
    const AutoNamingSettings& automatic = shell.GetNaming().automatic;
    name.raw = picture.info.capture.raw;
    name.extension = LosslessExtension(name.raw ? automatic.rawExtension : automatic.imageExtension, picture.image,
                                       picture.info, astronomy);
    const FormatInfo* format = WritableFormatOf(u'.' + name.extension, astronomy, name.raw);
    return AutomaticSaveOptions(shell.GetServices().profile, format ? format->id : kCompleteFormat);
}

SavePlace AutomaticPlace(Shell& shell, const ImageToSave& picture, Naming::StillName name)
{
    const SaveOptions options = ChooseType(shell, picture, name);
    return {shell.GetNaming().BuildAutoSavePath(name), options, true};
}

// The name as the user wants it; empty for Cancel.
QString ShowQuickSaveRenameDialog(Shell& shell, const QString& path)
{
    Naming& naming = shell.GetNaming();
    if (!naming.renameQuickSave) return path;
    const QFileInfo file(path);
    CRecordRenameDlg dialog(file.completeBaseName(), shell.Window());
    if (dialog.exec() != QDialog::Accepted) return {};
    naming.renameQuickSave = dialog.AskAgain();
    return FreePath(QStringLiteral("%1/%2.%3").arg(file.path(), dialog.Name(), file.suffix()));
}

// Runs one of the ways to save with the picture of a view. False when it came to nothing, and while a camera is still
// taking the picture.
bool SavePicture(Shell& shell, const CScopeView& view, std::function<bool(const ImageToSave&)> save)
{
    const auto saved = std::make_shared<bool>(false);
    const auto keep = [saved, save = std::move(save)](const ImageToSave& picture) { *saved = save(picture); };
    Guarded([&] { TakePicture(shell, view, keep); });
    return *saved;
}

// Saves a capture, which no window holds: if that fails, the message says that the picture is lost.
void SavingFrom(const CScopeView& view, const std::function<void()>& save)
{
    try {
        save();
    } catch (const Failure& failure) {
        const std::string_view key = failure.Key();
        if (!IsVideo(view) || (key != "ids_savefilefail2" && key != "ids_errfolder")) throw;
        throw Failure("ids_savefilefail3", {failure.Arguments().value(0)}, failure.Detail());
    }
}

void ShowQuickSaveNotice(Shell& shell, const QString& path)
{
    ShowNotice(shell, glossan_string("ids_quicksave") + QLatin1String(": ") + path, false, path);
}

// Gives the path of the new file; empty when there is none.
QString QuickSaveLive(Shell& shell, CScopeView& view, const ImageToSave& picture)
{
    SavePlace place;
    SavingFrom(view, [&] {
        const KeepOpen keepOpen(view);
        const QString folder = shell.GetNaming().GetSaveFolder(QStringLiteral("QuickSave"), false);
        MakeFolderInJob(shell, folder);
        place = AutomaticPlace(shell, picture, {.folder = folder});
        place.path = ShowQuickSaveRenameDialog(shell, place.path);
        if (place.path.isEmpty()) return;
        place.path = SaveRun(shell, 1).SaveImageToPath(view, picture, place);
        ShowQuickSaveNotice(shell, place.path);
    });
    return place.path;
}

void OpenWithProgram(const QString& program, const QString& path)
{
    if (program.isEmpty()) return OpenWithDesktop(path);
    if (!QProcess::startDetached(program, {path})) throw Failure("ids_programfails", {program});
}

// One image: a plain question. Several: a list. Nothing for Cancel.
std::optional<QList<CScopeView*>> AskWhatToSave(Shell& shell, const QList<CScopeView*>& unsaved)
{
    if (unsaved.size() > 1) return ChooseWhatToSave(shell.Window(), unsaved);
    CScopeView* view = unsaved.first();
    if (ChildWindow* window = shell.WindowOf(view)) shell.Activate(window);
    switch (AskToSave(shell.Window(), glossan_string("ids_asksave", {view->Still()->Title()}))) {
    case SaveAnswer::Save:
        return unsaved;
    case SaveAnswer::Discard:
        return QList<CScopeView*>();
    default:
        return std::nullopt;
    }
}

// False: the user has cancelled that, or it failed.
bool SaveWanted(Shell& shell, const QList<CScopeView*>& unsaved)
{
    const auto wanted = AskWhatToSave(shell, unsaved);
    return wanted && std::ranges::all_of(*wanted, [&](CScopeView* view) {
               if (ChildWindow* window = shell.WindowOf(view))
                   shell.Activate(window); // so that it's seen which one is asked for
               return Save(shell, *view);
           });
}

// Of an image that is rescued. A long name loses its end.
QString RescuedTitle(const StillImage& image, qsizetype maxBytes)
{
    const auto title = [](const QString& name) { return glossan_string("ids_rescued", {name}) + u' '; };
    const qsizetype added = QFile::encodeName(title({})).size();
    return title(ShortenedName(QFileInfo(image.Title()).completeBaseName(), maxBytes - added));
}

// Throws Cancelled when the disk does nothing for so long.
void RescueAs(Shell& shell, CScopeView& view, Naming::StillName name, std::chrono::milliseconds timeout)
{
    const ImageToSave picture(view);
    const auto save = [&](const SaveOptions& options) {
        const auto findPath = [naming = shell.GetNaming(), name]() mutable { return naming.BuildAutoSavePath(name); };
        SaveRun(shell, 1, timeout).SaveImageToPath(view, picture, {{}, options, true, findPath});
    };
    const SaveOptions options = ChooseType(shell, picture, name);
    try {
        save(options);
    } catch (const Failure& failure) {
        if (qstrcmp(failure.Key(), "ids_memory") != 0) throw; // else the complete format, which needs none
        name.extension = QLatin1String(Quandril_GetFmtInfo(kCompleteFormat)->extension);
        save(AutomaticSaveOptions(shell.GetServices().profile, kCompleteFormat));
    }
}

void RescueInto(Shell& shell, CScopeView& view, const QString& folder, std::chrono::milliseconds timeout)
{
    constexpr qsizetype kShortTitleBytes = 100; // encrypted folders take names of 143 bytes
    const QString title = RescuedTitle(*view.Still(), kMaxTitleBytes);
    const QString shortTitle = RescuedTitle(*view.Still(), kShortTitleBytes);
    try {
        RescueAs(shell, view, {.folder = folder, .title = title}, timeout);
    } catch (const Failure&) {
        if (title == shortTitle) throw;
        RescueAs(shell, view, {.folder = folder, .title = shortTitle}, timeout);
    }
}

} // namespace

void ShowNotice(Shell& shell, const QString& text, bool stays, const QString& file)
{
    constexpr std::chrono::seconds kDuration(10);
    StatusNotice& notice = shell.GetNotice();
    shell.SetStatusText(kSaveNoticeField, text);
    notice.file = file;
    notice.expiry.stop();
    notice.expiry.disconnect();
    if (stays || text.isEmpty()) return;
    notice.expiry.callOnTimeout([&shell] { ShowNotice(shell, {}); });
    notice.expiry.start(kDuration);
}

QString SavedText(const QString& path)
{
    const QFileInfo file(path);
    return glossan_string("ids_savedas", {file.fileName(), file.path()});
}

void ShowSavedNotice(Shell& shell, const QString& path)
{
    ShowNotice(shell, SavedText(path), false, path);
}

void OpenFolder(const QString& folder)
{
    OpenWithDesktop(folder);
}

void OpenOutputFolder(Shell& shell, const QString& folder)
{
    MakeFolderInJob(shell, folder);
    OpenFolder(folder);
}

void OpenNoticeFolder(Shell& shell)
{
    const QString file = shell.GetNotice().file;
    const auto isFolder = [file] { return QFileInfo(file).isDir(); };
    if (!file.isEmpty()) OpenFolder(AnswerOr(false, isFolder) ? file : QFileInfo(file).path());
}

bool CanSave(const CScopeView& view)
{
    return view.HasImage() && (!view.Still() || NeedsSaving(view));
}

bool Save(Shell& shell, CScopeView& view)
{
    const StillImage* document = DocumentOf(view);
    if (document && document->GetSaveBack()) return Succeeds([&] { return SaveToOrigin(shell, view); });
    const bool astronomy = shell.GetServices().Astronomy();
    if (!document || !MayOverwrite(*document, astronomy)) return SaveAs(shell, view);
    return Succeeds([&] {
        if (!ConfirmIfChanged(shell, view)) return SaveAs(shell, view);
        const ImageToSave picture(view);
        const auto place = ConfirmSavePlace(shell, view, picture.image, picture.info, document->Path());
        if (place) SaveRun(shell, 1).SaveImageToPath(view, picture, *place);
        return place.has_value();
    });
}

bool SavePictureAs(Shell& shell, CScopeView& view, const ImageToSave& picture)
{
    const QString proposed = ProposedPath(view, shell.GetServices().Astronomy());
    const auto place = ShowSaveImageDialog(shell, view, picture.image, picture.info, proposed);
    if (!place) return false;
    SavingFrom(view, [&] { SaveRun(shell, 1).SaveImageToPath(view, picture, *place); });
    if (IsVideo(view)) ShowSavedNotice(shell, place->path); // no window bears its name
    return true;
}

bool SaveAs(Shell& shell, CScopeView& view)
{
    return SavePicture(shell, view,
                       [&shell, &view](const ImageToSave& picture) { return SavePictureAs(shell, view, picture); });
}

bool QuickSave(Shell& shell, CScopeView& view)
{
    return SavePicture(shell, view, [&shell, &view](const ImageToSave& picture) {
        return !QuickSaveLive(shell, view, picture).isEmpty();
    });
}

bool OpenInExternalApp(Shell& shell, CScopeView& view)
{
    const auto open = [&shell](const QString& path) {
        if (!path.isEmpty()) OpenWithProgram(shell.GetServices().profile.Get(ViewSettings::kExternalProgram), path);
        return !path.isEmpty();
    };
    const StillImage* document = DocumentOf(view);
    const bool onDisk = document && !document->IsModified() && QFileInfo::exists(document->Path());
    if (onDisk) return Succeeds([&] { return open(document->Path()); });
    return SavePicture(shell, view, [&shell, &view, open](const ImageToSave& picture) {
        return open(QuickSaveLive(shell, view, picture));
    });
}

void BatchSaveImages(Shell& shell, const QList<CScopeView*>& views)
{
    Guarded([&] {
        CBatchSaveDlg dialog(shell, views);
        if (dialog.exec() != QDialog::Accepted) return;
        std::optional<unsigned> number = dialog.FirstNumber();
        SaveRun run(shell, int(views.size()));
        for (CScopeView* view : views) {
            if (!shell.WindowOf(view)) continue; // closed while another was written
            const ImageToSave picture(*view);
            run.SaveImageToPath(*view, picture,
                                AutomaticPlace(shell, picture, {.folder = dialog.Folder(), .number = number}));
            if (number) ++*number;
        }
    });
}

void RescueImages(Shell& shell, std::chrono::milliseconds timeout)
{
    emit shell.Events().RescueBegins();
    const QList<CScopeView*> views = shell.OpenViewList();
    QList<CScopeView*> unsaved = views;
    unsaved.removeIf([](const CScopeView* view) { return !NeedsSaving(*view); });
    if (unsaved.isEmpty()) return;

    const QString home = QDir::homePath(); // it may be on a drive that is gone, where the quick saves are looked for
    const QString quickSaves = AnswerOr(
        home, [naming = shell.GetNaming()] { return naming.GetSaveFolder(QStringLiteral("QuickSave"), false); });
    const auto placesOf = [&](const CScopeView* view) {
        const QString own = view->Still()->Path();
        QStringList folders{quickSaves, own.isEmpty() ? home : QFileInfo(own).path(), home};
        folders.removeDuplicates();
        return folders;
    };
    QStringList all, others; // the others are only for pictures that all of their own folders refuse
    for (const CScopeView* view : unsaved)
        all += placesOf(view);
    for (const CScopeView* view : views)
        if (const QString path = view->Still()->Path(); !path.isEmpty()) others << QFileInfo(path).path();
    others.removeDuplicates();
    RescueFolders folders(all + others, timeout);
    for (CScopeView* view : unsaved) {
        const auto save = [&](const QString& folder) { RescueInto(shell, *view, folder, timeout); };
        if (!folders.Save(placesOf(view), save) && !folders.Save(others, save))
            ReportFailure(Failure("ids_savefilefail2", {view->Still()->Title()}));
    }
}

bool ConfirmClose(Shell& shell, const QList<CScopeView*>& views)
{
    QList<CScopeView*> unsaved = views;
    unsaved.removeIf([](const CScopeView* view) { return !NeedsSaving(*view); });
    if (!unsaved.isEmpty() && !SaveWanted(shell, unsaved)) return false;
    return MayLose(shell, views, shell.isSessionEnding ? ViewEnd::ClosedByLogout : ViewEnd::Closed);
}
