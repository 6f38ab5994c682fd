/*
 * Checks that a feature of known size measures the same on whichever road its picture reaches a
 * window: live, as a still, from a saved file, in a time-lapse or in a recording. A scripted
 * camera paints a white bar, the helpers find it again by its pixels, and its length in pixels is
 * compared with the scale that the program gives the window. The fixture hands that camera to the
 * program in place of a real device. A changed camera option shows in the picture only when
 * another frame is sent, so tests follow a change with Show, which waits until that very frame is
 * displayed.
 */
#include "app/mainwindow.h"

#include "capture/commandids.h"
#include "capture/live/liverecorder.h"
#include "capture/live/source.h"
#include "capture/live/videoframe.h"
#include "capture/pages/autosheet.h"
#include "count/manuallayer.h"
#include "files/formats/metadatastore.h"
#include "image/convert.h"
#include "image/dib.h"
#include "measure/calibration/magnificationbox.h"
#include "measure/panes/measurelayer.h"
#include "modal.h"
#include "platform/trelm/scriptedcamera.h"
#include "view/save/save.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDir>
#include <QPainter>
#include <QTest>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// Both sides divide by 6, so even a third of the resolution with a binning of 2 gives whole
// pixels: 200 by 120.
constexpr QSize kSensor(1200, 720);
constexpr QRect kBar(360, 240, 240, 120); // on the sensor, off its centre
// The two belong together with kBar: 2e6 * 120e-6 = 240, the bar's longer side in sensor pixels.
constexpr double kSensorScale = 2e6, kBarLength = 120e-6;

// Sees one white bar. Its pictures are made without the program's geometry, so that they check it.
class BarCamera : public ScriptedCamera {
public:
    const CameraModelInfo& Model() const override { return m_model; }
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        // Options outside the map count as unsupported. Reading one of them with get_Option would
        // throw, as at() does.
        return m_options.contains(option) ? std::optional(OptionRange{0, 270, 0}) : std::nullopt;
    }
    OptionValue get_Option(CameraOptionCode option) const override { return m_options.at(option); }
    void put_Option(CameraOptionCode option, OptionValue value) override { m_options[option] = value; }
    int get_Resolution() const override { return m_resolution; }
    // A region is in pixels of the current resolution, so it loses its meaning with a new one and
    // is dropped.
    void put_Resolution(int index) override
    {
        m_resolution = index;
        m_roi = {};
    }
    QRect get_Roi() const override { return m_roi; }
    void put_Roi(const QRect& roi) override { m_roi = roi; }
    bool CanTakeStill(const StillRequest& request) const override { return request.size == 0 || IsRaw(request); }
    void TakeStill(const StillRequest& request) override
    {
        // Size 0 is a separate still of the whole sensor: it ignores resolution and region but
        // keeps binning, mirroring and rotation. Any other size repeats the current frame.
        PackedDib still = request.size == 0 ? Render(kSensor, {}) : Frame();
        if (IsRaw(request)) DibToGray(still);
        SendStill({.image = still, .format = request.format});
    }

    PackedDib Frame() const { return Render(m_model.resolutions[size_t(m_resolution)], m_roi); }
    void SendFrame(const PackedDib& image) { Send(image, m_time += 1000); }

private:
    static bool IsRaw(const StillRequest& request) { return request.format == CaptureFormat::Raw; }
    // The order defines what the options mean: the region is cut in pixels of the chosen
    // resolution, before binning, and mirroring comes before rotation. At index 1 with a binning
    // of 2, the bar shrinks from 240 by 120 to 120 by 60 and then to 60 by 30; a quarter turn
    // makes it 30 by 60.
    PackedDib Render(QSize resolution, const QRect& roi) const
    {
        QImage image(kSensor, QImage::Format_RGB32);
        image.fill(Qt::black);
        // The painter is a temporary, so it has finished with the image before the next line reads
        // it.
        QPainter(&image).fillRect(kBar, Qt::white);
        // A null region copies the whole image.
        image = image.scaled(resolution).copy(roi);
        image = image.scaled(image.size() / m_options.at(DigitalBin)).mirrored(m_options.at(FlipHorizontal), false);
        return DibFromImage(image.transformed(QTransform().rotate(m_options.at(Rotation))));
    }

    const CameraModelInfo m_model{.name = u"Bar"_s,
                                  .resolutions = {kSensor, kSensor / 2, kSensor / 3},
                                  .stills = {kSensor},
                                  .roiSupported = true};
    std::map<CameraOptionCode, int> m_options{{DigitalBin, 1}, {Rotation, 0}, {FlipHorizontal, 0}};
    int m_resolution = 0;
    QRect m_roi;
    uint64_t m_time = 0;
};

