#include "view/shownfile.h"

#include "base/files.h"
#include "view/shell.h"

ChildWindow* WindowShowing(Shell& shell, const QString& path, const ChildWindow* except)
{
    for (ChildWindow* window : shell.Windows())
        if (window != except && !window->Path().isEmpty() && SameFile(window->Path(), path)) return window;
    return nullptr;
}

void CheckNotShown(Shell& shell, const QString& path, const ChildWindow* by)
{
    if (WindowShowing(shell, path, by)) throw Failure("ids_fileisopen", {path});
}
