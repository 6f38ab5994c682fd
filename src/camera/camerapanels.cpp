#include "camera/camerapreviewdlg.h"
#include "camera/panels.h"

namespace {
auto Has(std::initializer_list<CameraOptionCode> any)
{
    return [options = OptionBits(any)](const CameraLayout& layout) { return (layout.options & options) != 0; };
}

bool MeasuresExposure(const LiveCamera& camera)
{
    return camera.Get(CameraOptionCode::AutoExposure) && !camera.Get(CameraOptionCode::TriggerMode);
}

bool MeasuresBalance(const LiveCamera& camera)
{
    constexpr int kByArea = 2;
    return !TraitsOf(camera.Model().type).HasModes() || camera.Get(CameraOptionCode::AutoWhiteBalance) == kByArea;
}

template <class Panel> CCameraBaseDlg* Make(Shell& shell, LiveCamera& camera, const CommandTable&)
{
    return new Panel(shell, camera);
}
} // namespace

const std::vector<PanelRow>& CameraPanels()
{
    using enum CameraOptionCode;
    static const auto always = [](const CameraLayout&) { return true; };
    static const auto makePreview = [](Shell& shell, LiveCamera& camera, const CommandTable& commands) {
        return new CCameraPreviewDlg(shell, camera, commands);
    };
    static const std::vector<PanelRow> rows{
        {0, nullptr, "ids_capres", "camera-photo", always, makePreview, {}, true},
        {1, nullptr, "ids_expandgain", "contrast", Has({ExposureTime, Gain}), Make<CCameraExposureBaseDlg>,
         PanelArea{CameraArea::AutoExposure, MeasuresExposure}},
        {3, "whitebalance", "ids_whitebalance", "color-picker-white", Has({WhiteBalanceTemperature, RedGain}),
         Make<CCameraWBBaseDlg>, PanelArea{CameraArea::WhiteBalance, MeasuresBalance}},
        {4, "coloradjust", "ids_coloradjust", "adjustrgb", Has({Hue, Saturation, Brightness, Contrast, Gamma}),
         Make<CCameraHSBDlg>},
        {8, "flip", "ids_flip", "object-flip-horizontal", Has({FlipHorizontal, FlipVertical}), Make<CCameraFlipDlg>},
        {9, "rotate", "ids_rotate", "transform-rotate", Has({Rotation}), Make<CCameraRotateDlg>},
        {17, "cool", "ids_cool", "temperature-cold", Has({Cooling}), Make<CCameraCoolDlg>},
    };
    return rows;
}
