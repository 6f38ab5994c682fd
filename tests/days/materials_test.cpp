/*
 * Follows a length through the program's results: a fused picture, a filtered one, a profile, a
 * panorama and a mosaic, each made from what came before. The scale from Calibrate is the measure
 * for the files that are saved on the way, so the order of the steps matters. The line is drawn
 * before the filtered picture is saved, since the last step reads it back from that file after a
 * restart. Stitching uses a camera that sends a frame only when the test shows it one.
 */
#include "days/day.h"

#include "base/files.h"
#include "image/convert.h"
#include "measure/panes/measurelayer.h"
#include "multi/session/stitchframe.h"
#include "platform/trelm/scriptedcamera.h"

#include <QAction>

using namespace Qt::StringLiterals;

namespace {

// How much neighbouring pixels differ, on average.
double DetailOf(const PackedDib& picture)
{
    // Compares the green of each pixel with its left neighbour, hence the start at x = 1. A row of
    // 10, 14, 10 gives (4 + 4) / 3, about 2.7; a plain area gives 0.
    const QImage image = ImageFromDib(picture);
    double sum = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 1; x < image.width(); ++x)
            sum += std::abs(qGreen(image.pixel(x, y)) - qGreen(image.pixel(x - 1, y)));
    return sum / image.width() / image.height();
}

// Its stage is moved by hand, so that no frame is lost however busy the machine is. Its pixels are a quarter of the
// sensor's, as those of the specimen.
class HandStage : public ScriptedCamera {
public:
    static constexpr QSize kFrame{320, 180};
    const CameraModelInfo& Model() const override { return m_model; }
    // Picks the second size below, 320 x 180, while the first is the full 1280 x 720.
    int get_Resolution() const override { return 1; }
    // The time grows with each frame, also when the same place is shown again.
    void Show(const QImage& specimen, QPoint at) { Send(DibFromImage(specimen.copy({at, kFrame})), m_time += 1000); }

private:
    const CameraModelInfo m_model{.name = u"Hand stage"_s, .resolutions = {kFrame * 4, kFrame}};
    uint64_t m_time = 0;
};

class MaterialsDay : public Day {
protected:
    // The ends lie at x = 100 and 300: 200 pixels apart, but 201 values in a profile.
    static constexpr QRect kLine{100, 120, 201, 1};

    void ChooseSmallFrames()
    {
        Pick(Panel(u"Capture and Resolution"_s), u"Live"_s, u"960"_s);
        Pick(Panel(u"Digital Binning"_s), u"Number"_s, u"2"_s);
        // Binning by 2 halves the 960 pixels. Frames of the old size may still come for a while.
        WaitFor("small frames", [&] { return Live().Source().Copy().Width() == 480; });
    }

    // Goes from one corner of the specimen to the other.
    void Stitch(const QImage& specimen)
    {
        const auto stage = std::make_shared<HandStage>();
        PlugIn(stage);
        // The camera sends nothing by itself, so without this there would be no frame to wait for.
        stage->Show(specimen, {});
        ShowLive();
        WaitFor("its frame", [&] { return Live().Source().Copy().Width() == HandStage::kFrame.width(); });
        Opened([&] { Choose(u"Stitch"_s); });
        auto& stitching = dynamic_cast<CStitchFrame&>(*Frame().ActiveWindow());
        const auto moveTo = [&](QPoint at, const std::function<bool()>& isPlaced) {
            WaitFor("the frame's place", [&] {
                stage->Show(specimen, at); // again and again: a busy session drops frames
                return isPlaced();
            });
        };
        moveTo({}, [&] { return stitching.Status().version > 0; });
        // Places are compared relative to the first one, wherever the session has put it.
        const QPoint start = stitching.Status().frame;
        for (QPoint at; at.x() + HandStage::kFrame.width() < specimen.width();) {
            // Five steps take a 320 x 180 frame across a specimen of 480 x 270: 5 * 32 = 160 and 5
            // * 18 = 90, just the room that is left. Other proportions would miss the far corner.
            at += QPoint(32, 18);
            moveTo(at, [&] { return (stitching.Status().frame - start - at).manhattanLength() <= 2; });
        }
        Choose(u"Stop Live Stitching"_s);
    }

