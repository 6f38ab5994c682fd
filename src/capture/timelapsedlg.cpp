#include "capture/timelapsedlg.h"

#include "platform/glossan/glossan.h"
#include "view/shell.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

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

const Keys& KeysOf(Shell& shell)
{
    return shell.GetServices().Astronomy() ? kAstronomy : kMicroscope;
}

} // namespace

CTimelapseDlg::CTimelapseDlg(Shell& shell) : CBatchSaveDlg(shell), m_shell(shell)
{
    setWindowTitle(u"Time-lapse"_s);
    AddRows();
    ShowValues();
    connect(m_everyInterval, &QRadioButton::toggled, m_interval, &QWidget::setEnabled);
    connect(m_limited, &QCheckBox::toggled, m_shots, &QWidget::setEnabled);
    glossan_dialog(this, "IDD_AUTO");
}

void CTimelapseDlg::AddRows()
{
    auto* form = static_cast<QFormLayout*>(layout());
    m_everyInterval = new QRadioButton(u"One image &every:"_s);
    m_interval = new QSpinBox;
    m_interval->setSuffix(u" s"_s);
    m_everyFrame = new QRadioButton(u"Every frame of the &camera"_s);
    m_limited = new QCheckBox(u"N&umber of images:"_s);
    m_shots = new QSpinBox;
    form->insertRow(0, m_everyInterval, m_interval);
    form->insertRow(1, m_everyFrame);
    form->insertRow(2, m_limited, m_shots);
    findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->setText(u"&Start"_s);
}

void CTimelapseDlg::ShowValues()
{
    const Profile& profile = m_shell.GetServices().profile;
    const Keys& keys = KeysOf(m_shell);
    const bool everyFrame = profile.Get(keys.everyFrame), limited = profile.Get(keys.limited);
    m_everyFrame->setChecked(everyFrame);
    m_everyInterval->setChecked(!everyFrame);
    m_limited->setChecked(limited);
    m_interval->setRange(keys.interval.min, keys.interval.max);
    m_interval->setValue(profile.Get(keys.interval));
    m_interval->setEnabled(!everyFrame);
    m_shots->setRange(keys.shots.min, keys.shots.max);
    m_shots->setValue(profile.Get(keys.shots));
    m_shots->setEnabled(limited);
    (everyFrame ? static_cast<QWidget*>(m_everyFrame) : m_interval)->setFocus();
}

void CTimelapseDlg::accept()
{
    Profile& profile = m_shell.GetServices().profile;
    const Keys& keys = KeysOf(m_shell);
    profile.Set(keys.everyFrame, m_everyFrame->isChecked());
    profile.Set(keys.limited, m_limited->isChecked());
    profile.Set(keys.interval, m_interval->value());
    profile.Set(keys.shots, m_shots->value());
    CBatchSaveDlg::accept();
}

TimeLapseSettings CTimelapseDlg::Settings() const
{
    return {.everyFrame = m_everyFrame->isChecked(),
            .interval = m_interval->value(),
            .shots = m_limited->isChecked() ? m_shots->value() : 0};
}
