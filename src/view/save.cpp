/*
 * Writes the pictures of views to files, by hand or automatically, and asks about unsaved ones
 * before views are closed. Save and SaveAs let the user settle the place, while quick and batch
 * saving take a path from the naming settings and reserve it before they write. Each of these
 * routes takes a Picture of the view, gets a SavePlace for it and hands both to a SaveRun.
 * Failures are thrown as exceptions and end in Guarded, so callers see just a bool, or nothing
 * after a batch. ConfirmClose builds on Save and tells whether closing may go on.
 */
#include "view/save.h"

#include "files/formats/imagefile.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/batchsavedlg.h"
#include "view/messages.h"
#include "view/renamedlg.h"
#include "view/savedlg.h"
#include "view/saverun.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"
#include "view/stillimage.h"

#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QTimer>
#include <QUrl>

namespace {

// A view without a document counts as having nothing to save here; CanSave treats a view without a
// still image differently.
bool NeedsSaving(const CScopeView& view)
{
    const StillImage* document = DocumentOf(view);
    return document && document->IsModified();
}

// Runs one of the ways to save. False when it came to nothing; a failure has been shown then.
bool Succeeds(const std::function<bool()>& save)
{
    // Stays false when save throws, because the assignment is then never reached.
    bool saved = false;
    Guarded([&] { saved = save(); });
    return saved;
}

// Whether the file of an image may be written over. Not when there is more in it: a camera's recording is developed
// when it is opened, and of several pictures only the first is.
bool HoldsOnlyThis(const QString& path, bool astronomy)
{
    const FormatInfo* format = WritableFormatOf(path, astronomy);
    // An empty path or one with an unknown extension has no writable format, so the answer is no
    // and Save turns to SaveAs.
    return format && format->id != ImageFormat::Dng && HoldsOnePicture(path);
}

// The name that the file dialog proposes.
QString ProposedPath(const CScopeView& view, bool astronomy)
{
    const StillImage* still = view.Still();
    if (!still) return glossan_string("ids_untitled");
    const QString path = still->Path();
    if (path.isEmpty()) return still->Title();
    // A writable file with more in it gets a free name beside it, so that accepting the proposal
    // doesn't replace it.
    if (WritableFormatOf(path, astronomy)) return HoldsOnlyThis(path, astronomy) ? path : FreePath(path);
    // Without the extension, since pictures can't be written in that format: "m.31.xyz" is
    // proposed as "m.31" in the same folder.
    return QFileInfo(path).dir().filePath(QFileInfo(path).completeBaseName());
}

// A format that holds all of the picture, where the chosen one doesn't: nobody is asked about an automatic name.
SavePlace AutomaticPlace(Shell& shell, const Picture& picture, QString path)
{
    const bool astronomy = shell.GetServices().Astronomy();
    const FormatInfo* format = WritableFormatOf(path, astronomy);
    // The test for null comes first, as LossesOf needs the format's id. A path without a writable
    // format takes the same way out as one whose format would lose something.
    if (!format || !LossesOf(format->id, picture.image, picture.info).isEmpty()) {
        format = Quandril_GetFmtInfo(CompleteFormat);
        // The new extension makes another name, which may be taken already, so a free one is
        // looked for again.
        path = FreePath(WithExtensionOf(path, *format, astronomy));
    }
    return {path, LoadSaveOptions(shell.GetServices().profile, format->id)};
}

// The name as the user wants it; empty when he thought better of saving.
QString AskForName(Shell& shell, const QString& path)
{
    Naming& naming = shell.GetNaming();
    if (!naming.renameQuickSave) return path;
    const QFileInfo file(path);
    CRecordRenameDlg dialog(file.completeBaseName(), shell.Window());
    if (dialog.exec() != QDialog::Accepted) return {};
    // Reached only after OK: cancelling leaves the question switched on for the next time.
    naming.renameQuickSave = dialog.AskAgain();
    // The typed name replaces all but the last extension, which AutomaticPlace has matched to the
    // format. The name may exist already, hence FreePath.
    return FreePath(QStringLiteral("%1/%2.%3").arg(file.path(), dialog.Name(), file.suffix()));
}

// Under an automatic name, which a time-lapse may want in the same moment.
void WriteNewFile(SaveRun& run, CScopeView& view, const Picture& picture, SavePlace& place)
{
    // A name that was free a moment ago can be taken by now, so it counts only once it is
    // reserved. The caller's place is changed too and holds the final path afterwards.
    while (!ReserveFile(place.path))
        place.path = FreePath(place.path);
    try {
        run.Write(view, picture, place);
    } catch (...) {
        // Otherwise a failed save would leave the reserved file behind and keep its name occupied.
        // The failure itself goes on to the caller.
        DropReservedFile(place.path);
        throw;
    }
}

// Gives the path of the new file; empty when there is none.
QString QuickSaveFile(Shell& shell, CScopeView& view)
{
    const Picture picture(view);
    Naming& naming = shell.GetNaming();
    const QString folder = naming.GetSaveFolder(QStringLiteral("QuickSave"), true);
    // The format is settled before the user is asked for a name, because AskForName keeps the
    // extension it is given.
    SavePlace place = AutomaticPlace(shell, picture, naming.BuildAutoSavePath({.folder = folder}));
    place.path = AskForName(shell, place.path);
    if (place.path.isEmpty()) return {};
    SaveRun run(shell, 1);
    WriteNewFile(run, view, picture, place);
    // The path is read after writing, since WriteNewFile may have moved on to another name.
    ShowNotice(shell, glossan_string("ids_savedas", {QFileInfo(place.path).fileName()}));
    return place.path;
}

// An empty program stands for the one that the desktop has assigned to the file type. Both ways
// throw a Failure when nothing could be started.
void OpenWithProgram(const QString& program, const QString& path)
{
    if (program.isEmpty()) {
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path))) throw Failure("ids_noprogram", {path});
    } else if (!QProcess::startDetached(program, {path})) {
        throw Failure("ids_programfails", {program});
    }
}

