#pragma once

#include "capture/live/videoframe.h"
#include "capture/livefixture.h"
#include "waituntil.h"

// Measures in a rectangle, and lays its picture as it is told; the frames are black.
class MeasuringCamera : public ScriptedCamera {
public:
    const CameraModelInfo& Model() const override { return model; }
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        const bool has = option == CameraOptionCode::Rotation || option == CameraOptionCode::FlipHorizontal ||
                         option == CameraOptionCode::DigitalBin;
        return has ? std::optional(OptionRange{0, 270, 0}) : std::nullopt;
    }
    OptionValue get_Option(CameraOptionCode option) const override
    {
        return m_options.contains(option) ? m_options.at(option) : 0;
    }
    void put_Option(CameraOptionCode option, OptionValue value) override { m_options[option] = value; }
    QRect get_Roi() const override { return m_region; }
    void put_Roi(const QRect& region) override { m_region = region; }
    bool HasArea(CameraArea area) const override { return area == CameraArea::AutoExposure; }
    QRect get_Area(CameraArea) const override { return area; }
    void put_Area(CameraArea, const QRect& rect) override { area = rect; }

    QRect area;
    CameraModelInfo model{.resolutions = {{1000, 600}}, .roiSupported = true};

private:
    std::map<CameraOptionCode, int> m_options;
    QRect m_region;
};

struct MeasuringProgram {
    FakeShell shell;
    std::shared_ptr<MeasuringCamera> camera = std::make_shared<MeasuringCamera>();
    LiveCamera live{shell.GetServices(), [this](const QString&) { return trelm_device(camera); }};

    MeasuringProgram()
    {
        live.Open({QStringLiteral("a"), QStringLiteral("a")});
        EXPECT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
    }

    // The live window, with a picture of the size that the camera would send.
    CVideoFrame* ShowWindow()
    {
        auto* frame = new CVideoFrame(shell, live);
        shell.CreateChildFrame(frame);
        shell.Window()->show();
        Send();
        return frame;
    }
    void Send()
    {
        const QSize size = live.Geometry().GetLiveImageSize();
        PackedDib black(size.width(), size.height(), 24);
        std::fill_n(black.EditBits(), black.Stride() * black.Height(), uint8_t(0));
        camera->Send(black, ++m_time);
        const auto shows = [&] { return shell.Windows()[0]->View()->Source().Size() == size; };
        EXPECT_TRUE(WaitUntil(shows));
    }

private:
    uint64_t m_time = 0;
};
