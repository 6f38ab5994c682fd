#pragma once

#include "camera/camerapanel.h"

#include <QScrollArea>
#include <array>

class CPanelGroup;

// The pane of the open camera: which one it is, and below that a group for each panel that fits it.
class CCameraPane : public QScrollArea {
    Q_OBJECT
public:
    static constexpr int kId = 407;
    CCameraPane(Shell& shell, LiveCamera& camera, const CommandTable& commands, QWidget* parent = nullptr);
    QSize sizeHint() const override { return minimumSizeHint() * 1.1; }
    QSize minimumSizeHint() const override;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Group {
        const PanelRow& row;
        CPanelGroup* box;
        CCameraBaseDlg* panel = nullptr; // made when it is first seen
    };
    void AddPanelGroup(const PanelRow& row);
    void SetCamera();
    void RebuildTaskGroups();
    void ShowAreas();
    void ShowPanel(Group& group);
    void NotifyPanels(const std::function<void(CCameraBaseDlg&)>& notify);
    void ApplyPreferencesToCameraPanels();
    bool IsExpanded(const Group& group) const;

    Shell& m_shell;
    LiveCamera& m_camera;
    const CommandTable& m_commands;
    CameraLayout m_layout;            // of the open camera or, without one, of the last
    std::array<int, 3> m_preferences; // with which the panels were built
    QObject* m_wheel;                 // keeps it from changing settings
    std::vector<std::unique_ptr<Group>> m_groups;
};