// Null when no window shows the view, so callers test the result before they activate it.
ChildWindow* WindowOf(Shell& shell, const CScopeView* view)
{
    for (ChildWindow* window : shell.Windows())
        if (window->View() == view) return window;
    return nullptr;
}

// One image: a plain question. Several: a list. Nothing for Cancel.
std::optional<QList<CScopeView*>> AskWhatToSave(Shell& shell, const QList<CScopeView*>& unsaved)
{
    // The list must not be empty, as first() below needs an element; ConfirmClose returns before
    // that.
    if (unsaved.size() > 1) return ChooseWhatToSave(shell.Window(), unsaved);
    CScopeView* view = unsaved.first();
    if (ChildWindow* window = WindowOf(shell, view)) shell.Activate(window);
    switch (AskToSave(shell.Window(), glossan_string("ids_asksave", {view->Still()->Title()}))) {
    case SaveAnswer::Save:
        return unsaved;
    case SaveAnswer::Discard:
        // An empty list means that nothing is to be saved but closing goes on, unlike nullopt,
        // which stops it.
        return QList<CScopeView*>();
    default:
        return std::nullopt;
    }
}

} // namespace

// Shows a text in the status bar's notice field for ten seconds. The timer is a child of the
// window and is found again by its object name, so no variable has to keep it.
void ShowNotice(Shell& shell, const QString& text)
{
    constexpr int kWhile = 10000;
    const QString name = QStringLiteral("SaveNotice");
    // The old timer would clear the new text too early: with notices at 0 and 8 seconds, the
    // second would vanish at 10 instead of 18. Deleting null does nothing when there was none.
    delete shell.Window()->findChild<QTimer*>(name); // of the notice before
    auto* timer = new QTimer(shell.Window());
    timer->setObjectName(name);
    timer->setSingleShot(true);
    timer->callOnTimeout([&shell] { shell.SetStatusText(SaveNoticeField, {}); });
    timer->start(kWhile);
    shell.SetStatusText(SaveNoticeField, text);
}

