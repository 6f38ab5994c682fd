/*
 * Links a slider to one camera option in both directions: moves by the user go to the camera, and
 * ShowValue brings the camera's state back.
 */
#include "camera/sliderrow.h"

#include <QGridLayout>
#include <QSignalBlocker>
#include <QSlider>

CSliderRow::CSliderRow(LiveCamera& camera, CameraOptionCode option, QWidget* parent)
    : QWidget(parent), m_camera(camera), m_option(option), m_slider(new QSlider(Qt::Horizontal))
{
    connect(m_slider, &QSlider::valueChanged, this,
            [this](int position) { Guarded([&] { m_camera.Put(m_option, FromPosition(position)); }); });
    // Catches up on the position, which ShowValue leaves alone while the slider is held.
    connect(m_slider, &QSlider::sliderReleased, this, &CSliderRow::ShowValue);
}

QGridLayout* CSliderRow::LayOut(const QWidgetList& texts)
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(0);
    for (int column = 0; QWidget * text : texts)
        grid->addWidget(text, 0, column++);
    grid->addWidget(m_slider, 1, 0, 1, int(texts.size()));
    return grid;
}

void CSliderRow::ShowValue()
{
    ShowTexts();
    if (m_slider->isSliderDown()) return;
    // Without this, setting the position would send the value back to the camera.
    const QSignalBlocker blocker(m_slider);
    ShowPosition();
}
