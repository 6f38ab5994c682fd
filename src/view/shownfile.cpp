#include "view/shownfile.h"

#include "base/answer.h"
#include "base/files.h"
#include "files/formats/storeddepth.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/progressdlg.h"

ChildWindow* WindowShowing(Shell& shell, const QString& path, const ChildWindow* except)
{
    QList<ChildWindow*> windows = shell.Windows();
    windows.removeIf([except](const ChildWindow* window) { return window == except || window->Path().isEmpty(); });
    QStringList paths;
    for (const ChildWindow* window : windows)
        paths << window->Path();
    const auto find = [paths, path] {
        return std::ranges::find_if(paths, [&](const QString& shown) { return SameFile(shown, path); }) - paths.begin();
    };
    return windows.value(AnswerOr<qsizetype>(paths.indexOf(path), find)); // null when there is none
}

void CheckNotShown(Shell& shell, const QString& path, const ChildWindow* by)
{
    if (WindowShowing(shell, path, by)) throw Failure("ids_fileisopen", {path});
}

CScopeView* ViewShowing(Shell& shell, const ChosenImage& chosen)
{
    if (chosen.view || chosen.path.isEmpty()) return chosen.view;
    ChildWindow* window = WindowShowing(shell, chosen.path);
    return window ? window->View() : nullptr;
}

LoadedImage LoadForDisplay(Shell& shell, const ChosenImage& chosen, const QString& what)
{
    return RunWithProgress(shell.GetServices().jobs, shell.Window(), what, [load = chosen.load](Progress& progress) {
        LoadedImage loaded = load(progress);
        FitDisplayDepth(loaded.image, loaded.info);
        return loaded;
    });
}

CScopeView* OpenChosenImage(Shell& shell, const ChosenImage& chosen)
{
    if (CScopeView* view = ViewShowing(shell, chosen)) return view;
    const LoadedImage loaded = LoadForDisplay(shell, chosen, chosen.title);
    return shell.OpenImageWindow({loaded.image, loaded.info, chosen.path, chosen.title, chosen.scale, false});
}