// A view with an image but no still one can be saved at any time; a still image only while it has
// changes.
bool CanSave(const CScopeView& view)
{
    return view.HasImage() && (!view.Still() || NeedsSaving(view));
}

// Writes over the document's own file where that loses nothing else, and otherwise behaves as
// SaveAs. False also when the user declines, which ConfirmClose takes as a reason not to close.
bool Save(Shell& shell, CScopeView& view)
{
    const StillImage* document = DocumentOf(view);
    const bool astronomy = shell.GetServices().Astronomy();
    if (!document || !HoldsOnlyThis(document->Path(), astronomy)) return SaveAs(shell, view);
    return Succeeds([&] {
        const Picture picture(view);
        const auto place = ConfirmSavePlace(shell, picture.image, picture.info, document->Path());
        // Without a place nothing is written and no SaveRun is started.
        if (place) SaveRun(shell, 1).Write(view, picture, *place);
        return place.has_value();
    });
}

// The proposed path is only a start for the dialog; what is written goes to the place that the
// dialog returns.
bool SaveAs(Shell& shell, CScopeView& view)
{
    return Succeeds([&] {
        const Picture picture(view);
        const QString proposed = ProposedPath(view, shell.GetServices().Astronomy());
        const auto place = ShowSaveImageDialog(shell, picture.image, picture.info, proposed);
        if (place) SaveRun(shell, 1).Write(view, picture, *place);
        return place.has_value();
    });
}

// An empty path means that the user cancelled the question for a name, so it counts as not saved.
bool QuickSave(Shell& shell, CScopeView& view)
{
    return Succeeds([&] { return !QuickSaveFile(shell, view).isEmpty(); });
}

// False when the program can't be started, even if a new file was written for it just before; that
// file stays.
bool OpenInExternalApp(Shell& shell, CScopeView& view)
{
    return Succeeds([&] {
        const StillImage* document = DocumentOf(view);
        // The file is handed over only if it still exists and matches the view. Otherwise the
        // other program would show an older state, so a new file is saved first.
        const bool onDisk = document && !document->IsModified() && QFileInfo::exists(document->Path());
        const QString path = onDisk ? document->Path() : QuickSaveFile(shell, view);
        if (!path.isEmpty()) OpenWithProgram(shell.GetServices().profile.Get(ViewSettings::ExternalProgram), path);
        return !path.isEmpty();
    });
}

void BatchSaveImages(Shell& shell, const QList<CScopeView*>& views)
{
    // One Guarded surrounds the whole loop: the first failure ends the batch, and the files
    // written before it remain.
    Guarded([&] {
        CBatchSaveDlg dialog(shell);
        if (dialog.exec() != QDialog::Accepted) return;
        std::optional<unsigned> number = dialog.FirstNumber();
        SaveRun run(shell, int(views.size()));
        for (CScopeView* view : views) {
            const Picture picture(*view);
            const QString path = shell.GetNaming().BuildAutoSavePath({.folder = dialog.Folder(), .number = number});
            SavePlace place = AutomaticPlace(shell, picture, path);
            WriteNewFile(run, *view, picture, place);
            // Counts up once per picture, after it is written: from 7, three views ask for names
            // with 7, 8 and 9. Without a first number, the naming gets none for any of them.
            if (number) ++*number;
        }
    });
}

// True when nothing is unsaved, when the user discards the changes, or when each chosen view was
// saved.
bool ConfirmClose(Shell& shell, const QList<CScopeView*>& views)
{
    QList<CScopeView*> unsaved = views;
    unsaved.removeIf([](const CScopeView* view) { return !NeedsSaving(*view); });
    if (unsaved.isEmpty()) return true;
    const auto wanted = AskWhatToSave(shell, unsaved);
    // Stops at the first view that isn't saved, so the user isn't asked about the rest, and those
    // saved before stay saved. An empty choice gives true.
    return wanted && std::ranges::all_of(*wanted, [&](CScopeView* view) {
               if (ChildWindow* window = WindowOf(shell, view))
                   shell.Activate(window); // so that it's seen which one is asked for
               return Save(shell, *view);
           });
}
