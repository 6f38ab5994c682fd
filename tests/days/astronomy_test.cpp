/*
 * Spends a night at the simulated deep-sky camera: cooling, darks, a filter, a planned sequence, a
 * recording, and stacking both live and from the video. The helpers work the panels and wait for
 * frames or files to show the effect, since the camera delivers them in its own time. The
 * brightness of the planet's disc ties the steps together: one 100 ms exposure is the measure
 * against which the others, the video and both stacks are compared. The order matters, because
 * each step keeps the settings of those before it.
 */
#include "days/day.h"

#include "base/files.h"
#include "capture/stilllabels.h"
#include "files/formats/ser.h"
#include "platform/sarnix/filterwheel.h"
#include "timezone.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

class AstronomyDay : public Day {
protected:
    static constexpr QRect kRegion{272, 122, 256, 256};                 // of the binned sensor, around the planet
    static constexpr QRect kDisc{108, 108, 40, 40}, kSky{4, 4, 60, 60}; // in that region

    AstronomyDay() : Day(true) {}

    void SetUpCamera()
    {
        OpenCamera(u"Simulated deep-sky camera"_s);
        Pick(Panel(u"Hardware Binning"_s), u"Number"_s, u"4"_s);
        Pick(Panel(u"Hardware Binning"_s), u"Method"_s, u"Mean"_s);
        Press(Panel(u"Bit Depth"_s), u"16 bits"_s);
        WaitFor("binned frames", [&] { return Shown().Width() == 768 && Shown().BitCount() == 16; });
        // The region is given in binned pixels, so it has to wait until binned frames arrive.
        Camera().ApplyLiveRoi(kRegion);
        WaitFor("the region", [&] { return Shown().Width() == kRegion.width(); });
    }
    PackedDib Shown() { return Live().Source().Copy(); }
    int ShownLevel(const QRect& area) { return MeanOf(Shown(), area).green; }

    void Cool()
    {
        QWidget& cooling = Panel(u"Cooling"_s);
        Press(cooling, u"On"_s);
        Type(cooling, u"Target Temperature(°C)"_s, u"5"_s); // above the dew point: mist would dim a slow run
        Press(cooling, u"Apply"_s);
        // Waits for the reading to fall below 220, not for the target to be reached, which is why
        // the saved headers are compared with a limit and not with the target.
        WaitFor("the cooler", [&] { return Camera().Get(CameraOptionCode::SensorTemperature) < 220; });
    }

    void RunSequence(const QByteArray& plan)
    {
        // The plan has to be on disk before the import dialog asks for it.
        ReplaceFile(File(u"plan.txt"_s), plan);
        QWidget& capture = Panel(u"Capture and Resolution"_s);
        Press(capture, u"Trigger Mode"_s);
        InDialog([&] { Press(capture, u"Options"_s); },
                 [&](QDialog& options) {
                     Press(options, u"Save to disk"_s);
                     Type(options, u"Base"_s, File());
                     Pick(options, u"File Type"_s, u"fit"_s);
                     PickTab(options, u"Sequence"_s);
                     Pick(options, u"Type"_s, u"Planned"_s);
                     InDialog([&] { PickFromMenu(options, u"Preset"_s, u"Import"_s); }, EnterFile(File(u"plan.txt"_s)));
                     Press(options, u"OK"_s);
                 });
        Press(capture, u"Sequence"_s);
        const StatusNotice& notice = Frame().GetNotice(); // which stays while files are still being written
        WaitFor("word of the files", [&] { return notice.expiry.isActive() && notice.file.startsWith(File()); });
        // Back to a running picture, which recording and live stacking need.
        Press(capture, u"Video Mode"_s);
    }

    void Record(int frames)
    {
        Choose(u"Preferences"_s, [&](QDialog& preferences) {
            PickTab(preferences, u"Recording"_s);
            Type(preferences, u"Base"_s, File());
            Press(preferences, u"Frame Limit"_s);
            Type(preferences, u"Frame Limit"_s, QString::number(frames));
            Press(preferences, u"OK"_s);
        });
        Choose(u"Start Recording"_s);
        // Nothing presses stop: the frame limit ends the recording. Both the notice and the
        // camera's state are awaited, so the file is read after the end.
        WaitFor("the recording", [&] { return Frame().GetNotice().file.endsWith(u".ser") && !Camera().State(); });
    }
};

} // namespace

