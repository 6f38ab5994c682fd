#include "camera/optionspanel.h"
#include "camera/panels/family.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
constexpr BoolSetting kByGains{"Settings", "RGBGain"};
constexpr IntSetting kPeriod{"CameraWB", "AwbContinous", 1000, 100, 600'000};

const QString kContinuous = u"Continuous mode"_s;

enum Mode { Manual, GlobalAuto, InArea }; // values of AutoWhiteBalance

enum class Sliders { Temperature, TemperatureTint, RedBlue, RedGreenBlue };
enum class Automatic { None, Continuous, CheckBox, Modes };
enum class DefaultMode { Stays, Off, On, OfCamera }; // what Defaults does to the automatic

struct BalanceRules {
    std::vector<CameraDeviceType> types;
    Sliders sliders;
    Automatic automatic;
    bool balancesOnce; // with modes: only in the area
    bool locksSliders; // under the automatic
    DefaultMode defaultMode;
};

const std::vector<BalanceRules>& AllRules()
{
    using enum CameraDeviceType;
    using enum Sliders;
    using enum Automatic;
    using enum DefaultMode;
    static const std::vector<BalanceRules> rows{
        {{Standard, Trigger, TriggerStills, TriggerNoGain}, TemperatureTint, Continuous, true, false, Off},
        {{Network}, TemperatureTint, None, true, false, Stays},
        {{NetworkCheck}, TemperatureTint, CheckBox, false, true, Stays},
        {{NetworkGain}, RedGreenBlue, None, true, false, Stays},
        {{NetworkCheckGain}, RedGreenBlue, CheckBox, false, false, Stays},
        {{Network4K, His}, RedGreenBlue, Modes, false, true, OfCamera},
        {{Fbs, Nxp}, RedBlue, Modes, true, true, Stays},
        {{Sam}, RedGreenBlue, Modes, true, true, Stays},
        {{Uvc, UvcWithoutBalance}, Temperature, CheckBox, false, true, On},
        {{NetworkUvc}, Temperature, CheckBox, false, true, OfCamera},
    };
    return rows;
}

// How often the camera balances the colours while it does so by itself.
class CWbOptionDlg : public QDialog {
public:
    CWbOptionDlg(int period, QWidget* parent);
    int Period() const { return m_period->GetInt(); }

private:
    CNumEdit* m_period;
};

CWbOptionDlg::CWbOptionDlg(int period, QWidget* parent)
    : QDialog(parent), m_period(new CNumEdit(kPeriod.min, kPeriod.max, CNumEdit::Policy::Refuse))
{
    setWindowTitle(u"White Balance"_s);
    m_period->SetFailureKeys("ids_outofrange", "ids_inputv");
    m_period->findChild<QLineEdit*>()->setMaxLength(6);
    m_period->SetSuffix(u"ms"_s);
    m_period->SetValue(period);
    auto* group = new QGroupBox(kContinuous);
    (new QFormLayout(group))->addRow(u"Time interval:"_s, m_period);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(group);
    layout->addWidget(MakeOkCancel(this));
    glossan_dialog(this, "IDD_WBOPTION");
    setMinimumWidth(fontMetrics().averageCharWidth() * 45);
}

class CCameraWBBaseDlg : public COptionsPanel {
public:
    CCameraWBBaseDlg(Shell& shell, LiveCamera& camera, const BalanceRules& rules);

protected:
    void UpdateEnabled() override;
    void PutDefaults() override;

private:
    void AddSliders();
    void AddAutomatic();
    void AddButtons();
    bool IsUsable() const;
    void OnAutoWhiteBalance(bool on);
    void OnOptions();

    BalanceRules m_rules;
    std::vector<CameraOptionCode> m_values; // of the sliders
    QPushButton* m_once = nullptr;
    QPushButton* m_defaults = nullptr;
};

CCameraWBBaseDlg::CCameraWBBaseDlg(Shell& shell, LiveCamera& camera, const BalanceRules& rules)
    : COptionsPanel(shell, camera), m_rules(rules)
{
    const Services& services = shell.GetServices();
    const bool isSdk = rules.automatic == Automatic::Continuous;
    if (isSdk && (services.Astronomy() || services.profile.Get(kByGains))) m_rules.sliders = Sliders::RedGreenBlue;
    const bool hasTint = m_rules.sliders == Sliders::TemperatureTint;
    AddSliders();
    if (isSdk && hasTint)
        AddNote(u"Move the ROI (Marked by a red rectangle) to a pure white or gray object and click "
                "\"White Balance\" to establish the white balance for future video."_s);
    AddAutomatic();
    AddButtons();
    glossan_dialog(this, "IDD_CAMERAWB");
    if (hasTint && IsUsable()) Guarded([this] { PutDefaults(); }); // a camera that is open begins as the panel does
}

void CCameraWBBaseDlg::AddSliders()
{
    const auto add = [this](bool wanted, CameraOptionCode option, const QString& name, OptionRange fallback) {
        if (!wanted) return;
        AddValue(option, name)->SetFallback(fallback);
        m_values.push_back(option);
    };
    using enum Sliders;
    constexpr OptionRange kGain{-127, 127, 0};
    add(m_rules.sliders <= TemperatureTint, WhiteBalanceTemperature, u"Color Temperature:"_s, {2000, 15'000, 6503});
    add(m_rules.sliders == TemperatureTint, WhiteBalanceTint, u"Tint:"_s, {200, 2500, 1000});
    add(m_rules.sliders >= RedBlue, RedGain, u"Red:"_s, kGain);
    add(m_rules.sliders == RedGreenBlue, GreenGain, u"Green:"_s, kGain);
    add(m_rules.sliders >= RedBlue, BlueGain, u"Blue:"_s, kGain);
}

void CCameraWBBaseDlg::AddAutomatic()
{
    if (m_rules.automatic == Automatic::Modes) {
        AddChoice(AutoWhiteBalance, {{GlobalAuto, u"Global Auto"_s}, {Manual, u"Manual"_s}, {InArea, u"ROI"_s}});
    } else if (m_rules.automatic != Automatic::None) {
        AddSwitch(AutoWhiteBalance, m_rules.automatic == Automatic::CheckBox ? u"Auto White Balance"_s : kContinuous,
                  [this](bool on) { OnAutoWhiteBalance(on); });
    }
}

void CCameraWBBaseDlg::AddButtons()
{
    const bool isSdk = m_rules.automatic == Automatic::Continuous;
    if (m_rules.balancesOnce)
        m_once = AddButton(isSdk ? u"Once"_s : u"White Balance"_s, [this] { Camera().WhiteBalanceOnce(); });
    m_defaults = AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    if (isSdk) AddButton(u"Options..."_s, [this] { OnOptions(); });
}

// Temperature and tint count only together, and not beside an automatic that can't be switched off.
bool CCameraWBBaseDlg::IsUsable() const
{
    const auto has = [this](CameraOptionCode option) { return Camera().Range(option).has_value(); };
    if (m_rules.sliders != Sliders::TemperatureTint) return std::ranges::any_of(m_values, has);
    const auto automatic = Camera().Range(AutoWhiteBalance);
    return std::ranges::all_of(m_values, has) && !(automatic && automatic->readOnly && automatic->defaultValue);
}

void CCameraWBBaseDlg::UpdateEnabled()
{
    const bool isUsable = IsUsable();
    const OptionValue mode = Camera().Get(AutoWhiteBalance);
    const auto automatic = Camera().Range(AutoWhiteBalance);
    const bool canSwitch = automatic && !automatic->readOnly;
    const bool needsValues = m_rules.automatic == Automatic::CheckBox && m_rules.sliders != Sliders::Temperature;
    for (const CameraOptionCode option : m_values)
        SetEditable(option, isUsable && (mode == Manual || !m_rules.locksSliders));
    SetEditable(AutoWhiteBalance, canSwitch && (isUsable || !needsValues));
    if (m_once) m_once->setEnabled(isUsable && (m_rules.automatic != Automatic::Modes || mode == InArea));
    const bool keepsArea = Camera().Model().type == CameraDeviceType::Sam && mode == InArea;
    m_defaults->setEnabled(!keepsArea && (isUsable || (canSwitch && m_rules.defaultMode == DefaultMode::OfCamera)));
}

void CCameraWBBaseDlg::PutDefaults()
{
    const DefaultMode mode = m_rules.defaultMode;
    if (m_rules.sliders == Sliders::Temperature) {
        const auto automatic = Camera().Range(AutoWhiteBalance);
        const bool on = mode == DefaultMode::On || (automatic && automatic->defaultValue);
        return PutDefaultAndAutomatic(Camera(), WhiteBalanceTemperature, AutoWhiteBalance, on);
    }
    if (mode == DefaultMode::Off) Camera().Put(AutoWhiteBalance, Manual);
    COptionsPanel::PutDefaults();
    if (mode == DefaultMode::OfCamera) PutDefault(AutoWhiteBalance);
}

void CCameraWBBaseDlg::OnAutoWhiteBalance(bool on)
{
    if (m_rules.defaultMode == DefaultMode::On) // a USB camera begins at its default either way
        return PutDefaultAndAutomatic(Camera(), WhiteBalanceTemperature, AutoWhiteBalance, on);
    if (on) Camera().Put(WhiteBalancePeriod, GetShell().GetServices().profile.Get(kPeriod));
    Camera().Put(AutoWhiteBalance, on);
}

void CCameraWBBaseDlg::OnOptions()
{
    Profile& profile = GetShell().GetServices().profile;
    const auto isContinuous = [this] { return Camera().Get(AutoWhiteBalance) != Manual; };
    CWbOptionDlg dialog(isContinuous() ? int(Camera().Get(WhiteBalancePeriod)) : profile.Get(kPeriod), this);
    if (dialog.exec() != QDialog::Accepted) return;
    profile.Set(kPeriod, dialog.Period());
    if (isContinuous()) Camera().Put(WhiteBalancePeriod, dialog.Period());
}

bool BalancesInArea(const LiveCamera& camera)
{
    return camera.Get(AutoWhiteBalance) == InArea;
}

} // namespace

void RegisterWhiteBalancePanels(CameraPanelTable& table)
{
    for (const BalanceRules& rules : AllRules())
        table.Add(
            {.group = CameraPaneGroupId::WhiteBalance,
             .create = [&rules](Shell& shell, LiveCamera& camera,
                                const CommandTable&) { return new CCameraWBBaseDlg(shell, camera, rules); },
             .fits = [&rules](const CameraLayout& layout) { return std::ranges::count(rules.types, layout.type) > 0; },
             .area =
                 PanelArea{CameraArea::WhiteBalance, rules.automatic == Automatic::Modes ? BalancesInArea : nullptr}});
}
