#include "camera/optionspanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

class CCameraCoolDlg : public COptionsPanel {
public:
    CCameraCoolDlg(Shell& shell, LiveCamera& camera);
    void OnPreferencesChanged() override;

protected:
    void UpdateEnabled() override;

private:
    Unit ShownUnit() const { return TemperatureUnit(GetShell().GetServices().profile); }
    CValueRow* m_target;
};

CCameraCoolDlg::CCameraCoolDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOptionCode::Cooling, u"Cool the Sensor"_s);
    m_target = AddValue(CameraOptionCode::CoolingTarget, u"Target Temperature:"_s, ShownUnit());
    auto* now = new QLabel;
    AddWidget(CameraOptionCode::SensorTemperature, now, [this, now] {
        const int temperature = Camera().Get(CameraOptionCode::SensorTemperature);
        now->setText(glossan_string("ids_sensortemperature", {ValueToText(temperature, ShownUnit())}));
    });
    glossan_dialog(this, "IDD_CAMERACOOL");
}

void CCameraCoolDlg::UpdateEnabled()
{
    SetEditable(CameraOptionCode::CoolingTarget, Camera().Get(CameraOptionCode::Cooling) != 0);
}

void CCameraCoolDlg::OnPreferencesChanged()
{
    m_target->SetUnit(ShownUnit());
    if (Camera().IsOpen()) ShowValues();
}

} // namespace

void RegisterCoolingPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Cool, MakePanel<CCameraCoolDlg>});
}
