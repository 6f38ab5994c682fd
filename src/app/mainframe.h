#pragma once

#include "app/dockpanes.h"
#include "app/opener.h"
#include "app/recentfiles.h"
#include "app/statusfields.h"
#include "view/shell.h"

#include <QMainWindow>
#include <QTimer>
#include <map>

class CommandBars;
class CStartPage;
class CWindowArea;

// The main window: puts the commands, fields and panes of all folders around the child windows, and does for them what
// a Shell does.
class CMainFrame : public QMainWindow, public Shell {
    Q_OBJECT
public:
    // The table is complete and outlives the window.
    CMainFrame(Services& services, Naming& naming, const CommandTable& commands);
    ~CMainFrame() override;

    Services& GetServices() override { return m_services; }
    Naming& GetNaming() override { return m_naming; }
    QWidget* Window() override { return this; }
    void OpenPath(const QString& pathOrUrl) override { m_opener->Open(pathOrUrl); }
    CScopeView* OpenImageWindow(NewImage image) override;
    void CreateChildFrame(ChildWindow* window, bool activate = true) override;
    void Activate(ChildWindow* window) override;
    bool CloseWindow(ChildWindow* window) override;
    ChildWindow* ActiveWindow() override;
    QList<ChildWindow*> Windows() override;
    void ShowPane(int id) override { m_panes.Show(id); }
    void PinPane(int id) override { m_panes.Pin(id); }
    void SetStatusText(int field, const QString& text) override;
    void SetStatusProgress(int field, const QString& text, int percent) override;
    void UpdateCommandUi() override;
    void AddRecentFile(const QString& path) override { m_recent.Add(path); }

    // What the window's own commands do.
    const CommandTable& Commands() const { return m_commands; }
    RecentFiles& Recent() { return m_recent; }
    bool CloseWindows(const QList<ChildWindow*>& windows); // asks once for all; false: they stay
    bool MayEndSession();                                  // asks the same, and closes nothing yet
    void CloseAgreed();  // when it ends: what the user was asked about, unless he has gone on working since
    void ForgetAgreed(); // it doesn't end
    void OnUnaskedEnd(); // the desktop tells of it, and lets nobody ask
    void ActivateNext(int step);
    void FocusNextPane(int step); // the keys go to the next pane, or back to the window in front
    void SetFullScreen(bool on);
    void RestoreDefaultLayout(); // of the panes and toolbars, as at the first start
    void ShowAtStart();
    void ComeToFront();
    void OpenFromOutside(const QStringList& files); // such as those that another program hands over
    void KeepState();                               // at exit: stores the layout, and commits what is being typed

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    bool MayClose(const QList<ChildWindow*>& windows);
    void CloseNow(const QList<ChildWindow*>& windows);
    void RestoreLayout();
    void RestorePanes(const QByteArray& layout);
    void SaveLayout();
    void UncoverPane();
    WindowKind KindInFront() const;
    void UpdateUi();
    void ShowTabMenu(ChildWindow* window, QPoint global);

    Services& m_services;
    Naming& m_naming;
    const CommandTable& m_commands;
    RecentFiles m_recent;
    std::unique_ptr<Opener> m_opener;
    CStartPage* m_startPage;
    CWindowArea* m_area;
    CommandBars* m_bars;
    StatusFields* m_fields;
    DockPanes m_panes;
    QByteArray m_defaultLayout;
    bool m_hasPlace = false; // its position on this screen was stored
    bool m_updateAsked = false;
    QList<QPointer<ChildWindow>> m_agreed; // may close when the session ends
    bool m_hasUnaskedEnd = false;          // came since then
    QTimer m_trimTimer;                    // runs after a window has closed
    QPointer<QLabel> m_fullScreenHint;
};
