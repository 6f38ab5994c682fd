#pragma once

#include "view/childwindow.h"

#include <QMdiArea>
#include <QPointer>
#include <QStackedWidget>

class QTabBar;

// The middle of the main window: the child windows as tabs, and the start page while there are none.
class CWindowArea : public QStackedWidget {
    Q_OBJECT
public:
    explicit CWindowArea(QWidget* startPage, QWidget* parent = nullptr);
    ~CWindowArea() override;

    void Add(ChildWindow* window, bool activate);
    void Activate(ChildWindow* window);
    bool Close(ChildWindow* window);    // false: it refused
    void CloseNow(ChildWindow* window); // without asking whether to save
    void ActivateNext(int step);        // 1 or -1, in the order of the tabs
    ChildWindow* Active() const { return m_active; }
    QList<ChildWindow*> Windows() const;        // in opening order
    bool IsCovered(const QWidget* field) const; // its window is behind another one

signals:
    void ActiveChanged();
    void Closed(ChildWindow* window); // it is deleted later
    void TabMenuRequested(ChildWindow* window, QPoint global);

private:
    void OnActivated();
    void OnTabMenu(QPoint position);

    QMdiArea* m_area;
    QTabBar* m_tabs;
    QPointer<ChildWindow> m_active;
};
