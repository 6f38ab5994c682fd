#include "camera/panels/percentchoice.h"

#include "widgets/numedit.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QRadioButton>
#include <QSignalBlocker>

using namespace Qt::StringLiterals;

CPercentChoice::CPercentChoice(LiveCamera& camera, Profile& profile, PercentModes modes, QWidget* parent)
    : QWidget(parent), m_camera(camera), m_profile(profile), m_modes(std::move(modes)),
      m_buttons(new QButtonGroup(this)),
      m_percent(new CNumEdit(m_modes.last.min, m_modes.last.max, CNumEdit::Policy::Refuse))
{
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    for (int mode = 0; mode <= LastMode(); ++mode) {
        auto* button = new QRadioButton(m_modes.names[mode]);
        button->setObjectName(m_modes.names[mode]);
        m_buttons->addButton(button, mode);
        grid->addWidget(button, mode, 0);
    }
    m_percent->setObjectName(QLatin1String(m_modes.last.name));
    m_percent->SetSuffix(u"%"_s);
    grid->addWidget(m_percent, LastMode(), 1);
    grid->setColumnStretch(2, 1);
    connect(m_buttons, &QButtonGroup::idClicked, this, &CPercentChoice::Put);
    connect(m_percent, &CNumEdit::ValueChanged, this, &CPercentChoice::Put);
}

void CPercentChoice::ShowValue()
{
    const QSignalBlocker blocker(m_percent);
    const int value = m_camera.Get(m_modes.option);
    const bool isPercent = value >= LastMode();
    m_buttons->button(isPercent ? LastMode() : value)->setChecked(true);
    const int percent = isPercent ? value / m_modes.parts : m_profile.Get(m_modes.last);
    if (!m_percent->hasFocus() || percent != m_percent->GetInt())
        m_percent->SetValue(percent); // else it was just typed
    m_percent->setEnabled(isPercent);
}

void CPercentChoice::Put()
{
    Guarded([this] {
        const int mode = m_buttons->checkedId();
        m_profile.Set(m_modes.last, m_percent->GetInt());
        m_camera.Put(m_modes.option, mode == LastMode() ? m_percent->GetInt() * m_modes.parts : mode);
    });
}