// Gives the smallest rectangle around the pixels that are more than half bright, so that blurred
// or compressed edges count by their nearer side. Without any such pixel, the result is empty.
QRect BarIn(const CScopeView& view)
{
    const QImage image = ImageFromDib(view.Source().Copy());
    QRect bar;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (qRed(image.pixel(x, y)) > 127) bar |= QRect(x, y, 1, 1);
    return bar;
}

CMeasureDoc& DocumentIn(const CScopeView& view)
{
    return view.FindLayer<MeasureLayer>()->Document();
}

// Rulers and measurements give the bar its true length.
void ExpectTrueLength(const CScopeView& view, const char* road, const QString& calibration = u"40X"_s,
                      double length = kBarLength)
{
    SCOPED_TRACE(road);
    const QRect bar = BarIn(view);
    // kBarLength belongs to the longer side, which is upright after a quarter turn. A region must
    // therefore keep that side whole.
    const int pixels = std::max(bar.width(), bar.height());
    // Allows for one pixel of rounding at the edges. At a third of the resolution and a binning of
    // 2, the scale should be 2e6 / 6, which times 120e-6 gives 40 pixels, just as 240 / 6 does.
    // The picture and the measuring layer hold a scale each, so both are checked.
    EXPECT_NEAR(view.Source().Scale() * length, pixels, 1.01);
    EXPECT_NEAR(DocumentIn(view).Scene().scale * length, pixels, 1.01);
    EXPECT_EQ(view.CalibrationName(), calibration);
}

