#include "camera/percentchoice.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QSpinBox>

using namespace Qt::StringLiterals;

CPercentChoice::CPercentChoice(LiveCamera& camera, Profile& profile, PercentWays ways, QWidget* parent)
    : QWidget(parent), m_camera(camera), m_profile(profile), m_ways(std::move(ways)), m_buttons(new QButtonGroup(this)),
      m_percent(new QSpinBox)
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    for (int way = 0; way <= LastWay(); ++way) {
        auto* button = new QRadioButton(m_ways.names[way]);
        m_buttons->addButton(button, way);
        grid->addWidget(button, way, 0);
    }
    m_percent->setRange(m_ways.last.min, m_ways.last.max);
    m_percent->setSuffix(u"%"_s);
    grid->addWidget(m_percent, LastWay(), 1);
    grid->setColumnStretch(2, 1);
    connect(m_buttons, &QButtonGroup::idClicked, this, &CPercentChoice::Put);
    connect(m_percent, &QSpinBox::valueChanged, this, &CPercentChoice::Put);
}

void CPercentChoice::ShowValue()
{
    const QSignalBlocker blocker(m_percent);
    const int value = m_camera.Get(m_ways.option);
    const bool isPercent = value >= LastWay();
    m_buttons->button(isPercent ? LastWay() : value)->setChecked(true);
    m_percent->setValue(isPercent ? value / m_ways.parts : m_profile.Get(m_ways.last));
    m_percent->setEnabled(isPercent);
}

void CPercentChoice::Put()
{
    Guarded([this] {
        const int way = m_buttons->checkedId();
        m_profile.Set(m_ways.last, m_percent->value());
        m_camera.Put(m_ways.option, way == LastWay() ? m_percent->value() * m_ways.parts : way);
    });
}
