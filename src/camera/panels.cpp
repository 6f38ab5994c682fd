#include "camera/panels.h"

#include "camera/aeoptiondlg.h"
#include "platform/glossan/glossan.h"

#include <QButtonGroup>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

CCameraExposureDlg::CCameraExposureDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOption::AutoExposure, u"Auto Exposure"_s);
    AddSwitch(CameraOption::LowLight, u"Low Light Compensation"_s);
    AddValue(CameraOption::AutoExposureTarget, u"Exposure Target:"_s);
    AddValue(CameraOption::ExposureCompensation, u"Exposure Compensation:"_s);
    m_time = AddValue(CameraOption::ExposureTime, u"Exposure Time:"_s, Unit::Time);
    AddValue(CameraOption::Gain, u"Gain:"_s, GainUnit(shell.GetServices().profile));
    m_options = AddButton(u"Options..."_s, [this] { CAeOptionDlg(GetShell(), Camera(), this).exec(); });
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAEXPOSURE");
}

void CCameraExposureDlg::Arrange(const CameraLayout& layout)
{
    COptionsPanel::Arrange(layout);
    m_time->SetUnit(TraitsOf(layout.type).time);
    m_options->setVisible(CAeOptionDlg::Fits(layout));
}

void CCameraExposureDlg::PutDefaults()
{
    COptionsPanel::PutDefaults();
    if (TraitsOf(Camera().Model().type).autoIsDefault) PutDefault(CameraOption::AutoExposure);
}

// What the camera finds by itself is shown, but not set.
void CCameraExposureDlg::EnableControls()
{
    enum { TimeOnly = 0, GainOnly = 2 };
    const bool isAuto = Camera().Get(CameraOption::AutoExposure) != 0;
    const int policy =
        Camera().Range(CameraOption::AutoExposurePolicy) ? Camera().Get(CameraOption::AutoExposurePolicy) : -1;
    SetEditable(CameraOption::AutoExposureTarget, isAuto);
    SetEditable(CameraOption::ExposureCompensation, isAuto);
    SetEditable(CameraOption::LowLight, isAuto);
    SetEditable(CameraOption::ExposureTime, !isAuto || policy == GainOnly);
    SetEditable(CameraOption::Gain, !isAuto || policy == TimeOnly);
}

CCameraHSBDlg::CCameraHSBDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddValue(CameraOption::Hue, u"Hue:"_s);
    AddValue(CameraOption::Saturation, u"Saturation:"_s);
    AddValue(CameraOption::Brightness, u"Brightness:"_s);
    AddValue(CameraOption::Contrast, u"Contrast:"_s);
    AddValue(CameraOption::Gamma, u"Gamma:"_s);
    AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, "IDD_CAMERAHSB");
}

CCameraFlipDlg::CCameraFlipDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOption::FlipHorizontal, u"Horizontal"_s);
    AddSwitch(CameraOption::FlipVertical, u"Vertical"_s);
    glossan_dialog(this, "IDD_CAMERAFLIP");
}

CCameraRotateDlg::CCameraRotateDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    m_angles = AddChoice(CameraOption::Rotation, {{0, u"0°"_s}, {90, u"90°"_s}, {180, u"180°"_s}, {270, u"270°"_s}})
                   ->findChild<QButtonGroup*>();
    glossan_dialog(this, "IDD_CAMERAROTATE");
}

// A picture that is being recorded can't change its size.
void CCameraRotateDlg::EnableControls()
{
    const int now = Camera().Get(CameraOption::Rotation);
    for (QAbstractButton* button : m_angles->buttons())
        button->setEnabled(!Camera().State() || (m_angles->id(button) - now) % 180 == 0);
}

CCameraCoolDlg::CCameraCoolDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOption::Cooling, u"Cool the Sensor"_s);
    AddValue(CameraOption::CoolingTarget, u"Target Temperature:"_s, Unit::Celsius);
    auto* now = new QLabel;
    AddWidget(CameraOption::SensorTemperature, now, [this, now] {
        const int temperature = Camera().Get(CameraOption::SensorTemperature);
        now->setText(glossan_string("ids_sensortemperature", {ValueToText(temperature, Unit::Celsius)}));
    });
    glossan_dialog(this, "IDD_CAMERACOOL");
}

void CCameraCoolDlg::EnableControls()
{
    SetEditable(CameraOption::CoolingTarget, Camera().Get(CameraOption::Cooling) != 0);
}
