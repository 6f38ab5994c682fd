#pragma once

#include "base/imageinfo.h"
#include "base/packeddib.h"
#include "base/services.h"
#include "view/childwindow.h"
#include "view/zoom.h"

#include <QList>
#include <QPointF>
#include <QString>
#include <QTimer>
#include <optional>

class CommandTable;
class CScopeView;
struct Naming;

// Which image view is in front; none while another kind of window is. The image windows tell it when they are
// activated, the panes beside them follow it.
class FrontView : public QObject {
    Q_OBJECT
public:
    CScopeView* Get() const { return m_view; }
    void Set(CScopeView* view);

signals:
    void Changed(CScopeView* view);

private:
    CScopeView* m_view = nullptr;
};

// The unit in which rulers and the automatic grid count on images that know their scale. Whoever keeps the units sets
// it.
class RulerUnit : public QObject {
    Q_OBJECT
public:
    double Factor() const { return m_factor; } // units in a metre; 0: all images in pixels
    const QString& Name() const { return m_name; }
    const QString& Gap() const { return m_gap; } // between a number and the name
    void Set(double factor, const QString& name, bool spaced = false);

signals:
    void Changed();

private:
    double m_factor = 0;
    QString m_name, m_gap;
};

// What happens in the program as a whole.
class ShellEvents : public QObject {
    Q_OBJECT
signals:
    void WindowOpened(ChildWindow* window); // it is in Windows() and has its layers
    void WindowClosed(ChildWindow* window); // it has left Windows(), but isn't deleted yet
    void PreferencesChanged();              // the profile holds the new values
    void RescueBegins();                    // of unsaved images: what the user has not decided about yet is taken back
};

// The state of ShowNotice.
struct StatusNotice {
    QString file; // that the notice names
    QTimer expiry;
};

// A picture that is to open in a window of its own.
struct NewImage {
    PackedDib image;
    ImageInfo info;
    QString path;  // the file it came from; empty for a new picture
    QString title; // of a picture without file; empty: an untitled number
    double scale = 0;
    bool unsaved = true; // closing asks whether to save it
    std::optional<Zoom> zoom;
    std::optional<QPointF> centre; // the point that the view shows in its middle, at this zoom
    bool activate = true;
};

// What a window asks of the program around it. The main frame is one; tests bring a small one of their own.
class Shell {
public:
    Shell();
    virtual ~Shell() = default;

    virtual Services& GetServices() = 0;
    virtual Naming& GetNaming() = 0;
    virtual QWidget* Window() = 0; // parent of dialogs

    virtual void OpenPath(const QString& pathOrUrl) = 0; // shows the window that has it already, or opens one
    virtual CScopeView* OpenImageWindow(NewImage image) = 0;
    virtual void CreateChildFrame(ChildWindow* window, bool activate = true) = 0; // the shell owns it from then on
    virtual void Activate(ChildWindow* window) = 0;
    virtual bool CloseWindow(ChildWindow* window) = 0; // false: the user or the window refused
    virtual ChildWindow* ActiveWindow() = 0;
    virtual QList<ChildWindow*> Windows() = 0; // in opening order

    virtual void ShowPane(int id) = 0;
    virtual void PinPane(int /*id*/) {} // shows it if auto-hidden, or covered by ShowPane; if the user closed it, not
    virtual void SetStatusText(int field, const QString& text) = 0;
    virtual void SetStatusProgress(int field, const QString& text, int /*percent*/) { SetStatusText(field, text); }
    virtual void UpdateCommandUi() = 0; // states of commands and status fields may have changed
    virtual void AddRecentFile(const QString& path) = 0;

    ChildWindow* WindowOf(const CScopeView* view); // null once it has closed, also before it is deleted
    QList<CScopeView*> OpenViewList();             // the image views but the live one, in opening order
    ShellEvents& Events() { return m_events; }
    FrontView& GetFrontView() { return m_frontView; }
    RulerUnit& GetRulerUnit() { return m_rulerUnit; }
    StatusNotice& GetNotice() { return m_notice; }

    bool isSessionEnding = false; // the desktop waits for the user's answers

private:
    ShellEvents m_events;
    FrontView m_frontView;
    RulerUnit m_rulerUnit;
    StatusNotice m_notice;
};
