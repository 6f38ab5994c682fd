#include "app/mainframe.h"

#include "app/commandbars.h"
#include "app/dropfiles.h"
#include "app/focus.h"
#include "app/shellcommands.h"
#include "app/startpage.h"
#include "app/windowarea.h"
#include "camera/camerapane.h"
#include "count/resultpane.h"
#include "files/browser/folderspane.h"
#include "measure/panes/measurementpane.h"
#include "platform/glossan/glossan.h"
#include "view/frames/scopeframe.h"
#include "view/save/save.h"
#include "widgets/afterpaint.h"
#include "widgets/icons.h"
#include "widgets/opendialogs.h"

#include <QClipboard>
#include <QCloseEvent>
#include <QDockWidget>
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QScreen>
#include <QStatusBar>
#include <QTabBar>
#include <QToolBar>
#include <QWindow>
#include <malloc.h>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {
const QString kUi = u"Ui"_s;      // the section of the settings that keeps the user's arrangement
constexpr int kLayoutVersion = 2; // counts up when a stored layout no longer fits

// Says for a moment how to leave the full screen.
QLabel* ShowFullScreenHint(QWidget* window)
{
    auto* hint = new QLabel(glossan_string("ids_leavefullscreen"), window);
    const int space = hint->fontMetrics().height();
    hint->setAutoFillBackground(true);
    hint->setFrameShape(QFrame::StyledPanel);
    hint->setMargin(space);
    hint->adjustSize();
    hint->move((window->screen()->size().width() - hint->width()) / 2, space * 6);
    hint->show();
    QTimer::singleShot(3000, hint, &QObject::deleteLater);
    return hint;
}

// Some window managers keep a floating pane or toolbar behind the window if it was there first. And they may lose one
// that goes and comes back at once.
void HoldBack(QMainWindow& window, bool held)
{
    for (QWidget* part : window.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (qobject_cast<QDockWidget*>(part) || qobject_cast<QToolBar*>(part)) {
            part->setAttribute(Qt::WA_DontShowOnScreen, held);
            part->setAttribute(Qt::WA_ShowWithoutActivating); // it would take the keys whenever it comes back
        }
}

// Moves a window onto the screen, below which it leaves room for a title, and makes it smaller where it doesn't fit:
// its stored place may be that of a larger screen.
void MoveOntoScreen(QWidget& window, int titleHeight = 0)
{
    QRect place = window.geometry();
    const QScreen* there = QGuiApplication::screenAt(place.center());
    const QRect room =
        (there ? there : QGuiApplication::primaryScreen())->availableGeometry().adjusted(0, titleHeight, 0, 0);
    place.setSize(place.size().boundedTo(room.size()));
    place.moveTo(std::clamp(place.left(), room.left(), room.right() + 1 - place.width()),
                 std::clamp(place.top(), room.top(), room.bottom() + 1 - place.height()));
    if (place != window.geometry()) window.setGeometry(place);
}
} // namespace

CMainFrame::CMainFrame(Services& services, Naming& naming, const CommandTable& commands)
    : m_services(services), m_naming(naming), m_commands(commands), m_recent(services.profile),
      m_opener(std::make_unique<Opener>(*this, commands, m_recent)),
      m_startPage(new CStartPage(services.edition, m_recent)), m_area(new CWindowArea(m_startPage, this)),
      m_bars(new CommandBars(*this, *this, commands,
                             [this] {
                                 ChildWindow* window = m_area->Active();
                                 return Target{*this, window, window ? window->View() : nullptr};
                             })),
      m_fields(new StatusFields(commands, *this)), m_panes(*this, *this, commands)
{
    setCentralWidget(m_area);
    statusBar()->addPermanentWidget(m_fields, 1);
    setAcceptDrops(true);
    m_startPage->AddCommand(m_bars->ActionOf(kOpenImageCommand));
    connect(m_startPage, &CStartPage::FileRequested, this, [this](const QString& path) { OpenPath(path); });
    connect(m_area, &CWindowArea::ActiveChanged, this, &CMainFrame::UpdateCommandUi);
    connect(m_area, &CWindowArea::ActiveChanged, this, [this] { m_panes.Follow(KindInFront()); });
    connect(m_area, &CWindowArea::Closed, &Events(), &ShellEvents::WindowClosed);
    // The C library would keep what closed images have held, many times of what is in use.
    m_trimTimer.setSingleShot(true);
    m_trimTimer.callOnTimeout([] { malloc_trim(0); });
    connect(m_area, &CWindowArea::Closed, this, [this] { m_trimTimer.start(std::chrono::seconds(1)); });
    connect(m_area, &CWindowArea::Closed, this, &CMainFrame::UncoverPane);
    connect(m_area, &CWindowArea::TabMenuRequested, this, &CMainFrame::ShowTabMenu);
    // Behind the tab of another pane, a field would keep the keys, and change what can't be seen.
    connect(this, &QMainWindow::tabifiedDockWidgetActivated, this, [this](QDockWidget* front) {
        if (m_panes.IsCovered(focusWidget())) front->setFocus();
    });
    connect(m_bars, &CommandBars::Triggered, this, &CMainFrame::UpdateCommandUi);
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &CMainFrame::UpdateCommandUi);
    RestoreLayout();
    UpdateUi();
}

