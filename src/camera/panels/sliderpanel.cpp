#include "camera/panels/sliderpanel.h"

#include "platform/glossan/glossan.h"

#include <QGridLayout>
#include <QLabel>
#include <QSlider>

COptionSlider::COptionSlider(LiveCamera& camera, CameraOptionCode option, Captions captions)
    : m_camera(camera), m_option(option), m_captions(std::move(captions)), m_left(new QLabel), m_middle(new QLabel),
      m_right(new QLabel), m_slider(new QSlider(Qt::Horizontal))
{
    m_slider->setObjectName(QLatin1String(CameraOptionName(option)));
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(0);
    grid->addWidget(m_left, 0, 0);
    grid->addWidget(m_middle, 0, 1);
    grid->addWidget(m_right, 0, 2, Qt::AlignRight);
    grid->addWidget(m_slider, 1, 0, 1, 3);
    grid->setColumnStretch(0, 1);
    grid->setColumnStretch(2, 1);
    connect(m_slider, &QSlider::valueChanged, this,
            [this](int value) { Guarded([&] { m_camera.Put(m_option, value); }); });
    connect(m_slider, &QSlider::sliderReleased, this, &COptionSlider::ShowValue);
    ShowValue();
}

void COptionSlider::ShowValue()
{
    const OptionRange range = m_camera.Range(m_option).value_or(OptionRange());
    const bool isHeld = m_slider->isSliderDown();
    const OptionValue value = isHeld ? m_slider->value() : m_camera.Get(m_option);
    const SliderCaptions captions = m_captions(value, range);
    m_left->setText(captions.left);
    m_middle->setText(captions.middle);
    m_right->setText(captions.right);
    if (isHeld) return;
    const QSignalBlocker blocker(m_slider);
    m_slider->setRange(int(range.min), int(range.max));
    m_slider->setSingleStep(std::max(1, int(range.max - range.min) / 500));
    m_slider->setPageStep(std::max(1, int(range.max - range.min) / 10));
    m_slider->setValue(int(value));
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
