#pragma once

#include "camera/camerapanel.h"

#include <QScrollArea>
#include <map>

class CPanelGroup;
class QVBoxLayout;
class WheelFilter;

// The pane of the open camera: which one it is, and below that a group for each panel that fits it.
class CCameraPane : public QScrollArea {
    Q_OBJECT
public:
    static constexpr int kId = 407;
    CCameraPane(Shell& shell, LiveCamera& camera, const CommandTable& commands, const CameraPanelTable& panels,
                QWidget* parent = nullptr);
    QSize sizeHint() const override { return minimumSizeHint() * 1.1; }
    QSize minimumSizeHint() const override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    void OnBeforeShowPaneMenu(QMenu& menu);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Group {
        const PanelRow* row;
        CPanelGroup* box;
        CCameraBaseDlg* panel;
        bool isBound = false; // between its UpdateFromCamera and its DetachCamera
    };
    void ConnectCamera();
    Group& AddPanelGroup(const PanelRow& row);
    void SetCamera();
    bool UpdateCapabilityCache();
    void RebuildTaskGroups(bool collapse);
    void RestoreGroupStates(Group& group, bool reset);
    void Bind(Group& group);
    void Detach(Group& group);
    void DetachAll();
    void OnGroupsChanged(Group& group);
    void ShowAreas();
    void NotifyPanels(const std::function<void(CCameraBaseDlg&)>& notify);
    void EnablePanels(bool reset);
    void OnCameraEvent(const CameraEvent& event);
    void RunOnLiveWindow(CommandId command);
    void ApplyPreferencesToCameraPanels();

    Shell& m_shell;
    LiveCamera& m_camera;
    const CommandTable& m_commands;
    const CameraPanelTable& m_panels;
    CameraLayout m_layout; // of the open camera or, without one, of the last
    WheelFilter* m_wheel;
    QVBoxLayout* m_boxes;
    std::map<const PanelRow*, Group> m_groups; // all that were ever shown
    int m_neededWidth = 0;                     // by the panels
    std::vector<Group*> m_shown;               // from the top
    bool m_startsRecording = false;            // for the camera's button; the user may be asked for a name meanwhile
};