    QList<QByteArray> ExportProfile()
    {
        Choose(u"Line Profile"_s, [&](QDialog& dialog) {
            // Has to live until the export is over, as it stands for the user's choice of a file.
            const auto path = ChooseFile(File(u"profile.txt"_s));
            InDialog([&] { dialog.findChild<QAction*>(u"ids_export"_s)->trigger(); },
                     [](QDialog& colors) { Press(colors, u"OK"_s); });
            dialog.reject();
        });
        // Trimmed, because a line break at the end would give an empty last entry and spoil the
        // count.
        return ReadWholeFile(File(u"profile.txt"_s), 1 << 20).trimmed().split('\n');
    }
};

} // namespace

TEST_F(MaterialsDay, EveryResultKeepsItsLengths)
{
    OpenCamera(u"Simulated microscope, turning focus"_s);
    // Calibrated on the full frame; in the small ones a metre has a quarter of the pixels.
    const double scale = Calibrate() / 4;
    ASSERT_GT(scale, 0);
    ChooseSmallFrames();

    Opened([&] { Choose(u"EDF"_s); });
    EXPECT_EQ(FrontView().CalibrationName(), u"50X"_s);
    WaitForFrames(10);
    // There is no picture until the first frames have been fused.
    WaitFor("a fused picture", [&] { return !FrontView().Source().Copy().IsNull(); });
    Choose(u"Stop Live EDF"_s);
    const SavedPicture fused = SaveAs(u"fused.tif"_s);
    EXPECT_EQ(fused.image.Width(), 480);
    EXPECT_NEAR(fused.scale / scale, 1, 1e-6);
    EXPECT_EQ(fused.info.capture.sensorRatio, 4) << "calibrations that are chosen later would be wrong";

    Choose(u"Filters"_s, [](QDialog& dialog) {
        Press(dialog, u"Gauss"_s);
        Press(dialog, u"OK"_s);
    });
    // The profile is taken along this line, and smooth.png carries it to the next day.
    DrawLine(kLine);
    const SavedPicture smooth = SaveAs(u"smooth.png"_s);
    EXPECT_LT(DetailOf(smooth.image), DetailOf(fused.image));
    EXPECT_EQ(smooth.scale, fused.scale);

    const QList<QByteArray> profile = ExportProfile();
    ASSERT_EQ(profile.size(), kLine.width());
    const QImage pixels = ImageFromDib(smooth.image);
    // Entry i belongs to the pixel at x = 100 + i, and its first column is red.
    for (int i = 0; i < profile.size(); ++i)
        ASSERT_EQ(profile[i].split('\t').front().toInt(), qRed(pixels.pixel(kLine.topLeft() + QPoint(i, 0)))) << i;
    Choose(u"Surface Plot"_s, [](QDialog& dialog) { Press(dialog, u"Close"_s); });

    Stitch(ImageFromDib(fused.image));
    const SavedPicture panorama = SaveAs(u"panorama.tif"_s);
    // Compares metres, not pixels, with a tolerance of one and a half pixels for the places found
    // in stitching.
    EXPECT_NEAR(panorama.image.Width() / panorama.scale, 480 / scale, 1.5 / scale);
    EXPECT_NEAR(panorama.image.Height() / panorama.scale, 270 / scale, 1.5 / scale);

    Opened([&] {
        Choose(u"Mosaic"_s, [](QDialog& dialog) {
            Press(dialog, u"Add all>>"_s);
            Press(dialog, u"OK"_s);
        });
    });
    const SavedPicture mosaic = SaveAs(u"mosaic.png"_s);
    EXPECT_GT(DetailOf(mosaic.image), 0.1) << "the page is blank";
    EXPECT_EQ(mosaic.scale, 0) << "its pictures are scaled, each in its own way";

    Quit();
    Start();
    CMeasureDoc& measured = Open(File(u"smooth.png"_s)).FindLayer<MeasureLayer>()->Document();
    ASSERT_EQ(measured.Layers().at(0)->GetObjects().size(), 1u);
    const auto& ends = measured.Layers().at(0)->GetObjects().front()->Points();
    // Dividing by the scene's scale gives metres, so the length has to agree to a nanometre.
    EXPECT_NEAR(QLineF(ends.front(), ends.back()).length() / measured.Scene().scale, 200 / scale, 1e-9);
    EXPECT_EQ(FrontView().CalibrationName(), u"50X"_s);
}
