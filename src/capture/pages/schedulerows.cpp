#include "capture/pages/schedulerows.h"

#include "widgets/settingbox.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

struct Keys {
    BoolSetting everyFrame, limited;
    IntSetting interval, shots;
};
constexpr Keys kMicroscope{.everyFrame = {"Auto", "CaptureAll"},
                           .limited = {"Auto", "Limit", true},
                           .interval = {"Auto", "Slot", 6, 1, 86400},
                           .shots = {"Auto", "Times", 100, 1, 99999}};
constexpr Keys kAstronomy{.everyFrame = {"Autoastro", "AutoastroAll"},
                          .limited = {"Autoastro", "bAutoastroTimes", true},
                          .interval = {"Autoastro", "AutoastroInteval", 6, 1, 86400},
                          .shots = {"Autoastro", "AutoastroTimes", 100, 1, 99999}};

const Keys& KeysOf(const Services& services)
{
    return services.Astronomy() ? kAstronomy : kMicroscope;
}

} // namespace

TimeLapseSettings ReadTimeLapseSettings(const Services& services)
{
    const Profile& profile = services.profile;
    const Keys& keys = KeysOf(services);
    return {.everyFrame = profile.Get(keys.everyFrame),
            .interval = profile.Get(keys.interval),
            .shots = profile.Get(keys.limited) ? profile.Get(keys.shots) : 0};
}

ScheduleRows::ScheduleRows(QFormLayout* form, Services& services)
    : QObject(form->parentWidget()), m_services(services), m_everyFrame(new QRadioButton(u"&Capture every frame"_s)),
      m_interval(MakeSettingBox(services.profile, KeysOf(services).interval)),
      m_limited(new QCheckBox(u"Total &Images"_s)), m_shots(MakeSettingBox(services.profile, KeysOf(services).shots))
{
    auto* everyInterval = new QRadioButton(u"Time s&lot(second)"_s);
    everyInterval->setObjectName(u"everyInterval"_s);
    m_everyFrame->setObjectName(u"everyFrame"_s);
    m_limited->setObjectName(u"limited"_s);
    form->addRow(m_everyFrame);
    form->addRow(everyInterval, m_interval);
    form->addRow(m_limited, m_shots);

    const TimeLapseSettings settings = ReadTimeLapseSettings(services);
    (settings.everyFrame ? m_everyFrame : everyInterval)->setChecked(true);
    m_limited->setChecked(settings.shots > 0);
    EnableNumbers();

    connect(m_everyFrame, &QRadioButton::toggled, this, &ScheduleRows::Changed);
    connect(m_limited, &QCheckBox::toggled, this, &ScheduleRows::Changed);
    for (CNumEdit* number : {m_interval, m_shots}) {
        connect(number, &CNumEdit::ValueChanged, this, &ScheduleRows::Changed);
        connect(number, &CNumEdit::TextEdited, this, &ScheduleRows::Changed);
        if (services.Astronomy()) number->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
    }
    connect(this, &ScheduleRows::Changed, this, &ScheduleRows::EnableNumbers);
}

void ScheduleRows::EnableNumbers()
{
    m_interval->setEnabled(!m_everyFrame->isChecked());
    m_shots->setEnabled(m_limited->isChecked());
}

void ScheduleRows::Store() const
{
    Profile& profile = m_services.profile;
    const Keys& keys = KeysOf(m_services);
    profile.Set(keys.everyFrame, m_everyFrame->isChecked());
    profile.Set(keys.limited, m_limited->isChecked());
    if (!m_everyFrame->isChecked()) profile.Set(keys.interval, m_interval->GetInt());
    if (m_limited->isChecked()) profile.Set(keys.shots, m_shots->GetInt());
}
