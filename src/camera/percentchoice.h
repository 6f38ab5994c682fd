#pragma once

#include "capture/live/livecamera.h"

#include <QWidget>

class QButtonGroup;
class QSpinBox;

// A setting of the camera that is one of several ways. The last way comes with a percentage.
struct PercentWays {
    CameraOption option; // 0 for the first way and so on; for the last the percentage in parts
    QStringList names;
    int parts;       // of a per cent, that the camera counts
    IntSetting last; // keeps the percentage while another way is chosen
};

class CPercentChoice : public QWidget {
    Q_OBJECT
public:
    CPercentChoice(LiveCamera& camera, Profile& profile, PercentWays ways, QWidget* parent = nullptr);
    void ShowValue();

private:
    int LastWay() const { return int(m_ways.names.size()) - 1; }
    void Put();

    LiveCamera& m_camera;
    Profile& m_profile;
    const PercentWays m_ways;
    QButtonGroup* m_buttons;
    QSpinBox* m_percent;
};
