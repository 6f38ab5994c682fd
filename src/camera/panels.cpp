#include "camera/panels.h"

#include "camera/aeoptiondlg.h"
#include "platform/glossan/glossan.h"

#include <QButtonGroup>
#include <QHBoxLayout>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

CCameraExposureDlg::CCameraExposureDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOption::AutoExposure, u"Auto Exposure"_s);
    AddValue(CameraOption::AutoExposureTarget, u"Exposure Target:"_s);
    AddValue(CameraOption::ExposureTime, u"Exposure Time:"_s, Unit::Time);
    AddValue(CameraOption::Gain, u"Gain:"_s, GainUnit(shell.GetServices().profile));
    AddButtons({{u"Options..."_s, [this] { CAeOptionDlg(GetShell(), Camera(), this).exec(); },
                 CameraOption::AutoExposureMaxTime},
                {u"Defaults"_s, [this] { PutDefaults(); }}});
    glossan_dialog(this, "IDD_CAMERAEXPOSURE");
}

// What the camera finds by itself is shown, but not set.
void CCameraExposureDlg::EnableControls()
{
    const bool isAuto = Camera().Get(CameraOption::AutoExposure) != 0;
    SetEditable(CameraOption::AutoExposureTarget, isAuto);
    SetEditable(CameraOption::ExposureTime, !isAuto);
    SetEditable(CameraOption::Gain, !isAuto);
}

CCameraWBTemptintDlg::CCameraWBTemptintDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOption::AutoWhiteBalance, u"Auto White Balance"_s);
    AddValue(CameraOption::WhiteBalanceTemperature, u"Color Temperature:"_s);
    AddValue(CameraOption::WhiteBalanceTint, u"Tint:"_s);
    AddButtons({{u"Once"_s,
                 [this] { Camera().WhiteBalanceOnce(); },
                 {},
                 u"Finds the values by which the picture becomes gray"_s},
                {u"Defaults"_s, [this] {
                     PutDefaults();
                     if (const auto automatic = Camera().Range(CameraOption::AutoWhiteBalance))
                         Camera().Put(CameraOption::AutoWhiteBalance, automatic->standard);
                 }}});
    glossan_dialog(this, "IDD_CAMERAWB");
}

void CCameraWBTemptintDlg::EnableControls()
{
    SetEditable(CameraOption::WhiteBalanceTemperature, !Camera().Get(CameraOption::AutoWhiteBalance));
}

CCameraHSBDlg::CCameraHSBDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddValue(CameraOption::Hue, u"Hue:"_s);
    AddValue(CameraOption::Saturation, u"Saturation:"_s);
    AddValue(CameraOption::Brightness, u"Brightness:"_s);
    AddValue(CameraOption::Contrast, u"Contrast:"_s);
    AddValue(CameraOption::Gamma, u"Gamma:"_s);
    AddButtons({{u"Defaults"_s, [this] { PutDefaults(); }}});
    glossan_dialog(this, "IDD_CAMERAHSB");
}

CCameraFlipDlg::CCameraFlipDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(CameraOption::FlipHorizontal, u"Horizontal"_s);
    AddSwitch(CameraOption::FlipVertical, u"Vertical"_s);
    glossan_dialog(this, "IDD_CAMERAFLIP");
}

CCameraRotateDlg::CCameraRotateDlg(Shell& shell, LiveCamera& camera)
    : COptionsPanel(shell, camera), m_angles(new QButtonGroup(this))
{
    auto* angles = new QWidget;
    auto* layout = new QHBoxLayout(angles);
    layout->setContentsMargins({});
    for (int angle : {0, 90, 180, 270}) {
        auto* button = new QRadioButton(u"%1°"_s.arg(angle));
        m_angles->addButton(button, angle);
        layout->addWidget(button);
    }
    connect(m_angles, &QButtonGroup::idClicked, this,
            [this](int angle) { Guarded([&] { Camera().Put(CameraOption::Rotation, angle); }); });
    AddWidget(CameraOption::Rotation, angles,
              [this] { m_angles->button(Camera().Get(CameraOption::Rotation))->setChecked(true); });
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
