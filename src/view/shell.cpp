#include "view/shell.h"

#include "view/scopeview.h"

void FrontView::Set(CScopeView* view)
{
    if (view == m_view) return;
    if (m_view) disconnect(m_view, nullptr, this, nullptr);
    m_view = view;
    if (view)
        connect(view, &QObject::destroyed, this, [this] {
            m_view = nullptr;
            emit Changed(nullptr);
        });
    emit Changed(view);
}

QList<CScopeView*> Shell::OpenViewList()
{
    QList<CScopeView*> views;
    for (ChildWindow* window : Windows()) {
        CScopeView* view = window->View();
        if (view && view->Kind() != ViewKind::Live && view->Kind() != ViewKind::Playback) views << view;
    }
    return views;
}
