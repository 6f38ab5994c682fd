/*
 * Connects the schedule of a time-lapse with the profile, under separate keys for each edition.
 * ReadTimeLapseSettings takes the stored values, and AddScheduleRows builds the controls for the
 * same keys, both choosing them through KeysOf. Since reading goes to the profile and not to the
 * controls, it doesn't see edits that the SettingControls haven't stored yet.
 */
#include "capture/pages/schedulerows.h"

#include "widgets/settingcontrols.h"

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
// The strings are the names under which settings are stored. A changed spelling would lose the
// users' values.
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
    // No limit is expressed as 0 shots. With 100 stored, the result is 100 while the limit is on
    // and 0 while it is off, and the 100 stays in the profile.
    return {.everyFrame = profile.Get(keys.everyFrame),
            .interval = profile.Get(keys.interval),
            .shots = profile.Get(keys.limited) ? profile.Get(keys.shots) : 0};
}

void AddScheduleRows(QFormLayout* form, SettingControls& settings, const Services& services)
{
    const Keys& keys = KeysOf(services);
    auto *everyFrame = new QRadioButton(u"&Capture every frame"_s),
         *everyInterval = new QRadioButton(u"Time s&lot(second)"_s);
    QCheckBox* limited = settings.MakeCheck(u"Total &Images"_s, keys.limited);
    CNumEdit *interval = settings.MakeNumber(keys.interval), *shots = settings.MakeNumber(keys.shots);
    everyFrame->setObjectName(u"everyFrame"_s);
    everyInterval->setObjectName(u"everyInterval"_s);
    limited->setObjectName(u"limited"_s);
    form->addRow(everyFrame);
    form->addRow(everyInterval, interval);
    form->addRow(limited, shots);

    // Comes before Bind, because a stored false leaves everyFrame off and then neither button
    // would be on. The rows are already added, which gives both buttons the same parent and so
    // makes them exclude each other.
    everyInterval->setChecked(true);
    settings.Bind(everyFrame, keys.everyFrame);
    // Read after Bind, when the buttons have their final state. The connections below handle only
    // later changes.
    interval->setEnabled(everyInterval->isChecked());
    shots->setEnabled(limited->isChecked());
    QObject::connect(everyInterval, &QRadioButton::toggled, interval, &QWidget::setEnabled);
    QObject::connect(limited, &QCheckBox::toggled, shots, &QWidget::setEnabled);
    for (CNumEdit* number : {interval, shots})
        if (services.Astronomy()) number->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
}
