/*
 * Shows one camera option as a column of radio buttons with a percentage box beside the last, and
 * writes what the user changes back. ShowValue takes the camera's value into the widgets, and Put
 * takes the widgets to the profile and the camera. One number carries both meanings: below the
 * last button's index it is a mode, from there on a percentage in parts.
 */
#include "camera/percentchoice.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QSpinBox>

using namespace Qt::StringLiterals;

CPercentChoice::CPercentChoice(LiveCamera& camera, Profile& profile, PercentModes modes, QWidget* parent)
    : QWidget(parent), m_camera(camera), m_profile(profile), m_modes(std::move(modes)),
      m_buttons(new QButtonGroup(this)), m_percent(new QSpinBox)
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    for (int mode = 0; mode <= LastMode(); ++mode) {
        auto* button = new QRadioButton(m_modes.names[mode]);
        m_buttons->addButton(button, mode);
        grid->addWidget(button, mode, 0);
    }
    m_percent->setRange(m_modes.last.min, m_modes.last.max);
    m_percent->setSuffix(u"%"_s);
    grid->addWidget(m_percent, LastMode(), 1);
    grid->setColumnStretch(2, 1);
    connect(m_buttons, &QButtonGroup::idClicked, this, &CPercentChoice::Put);
    connect(m_percent, &QSpinBox::valueChanged, this, &CPercentChoice::Put);
}

void CPercentChoice::ShowValue()
{
    // setValue would emit valueChanged and so call Put while the camera is still being shown. The
    // buttons need no blocker: idClicked isn't emitted by setChecked.
    const QSignalBlocker blocker(m_percent);
    const int value = m_camera.Get(m_modes.option);
    const bool isPercent = value >= LastMode();
    m_buttons->button(isPercent ? LastMode() : value)->setChecked(true);
    m_percent->setValue(isPercent ? value / m_modes.parts : m_profile.Get(m_modes.last));
    m_percent->setEnabled(isPercent);
}

void CPercentChoice::Put()
{
    Guarded([this] {
        const int mode = m_buttons->checkedId();
        m_profile.Set(m_modes.last, m_percent->value());
        // With three names and 10 parts, 50 % goes out as 500, which ShowValue takes for a
        // percentage because it is at least 2.
        m_camera.Put(m_modes.option, mode == LastMode() ? m_percent->value() * m_modes.parts : mode);
    });
}
