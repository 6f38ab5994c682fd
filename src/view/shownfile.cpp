#include "view/shownfile.h"

#include "base/answer.h"
#include "base/files.h"
#include "view/shell.h"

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
