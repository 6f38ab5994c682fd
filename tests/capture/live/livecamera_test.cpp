#include "capture/livefixture.h"
#include "platform/sarnix/framebuffers.h"
#include "waituntil.h"

#include <QSignalSpy>

using namespace Qt::StringLiterals;

TEST(LiveCamera, TheLastChosenOneOpens)
{
    LiveFixture program({u"a"_s, u"b"_s, u"c"_s});
    LiveCamera& live = *program.live;
    QSignalSpy opened(&live, &LiveCamera::Opened);
    program.Open();
    live.Open({u"b"_s, u"b"_s});
    live.Open({u"c"_s, u"c"_s}); // before b is there
    EXPECT_FALSE(live.IsOpen());
    EXPECT_TRUE(live.IsOpening());
    program.Open(u"c"_s);
    EXPECT_EQ(opened.size(), 2);
    EXPECT_TRUE(WaitUntil([&] {
        return program.cameras[u"a"_s].use_count() == 1 && program.cameras[u"b"_s].use_count() == 1;
    })) << "the others are let go";

    live.Close();
    live.Open({u"a"_s, u"a"_s});
    live.Close(); // while it opens
    program.Open(u"b"_s);
    EXPECT_EQ(opened.size(), 3);
    EXPECT_TRUE(program.shell.failures.isEmpty());
}

TEST(LiveCamera, SaysOnceWhyItCloses)
{
    LiveFixture program;
    LiveCamera& live = *program.live;
    QSignalSpy closed(&live, &LiveCamera::Closed);
    live.Open({u"missing"_s, u"missing"_s});
    EXPECT_TRUE(WaitUntil([&] { return closed.size() == 1; }));
    EXPECT_FALSE(live.IsOpening());

    PluggedCamera& camera = program.Open();
    camera.Send(CameraEvent{CameraEvent::Lost});
    camera.Send(CameraEvent{CameraEvent::Lost});
    EXPECT_TRUE(WaitUntil([&] { return closed.size() == 2; }));
    RunPosted(program.shell.GetServices().jobs);
    EXPECT_FALSE(live.IsOpen());
    EXPECT_EQ(program.shell.failures, QStringList({u"ids_nosuchcamera"_s, u"ids_cameralost"_s}));
    EXPECT_EQ(closed.size(), 2);
}

TEST(LiveCamera, SignalsOnceUntilAFrameIsTaken)
{
    LiveFixture program;
    LiveCamera& live = *program.live;
    PluggedCamera& camera = program.Open();
    QSignalSpy ready(&live, &LiveCamera::FrameReady);
    for (int level : {1, 2, 3})
        camera.SendFrame(uint8_t(level));
    RunPosted(program.shell.GetServices().jobs);
    EXPECT_EQ(ready.size(), 1) << "one signal is enough for all of them";
    const auto frame = live.TakeFrame();
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->image.Bits()[0], 3);
    EXPECT_FALSE(live.TakeFrame());
    camera.SendFrame(4);
    EXPECT_TRUE(WaitUntil([&] { return ready.size() == 2; }));
}

TEST(LiveCamera, EndsWhileSomethingIsUnderWay)
{
    LiveFixture program;
    program.live->Open({u"a"_s, u"a"_s});
    program.live.reset(); // opening
    EXPECT_TRUE(WaitUntil([&] { return program.cameras[u"a"_s].use_count() == 1; }));
}

namespace {
// Keeps what it is given at the start. Its options begin as 1.
struct StartedCamera : PluggedCamera, CameraPart, IFrameBuffers {
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        return options.contains(option) ? std::optional(OptionRange{0, 2}) : std::nullopt;
    }
    OptionValue get_Option(CameraOptionCode option) const override { return options.at(option); }
    void put_Option(CameraOptionCode option, OptionValue value) override { options[option] = value; }
    std::vector<CameraPart*> Parts() override { return {this}; }
    void put_Buffers(const FrameBuffers& given) override { buffers = given; }

    std::map<CameraOptionCode, OptionValue> options{{CameraOptionCode::LightSource, 1},
                                                    {CameraOptionCode::OverExposurePolicy, 1}};
    FrameBuffers buffers;
};
} // namespace

TEST(LiveCamera, StartsAsTheSettingsSay)
{
    const struct {
        const char* what;
        bool astronomy, aeSheet;
        CameraDeviceType type;
        int lightSource, policy;
        bool realTime;
    } rows[] = {
        {"as it is", false, true, CameraDeviceType::Standard, 1, 1, false},
        {"without the sheet of auto exposure", false, false, CameraDeviceType::Standard, 1, 0, false},
        {"at a telescope", true, true, CameraDeviceType::Standard, 2, 1, false},
        {"other kinds are left alone", true, false, CameraDeviceType::Uvc, 1, 1, true},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        LiveFixture program({u"a"_s}, row.astronomy);
        const auto camera = std::make_shared<StartedCamera>();
        camera->model.type = row.type;
        program.cameras[u"a"_s] = camera;
        for (const auto& [name, value] :
             {std::pair(u"AeSheet"_s, int(row.aeSheet)), {u"FrontEnd"_s, 5000}, {u"BackEnd"_s, 1}, {u"RealTime"_s, 0}})
            program.shell.GetServices().profile.WriteProfileInt(u"Settings"_s, name, value);
        program.Open();
        EXPECT_EQ(camera->options[CameraOptionCode::LightSource], row.lightSource);
        EXPECT_EQ(camera->options[CameraOptionCode::OverExposurePolicy], row.policy);
        EXPECT_EQ(camera->buffers.frontEnd, 1024);
        EXPECT_EQ(camera->buffers.backEnd, 2);
        EXPECT_EQ(camera->buffers.realTime, row.realTime);
    }
}
