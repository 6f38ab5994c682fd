#include "app/windowarea.h"

#include "base/failure.h"

#include <QCloseEvent>
#include <QMdiSubWindow>
#include <QTabBar>

namespace {
// The QMdiSubWindow around a child window. Asks the child before closing, and signals when it has closed.
class Holder : public QMdiSubWindow {
public:
    Holder(ChildWindow* child, std::function<void()> closed) : m_closed(std::move(closed))
    {
        setWidget(child);
        setSystemMenu(nullptr); // its keys are the main window's
        setAttribute(Qt::WA_DeleteOnClose);
        ShowTitle();
        connect(child, &QWidget::windowTitleChanged, this, &Holder::ShowTitle);
    }
    ChildWindow* Child() const { return static_cast<ChildWindow*>(widget()); }
    bool ask = true;

protected:
    // Qt would keep the Tab key in here, and nothing else in the main window could be reached by it.
    bool focusNextPrevChild(bool next) override
    {
        struct Access : QWidget {
            using QWidget::focusNextPrevChild;
        };
        return (parentWidget()->*&Access::focusNextPrevChild)(next);
    }

    // At a change of style, Qt restores and maximizes it again, which would bring it to the front.
    bool event(QEvent* event) override
    {
        return event->type() == QEvent::StyleChange ? QWidget::event(event) : QMdiSubWindow::event(event);
    }

    void closeEvent(QCloseEvent* event) override
    {
        bool closes = !ask;
        if (ask) Guarded([&] { closes = Child()->CanClose(); });
        if (!closes) return event->ignore();
        QMdiSubWindow::closeEvent(event);
        m_closed();
    }

private:
    // Its tab shows it, which would make a key of the letter behind an & in a file's name.
    void ShowTitle() { setWindowTitle(Child()->windowTitle().replace(u'&', QLatin1String("&&"))); }

    std::function<void()> m_closed;
};

Holder* HolderOf(ChildWindow* window)
{
    return static_cast<Holder*>(window->parentWidget());
}

ChildWindow* ChildOf(QMdiSubWindow* holder)
{
    return holder ? static_cast<Holder*>(holder)->Child() : nullptr;
}

// Keeps a field from hearing that it is without the keys for a moment: it would take what is half typed.
struct FocusFilter : QObject {
    bool eventFilter(QObject*, QEvent* event) override
    {
        return event->type() == QEvent::FocusOut || event->type() == QEvent::FocusIn;
    }
};
} // namespace

CWindowArea::CWindowArea(QWidget* startPage, QWidget* parent) : QStackedWidget(parent), m_area(new QMdiArea)
{
    addWidget(startPage);
    addWidget(m_area);
    m_area->setViewMode(QMdiArea::TabbedView);
    m_area->setDocumentMode(true);
    m_area->setActivationOrder(QMdiArea::ActivationHistoryOrder); // after closing, the one before comes back
    m_area->setTabsClosable(true);
    m_area->setFrameShape(QFrame::NoFrame);
    // All stay maximized: each change would make Qt take the keys from the dialog that is open.
    m_area->setOption(QMdiArea::DontMaximizeSubWindowOnActivation);

    m_tabs = m_area->findChild<QTabBar*>();
    m_tabs->setExpanding(false);
    m_tabs->setIconSize({0, 0});         // each would show the program's own
    m_tabs->setElideMode(Qt::ElideNone); // many tabs scroll rather than lose their names
    m_tabs->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_tabs, &QWidget::customContextMenuRequested, this, &CWindowArea::OnTabMenu);
    connect(m_area, &QMdiArea::subWindowActivated, this, &CWindowArea::OnActivated);
}

CWindowArea::~CWindowArea()
{
    m_area->disconnect(this); // the child windows go after what is here
}

void CWindowArea::Add(ChildWindow* window, bool activate)
{
    QMdiSubWindow* before = !activate && m_active ? HolderOf(m_active) : nullptr;
    QSignalBlocker quiet(m_area); // Qt brings each new window to the front at first, and gives it the keys
    FocusFilter typing;
    QWidget* const field = before ? QWidget::window()->focusWidget() : nullptr;
    if (field) field->installEventFilter(&typing);
    auto* holder = new Holder(window, [this, window] {
        OnActivated();
        emit Closed(window);
    });
    holder->setAttribute(Qt::WA_TransparentForMouseEvents, before); // or the pointer would leave the one in front
    m_area->addSubWindow(holder);
    setCurrentWidget(m_area);
    holder->setWindowState(Qt::WindowMaximized); // not showMaximized, for the same reason
    holder->show();
    holder->setAttribute(Qt::WA_TransparentForMouseEvents, false);
    m_area->setActiveSubWindow(before ? before : holder);
    if (field) field->setFocus();
    quiet.unblock();
    OnActivated();
}

void CWindowArea::Activate(ChildWindow* window)
{
    m_area->setActiveSubWindow(HolderOf(window));
}

bool CWindowArea::Close(ChildWindow* window)
{
    return HolderOf(window)->close();
}

void CWindowArea::CloseNow(ChildWindow* window)
{
    HolderOf(window)->ask = false;
    HolderOf(window)->close();
}

void CWindowArea::ActivateNext(int step)
{
    const int count = m_tabs->count();
    if (count > 0) m_tabs->setCurrentIndex((m_tabs->currentIndex() + step + count) % count);
}

QList<ChildWindow*> CWindowArea::Windows() const
{
    QList<ChildWindow*> windows;
    for (QMdiSubWindow* holder : m_area->subWindowList(QMdiArea::CreationOrder))
        if (ChildWindow* child = ChildOf(holder)) windows += child;
    return windows;
}

bool CWindowArea::IsCovered(const QWidget* field) const
{
    const auto holds = [field](const QMdiSubWindow* holder) { return holder->isAncestorOf(field); };
    return std::ranges::any_of(m_area->subWindowList(), holds) && !(m_active && m_active->isAncestorOf(field));
}

void CWindowArea::OnActivated()
{
    // Not the one that is reported: that is none when another program comes to the front.
    QMdiSubWindow* front = m_area->currentSubWindow();
    // Qt knows of none when the first window opens just after a message: then the tab in front tells.
    if (!front) front = m_area->subWindowList(QMdiArea::CreationOrder).value(m_tabs->currentIndex());
    ChildWindow* active = ChildOf(front);
    if (active == m_active) return;
    if (m_active) m_active->OnActivated(false);
    m_active = active;
    if (m_active) m_active->OnActivated(true);
    setCurrentIndex(m_active ? 1 : 0);
    emit ActiveChanged();
}

void CWindowArea::OnTabMenu(QPoint position)
{
    const int tab = m_tabs->tabAt(position);
    const auto holders = m_area->subWindowList(QMdiArea::CreationOrder);
    if (tab >= 0 && tab < holders.size()) emit TabMenuRequested(ChildOf(holders[tab]), m_tabs->mapToGlobal(position));
}
