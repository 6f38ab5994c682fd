#include "base/text.h"
#include "camera/panels/register.h"
#include "camera/panels/sliderpanel.h"
#include "platform/glossan/glossan.h"

// How the sensor is read out, and how fast the frames come.

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

constexpr char kSpeedTemplate[] = "IDD_CAMERASPEED";
const QString kSpeedNote = u"Move the slider to the right to ensure that the camera plays live video at the fastest "
                           "frame rate that the computer supports. If live video fails to display, move the slider to "
                           "the left to decrease the frame rate."_s;

QString Tenths(OptionValue value)
{
    return NumberToText(double(value) / 10, 1);
}

class CCameraSampleDlg : public COptionsPanel {
public:
    CCameraSampleDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddChoice(Skip, {{0, u"Bin"_s}, {1, u"Skip"_s}});
        glossan_dialog(this, "IDD_CAMERASAMPLE");
    }
};

class CCameraReadoutDlg : public COptionsPanel {
public:
    CCameraReadoutDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddChoice(Readout, {{0, glossan_string("ids_iwr")}, {1, glossan_string("ids_itr")}}, Qt::Vertical);
        glossan_dialog(this, "IDD_CAMERAREADOUT");
    }
};

class CCameraSpeedDlg : public CSliderPanel {
public:
    CCameraSpeedDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, kSpeedTemplate)
    {
        AddScale(SpeedLevel, u"Low"_s, u"High"_s);
        AddNote(kSpeedNote);
        Translate();
    }
};

// For cameras that are set in frames a second; some have a bandwidth, too. The camera tells when the range changes.
class CCameraFramerateDlg : public CSliderPanel {
public:
    CCameraFramerateDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, kSpeedTemplate)
    {
        m_rate = AddSlider(FrameRateLimit, [this](OptionValue rate, const OptionRange& range) {
            return SliderCaptions{m_isPrecise ? Text(u"Frame Rate:"_s) : QString(), Tenths(rate),
                                  u'[' + JoinNumbers({Tenths(range.min), Tenths(range.max)}) + u']'};
        });
        AddSlider(Bandwidth, [this](OptionValue percent, const OptionRange&) {
            return SliderCaptions{Text(u"Bandwidth:"_s), u"%1%"_s.arg(percent), u"100%"_s};
        });
        AddNote(kSpeedNote);
        Translate();
    }
    void Arrange(const CameraLayout& layout) override
    {
        SetShown(Bandwidth, m_isPrecise = layout.Has(Capability::Bandwidth));
        m_rate->ShowValue();
    }

protected:
    void UpdateEnabled() override { m_rate->ShowValue(); } // any other setting may have moved its range

private:
    bool m_isPrecise = false;
    COptionSlider* m_rate;
};

class CCameraOverclockDlg : public CSliderPanel {
public:
    CCameraOverclockDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, "IDD_CAMERAOVERCLOCK")
    {
        AddScale(Overclock, {}, u"High"_s);
    }
};

class CCameraBpsDlg : public CSliderPanel {
public:
    CCameraBpsDlg(Shell& shell, LiveCamera& camera) : CSliderPanel(shell, camera, kSpeedTemplate)
    {
        AddSlider(BitRate, [this](OptionValue rate, const OptionRange& range) {
            return SliderCaptions{RateText(range.min), RateText(rate), RateText(range.max)};
        });
        AddButton(u"Defaults"_s, [this] { PutDefault(BitRate); });
        Translate();
    }

private:
    QString RateText(OptionValue rate) const
    {
        const bool isNetwork = KindOf(Camera().Model().type) == CameraKind::Network;
        return isNetwork && rate != 0 ? NumberToText(double(rate) / 1024, 1) : QString::number(rate);
    }
};

} // namespace

void RegisterReadoutPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Sampling, MakePanel<CCameraSampleDlg>});
    table.Add({CameraPaneGroupId::Readout, MakePanel<CCameraReadoutDlg>});
    table.Add({CameraPaneGroupId::FrameRate, MakePanel<CCameraSpeedDlg>});
    table.Add({CameraPaneGroupId::FrameRate, MakePanel<CCameraFramerateDlg>,
               [](const CameraLayout& layout) { return layout.Has(Capability::Precise); }});
    table.Add({CameraPaneGroupId::Overclock, MakePanel<CCameraOverclockDlg>});
    table.Add({CameraPaneGroupId::BitRate, MakePanel<CCameraBpsDlg>});
}
