#pragma once

#include "capture/live/livecamera.h"

#include <QWidget>

class QGridLayout;
class QSlider;

// A setting of the camera as a slider below a line of texts. Moving the slider sets it at once.
class CSliderRow : public QWidget {
    Q_OBJECT
public:
    void ShowValue(); // reads value and range anew; a slider that is held stays where it is

protected:
    CSliderRow(LiveCamera& camera, CameraOptionCode option, QWidget* parent = nullptr);
    QGridLayout* LayOut(const QWidgetList& texts); // call it once; each text gets a column

    virtual void ShowTexts() = 0;
    virtual void ShowPosition() = 0; // the slider's signals are blocked meanwhile
    virtual OptionValue FromPosition(int position) const { return position; }

    LiveCamera& m_camera;
    const CameraOptionCode m_option;
    QSlider* const m_slider;
};