CMainFrame::~CMainFrame()
{
    KeepState();   // where it goes to is gone when the fields are deleted
    delete m_area; // the child windows use this object up to their end
}

CScopeView* CMainFrame::OpenImageWindow(NewImage image)
{
    const bool activate = image.activate;
    auto* frame = new CImageFrame(*this, std::move(image));
    CreateChildFrame(frame, activate);
    return frame->View();
}

void CMainFrame::CreateChildFrame(ChildWindow* window, bool activate)
{
    connect(window, &ChildWindow::TitleChanged, this, &CMainFrame::UpdateCommandUi);
    connect(window, &ChildWindow::StateChanged, this, &CMainFrame::UpdateCommandUi);
    if (CScopeView* view = window->View())
        connect(view, &CScopeView::ContextMenuRequested, this, [this, window, view](QPoint global) {
            QMenu menu(this);
            FillMenu(menu, m_commands, "edit", {*this, window, view});
            menu.exec(global);
        });
    if (CScopeView* view = window->View())
        for (const LayerRow& row : m_commands.Layers())
            if (row.windows.Has(window->Kind())) row.attach(*this, *view);
    m_area->Add(window, activate);
    emit Events().WindowOpened(window);
}

void CMainFrame::Activate(ChildWindow* window)
{
    m_area->Activate(window);
}

bool CMainFrame::CloseWindow(ChildWindow* window)
{
    return m_area->Close(window);
}

bool CMainFrame::MayClose(const QList<ChildWindow*>& windows)
{
    QList<CScopeView*> views;
    for (ChildWindow* window : windows) {
        CScopeView* view = window->View();
        if (view ? !view->MayClose() : !window->CanClose()) return false;
        if (view) views += view;
    }
    return ConfirmClose(*this, views);
}

bool CMainFrame::MayEndSession()
{
    const QScopedValueRollback ending(isSessionEnding, true);
    m_agreed.clear(); // the session may end while the question is open
    const QList<ChildWindow*> asked = Windows();
    bool may = false;
    Guarded([&] { may = MayClose(asked); });
    if (!may) return false;
    m_agreed = {asked.begin(), asked.end()};
    m_hasUnaskedEnd = false;
    qApp->installEventFilter(this);
    return true;
}

// GNOME, MATE and Cinnamon tell it once when a logout ends that the user was asked about, and twice when it asks
// nothing: that is another one, and the first was called off. Other desktops always ask.
void CMainFrame::OnUnaskedEnd()
{
    if (std::exchange(m_hasUnaskedEnd, true)) ForgetAgreed();
}

void CMainFrame::CloseAgreed()
{
    CloseNow({m_agreed.begin(), m_agreed.end()});
}

// Whoever works on after a logout was called off agrees to nothing any more.
bool CMainFrame::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::KeyPress || type == QEvent::MouseButtonPress || type == QEvent::Wheel) ForgetAgreed();
    return false;
}

void CMainFrame::ForgetAgreed()
{
    m_agreed.clear();
    qApp->removeEventFilter(this);
}

// A live session goes before its camera, whose end would bring its result into a window of its own.
void CMainFrame::CloseNow(const QList<ChildWindow*>& windows)
{
    for (ChildWindow* window : windows | std::views::reverse)
        if (Windows().contains(window)) m_area->CloseNow(window); // a comparison goes with its images
}

bool CMainFrame::CloseWindows(const QList<ChildWindow*>& windows)
{
    if (!MayClose(windows)) return false;
    CloseNow(windows);
    // One whose own question is still open closes only when that is answered.
    return std::ranges::none_of(windows, [this](ChildWindow* window) { return Windows().contains(window); });
}

ChildWindow* CMainFrame::ActiveWindow()
{
    return m_area->Active();
}

QList<ChildWindow*> CMainFrame::Windows()
{
    return m_area->Windows();
}

