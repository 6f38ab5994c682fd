#include "camera/panels/sliderpanel.h"

#include "platform/glossan/glossan.h"

#include <QGridLayout>
#include <QLabel>
#include <QSlider>

COptionSlider::COptionSlider(LiveCamera& camera, CameraOptionCode option, Captions captions)
    : CSliderRow(camera, option), m_captions(std::move(captions)), m_left(new QLabel), m_middle(new QLabel),
      m_right(new QLabel)
{
    m_slider->setObjectName(QLatin1String(CameraOptionName(option)));
    m_right->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    QGridLayout* grid = LayOut({m_left, m_middle, m_right});
    grid->setColumnStretch(0, 1);
    grid->setColumnStretch(2, 1);
    ShowValue();
}

void COptionSlider::ShowTexts()
{
    const OptionValue value = m_slider->isSliderDown() ? m_slider->value() : m_camera.Get(m_option);
    const SliderCaptions captions = m_captions(value, Range());
    m_left->setText(captions.left);
    m_middle->setText(captions.middle);
    m_right->setText(captions.right);
}

void COptionSlider::ShowPosition()
{
    const OptionRange range = Range();
    m_slider->setRange(int(range.min), int(range.max));
    m_slider->setSingleStep(std::max(1, int(range.max - range.min) / 500));
    m_slider->setPageStep(std::max(1, int(range.max - range.min) / 10));
    m_slider->setValue(int(m_camera.Get(m_option)));
}

void COptionSlider::ClearMiddle()
{
    m_middle->clear();
}

CSliderPanel::CSliderPanel(Shell& shell, LiveCamera& camera, const char* templateName)
    : COptionsPanel(shell, camera), m_templateName(templateName)
{
}

COptionSlider* CSliderPanel::AddSlider(CameraOptionCode option, COptionSlider::Captions captions)
{
    auto* slider = new COptionSlider(Camera(), option, std::move(captions));
    AddWidget(option, slider, [slider] { slider->ShowValue(); });
    return slider;
}

COptionSlider* CSliderPanel::AddScale(CameraOptionCode option, const QString& low, const QString& high)
{
    return AddSlider(option, [captions = SliderCaptions{Text(low), {}, Text(high)}](auto...) { return captions; });
}

QString CSliderPanel::Text(const QString& english) const
{
    return glossan_dlgtext(m_templateName, english);
}

void CSliderPanel::Translate()
{
    glossan_dialog(this, m_templateName);
}
