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

protected:
    void UpdateEnabled() override;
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

void CCameraFlipDlg::UpdateEnabled()
{
    for (const CameraOptionCode option : {CameraOptionCode::FlipHorizontal, CameraOptionCode::FlipVertical})
        SetLocked(option, Camera().IsTurnLocked());
}

CCameraRotateDlg::CCameraRotateDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    Choices angles;
    for (int angle = 0; angle < 360; angle += 90)
        angles.emplace_back(angle, QString::number(angle) + glossan_string("ids_anglesym1"));
    m_angles = AddChoice(CameraOptionCode::Rotation, angles);
    glossan_dialog(this, "IDD_CAMERAROTATE");
}

// A picture that is being recorded can't change its size; a triggered one, and that of a live session, doesn't turn at
// all.
void CCameraRotateDlg::UpdateEnabled()
{
    const int now = Camera().Get(CameraOptionCode::Rotation);
    const uint32_t state = Camera().State();
    const bool isFixed = (state & TriggerRunning) || Camera().IsTurnLocked();
    for (QAbstractButton* button : m_angles->buttons())
        Lock(*button, state && (isFixed || (m_angles->id(button) - now) % 180 != 0));
}

} // namespace

void RegisterOrientationPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Flip, MakePanel<CCameraFlipDlg>});
    table.Add({CameraPaneGroupId::Rotate, MakePanel<CCameraRotateDlg>});
}
