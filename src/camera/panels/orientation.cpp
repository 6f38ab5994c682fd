#include "camera/optionspanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QAbstractButton>
#include <QButtonGroup>

using namespace Qt::StringLiterals;

namespace {

class CCameraFlipDlg : public COptionsPanel {
public:
    CCameraFlipDlg(Shell& shell, LiveCamera& camera);
};

class CCameraRotateDlg : public COptionsPanel {
public:
    CCameraRotateDlg(Shell& shell, LiveCamera& camera);

protected:
    void UpdateEnabled() override;

private:
    QButtonGroup* m_angles;
};

CCameraFlipDlg::CCameraFlipDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOptionCode::FlipHorizontal, u"Horizontal"_s);
    AddSwitch(CameraOptionCode::FlipVertical, u"Vertical"_s);
    glossan_dialog(this, "IDD_CAMERAFLIP");
}

CCameraRotateDlg::CCameraRotateDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    m_angles = AddChoice(CameraOptionCode::Rotation, {{0, u"0°"_s}, {90, u"90°"_s}, {180, u"180°"_s}, {270, u"270°"_s}})
                   ->findChild<QButtonGroup*>();
    glossan_dialog(this, "IDD_CAMERAROTATE");
}

// A picture that is being recorded can't change its size.
void CCameraRotateDlg::UpdateEnabled()
{
    const int now = Camera().Get(CameraOptionCode::Rotation);
    for (QAbstractButton* button : m_angles->buttons())
        button->setEnabled(!Camera().State() || (m_angles->id(button) - now) % 180 == 0);
}

} // namespace

void RegisterOrientationPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Flip, MakePanel<CCameraFlipDlg>});
    table.Add({CameraPaneGroupId::Rotate, MakePanel<CCameraRotateDlg>});
}
