#include "camera/panels/register.h"
#include "camera/panels/sliderpanel.h"
#include "platform/glossan/glossan.h"

#include <QComboBox>
#include <QLabel>
#include <QVBoxLayout>

// One small panel for each feature that only some sensors have.

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// Of a level at whose left end the feature is off.
SliderCaptions LevelCaptions(OptionValue level, const OptionRange& range)
{
    return {u"0 (%1)"_s.arg(glossan_string("ids_dis")), QString::number(level), QString::number(range.max)};
}

class CCameraAntiBloomingDlg : public CSliderPanel {
public:
    CCameraAntiBloomingDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, "IDD_CAMERAANTIBLOOMING")
    {
        AddSlider(AntiBlooming, LevelCaptions);
        AddButton(u"Defaults"_s, [this] { PutDefault(AntiBlooming); });
        Translate();
    }
};

class CCameraCdsDlg : public CSliderPanel {
public:
    CCameraCdsDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, "IDD_CAMERACDS")
    {
        COptionSlider* level = AddSlider(Cds, LevelCaptions);
        AddButton(u"Disable"_s, [this, level] {
            Camera().Put(Cds, 0);
            level->ClearMiddle();
        });
        AddButton(u"Defaults"_s, [this] { PutDefault(Cds); });
        Translate();
    }
};

class CCameraVoltageBiasDlg : public CSliderPanel {
public:
    CCameraVoltageBiasDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, "IDD_CAMERAVOLTAGE_BIAS")
    {
        AddSlider(VoltageBias, [](OptionValue bias, const OptionRange& range) {
            return SliderCaptions{QString::number(range.min), QString::number(bias), QString::number(range.max)};
        });
        AddButton(u"Defaults"_s, [this] { PutDefault(VoltageBias); });
        Translate();
    }
};

class CCameraHdrDlg : public COptionsPanel {
public:
    CCameraHdrDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddValue(HdrK, u"K:"_s, Unit::Times);
        AddValue(HdrB, u"B:"_s);
        AddValue(HdrThreshold, u"Threshold:"_s);
        AddButton(u"Defaults"_s, [this] { PutDefaults(); });
        glossan_dialog(this, "IDD_CAMERAHDR");
    }
};

class CCameraDynamicDefectDlg : public COptionsPanel {
public:
    CCameraDynamicDefectDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        constexpr int kUsualThreshold = 90;
        AddValue(DeadPixelThreshold, u"Dead:"_s, Unit::Times);
        AddValue(HotPixelThreshold, u"Hot:"_s, Unit::Times);
        AddButton(u"Disable"_s, [this] { PutBoth(0); });
        AddButton(u"Defaults"_s, [this] { PutBoth(kUsualThreshold); });
        glossan_dialog(this, "IDD_CAMERADYNAMIC_DEFECT");
    }

private:
    void PutBoth(int threshold)
    {
        Camera().Put(DeadPixelThreshold, threshold);
        Camera().Put(HotPixelThreshold, threshold);
    }
};

class CCameraHwDefectDlg : public COptionsPanel {
public:
    CCameraHwDefectDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddSwitch(HardwareDefectCorrection, u"Enable"_s);
        glossan_dialog(this, "IDD_CAMERAHW_DEFECT");
    }
};

class CCameraLaneDlg : public COptionsPanel {
public:
    CCameraLaneDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddList(Lanes, {});
        glossan_dialog(this, "IDD_CAMERALANE");
    }
};

class CCameraShutterDlg : public COptionsPanel {
public:
    CCameraShutterDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;

protected:
    void UpdateEnabled() override;

private:
    QComboBox* AddItems(CameraOptionCode option, const QString& name);
    QComboBox* m_mode;
};

CCameraShutterDlg::CCameraShutterDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(AntiShutterEffect, u"Anti Shutter Effect"_s);
    m_mode = AddItems(ShutterMode, u"Shutter Mode:"_s);
    AddItems(MechanicalShutter, u"Mechanical Shutter:"_s)->addItems({GroupTitle("ids_open"), GroupTitle("ids_close")});
    AddButton(u"Defaults"_s, [this] {
        PutDefault(AntiShutterEffect);
        Camera().Put(MechanicalShutter, 0);
    });
    glossan_dialog(this, "IDD_CAMERAMISC");
}

// The option's value is the index of the item.
QComboBox* CCameraShutterDlg::AddItems(CameraOptionCode option, const QString& name)
{
    auto* items = new QComboBox;
    items->setObjectName(QLatin1String(CameraOptionName(option)));
    connect(items, &QComboBox::activated, this,
            [=, this](int index) { Guarded([&] { Camera().Put(option, index); }); });
    Layout()->addWidget(new QLabel(name));
    AddWidget(option, items, [=, this] { items->setCurrentIndex(int(Camera().Get(option))); });
    return items;
}

// A camera that has no choice shows what it is.
void CCameraShutterDlg::UpdateFromCamera()
{
    m_mode->clear();
    if (Camera().Range(ShutterMode))
        m_mode->addItems({glossan_string("ids_rosh"), glossan_string("ids_globalrs")});
    else
        m_mode->addItem(glossan_string(Camera().Model().Has(CameraFlag::GlobalShutter) ? "ids_glsh" : "ids_rosh"));
    COptionsPanel::UpdateFromCamera();
}

void CCameraShutterDlg::UpdateEnabled()
{
    m_mode->setEnabled(true);
}

} // namespace

void RegisterSensorOptionPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::AntiBlooming, MakePanel<CCameraAntiBloomingDlg>});
    table.Add({CameraPaneGroupId::Cds, MakePanel<CCameraCdsDlg>});
    table.Add({CameraPaneGroupId::DynamicDefect, MakePanel<CCameraDynamicDefectDlg>});
    table.Add({CameraPaneGroupId::HardwareDefect, MakePanel<CCameraHwDefectDlg>});
    table.Add({CameraPaneGroupId::Hdr, MakePanel<CCameraHdrDlg>});
    table.Add({CameraPaneGroupId::Lane, MakePanel<CCameraLaneDlg>});
    table.Add({CameraPaneGroupId::Shutter, MakePanel<CCameraShutterDlg>});
    table.Add({CameraPaneGroupId::VoltageBias, MakePanel<CCameraVoltageBiasDlg>});
}