class Scale : public testing::Test {
protected:
    void SetUp() override
    {
        window.frame->resize(1300, 900);
        window.frame->show();
        window.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, files.path());
        window.frame->GetNaming().automatic.nameFormat = 6; // numbers
        calibration.Add({u"40X"_s, kSensorScale, u"µm"_s});
        live.Open({u"bar"_s, u"bar"_s});
        ASSERT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
        Show(camera->Frame());
    }
    // A message of failure at any time in a test makes it fail, even if all its measurements were
    // right.
    void TearDown() override { EXPECT_EQ(window.failures, QStringList()); }

    // Looked up on each call, so that no test holds on to a view that was replaced. There must be
    // a live window.
    CScopeView& Live() { return *CurrentVideoFrame(*window.frame)->View(); }
    void Show(const PackedDib& frame)
    {
        camera->SendFrame(frame);
        // Compares the buffer, not the pixels: successive frames can look alike, and an older one
        // must not end the wait.
        ASSERT_TRUE(WaitUntil([&] { return Live().Source().Copy().SharesWith(frame); }));
    }
    bool RunCommand(CommandId id)
    {
        // The target is the live window even when another is in front. The leading :: is needed
        // because testing::Test has a Run of its own, which hides the program's.
        return ::Run(*window.Commands().Find(id), {*window.frame, CurrentVideoFrame(*window.frame), &Live()});
    }

    // The window that the action opens.
    CScopeView& Opened(const std::function<void()>& action)
    {
        const qsizetype before = window.frame->Windows().size();
        action();
        EXPECT_TRUE(WaitUntil([&] { return window.frame->Windows().size() > before; }));
        return *window.frame->Windows().last()->View();
    }
    // The default of -1 takes the still as the frames are, and 0 asks the camera for its separate
    // still. The size stays set for later commands.
    CScopeView& Capture(int stillSize = -1)
    {
        live.SetStillSize(stillSize);
        return Opened([&] { EXPECT_TRUE(RunCommand(CaptureCommands::kCaptureImage)); });
    }
    // The newest first. Until a picture is complete, its file is empty, and its bytes are in one with a longer suffix.
    QStringList SavedFiles() const
    {
        const QDir saved(files.path(), u"*.???"_s, QDir::Name | QDir::Reversed, QDir::Files);
        QStringList paths;
        for (const QFileInfo& file : saved.entryInfoList())
            if (file.size() > 0) paths << file.filePath();
        return paths;
    }
    CScopeView& OpenFile(int fromLast = 0)
    {
        return Opened([&] { window.frame->OpenPath(SavedFiles().value(fromLast)); });
    }
    void CloseImages()
    {
        for (ChildWindow* child : window.frame->Windows()) {
            // The live window has no still image and stays open.
            if (!child->View()->Still()) continue;
            // Otherwise closing could ask about the unsaved picture.
            child->View()->Still()->MarkSaved();
            EXPECT_TRUE(window.frame->CloseWindow(child));
        }
    }

    // Every frame is a shot, so sendFrames has to send as many as there are shots. Their files are
    // written to the same folder as the quick saves.
    void TimeLapse(int shots, const std::function<void()>& sendFrames)
    {
        const qsizetype before = SavedFiles().size();
        {
            // Fills in the sheet while the command below has it open. The block ends before any
            // frame is sent.
            const WithDialogs<CAutoSheet> user([&](CAutoSheet& dialog) {
                PressButton(dialog, "everyFrame");
                dialog.findChild<CNumEdit*>(u"Times"_s)->SetValue(shots);
                dialog.next();
                dialog.findChild<CPathEdit*>(u"folder"_s)->SetPath(files.path());
                dialog.accept();
            });
            ASSERT_TRUE(RunCommand(CaptureCommands::kTimeLapse));
        }
        sendFrames();
        const Command& command = *window.Commands().Find(CaptureCommands::kTimeLapse);
        const Target target{*window.frame};
        // The run has to be over and all its files must have content, or the caller could open an
        // older file as the newest.
        ASSERT_TRUE(WaitUntil([&] { return !command.checked(target) && SavedFiles().size() == before + shots; }));
    }

    // Along the bar's diagonal.
    void DrawLine()
    {
        CScopeView& view = Live();
        ProcessPostedEvents(); // the window has its place
        // At 1:1 a click can hit a pixel of the image exactly, and scrolling to the bar's centre
        // brings both of its ends into the viewport.
        view.SetZoomRatio({1, 1});
        const QRectF bar = BarIn(view);
        view.ScrollTo(bar.center());
        view.FindLayer<MeasureLayer>()->Measure(MeasureMode::Line);
        for (const QPointF point : {bar.topLeft(), bar.bottomRight()}) {
            const QPoint client = view.Map().ToClient(point).toPoint();
            QTest::mouseMove(view.viewport(), client);
            QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, client);
        }
        ASSERT_EQ(DocumentIn(view).GetObjectCount(), 1);
    }
    static void ExpectLineOnBar(const CScopeView& view, int tolerance)
    {
        ASSERT_EQ(DocumentIn(view).GetObjectCount(), 1);
        const auto& points = DocumentIn(view).Layers()[0]->GetObjects()[0]->Points();
        // Rotation and mirroring can swap the ends of the line, so it is compared as an upright
        // rectangle. As a QRectF, the bar ends at the outer edge of its last pixel, not on that
        // pixel as a QRect does.
        const QRectF line = QRectF(points[0], QPointF(points[1])).normalized(), bar = BarIn(view);
        EXPECT_LE((line.topLeft() - bar.topLeft()).manhattanLength(), tolerance);
        EXPECT_LE((line.bottomRight() - bar.bottomRight()).manhattanLength(), tolerance);
    }

    const QTemporaryDir folder, files;
    const std::shared_ptr<BarCamera> camera = std::make_shared<BarCamera>();
    // The window calls this to open a source, so the camera has to be declared before it. Other
    // names go the usual way, which lets a test open a recorded file as a live source.
    MainWindow window{folder.path(), false,
                      [this](const QString& id) { return id == u"bar"_s ? trelm_device(camera) : OpenSource(id, {}); }};
    LiveCamera& live = window.program->Camera();
    Calibration& calibration = window.program->GetCalibration();
};

} // namespace

// Each case follows from the one before, in one session.
TEST_F(Scale, AFeatureMeasuresTheSameOnEveryRoad)
{
    for (int row = 0; row < 24; ++row) {
        // The row is split like a number with mixed digits: resolution changes in each row,
        // binning every 3, the region every 6 and the quarter turn every 12. The half turn goes
        // with odd rows, so it isn't combined with everything. Row 17, for example, has resolution
        // 2, binning 2, no region and a rotation of 270.
        const int resolution = row % 3, bin = 1 + row / 3 % 2, rotation = row / 12 * 90 + row % 2 * 180;
        const bool roi = row / 6 % 2;
        SCOPED_TRACE(testing::Message() << "resolution " << resolution << ", bin " << bin << ", ROI " << roi
                                        << ", rotation " << rotation);
        // Made with the settings of the row before but shown after the change. Its scale must come
        // from how it was taken, not from what the camera is set to by then.
        const PackedDib late = camera->Frame();
        live.OnSetLiveResolution(resolution);
        live.Put(DigitalBin, bin);
        live.Put(Rotation, rotation);
        // The old picture is still on display, so its scale must not have followed the new
        // settings yet.
        ExpectTrueLength(Live(), "before the next frame");
        Show(late);
        ExpectTrueLength(Live(), "a frame that was under way");
        Show(camera->Frame());
        if (roi) {
            // The margins differ on each side, which puts the bar off the region's centre, so a
            // wrong origin or turn can't go unnoticed. The bar stays whole, as its length is still
            // measured. The next row's resolution removes the region.
            live.ApplyLiveRoi(BarIn(Live()).adjusted(-20, -12, 8, 16));
            Show(camera->Frame());
        }
        ExpectTrueLength(Live(), "live");
        ExpectTrueLength(Capture(0), "separate still");
        ExpectTrueLength(Capture(), "capture");
        EXPECT_TRUE(RunCommand(kQuickSaveCommand));
        ExpectTrueLength(OpenFile(), "quick save");
        TimeLapse(1, [&] { Show(camera->Frame()); });
        ExpectTrueLength(OpenFile(), "time-lapse");
        CloseImages();
    }
}

