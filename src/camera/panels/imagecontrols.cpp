/*
 * Sets up the panels for black level, sharpening, noise reduction, codec and lamp, mostly by
 * handing option codes to COptionsPanel in their constructors. CLevelPanel gives three of them a
 * slider with a text at each end. The black level also rewrites its right-hand text from the
 * camera's range, and the lamp polls the camera while its panel is expanded.
 * RegisterImageControlPanels enters the classes in the table, each under its own group.
 */
#include "camera/optionspanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QBoxLayout>
#include <QLabel>
#include <QTimer>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// One slider, with a text below each of its ends.
class CLevelPanel : public COptionsPanel {
protected:
    CLevelPanel(Shell& shell, LiveCamera& camera, CameraOptionCode option, const QString& left, const QString& right)
        : COptionsPanel(shell, camera), m_right(new QLabel(right))
    {
        AddValue(option, u"Level:"_s);
        auto* ends = new QHBoxLayout;
        ends->addWidget(new QLabel(left), 1);
        ends->addWidget(m_right);
        Layout()->setSpacing(0);
        Layout()->addLayout(ends);
    }

    QLabel* m_right;
};

// Its range follows the bit depth.
class CCameraBlackLevelDlg : public CLevelPanel {
public:
    // The 31 stands only until UpdateEnabled finds a range.
    CCameraBlackLevelDlg(Shell& shell, LiveCamera& camera) : CLevelPanel(shell, camera, BlackLevel, u"0"_s, u"31"_s)
    {
        glossan_dialog(this, "IDD_CAMERABLACKLEVEL");
    }

protected:
    void UpdateEnabled() override
    {
        // Without a range the number shown last stays.
        if (const auto range = Camera().Range(BlackLevel)) m_right->setNum(int(range->max));
    }
};

class CCameraNrDlg : public CLevelPanel {
public:
    CCameraNrDlg(Shell& shell, LiveCamera& camera)
        : CLevelPanel(shell, camera, NoiseReduction, u"0 (%1)"_s.arg(glossan_string("ids_dis")), u"100"_s)
    {
        glossan_dialog(this, "IDD_CAMERANR");
    }
};

// The lamp. USB cameras don't tell when its knob is turned, so they are asked.
class CCameraLightSourceDlg : public CLevelPanel {
public:
    CCameraLightSourceDlg(Shell& shell, LiveCamera& camera)
        : CLevelPanel(shell, camera, LightLevel, u"Off"_s, u"High"_s)
    {
        // Calls OnOptionChanged as if the camera had reported the lamp itself. The conditions are
        // tested at each tick, since the timer may be running with a camera of another kind or
        // without this option.
        m_timer.callOnTimeout(this, [this] {
            if (Camera().Range(LightLevel) && KindOf(Camera().Model().type) == CameraKind::Library)
                OnOptionChanged(LightLevel);
        });
        glossan_dialog(this, "IDD_CAMERALIGHTSOURCE");
    }
    // The timer fires once a second and is stopped on collapse, so a panel nobody sees doesn't
    // keep asking the camera.
    void OnGroupsChanged() override { IsExpanded() ? m_timer.start(1000) : m_timer.stop(); }

private:
    QTimer m_timer;
};

class CCameraUsmDlg : public COptionsPanel {
public:
    CCameraUsmDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddValue(SharpenStrength, u"Strength:"_s);
        AddValue(SharpenRadius, u"Radius:"_s);
        AddValue(SharpenThreshold, u"Threshold:"_s);
        // These are put as fixed values, without asking the camera for its own defaults.
        AddButton(u"Defaults"_s, [this] {
            Camera().Put(SharpenStrength, 0);
            Camera().Put(SharpenRadius, 2);
            Camera().Put(SharpenThreshold, 0);
        });
        glossan_dialog(this, "IDD_CAMERAUSM");
    }
};

// Its default is a network camera's own, else the first.
class CCameraCodecDlg : public COptionsPanel {
public:
    CCameraCodecDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddList(VideoCodec, {});
        AddButton(u"Defaults"_s, [this] {
            if (KindOf(Camera().Model().type) == CameraKind::Network) return PutDefault(VideoCodec);
            // An empty list has no front, so the codec is then left alone.
            if (const auto codecs = Camera().List(VideoCodec); !codecs.empty())
                Camera().Put(VideoCodec, codecs.front().value);
        });
        glossan_dialog(this, "IDD_CAMERACODEC");
    }
};

} // namespace

void RegisterImageControlPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::BlackLevel, MakePanel<CCameraBlackLevelDlg>});
    table.Add({CameraPaneGroupId::Sharpen, MakePanel<CCameraUsmDlg>});
    table.Add({CameraPaneGroupId::NoiseReduction, MakePanel<CCameraNrDlg>});
    table.Add({CameraPaneGroupId::Codec, MakePanel<CCameraCodecDlg>});
    table.Add({CameraPaneGroupId::LightSource, MakePanel<CCameraLightSourceDlg>});
}