TEST_F(AstronomyDay, FromCoolingToStacks)
{
    // Tokyo is nine hours ahead of UTC. If local time were written with a 'Z', the start would be
    // 32,400 seconds off, far beyond the 600 allowed below.
    const TimeZone tokyo("Asia/Tokyo");
    SetUpCamera();
    // Measured before darks and filter come into play, as the levels that both have to lower.
    const int unfiltered = ShownLevel(kDisc), offset = ShownLevel(kSky);
    Cool();

    // Taken after cooling and before the filter is chosen; the correction is switched on once
    // there are darks to apply.
    QWidget& darks = Panel(u"Dark Field Correction"_s);
    Type(darks, u"Quantity"_s, u"3"_s);
    Press(darks, u"Capture"_s);
    Press(darks, u"Enable"_s);

    Press(Panel(u"Filter Wheel"_s), u"2"_s);
    // The panel counts the filters from 1, the wheel its slots from 0.
    WaitFor("the filter", [&] { return Camera().Query<IFilterWheel>()->Slot() == 1; });
    QLineEdit& target = *Frame().findChild<CTargetBox*>()->lineEdit();
    // Selecting the old text first makes the typed name replace it.
    target.selectAll();
    QTest::keyClicks(&target, u"M42"_s);

    // The first number is the exposure in microseconds, the second the gain: 100000 gives the
    // picture found under 100 milliseconds below.
    RunSequence("100000, 100, 0\n200000, 100, 0\n50000, 200, 0\n");
    std::map<int, SavedPicture> byMilliseconds;
    for (const QString& path : Files(u"*.fit"_s)) {
        SCOPED_TRACE(path.toStdString());
        const SavedPicture light(path);
        const CaptureInfo& header = light.info.capture;
        EXPECT_EQ(QFileInfo(path).dir().dirName(), u"M42"_s);
        EXPECT_EQ(header.object, u"M42"_s);
        EXPECT_EQ(header.imageType, u"Light"_s);
        EXPECT_EQ(header.targetTemperature.toDouble(), 5);
        EXPECT_LT(header.sensorTemperature.toDouble(), 23);
        EXPECT_TRUE(header.originalTime.endsWith(u'Z'));
        const QDateTime began = QDateTime::fromString(header.originalTime, Qt::ISODateWithMs);
        EXPECT_LT(std::abs(began.secsTo(QDateTime::currentDateTime())), 600);
        EXPECT_EQ(header.binning, 4);
        EXPECT_EQ(light.image.Width(), kRegion.width());
        EXPECT_EQ(light.image.BitCount(), 16);
        // Exposures are fractions of a second: 1/10 gives the key 100. A second picture with the
        // same exposure would be dropped silently here, so the files are counted separately.
        byMilliseconds.emplace(qRound(1000.0 * header.exposureNumerator / header.exposureDenominator), light);
    }
    ASSERT_EQ(Files(u"*.fit"_s).size(), 3);
    const auto disc = [&](int milliseconds) {
        return double(MeanOf(byMilliseconds.at(milliseconds).image, kDisc).green);
    };
    const double single = disc(100);
    EXPECT_LT(single, 0.8 * unfiltered);
    // Twice the exposure gives twice the level, as the darks have removed the offset that would
    // spoil the ratio. Half the exposure at twice the gain comes out even.
    EXPECT_NEAR(disc(200) / single, 2, 0.3);
    EXPECT_NEAR(disc(50) / single, 1, 0.15);
    EXPECT_EQ(byMilliseconds.at(50).info.capture.gain, 200);
    EXPECT_LT(MeanOf(byMilliseconds.at(100).image, kSky).green, offset) << "the darks take the offset away";

    Record(6);
    ASSERT_EQ(Files(u"*.ser"_s).size(), 1);
    const QString video = Files(u"*.ser"_s).front();
    SerReader ser(video);
    EXPECT_EQ(QFileInfo(video).dir().dirName(), u"M42"_s);
    EXPECT_EQ(ser.Header().frameCount, 6);
    EXPECT_EQ(ser.Header().depth, 16);
    // Frames count from 0, so 5 is the last of the six.
    EXPECT_NEAR(MeanOf(ser.ReadFrame(5), kDisc).green / single, 1, 0.15);

    QWidget& stacking = Panel(u"Live Stacking"_s);
    Type(stacking, u"Number"_s, u"4"_s);
    Press(stacking, u"Enable"_s);
    // Live stacking adds frames up, so a level above 3.5 exposures means that the fourth is in.
    WaitFor("four frames in one", [&] { return ShownLevel(kDisc) > 3.5 * single; });
    Opened([&] { Choose(u"Capture Image"_s); });
    // A second press switches stacking off again. The captured picture has its own window by then
    // and is not affected.
    Press(stacking, u"Enable"_s);
    const SavedPicture live = SaveAs(u"live stack.fit"_s);
    EXPECT_NEAR(MeanOf(live.image, kDisc).green / single, 4, 0.6);
    // The exposures add up like the levels: four times 0.1 seconds.
    EXPECT_DOUBLE_EQ(double(live.info.capture.exposureNumerator) / live.info.capture.exposureDenominator, 0.4);

    Opened([&] { Choose(u"Image Stacking"_s, EnterFile(video)); });
    const SavedPicture stack = SaveAs(u"video stack.png"_s);
    EXPECT_EQ(stack.image.Width(), kRegion.width());
    // Stacking the video averages its frames, so the level stays that of one exposure, unlike the
    // sum from live stacking.
    EXPECT_NEAR(MeanOf(stack.image, kDisc).green / single, 1, 0.15);
}
