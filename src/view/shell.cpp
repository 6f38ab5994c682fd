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

void RulerUnit::Set(double factor, const QString& name, bool spaced)
{
    const QString gap(spaced ? 1 : 0, u' ');
    if (factor == m_factor && name == m_name && gap == m_gap) return;
    m_factor = factor;
    m_name = name;
    m_gap = gap;
    emit Changed();
}

Shell::Shell()
{
    QObject::connect(&m_events, &ShellEvents::WindowClosed, &m_events, [](ChildWindow* window) {
        if (CScopeView* view = window->View()) emit view->Source().Closed();
    });
}

ChildWindow* Shell::WindowOf(const CScopeView* view)
{
    for (ChildWindow* window : Windows())
        if (window->View() == view) return window;
    return nullptr;
}

QList<CScopeView*> Shell::OpenViewList()
{
    QList<CScopeView*> views;
    for (ChildWindow* window : Windows()) {
        CScopeView* view = window->View();
        if (view && view->Still()) views << view;
    }
    return views;
}
