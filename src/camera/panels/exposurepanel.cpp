#include "camera/optionspanel.h"
#include "camera/panels/aesheet.h"
#include "camera/panels/devicetraits.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

class CCameraExposureBaseDlg : public COptionsPanel {
public:
    CCameraExposureBaseDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override;
    void OnPreferencesChanged() override;

protected:
    void UpdateEnabled() override;
    void PutDefaults() override;

private:
    CValueRow* m_time;
    CValueRow* m_gain;
    QPushButton* m_options;
};

CCameraExposureBaseDlg::CCameraExposureBaseDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOptionCode::AutoExposure, u"Auto Exposure"_s);
    AddSwitch(CameraOptionCode::LowLight, u"Low Light Compensation"_s);
    AddValue(CameraOptionCode::AutoExposureTarget, u"Exposure Target:"_s);
    AddValue(CameraOptionCode::ExposureCompensation, u"Exposure Compensation:"_s);
    m_time = AddValue(CameraOptionCode::ExposureTime, u"Exposure Time:"_s, Unit::Time);
    m_gain = AddValue(CameraOptionCode::Gain, u"Gain:"_s, GainUnit(shell.GetServices().profile));
    m_options = AddButton(u"Options..."_s, [this] { CAeSheet(GetShell(), Camera(), this).exec(); });
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAEXPOSURE");
}

void CCameraExposureBaseDlg::Arrange(const CameraLayout& layout)
{
    using enum CameraDeviceType;
    const CameraDeviceType type = layout.type;
    const bool isUvc = type == Uvc || type == UvcWithoutBalance || type == NetworkUvc;
    const bool compensates = type == Nxp || type == His || type == NetworkGain;
    SetShown(CameraOptionCode::LowLight, isUvc);
    SetShown(CameraOptionCode::AutoExposureTarget, !isUvc && !compensates);
    SetShown(CameraOptionCode::ExposureCompensation, compensates);
    SetShown(CameraOptionCode::Gain, type != TriggerNoGain);
    m_time->SetUnit(TraitsOf(layout.type).time);
    m_options->setVisible(layout.IsSdk());
}

void CCameraExposureBaseDlg::PutDefaults()
{
    COptionsPanel::PutDefaults();
    if (TraitsOf(Camera().Model().type).autoIsDefault) PutDefault(CameraOptionCode::AutoExposure);
}

// What the camera finds by itself is shown, but not set.
void CCameraExposureBaseDlg::UpdateEnabled()
{
    enum { TimeOnly = 0, GainOnly = 2 };
    const bool isAuto = Camera().Get(CameraOptionCode::AutoExposure) != 0;
    const int policy =
        Camera().Range(CameraOptionCode::AutoExposurePolicy) ? Camera().Get(CameraOptionCode::AutoExposurePolicy) : -1;
    SetEditable(CameraOptionCode::AutoExposureTarget, isAuto);
    SetEditable(CameraOptionCode::ExposureCompensation, isAuto);
    SetEditable(CameraOptionCode::LowLight, isAuto);
    SetEditable(CameraOptionCode::ExposureTime, !isAuto || policy == GainOnly);
    SetEditable(CameraOptionCode::Gain, !isAuto || policy == TimeOnly);
}

void CCameraExposureBaseDlg::OnPreferencesChanged()
{
    m_gain->SetUnit(GainUnit(GetShell().GetServices().profile));
    if (Camera().IsOpen()) ShowValues();
}

bool MeasuresExposure(const LiveCamera& camera)
{
    return camera.Get(CameraOptionCode::AutoExposure) && !camera.Get(CameraOptionCode::TriggerMode);
}

} // namespace

void RegisterExposurePanels(CameraPanelTable& table)
{
    table.Add({.group = CameraPaneGroupId::Exposure,
               .create = MakePanel<CCameraExposureBaseDlg>,
               .area = PanelArea{CameraArea::AutoExposure, MeasuresExposure}});
}
