#include "camera/panels.h"

#include "camera/aesheet.h"
#include "platform/glossan/glossan.h"

#include <QButtonGroup>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

CCameraExposureBaseDlg::CCameraExposureBaseDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOptionCode::AutoExposure, u"Auto Exposure"_s);
    AddSwitch(CameraOptionCode::LowLight, u"Low Light Compensation"_s);
    AddValue(CameraOptionCode::AutoExposureTarget, u"Exposure Target:"_s);
    AddValue(CameraOptionCode::ExposureCompensation, u"Exposure Compensation:"_s);
    m_time = AddValue(CameraOptionCode::ExposureTime, u"Exposure Time:"_s, Unit::Time);
    AddValue(CameraOptionCode::Gain, u"Gain:"_s, GainUnit(shell.GetServices().profile));
    m_options = AddButton(u"Options..."_s, [this] { CAeSheet(GetShell(), Camera(), this).exec(); });
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAEXPOSURE");
}

void CCameraExposureBaseDlg::Arrange(const CameraLayout& layout)
{
    COptionsPanel::Arrange(layout);
    m_time->SetUnit(TraitsOf(layout.type).time);
    m_options->setVisible(CAeSheet::Fits(layout));
}

void CCameraExposureBaseDlg::PutDefaults()
{
    COptionsPanel::PutDefaults();
    if (TraitsOf(Camera().Model().type).autoIsDefault) PutDefault(CameraOptionCode::AutoExposure);
}

// What the camera finds by itself is shown, but not set.
void CCameraExposureBaseDlg::EnableControls()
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
void CCameraRotateDlg::EnableControls()
{
    const int now = Camera().Get(CameraOptionCode::Rotation);
    for (QAbstractButton* button : m_angles->buttons())
        button->setEnabled(!Camera().State() || (m_angles->id(button) - now) % 180 == 0);
}

CCameraCoolDlg::CCameraCoolDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOptionCode::Cooling, u"Cool the Sensor"_s);
    const Unit unit = TemperatureUnit(shell.GetServices().profile);
    AddValue(CameraOptionCode::CoolingTarget, u"Target Temperature:"_s, unit);
    auto* now = new QLabel;
    AddWidget(CameraOptionCode::SensorTemperature, now, [this, now, unit] {
        const int temperature = Camera().Get(CameraOptionCode::SensorTemperature);
        now->setText(glossan_string("ids_sensortemperature", {ValueToText(temperature, unit)}));
    });
    glossan_dialog(this, "IDD_CAMERACOOL");
}

void CCameraCoolDlg::EnableControls()
{
    SetEditable(CameraOptionCode::CoolingTarget, Camera().Get(CameraOptionCode::Cooling) != 0);
}
