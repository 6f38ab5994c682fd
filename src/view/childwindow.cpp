#include "view/childwindow.h"

#include "view/scopeview.h"

QList<ChosenImage> ChildWindow::SelectedImages()
{
    CScopeView* view = View();
    if (!view || !view->HasImage()) return {};
    return {ChosenImage::OfView(*view)};
}

bool ChildWindow::TakesEdit(EditAction action)
{
    return View() && View()->LayerFor(action);
}

void ChildWindow::Edit(EditAction action)
{
    if (ViewLayer* layer = View() ? View()->LayerFor(action) : nullptr) layer->Edit(action);
}
