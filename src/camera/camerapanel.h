#pragma once

#include "camera/cameralayout.h"
#include "view/commands.h"
#include "view/shell.h"

#include <QWidget>
#include <functional>

// A panel of the camera pane. It shows the live camera and changes it, and keeps nothing of it: it is notified of every
// change and reads again.
class CCameraBaseDlg : public QWidget {
    Q_OBJECT
public:
    CCameraBaseDlg(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);

    // Shows the controls for the settings of such a camera. Called before anything else, also without a camera.
    virtual void Arrange(const CameraLayout&) {}
    // Reads everything anew: another camera, or other ranges. Not called while no camera is open.
    virtual void UpdateFromCamera() = 0;
    // One value changed, by whomever.
    virtual void OnOptionChanged(CameraOptionCode) { UpdateFromCamera(); }
    // A recording or a still began or ended.
    virtual void OnStateChanged() {}

protected:
    Shell& GetShell() const { return m_shell; }
    LiveCamera& Camera() const { return m_camera; }

private:
    Shell& m_shell;
    LiveCamera& m_camera;
};

// A part of the live picture that is marked there while a group is open and the camera goes by it.
struct PanelArea {
    CameraArea area;
    bool (*isUsed)(const LiveCamera&);
};

// One row makes a panel: the pane builds the groups from these, in their order, and shows those that fit the camera.
struct PanelRow {
    int id;            // settings keep by it whether the group is shown and open
    const char* key;   // by which the edition file hides the group; null: it can't
    const char* title; // "ids_" key
    const char* icon;
    std::function<bool(const CameraLayout&)> fits;
    std::function<CCameraBaseDlg*(Shell&, LiveCamera&, const CommandTable&)> create;
    std::optional<PanelArea> area = {};
    bool expandedByDefault = false;
};
const std::vector<PanelRow>& CameraPanels();
