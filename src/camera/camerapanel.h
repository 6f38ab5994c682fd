#pragma once

#include "camera/groups.h"
#include "capture/live/livecamera.h"
#include "view/commands.h"
#include "view/shell.h"

#include <QWidget>
#include <deque>
#include <functional>

// A panel of the camera pane. It shows the live camera and changes it, and keeps nothing of it. It is made when its
// group first appears and lives as long as the pane; it hears what follows while its group is there, collapsed or not.
class CCameraBaseDlg : public QWidget {
    Q_OBJECT
public:
    CCameraBaseDlg(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);

    // Shows the controls for such a camera. Called before anything else, also without a camera.
    virtual void Arrange(const CameraLayout&) {}

    // A camera was opened, or was open when the group appeared: read everything. A panel that needs no camera is also
    // called when there is none.
    virtual void UpdateFromCamera() = 0;
    // The camera is about to close, or the group is being removed: release its interfaces and taps.
    virtual void DetachCamera() {}

    // Called between UpdateFromCamera and DetachCamera.
    virtual void OnOptionChanged(CameraOptionCode) {} // whoever has changed it
    virtual void OnRangesChanged() {}
    virtual void OnGeometryChanged() {}
    virtual void OnStateChanged(bool /*set*/, uint32_t /*CameraStateBits*/) {}
    virtual void OnCameraEvent(const CameraEvent&) {}
    virtual void EnableControls(bool /*reset*/) { UpdateFromCamera(); } // many settings were loaded at once

    // Called at any time.
    virtual void OnGroupsChanged() {} // its group was collapsed or expanded: suspend costly work while it isn't visible
    virtual void OnPreferencesChanged() {}

    bool IsExpanded() const { return m_expanded; }

    void TakeKeysOf(QWidget& control); // and do nothing with them; Tab goes on behind the control

protected:
    Shell& GetShell() const { return m_shell; }
    LiveCamera& Camera() const { return m_camera; }
    // Locks a control that would disturb the work in progress; its tip says so, unless the camera lacks the feature
    // anyway.
    static void Lock(QWidget& control, bool locked, bool isAvailable = true);

    bool focusNextPrevChild(bool next) override;

private:
    friend class CCameraPane;
    Shell& m_shell;
    LiveCamera& m_camera;
    bool m_expanded = false;
};

// A part of the live picture that is marked there while a group is open and the camera goes by it.
struct PanelArea {
    CameraArea area;
    bool (*isUsed)(const LiveCamera&) = nullptr; // null: always
};

// Without this, a panel is disabled as a whole.
enum class PanelNeeds { Camera, CameraOrVideo, Nothing };

// One row makes a panel. Of several rows for one group, the last one that fits counts; a group without any isn't shown.
struct PanelRow {
    CameraPaneGroupId group;
    std::function<CCameraBaseDlg*(Shell&, LiveCamera&, const CommandTable&)> create;
    std::function<bool(const CameraLayout&)> fits = {}; // empty: wherever the group is
    std::optional<PanelArea> area = {};
    PanelNeeds needs = PanelNeeds::Camera;
    const char* title = nullptr; // "ids_" key in place of the group's
};

template <class Panel> CCameraBaseDlg* MakePanel(Shell& shell, LiveCamera& camera, const CommandTable&)
{
    return new Panel(shell, camera);
}

// The panels that the folders bring along.
class CameraPanelTable : public QObject {
    Q_OBJECT
public:
    void Add(PanelRow row) { m_rows.push_back(std::move(row)); }
    const PanelRow* Find(CameraPaneGroupId group, const CameraLayout& layout) const;

signals:
    void Changed(); // emit it when a row begins or ceases to fit

private:
    std::deque<PanelRow> m_rows;
};