void CMainFrame::ActivateNext(int step)
{
    m_area->ActivateNext(step);
}

void CMainFrame::FocusNextPane(int step)
{
    ChildWindow* window = m_area->Active();
    QWidgetList parts = m_panes.InFront();
    parts.prepend(window ? window : m_area->currentWidget());
    const auto hasFocus = [](const QWidget* part) { return part->isAncestorOf(QApplication::focusWidget()); };
    const auto now = std::ranges::find_if(parts, hasFocus) - parts.begin(); // none: as if it were before the first
    const auto count = parts.size();
    QWidget* part = parts[now == count ? 0 : (now + step + count) % count];
    GiveFocusTo(*part);
    if (part == window && window->View()) ShowNotice(*this, glossan_string("ids_pointbykeys"));
}

void CMainFrame::ComeToFront()
{
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    // Desktops keep a window back that has heard nothing since the user clicked elsewhere, such as on the file to open.
    // Setting any property of the window brings it an event.
    windowHandle()->setTitle(windowHandle()->title());
    QTimer::singleShot(std::chrono::milliseconds(50), this, [this] { activateWindow(); });
}

// Opens files from other programs once no dialog is open. A dialog is about the picture behind it: a new window in
// front would be taken for the picture that is being changed or saved.
void CMainFrame::OpenFromOutside(const QStringList& files)
{
    WhenNoDialogIsOpen(this, [this, files] {
        for (const QString& file : files)
            OpenPath(file);
        return true;
    });
}