// Nothing but the file tells how its frames were read.
TEST_F(Scale, ARecordingMeasuresAsTheLivePictureDid)
{
    // The names tell what is left of the sensor's resolution: sixth.avi has a third of it, binned
    // by 2.
    for (const auto& [name, resolution, bin] :
         {std::tuple("half.mp4", 1, 1), {"sixth.avi", 2, 2}, {"third.ser", 2, 1}}) {
        SCOPED_TRACE(name);
        const QString path = files.filePath(QLatin1String(name));
        live.OnSetLiveResolution(resolution);
        live.Put(DigitalBin, bin);
        Show(camera->Frame());
        live.Recorder().Start(path, {});
        Show(camera->Frame());
        live.Recorder().Stop();
        ASSERT_TRUE(WaitUntil([&] { return live.State() == 0; })); // its end is written first

        CScopeView& played = Opened([&] { window.frame->OpenPath(path); });
        ChildWindow* player = window.frame->Windows().last();
        const Target target{*window.frame, player, &played};
        ExpectTrueLength(played, "played");
        // A file may open in another kind of view, and then there is no capture to check.
        if (played.Kind() == ViewKind::Playback)
            ExpectTrueLength(Opened([&] { ::Run(*window.Commands().Find(CaptureCommands::kCaptureImage), target); }),
                             "captured from it");
        window.frame->CloseWindow(player);
        CloseImages();
    }
    // The order matters to the wait below. The camera's last frames had 400 by 240 pixels, as
    // third.ser has, so that file coming first would end the wait before its own picture arrived.
    // The 600 by 360 of half.mp4 can't be mistaken.
    for (const auto& [name, size] : {std::pair("half.mp4", kSensor / 2), {"third.ser", kSensor / 3}}) {
        live.Open({files.filePath(QLatin1String(name)), QLatin1String(name)});
        ASSERT_TRUE(WaitUntil([&, size = size] { return Live().Source().Size() == size; }));
        ExpectTrueLength(Live(), "in place of a camera");
    }
}

TEST_F(Scale, ObjectsStayOnTheirFeatureOrGo)
{
    live.OnSetLiveResolution(1);
    Show(camera->Frame());
    DrawLine();
    auto& marks = *Live().FindLayer<ManualCountLayer>();
    marks.isExported = false;
    CountManualClasses& classes = marks.classes;
    const auto centre = [&] { return QRectF(BarIn(Live())).center(); };
    classes = {{.marks = {centre()}}};
    const auto isMarkOnBar = [&] { return (classes[0].marks[0] - centre()).manhattanLength() <= 3; };
    // The changes add up: by the last one, the picture is also turned, mirrored and binned. The
    // first region contains the whole bar, which lies at 180, 120 and measures 120 by 60 at this
    // resolution.
    const std::function<void()> changes[] = {[&] {
                                                 live.ApplyLiveRoi({120, 80, 240, 160});
                                             },
                                             [&] { live.Put(Rotation, 90); }, [&] { live.Put(FlipHorizontal, 1); },
                                             [&] { live.Put(DigitalBin, 2); }, [&] { live.ApplyLiveRoi({}); }};
    for (const auto& change : changes) {
        SCOPED_TRACE(&change - changes);
        change();
        Show(camera->Frame());
        ExpectLineOnBar(Live(), 3);
        EXPECT_TRUE(isMarkOnBar());
        // Twice the resolution of the live picture doubles the tolerance of 3 as well.
        ExpectLineOnBar(Capture(0), 6);

        // Five pixels around the bar in the live picture become ten in the still, and the cut must
        // be exact to the pixel.
        Live().SetSelection(QRectF(BarIn(Live()).adjusted(-5, -5, 5, 5)));
        const CScopeView& part = Capture(0);
        const int margin = 10; // the still has twice the resolution
        EXPECT_EQ(BarIn(part), QRect(QPoint(), part.Source().Size()).adjusted(margin, margin, -margin, -margin));
        ExpectLineOnBar(part, 6);
        ExpectTrueLength(part, "selection");
        // The next round's first still has to be of the whole picture again.
        Live().SetSelection(std::nullopt);
        CloseImages();
    }
    // This region leaves out the centre of the bar, where the mark is.
    live.ApplyLiveRoi({20, 40, 200, 100});
    Show(camera->Frame());
    marks.MarkExported();
    EXPECT_TRUE(marks.MayLoseMarks(classes[0])) << "the region has none that could be exported";
    live.OnSetLiveResolution(2); // of the whole sensor again
    Show(camera->Frame());
    // The line went with the region that cut it off, while the mark outlived it and is back on the
    // bar.
    EXPECT_EQ(DocumentIn(Live()).GetObjectCount(), 0);
    EXPECT_TRUE(isMarkOnBar());
    // What is left would be lost with the window, but not by a restart of the live picture.
    EXPECT_EQ(Live().LossesBy(ViewEnd::Restarted).size(), 0);
    EXPECT_EQ(Live().LossesBy(ViewEnd::Closed).size(), 1);
}

