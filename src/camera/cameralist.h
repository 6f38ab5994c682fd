#pragma once

#include "capture/live/livecamera.h"

#include <QWidget>

class QMenu;
class QToolButton;
class QVBoxLayout;
class Shell;

// The cameras that can be opened, as a menu.
void FillCameraMenu(QMenu& menu, Shell& shell, LiveCamera& camera);

// The cameras that can be opened. A click opens one; beside the open one stands what closes it.
class CCameraList : public QWidget {
    Q_OBJECT
public:
    CCameraList(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);

private:
    struct Row {
        QWidget* widget;
        QToolButton* open;
        QToolButton* close;
    };
    void BuildCameraListGroup();
    Row MakeRow(const CameraDevice& device);
    void MarkOpen();

    Shell& m_shell;
    LiveCamera& m_camera;
    std::vector<CameraDevice> m_devices;
    std::vector<Row> m_rows; // as the devices
    QWidget* m_none;         // stands there without any
    QVBoxLayout* m_layout;
};
