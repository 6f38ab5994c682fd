#pragma once

#include "camera/optionspanel.h"

class QLabel;

// The texts over the left end, the middle and the right end of a slider.
struct SliderCaptions {
    QString left, middle, right;
};

// A setting of the camera as a slider with captions, for numbers that nobody types. Its slider has the option's name.
class COptionSlider : public CSliderRow {
public:
    using Captions = std::function<SliderCaptions(OptionValue value, const OptionRange& range)>;
    COptionSlider(LiveCamera& camera, CameraOptionCode option, Captions captions);
    void ClearMiddle();

private:
    OptionRange Range() const { return m_camera.Range(m_option).value_or(OptionRange()); }
    void ShowTexts() override;
    void ShowPosition() override;

    const Captions m_captions;
    QLabel *m_left, *m_middle, *m_right;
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
