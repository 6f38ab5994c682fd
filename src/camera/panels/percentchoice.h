#pragma once

#include "capture/live/livecamera.h"

#include <QWidget>

class QButtonGroup;
class CNumEdit;

// A camera option with several modes, the last of which takes a percentage.
struct PercentModes {
    CameraOptionCode option; // the mode's index; for the last mode the scaled percentage
    QStringList names;
    int parts;       // camera units per percent
    IntSetting last; // keeps the percentage while another mode is chosen
};

class CPercentChoice : public QWidget {
    Q_OBJECT
public:
    CPercentChoice(LiveCamera& camera, Profile& profile, PercentModes modes, QWidget* parent = nullptr);
    void ShowValue();

private:
    int LastMode() const { return int(m_modes.names.size()) - 1; }
    void Put();

    LiveCamera& m_camera;
    Profile& m_profile;
    const PercentModes m_modes;
    QButtonGroup* m_buttons;
    CNumEdit* m_percent;
};
