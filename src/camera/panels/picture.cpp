#include "camera/optionspanel.h"
#include "camera/panels/family.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QPushButton>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
constexpr IntSetting kMaxGamma{"Settings", "MaxGamma", 180, 180, 400};
constexpr CameraOptionCode kOfColors[] = {Hue, Saturation, Brightness};

enum class Style {
    Standard, // gamma reads as a factor
    Uvc,      // the camera's own numbers
    Fbs,      // likewise, without hue and brightness
};

Style StyleOf(CameraDeviceType type)
{
    if (type == CameraDeviceType::Fbs) return Style::Fbs;
    return FamilyOf(type) == Family::Sdk || FamilyOf(type) == Family::Network ? Style::Standard : Style::Uvc;
}

class CCameraHSBDlg : public COptionsPanel {
public:
    CCameraHSBDlg(Shell& shell, LiveCamera& camera, Style style);
    void Arrange(const CameraLayout& layout) override;

protected:
    void UpdateEnabled() override;

private:
    CValueRow* m_gamma;
    QPushButton* m_defaults;
};

CCameraHSBDlg::CCameraHSBDlg(Shell& shell, LiveCamera& camera, Style style) : COptionsPanel(shell, camera)
{
    if (style != Style::Fbs) AddValue(Hue, u"Hue:"_s)->ShowAsLabel();
    AddValue(Saturation, u"Saturation:"_s)->ShowAsLabel();
    if (style != Style::Fbs) AddValue(Brightness, u"Brightness:"_s)->ShowAsLabel();
    AddValue(Contrast, u"Contrast:"_s)->ShowAsLabel();
    m_gamma = AddValue(Gamma, u"Gamma:"_s, style == Style::Standard ? Unit::Times : Unit::Number);
    m_gamma->ShowAsLabel();
    m_defaults = AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAHSB");
    if (style != Style::Uvc) Guarded([this] { PutDefaults(); }); // a camera that is open begins as the panel does
}

void CCameraHSBDlg::Arrange(const CameraLayout& layout)
{
    m_gamma->SetHighest(layout.IsSdk() ? GetShell().GetServices().profile.Get(kMaxGamma) : INT32_MAX);
}

void CCameraHSBDlg::UpdateEnabled()
{
    for (const CameraOptionCode option : kOfColors)
        SetEditable(option, !Camera().Model().monochrome);
    m_defaults->setEnabled(std::ranges::any_of(std::array{Hue, Saturation, Brightness, Contrast, Gamma},
                                               [this](auto option) { return Camera().Range(option).has_value(); }));
}

// What is subtracted from each colour. The levels count in the camera's bit depth.
class CCameraAbbBaseDlg : public COptionsPanel {
public:
    CCameraAbbBaseDlg(Shell& shell, LiveCamera& camera, bool color);
};

CCameraAbbBaseDlg::CCameraAbbBaseDlg(Shell& shell, LiveCamera& camera, bool color) : COptionsPanel(shell, camera)
{
    AddValue(BlackBalanceRed, color ? u"Red:"_s : u"Value:"_s)->ShowAsLabel();
    if (color) {
        AddValue(BlackBalanceGreen, u"Green:"_s)->ShowAsLabel();
        AddValue(BlackBalanceBlue, u"Blue:"_s)->ShowAsLabel();
    }
    AddButton(u"Black Balance"_s, [this] { Camera().BlackBalanceOnce(); });
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAABB");
}

} // namespace

void RegisterPicturePanels(CameraPanelTable& table)
{
    for (const Style style : {Style::Standard, Style::Uvc, Style::Fbs})
        table.Add({CameraPaneGroupId::ColorAdjust,
                   [=](Shell& shell, LiveCamera& camera, const CommandTable&) {
                       return new CCameraHSBDlg(shell, camera, style);
                   },
                   [=](const CameraLayout& layout) { return StyleOf(layout.type) == style; }});
    for (const bool color : {false, true})
        table.Add({CameraPaneGroupId::BlackBalance,
                   [=](Shell& shell, LiveCamera& camera, const CommandTable&) {
                       return new CCameraAbbBaseDlg(shell, camera, color);
                   },
                   [=](const CameraLayout& layout) { return layout.Has(Capability::Color) == color; },
                   PanelArea{CameraArea::BlackBalance}});
}
