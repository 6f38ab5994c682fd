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
    const bool isFbs = style == Style::Fbs;
    constexpr OptionRange kSigned{-255, 255, 0}, kOfFbs{0, 15, 8};
    if (!isFbs) AddValue(Hue, u"Hue:"_s)->SetFallback({-180, 180, 0});
    AddValue(Saturation, u"Saturation:"_s)->SetFallback(isFbs ? kOfFbs : OptionRange{0, 255, 128});
    if (!isFbs) AddValue(Brightness, u"Brightness:"_s)->SetFallback(kSigned);
    AddValue(Contrast, u"Contrast:"_s)->SetFallback(isFbs ? kOfFbs : kSigned);
    m_gamma = AddValue(Gamma, u"Gamma:"_s, style == Style::Standard ? Unit::Times : Unit::Number);
    m_gamma->SetFallback(isFbs ? OptionRange{0, 63, 32} : OptionRange{20, 180, 100});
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

// The black balance: a level that is subtracted from each colour, in the camera's bit depth.
class CCameraAbbBaseDlg : public COptionsPanel {
public:
    CCameraAbbBaseDlg(Shell& shell, LiveCamera& camera, bool color);
};

CCameraAbbBaseDlg::CCameraAbbBaseDlg(Shell& shell, LiveCamera& camera, bool color) : COptionsPanel(shell, camera)
{
    AddValue(BlackBalanceRed, color ? u"Red:"_s : u"Value:"_s);
    if (color) {
        AddValue(BlackBalanceGreen, u"Green:"_s);
        AddValue(BlackBalanceBlue, u"Blue:"_s);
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
