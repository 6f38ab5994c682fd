#include "capture/live/exposureprogress.h"
#include "capture/livefixture.h"
#include "waituntil.h"

using namespace Qt::StringLiterals;

TEST(ExposureProgress, Texts)
{
    const FakeShell texts;
    const struct {
        double exposure, elapsed;
        const char* text;
        int factor = 1;
    } rows[] = {
        {2.9, 1, ""},
        {3, 0, "0%; 0.0 / 3.0"},
        {9.9, 5, "50%; 5.0 / 9.9"},
        {10, 2.55, "25%; 02.5 / 10.0"},
        {75, 60, "80%; 1:00.0 / 1:15.0"},
        {600, 59.9, "9%; 00:59.9 / 10:00.0"},
        {3600, 1800, "50%; 0:30:00.0 / 1:00:00.0"},
        {5, 7, "100%; 5.0 / 5.0"}, // the frame is late
        {1.4, 1, "", 2},
        {1.5, 2.4, "80%; 2.4 / (1.5 \u00d7 2)", 2},
    };
    for (const auto& row : rows) {
        const QString text = *row.text ? u"Exposure: "_s + QString::fromUtf8(row.text) : QString();
        EXPECT_EQ((FrameWait{std::llround(row.exposure * 1e6), row.factor}.Text(std::llround(row.elapsed * 1e6))),
                  text);
    }
}

namespace {
class SlowCamera : public PluggedCamera {
public:
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        return option == CameraOptionCode::ExposureTime ? std::optional(OptionRange{1, 100'000'000, 1}) : std::nullopt;
    }
    OptionValue get_Option(CameraOptionCode) const override { return time; }
    void put_Option(CameraOptionCode, OptionValue value) override { time = value; }
    std::atomic<int> time = 5'000'000;
};
} // namespace

TEST(ExposureProgress, BeginsAgainWithEachFrame)
{
    LiveFixture program;
    program.cameras[u"a"_s] = std::make_shared<SlowCamera>();
    ExposureProgress progress(program.shell, *program.live);
    PluggedCamera& camera = program.Open();
    const auto tenths = [&] { // that have passed
        return program.shell.status[kExposureField].section(u"; "_s, 1).remove(u'.').section(u' ', 0, 0).toInt();
    };
    EXPECT_TRUE(WaitUntil([&] { return tenths() >= 8; }));
    camera.SendFrame(1); // nobody takes it: the picture may be frozen
    EXPECT_TRUE(WaitUntil([&] { return tenths() < 8; }));
    program.live->Put(CameraOptionCode::ExposureTime, 10'000);
    EXPECT_TRUE(WaitUntil([&] { return program.shell.status[kExposureField].isEmpty(); }));
}
