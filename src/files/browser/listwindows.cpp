#include "files/browser/listwindows.h"

#include "files/browser/cellview.h"
#include "view/shell.h"

#include <QMenu>

ChildWindow* ActivateWindowOfKind(Shell& shell, WindowKind kind)
{
    for (ChildWindow* window : shell.Windows())
        if (window->Kind() == kind) {
            shell.Activate(window);
            return window;
        }
    return nullptr;
}

void AttachContextMenu(CellView& cells, const CommandTable& table, const char* menu, const Target& target)
{
    QObject::connect(&cells, &QWidget::customContextMenuRequested, &cells, [&cells, &table, menu, target](QPoint at) {
        QMenu popup(target.shell.Window());
        FillMenu(popup, table, menu, target);
        popup.exec(cells.viewport()->mapToGlobal(at));
        target.shell.UpdateCommandUi();
    });
}
