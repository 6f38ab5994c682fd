/*
 * Controls the cooler with its target temperature, the fan and, in a panel of its own, the heater.
 * The camera counts temperatures in tenths of a degree Celsius, and DegreesText and ApplyTarget
 * convert to and from the unit in the preferences. A typed target waits for Apply or Return;
 * m_dirty marks that wait, lets the Apply button be used and keeps a target reported by the camera
 * from overwriting the text. UpdateEnabled derives the switch, the fields and the power display
 * from the camera each time.
 */
#include "base/text.h"
#include "camera/panels/register.h"
#include "camera/panels/sliderpanel.h"
#include "capture/live/settings.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

constexpr char kCoolingName[] = "IDD_CAMERACOOL";

// The thermo-electric cooler and its fan. A cooler that has no switch is always on.
class CCameraCoolDlg : public CSliderPanel {
public:
    CCameraCoolDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void DetachCamera() override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnPreferencesChanged() override { UpdateUnitLabel(); }

protected:
    void UpdateEnabled() override;

private:
    QGroupBox* MakeTecBox();
    bool IsCelsius() const { return GetShell().GetServices().profile.Get(CaptureSettings::kCentigrade); }
    bool CanSwitch() const { return Camera().Range(Cooling).has_value(); }
    QString DegreesText(OptionValue tenths) const;
    void UpdateUnitLabel();
    void ShowTarget();
    void ShowTecPower();
    void ApplyTarget();

    QRadioButton* m_on = new QRadioButton(u"On"_s);
    QRadioButton* m_off = new QRadioButton(u"Off"_s);
    QLabel* m_targetLabel = new QLabel;
    CNumEdit* m_target = MakeRealNumberEdit();
    QPushButton* m_apply = nullptr;
    QLabel* m_power = new QLabel;
    bool m_dirty = false; // a target was typed, and not applied
};

CCameraCoolDlg::CCameraCoolDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, kCoolingName)
{
    Layout()->addWidget(MakeTecBox());
    auto* fan = new QGroupBox(u"Fan"_s);
    QWidget* speed = AddScale(Fan, u"Off"_s, u"High"_s);
    // AddScale has already put the slider in the panel's layout, so it is taken out before the
    // fan's box gets it.
    Layout()->removeWidget(speed);
    (new QVBoxLayout(fan))->addWidget(speed);
    Layout()->addWidget(fan);
    Translate();
    // Needs the widgets of MakeTecBox: it goes on to UpdateEnabled, which uses m_apply, null until
    // then.
    UpdateUnitLabel();

    for (QRadioButton* button : {m_on, m_off})
        connect(button, &QRadioButton::clicked, this,
                [this] { Guarded([this] { Camera().Put(Cooling, m_on->isChecked()); }); });
    connect(m_target, &CNumEdit::TextEdited, this, [this] {
        m_dirty = true;
        UpdateEnabled();
    });
    connect(m_target->findChild<QLineEdit*>(), &QLineEdit::returnPressed, this,
            [this] { Guarded([this] { ApplyTarget(); }); });
}

QGroupBox* CCameraCoolDlg::MakeTecBox()
{
    auto* box = new QGroupBox(u"TEC"_s);
    auto* rows = new QVBoxLayout(box);
    const auto addRow = [rows](std::initializer_list<QWidget*> widgets) {
        auto* row = new QHBoxLayout;
        rows->addLayout(row);
        for (QWidget* widget : widgets)
            row->addWidget(widget, 1);
        return row;
    };
    addRow({m_on, m_off});
    addRow({m_targetLabel});
    m_apply = ::AddButton(*addRow({m_target}), "apply", u"Apply"_s, [this] { ApplyTarget(); });
    addRow({new QLabel(u"Power:"_s), m_power});
    m_power->setAlignment(Qt::AlignRight);
    m_power->setObjectName(u"power"_s);
    m_target->setObjectName(u"target"_s);
    m_target->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_targetLabel->setWordWrap(true);
    return box;
}

void CCameraCoolDlg::UpdateFromCamera()
{
    // Drops a target that was typed and not applied.
    ShowTarget();
    CSliderPanel::UpdateFromCamera();
}

void CCameraCoolDlg::DetachCamera()
{
    m_target->SetText({});
    m_power->clear();
}