TEST_F(Scale, ATimeLapseFollowsTheCalibration)
{
    TimeLapse(2, [&] {
        // Sent without waiting, so the calibration may change before the first shot is written.
        // That shot must still keep the one it was taken with.
        camera->SendFrame(camera->Frame());
        calibration.Add({u"10X"_s, kSensorScale / 4, u"µm"_s});
        camera->SendFrame(camera->Frame());
    });
    ExpectTrueLength(OpenFile(1), "before");
    // A quarter of the scale makes the same pixels four times as long: 5e5 * 480e-6 is 240 again.
    ExpectTrueLength(OpenFile(0), "after", u"10X"_s, 4 * kBarLength);
}

TEST_F(Scale, RawFilesHaveTheirScaleToo)
{
    live.OnSetLiveResolution(1);
    Show(camera->Frame());
    live.SetFormat(CaptureFormat::Raw);
    for (const int still : {-1, 0}) {
        live.SetStillSize(still);
        EXPECT_TRUE(RunCommand(kQuickSaveCommand));
        // The loop variable gives the number of files: 1 after the still of -1, and 2 after that
        // of 0.
        ASSERT_TRUE(WaitUntil([&] { return SavedFiles().size() == still + 2; }));
        ExpectTrueLength(OpenFile(), still < 0 ? "as the frames" : "separate still");
    }
}

TEST_F(Scale, TheToolbarTellsOfTheImageInFront)
{
    auto* magnification = window.frame->findChild<CMagnificationBox*>();
    const auto shown = [&] {
        return magnification->currentText() + u' ' + window.frame->findChild<CUnitBox*>()->currentText();
    };
    CMetadataStore metadata(window.GetServices());
    for (TMetadataField& field : metadata.fields)
        field.enabled = false; // the binning must not be needed
    metadata.SaveFields(window.GetServices().profile);
    // The snap is taken without a calibration, and the one chosen after it must not reach it.
    calibration.Choose(-1);
    live.OnSetLiveResolution(2);
    Show(camera->Frame());
    CScopeView& uncalibrated = Capture();
    calibration.Choose(0);
    EXPECT_EQ(shown(), u"n/a px"_s);
    window.frame->Activate(CurrentVideoFrame(*window.frame));
    EXPECT_EQ(shown(), u"40X µm"_s);

    window.frame->Activate(window.frame->Windows().last());
    // The arrow key picks the calibration for the snap in front. The snap was taken at a third of
    // the resolution, so its scale comes out right only if it remembers that itself.
    QTest::keyClick(magnification, Qt::Key_Up);
    EXPECT_EQ(shown(), u"40X µm"_s);
    ExpectTrueLength(uncalibrated, "calibrated afterwards");
}

TEST_F(Scale, EverySnapOpensAtAUsableZoom)
{
    const double first = Capture().CurrentZoom().Ratio();
    EXPECT_GT(first, 0.3);
    // The second snap opens with the first one still there and must get the same zoom.
    EXPECT_EQ(Capture().CurrentZoom().Ratio(), first);
    Live().SetZoomRatio({2, 1});
    Live().ScrollTo({500, 400});
    const QPointF centre = Live().ShownCentre();
    CScopeView& snap = Capture();
    EXPECT_EQ(snap.CurrentZoom().Ratio(), 2) << "a zoom that the user chose is kept";
    EXPECT_LT((snap.ShownCentre() - centre).manhattanLength(), 1) << "and so is the place";
}
