#include "camera/optionspanel.h"
#include "camera/panels/devicetraits.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
constexpr const char* kName = "IDD_CAMERAWB";
constexpr BoolSetting kByGains{"Settings", "RGBGain"};
constexpr IntSetting kPeriod{"CameraWB", "AwbContinous", 1000, 100, 600'000};

const QString kAutomatic = u"Auto White Balance"_s, kContinuous = u"Continuous mode"_s;

enum Mode { Manual, GlobalAuto, InArea }; // values of AutoWhiteBalance

// By temperature and tint or by gains of the colours, as the camera has it and the user wants it.
class CCameraWBBaseDlg : public COptionsPanel {
public:
    CCameraWBBaseDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override;
    void UpdateFromCamera() override;

protected:
    void UpdateEnabled() override;
    void PutDefaults() override;

private:
    void AskForPeriod();
    QCheckBox* m_automatic;
    QWidget* m_modes; // in place of it
    QPushButton* m_once;
    QPushButton* m_period;
    QLabel* m_note;
};

CCameraWBBaseDlg::CCameraWBBaseDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    m_automatic = AddSwitch(AutoWhiteBalance, kAutomatic);
    m_modes = AddChoice(AutoWhiteBalance, {{GlobalAuto, u"Global Auto"_s}, {Manual, u"Manual"_s}, {InArea, u"ROI"_s}});
    AddValue(WhiteBalanceTemperature, u"Color Temperature:"_s);
    AddValue(WhiteBalanceTint, u"Tint:"_s);
    AddValue(RedGain, u"Red:"_s);
    AddValue(GreenGain, u"Green:"_s);
    AddValue(BlueGain, u"Blue:"_s);
    m_note = new QLabel(u"Move the ROI (marked by a red rectangle) to a pure white or gray object and click "
                        "\"Once\" to establish the white balance for future video."_s);
    m_note->setWordWrap(true);
    Layout()->addWidget(m_note);
    m_once = AddButton(u"Once"_s, [this] { Camera().WhiteBalanceOnce(); });
    m_once->setToolTip(u"Finds the values by which the picture becomes gray"_s);
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    m_period = AddButton(u"Options..."_s, [this] { AskForPeriod(); });
    glossan_dialog(this, kName);
}

void CCameraWBBaseDlg::Arrange(const CameraLayout& layout)
{
    const Services& services = GetShell().GetServices();
    using enum CameraDeviceType;
    const CameraDeviceType type = layout.type;
    const DeviceTraits& traits = TraitsOf(type);
    const bool isUvc = type == Uvc || type == UvcWithoutBalance || type == NetworkUvc;
    const bool byGains = layout.IsSdk() ? services.Astronomy() || services.profile.Get(kByGains)
                                        : traits.HasModes() || type == NetworkGain || type == NetworkCheckGain;
    SetShown(WhiteBalanceTemperature, !byGains);
    SetShown(WhiteBalanceTint, !byGains && !isUvc);
    SetShown(RedGain, byGains);
    SetShown(GreenGain, byGains && type != Fbs && type != Nxp);
    SetShown(BlueGain, byGains);
    m_modes->setVisible(traits.HasModes());
    m_automatic->setVisible(!traits.HasModes() && type != Network && type != NetworkGain);
    m_automatic->setText(glossan_dlgtext(kName, layout.IsSdk() ? kContinuous : kAutomatic));
    m_period->setVisible(layout.IsSdk());
    m_once->setVisible(traits.BalancesOnce());
    m_note->setVisible(traits.balance == Balance::Marked);
}

void CCameraWBBaseDlg::UpdateFromCamera()
{
    Camera().Put(WhiteBalancePeriod, GetShell().GetServices().profile.Get(kPeriod));
    COptionsPanel::UpdateFromCamera();
}

void CCameraWBBaseDlg::UpdateEnabled()
{
    const int mode = Camera().Get(AutoWhiteBalance);
    for (CameraOptionCode option : {WhiteBalanceTemperature, WhiteBalanceTint, RedGain, GreenGain, BlueGain})
        SetEditable(option, mode == Manual);
    m_once->setEnabled(mode == (TraitsOf(Camera().Model().type).HasModes() ? InArea : Manual));
}

void CCameraWBBaseDlg::PutDefaults()
{
    COptionsPanel::PutDefaults();
    PutDefault(AutoWhiteBalance);
}

// How often the camera balances the colours while it does so by itself.
void CCameraWBBaseDlg::AskForPeriod()
{
    QDialog dialog(this);
    dialog.setWindowTitle(u"White Balance"_s);
    auto* period = new CNumEdit(kPeriod.min, kPeriod.max, CNumEdit::Policy::Refuse);
    period->SetSuffix(u"ms"_s);
    period->SetValue(Camera().Get(WhiteBalancePeriod));
    auto* group = new QGroupBox(kContinuous);
    (new QFormLayout(group))->addRow(u"Time interval:"_s, period);
    auto* layout = new QVBoxLayout(&dialog);
    layout->addWidget(group);
    layout->addWidget(MakeOkCancel(&dialog));
    glossan_dialog(&dialog, "IDD_WBOPTION");
    dialog.setMinimumWidth(fontMetrics().averageCharWidth() * 45);
    if (dialog.exec() != QDialog::Accepted) return;
    GetShell().GetServices().profile.Set(kPeriod, period->GetInt());
    Camera().Put(WhiteBalancePeriod, period->GetInt());
}

bool MeasuresBalance(const LiveCamera& camera)
{
    return !TraitsOf(camera.Model().type).HasModes() || camera.Get(AutoWhiteBalance) == InArea;
}

} // namespace

void RegisterWhiteBalancePanels(CameraPanelTable& table)
{
    table.Add({.group = CameraPaneGroupId::WhiteBalance,
               .create = MakePanel<CCameraWBBaseDlg>,
               .area = PanelArea{CameraArea::WhiteBalance, MeasuresBalance}});
}