void CCameraCoolDlg::OnOptionChanged(CameraOptionCode option)
{
    if (option == CoolingTarget && !m_dirty) ShowTarget();
    CSliderPanel::OnOptionChanged(option);
}

void CCameraCoolDlg::UpdateEnabled()
{
    // Without a switch the Tec flag decides, and both buttons are locked in that position.
    const bool isOn = CanSwitch() ? Camera().Get(Cooling) != 0 : Camera().Model().Has(CameraFlag::Tec);
    (isOn ? m_on : m_off)->setChecked(true);
    m_on->setEnabled(CanSwitch());
    m_off->setEnabled(CanSwitch());
    m_target->setEnabled(CanSwitch() && isOn);
    m_apply->setEnabled(CanSwitch() && isOn && m_dirty);
    ShowTecPower();
}

QString CCameraCoolDlg::DegreesText(OptionValue tenths) const
{
    const double celsius = double(tenths) / 10;
    return NumberToText(IsCelsius() ? celsius : celsius * 1.8 + 32, 1);
}

void CCameraCoolDlg::UpdateUnitLabel()
{
    QString text = Text(u"Target Temperature:"_s);
    // The unit goes before the colon; a translation without a colon shows none.
    if (const qsizetype colon = text.indexOf(u':'); colon >= 0)
        text.insert(colon, u"(%1)"_s.arg(glossan_string(IsCelsius() ? "ids_ucelsius" : "ids_ufahrenheit")));
    m_targetLabel->setText(text);
    // The target is rewritten too, since its number depends on the unit.
    ShowTarget();
    UpdateEnabled();
}

void CCameraCoolDlg::ShowTarget()
{
    m_target->SetText(CanSwitch() ? DegreesText(Camera().Get(CoolingTarget)) : QString());
    m_dirty = false;
}

void CCameraCoolDlg::ShowTecPower()
{
    // A cooler without a switch counts as running at full power, and without a cooler the field is
    // empty.
    if (!CanSwitch()) return m_power->setText(Camera().Model().Has(CameraFlag::Tec) ? u"100%"_s : QString());
    if (!Camera().Get(Cooling)) return m_power->setText(u"0%"_s);
    const OptionValue most = Camera().Range(CoolingPower).value_or(OptionRange()).max, now = Camera().Get(CoolingPower);
    // A reading of 30 with a greatest value of 120 shows 25 percent, and one above the greatest is
    // held at 100. If the greatest is under 1, which could also mean dividing by 0, or the reading
    // is negative, the old text stays.
    if (most >= 1 && now >= 0)
        m_power->setText(NumberToText(100 * double(std::min(now, most)) / double(most), 1) + u'%');
}

void CCameraCoolDlg::ApplyTarget()
{
    constexpr double kRounding = 1 + 1e-9; // 14 °F are -10 °C, not a hair less
    // Cleared before the checks: after the Put, the camera's report may then refresh the field,
    // and a refused target can't be applied by the button again until it is edited.
    m_dirty = false;
    m_apply->setEnabled(false);
    if (m_target->IsEmpty()) return;
    const double typed = m_target->Commit();
    // Cut to whole tenths towards zero: -7 °F is -216.67 tenths and becomes -216, or -21.6 °C. The
    // factor lifts a result such as -99.9999999999 over the whole number before the cut.
    const double tenths = std::trunc((IsCelsius() ? typed : (typed - 32) / 1.8) * 10 * kRounding);
    // Without a range from the camera, -50 to 40 °C apply.
    const OptionRange range = Camera().Range(CoolingTarget).value_or(OptionRange{-500, 400});
    if (tenths < double(range.min) || tenths > double(range.max)) {
        m_target->setFocus();
        m_target->selectAll();
        throw Failure("ids_tecoutofrange", {DegreesText(range.min), DegreesText(range.max)});
    }
    Camera().Put(CoolingTarget, OptionValue(tenths));
}

class CCameraHeatDlg : public CSliderPanel {
public:
    CCameraHeatDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, kCoolingName)
    {
        AddScale(Heat, u"Off"_s, u"High"_s);
    }
};

} // namespace

void RegisterCoolingPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Cool, MakePanel<CCameraCoolDlg>});
    table.Add({CameraPaneGroupId::Heat, MakePanel<CCameraHeatDlg>});
}