// Not as Qt does it, which also goes where nothing is to be seen: behind other windows and panes.
bool CMainFrame::focusNextPrevChild(bool next)
{
    QWidget* const start = focusWidget() ? focusWidget() : this;
    const auto step = next ? &QWidget::nextInFocusChain : &QWidget::previousInFocusChain;
    for (QWidget* field = (start->*step)(); field != start; field = (field->*step)()) {
        if (field->window() != this || !TakesTab(*field) || m_area->IsCovered(field) || m_panes.IsCovered(field))
            continue;
        GiveFocus(*field, next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return true;
    }
    return false;
}

void CMainFrame::SetStatusText(int field, const QString& text)
{
    m_fields->SetText(field, text);
}

void CMainFrame::SetStatusProgress(int field, const QString& text, int percent)
{
    m_fields->SetText(field, text, percent);
}

// Posts one update for all changes of the current event.
void CMainFrame::UpdateCommandUi()
{
    if (std::exchange(m_updateAsked, true)) return;
    QMetaObject::invokeMethod(
        this, [this] { Guarded([this] { UpdateUi(); }); }, Qt::QueuedConnection);
}

void CMainFrame::UpdateUi()
{
    m_updateAsked = false;
    ChildWindow* window = m_area->Active();
    // Qt adds the program's name to that of a window, and would also show it alone, but not to screen readers.
    setWindowTitle(window ? window->windowTitle() : QGuiApplication::applicationDisplayName());
    setWindowModified(window && window->isWindowModified());
    m_bars->Update();
    m_fields->Update({*this, window, window ? window->View() : nullptr});
}

void CMainFrame::ShowTabMenu(ChildWindow* window, QPoint global)
{
    QMenu menu(this);
    FillMenu(menu, m_commands, "tab", {*this, window, window->View()});
    menu.exec(global);
}

void CMainFrame::RestoreLayout()
{
    Profile& profile = m_services.profile;
    resize(screen()->availableSize() * 0.8);
    ShowPane(CCameraPane::kId); // at the first start: that is where the work begins
    m_defaultLayout = saveState(kLayoutVersion);
    HoldBack(*this, true);
    // In this order. For a window that is already marked as maximized, Qt 6.4 keeps the layout and puts it in again at
    // each resize, also in the middle of applying it: with tabbed panes it then reads freed memory.
    RestorePanes(profile.GetProfileBinary(kUi, u"Layout"_s));
    // Nothing is counted yet: if that pane is in front, it gives way to new measurements.
    m_panes.SetCovered(CCountResultPane::kId, CMeasurementPane::kId);
    m_hasPlace = restoreGeometry(profile.GetProfileBinary(kUi, u"Geometry"_s)); // not one of a much larger screen
}

void CMainFrame::RestorePanes(const QByteArray& layout)
{
    m_panes.ComeBack(); // or one that isn't in this layout would do so later
    restoreState(layout, kLayoutVersion);
    m_panes.Follow(KindInFront());
    UncoverPane();
}

void CMainFrame::RestoreDefaultLayout()
{
    RestorePanes(m_defaultLayout);
    // It was stored before anything had its size. This is what Qt gives them at the first start.
    QDockWidget* camera = findChild<QDockWidget*>(u"pane%1"_s.arg(CCameraPane::kId));
    int width = camera->sizeHint().width();
    for (const QDockWidget* neighbour : tabifiedDockWidgets(camera))
        width = std::max(width, neighbour->sizeHint().width());
    for (const QTabBar* tabs : findChildren<QTabBar*>(Qt::FindDirectChildrenOnly))
        width = std::max(width, tabs->sizeHint().width());
    resizeDocks({camera}, {width}, Qt::Horizontal);
}

// The folders pane came to the front with the browser: when the browser closes, the pane that it covered comes back.
void CMainFrame::UncoverPane()
{
    const auto isBrowser = [](const ChildWindow* window) { return window->Kind() == WindowKind::Browser; };
    if (std::ranges::none_of(Windows(), isBrowser)) m_panes.Uncover(CFoldersPane::kId);
}

WindowKind CMainFrame::KindInFront() const
{
    return m_area->Active() ? m_area->Active()->Kind() : WindowKind::None;
}

void CMainFrame::ShowAtStart()
{
    constexpr int kSmallScreenHeight = 900; // the picture needs all of such a screen
    const bool fillsScreen = !m_hasPlace && screen()->availableSize().height() < kSmallScreenHeight;
    if (m_hasPlace && !isMaximized()) MoveOntoScreen(*this, style()->pixelMetric(QStyle::PM_TitleBarHeight));
    fillsScreen ? showMaximized() : show();
    if (isMaximized()) new AfterPaint(this, [this] { showMaximized(); }); // GNOME only takes it then
    for (QWidget* each : findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (!each->isWindow() || each->isHidden()) continue;
        MoveOntoScreen(*each);
        each->hide(); // it was held back
        each->show();
    }
}

void CMainFrame::KeepState()
{
    if (isVisible()) { // else it has been closed, and was stored then
        if (isFullScreen()) RestorePanes(m_services.profile.GetProfileBinary(kUi, u"Layout"_s));
        m_panes.Uncover(CFoldersPane::kId); // the browser goes
        SaveLayout();
    }
    if (QWidget* field = QApplication::focusWidget()) field->clearFocus();
}

void CMainFrame::SaveLayout()
{
    Profile& profile = m_services.profile;
    m_panes.ComeBack();
    if (!isFullScreen()) profile.WriteProfileBinary(kUi, u"Geometry"_s, saveGeometry()); // else it was stored before
    profile.WriteProfileBinary(kUi, u"Layout"_s, saveState(kLayoutVersion));
}

// The whole screen for the picture: only the tabs and what is in them stay.
void CMainFrame::SetFullScreen(bool on)
{
    if (on == isFullScreen()) return;
    if (on) {
        SaveLayout();
        for (QDockWidget* dock : findChildren<QDockWidget*>())
            dock->hide();
        for (QToolBar* bar : findChildren<QToolBar*>(Qt::FindDirectChildrenOnly))
            bar->hide();
    } else {
        RestorePanes(m_services.profile.GetProfileBinary(kUi, u"Layout"_s));
    }
    menuBar()->setMaximumHeight(on ? 0 : QWIDGETSIZE_MAX); // its letters work only while it isn't hidden
    statusBar()->setVisible(!on);
    setWindowState(windowState() ^ Qt::WindowFullScreen);
    delete m_fullScreenHint;
    if (on) m_fullScreenHint = ShowFullScreenHint(this);
    UpdateCommandUi();
}

void CMainFrame::showEvent(QShowEvent*)
{
    HoldBack(*this, false);
    m_panes.Follow(KindInFront());
}

void CMainFrame::closeEvent(QCloseEvent* event)
{
    event->ignore();
    Guarded([&] {
        while (!Windows().isEmpty()) // more may open while the user is asked
            if (!CloseWindows(Windows())) return;
        KeepState();
        event->accept();
    });
}

void CMainFrame::keyPressEvent(QKeyEvent* event)
{
    // What is in front had no use for it.
    if (event->key() == Qt::Key_Escape && isFullScreen())
        SetFullScreen(false);
    else
        QMainWindow::keyPressEvent(event);
}

void CMainFrame::dragEnterEvent(QDragEnterEvent* event)
{
    if (DroppedFiles(*event->mimeData()).isEmpty()) return;
    event->setDropAction(Qt::CopyAction); // after a move, the other program would delete its file
    event->accept();
}

void CMainFrame::dropEvent(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    Guarded([&] { OpenFromOutside(DroppedFiles(*event->mimeData())); });
}
