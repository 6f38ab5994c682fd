#include "capture/livefixture.h"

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
    EXPECT_TRUE(QTest::qWaitFor([&] {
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
    EXPECT_TRUE(closed.wait());
    EXPECT_FALSE(live.IsOpening());

    PluggedCamera& camera = program.Open();
    camera.Send(CameraEvent{CameraEvent::Lost});
    camera.Send(CameraEvent{CameraEvent::Lost});
    EXPECT_TRUE(closed.wait());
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
    EXPECT_TRUE(ready.wait());
}

TEST(LiveCamera, EndsWhileSomethingIsUnderWay)
{
    LiveFixture program;
    program.live->Open({u"a"_s, u"a"_s});
    program.live.reset(); // opening
    EXPECT_TRUE(QTest::qWaitFor([&] { return program.cameras[u"a"_s].use_count() == 1; }));
}
