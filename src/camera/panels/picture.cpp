#include "camera/optionspanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;

namespace {

class CCameraHSBDlg : public COptionsPanel {
public:
    CCameraHSBDlg(Shell& shell, LiveCamera& camera);
};

CCameraHSBDlg::CCameraHSBDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddValue(CameraOptionCode::Hue, u"Hue:"_s);
    AddValue(CameraOptionCode::Saturation, u"Saturation:"_s);
    AddValue(CameraOptionCode::Brightness, u"Brightness:"_s);
    AddValue(CameraOptionCode::Contrast, u"Contrast:"_s);
    AddValue(CameraOptionCode::Gamma, u"Gamma:"_s);
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAHSB");
}

} // namespace

void RegisterPicturePanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::ColorAdjust, MakePanel<CCameraHSBDlg>});
}
