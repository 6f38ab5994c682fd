#pragma once

#include "camera/optionspanel.h"

class QLabel;
class QSlider;

// What stands over the left end, the middle and the right end of a slider.
struct SliderCaptions {
    QString left, middle, right;
};

// A setting of the camera as a slider with captions, for numbers that nobody types. Its slider has the option's name.
class COptionSlider : public QWidget {
public:
    using Captions = std::function<SliderCaptions(OptionValue value, const OptionRange& range)>;
    COptionSlider(LiveCamera& camera, CameraOptionCode option, Captions captions);
    void ShowValue(); // a slider that is held stays where it is
    void ClearMiddle();

private:
    LiveCamera& m_camera;
    const CameraOptionCode m_option;
    const Captions m_captions;
    QLabel *m_left, *m_middle, *m_right;
    QSlider* m_slider;
};

// A panel that has such sliders.
class CSliderPanel : public COptionsPanel {
public:
    CSliderPanel(Shell& shell, LiveCamera& camera, const char* templateName);

protected:
    COptionSlider* AddSlider(CameraOptionCode option, COptionSlider::Captions captions);
    // With words at its ends, in place of numbers.
    COptionSlider* AddScale(CameraOptionCode option, const QString& low, const QString& high);
    QString Text(const QString& english) const;
    void Translate();

private:
    const char* const m_templateName;
};
