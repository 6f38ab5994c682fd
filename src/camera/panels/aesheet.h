#pragma once

#include "capture/live/livecamera.h"

#include <QDialog>
#include <map>

class QTabWidget;
class Shell;

// How auto exposure works and how far it may go. The camera follows at once; Cancel brings back what it had. The pages
// are those for which the camera has settings.
class CAeSheet : public QDialog {
    Q_OBJECT
public:
    CAeSheet(Shell& shell, LiveCamera& camera, QWidget* parent);
    void accept() override; // refuses invalid input
    void reject() override;

private:
    void PutDefaults();
    LiveCamera& m_camera;
    QTabWidget* m_tabs;
    std::map<CameraOptionCode, OptionValue> m_before;
};
