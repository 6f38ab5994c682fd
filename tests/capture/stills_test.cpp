#include "capture/live/stills.h"

#include "base/audit.h"
#include "capture/commandids.h"
#include "capture/live/livesource.h"
#include "capture/live/settings.h"
#include "capture/live/videoframe.h"
#include "capture/livefixture.h"
#include "capture/register.h"
#include "files/formats/imagefile.h"
#include "modal.h"
#include "timezone.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "view/save/savedlg.h"
#include "view/settings.h"
#include "view/stillimage.h"
#include "waituntil.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// Reads 16 bits for each color, has stills of twice the size and keeps what it is asked for.
class StillCamera : public PluggedCamera {
public:
    StillCamera()
    {
        model = {.name = u"Stills"_s,
                 .serialNumber = u"12"_s,
                 .resolutions = {{64, 48}},
                 .pixelWidth = 2.5,
                 .pixelHeight = 2.5};
    }
    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        return options.contains(option) ? std::optional(OptionRange{INT_MIN, INT_MAX}) : std::nullopt;
    }
    OptionValue get_Option(CameraOptionCode option) const override { return options.at(option); }

    bool CanTakeStill(const StillRequest&) const override { return true; }
    void TakeStill(const StillRequest& request) override { asked.push_back(request); }
    void SendFrame() { Send(Picture(model.resolutions[0], 48), 1000); }
    void SendStill(int width, int height) { PluggedCamera::SendStill({.image = Picture({width, height}, 48)}); }
    static PackedDib Picture(QSize size, int bitCount)
    {
        PackedDib image(size.width(), size.height(), bitCount);
        std::fill_n(image.EditBits(), image.Stride() * image.Height(), uint8_t(0x40));
        return image;
    }

    std::map<CameraOptionCode, int> options;
    std::vector<StillRequest> asked;
};

struct StillProgram : LiveFixture {
    CaptureRuns runs{shell.GetServices(), shell.GetNaming(), *live};
    CommandTable table;
    std::shared_ptr<StillCamera> camera = std::make_shared<StillCamera>();
    QStringList audit;

    explicit StillProgram(bool astronomy = false) : LiveFixture({u"a"_s}, astronomy), table(astronomy)
    {
        cameras[u"a"_s] = camera;
        RegisterCaptureCommands(table, *live);
        AttachLiveWindow(shell, *live, runs);
        Settings().WriteProfileString(u"QuickSave"_s, u"Path"_s, shell.Folder());
        SetAuditWriter([this](const char* key, const QString& path, bool isFile) {
            if (isFile && std::string_view(key) == "ids_snap") audit << path;
        });
    }
    ~StillProgram() { SetAuditWriter({}); }

    Profile& Settings() { return shell.GetServices().profile; }
    void Show()
    {
        Open();
        camera->SendFrame();
        ASSERT_TRUE(WaitUntil([&] { return Live() && Live()->HasImage(); }));
    }
    CScopeView* Live() { return shell.Windows().isEmpty() ? nullptr : shell.Windows().first()->View(); }
    bool Capture() { return Run(*table.Find(CaptureCommands::kCaptureImage), {shell}); }
    const StillImage* Captured()
    {
        return shell.Windows().size() > 1 ? shell.Windows().last()->View()->Still() : nullptr;
    }
};

} // namespace

TEST(Stills, AreTakenAsTheUserWantsThem)
{
    const struct {
        const char* what;
        CaptureFormat format;
        int size;
        bool asks; // the camera for another picture
        int bitCount;
        QSize captured;
    } rows[] = {
        {"8 of the bits that show", CaptureFormat::Rgb24, -1, false, 24, {32, 24}},
        {"all of them", CaptureFormat::Rgb48, -1, false, 48, {32, 24}},
        {"the selected part of a larger one", CaptureFormat::Rgb48, 1, true, 48, {64, 48}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        StillProgram program;
        program.camera->model.stills = {{64, 48}, {128, 96}};
        program.Show();
        program.live->SetFormat(row.format);
        program.live->SetStillSize(row.size);
        program.Live()->SetSelection(QRectF(32, 24, 32, 24));
        EXPECT_TRUE(program.Capture());
        ASSERT_EQ(program.camera->asked.size(), size_t(row.asks));
        if (row.asks) {
            EXPECT_EQ(program.camera->asked[0].size, row.size);
            EXPECT_FALSE(program.Capture()) << "one at a time";
            QDialog dialog;
            dialog.open();
            program.camera->SendStill(128, 96);
            EXPECT_TRUE(WaitUntil([&] { return program.Captured() != nullptr; }));
            EXPECT_EQ(program.shell.ActiveWindow()->View(), program.Live()) << "the dialog's image would be hidden";
        }
        ASSERT_TRUE(program.Captured());
        EXPECT_EQ(program.Captured()->Size(), row.captured);
        EXPECT_EQ(program.Captured()->Image().BitCount(), row.bitCount);
        EXPECT_EQ(program.Captured()->Info().capture.model, u"Stills"_s);
    }
}

TEST(Stills, RawOnesBecomeFilesOfTheirEdition)
{
    for (const bool astronomy : {false, true}) {
        StillProgram program(astronomy);
        program.cameras[u"a"_s] = std::make_shared<PluggedCamera>(); // takes raw ones
        program.cameras[u"a"_s]->rawLevel = 2000;
        PluggedCamera& camera = program.Open();
        camera.SendFrame(1);
        ASSERT_TRUE(WaitUntil([&] { return program.Live() && program.Live()->HasImage(); }));
        program.live->SetFormat(CaptureFormat::Raw);

        QuickSave(program.shell, *program.Live());
        EXPECT_TRUE(WaitUntil([&] { return program.audit.size() == 1; }));
        const QString path = program.audit.value(0);
        EXPECT_TRUE(path.endsWith(astronomy ? u".fit"_s : u".dng"_s));
        EXPECT_EQ(program.shell.status[kSaveNoticeField], u"Quick Save: "_s + path);
        const OpenedImage opened = OpenImageFile(path);
        EXPECT_GT(opened.image.BitCount(), 24) << "in colour, with its bits";
        EXPECT_EQ(opened.info.capture.model, u"Plugged"_s);

        // Captured, the user is asked for the file.
        const QString name = astronomy ? u"mine.fits"_s : u"mine.raw"_s;
        const WithDialogs<QFileDialog> names([&](QFileDialog& dialog) {
            dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(program.shell.Folder() + u'/' + name);
            static_cast<QDialog&>(dialog).accept();
        });
        const WithDialogs<CSaveDlg> agrees([](CSaveDlg& dialog) { dialog.accept(); });
        program.Capture();
        EXPECT_TRUE(WaitUntil([&] { return program.audit.size() == 2; }));
        EXPECT_TRUE(program.audit.last().endsWith(name));

        // What is frozen is a developed frame.
        CurrentVideoFrame(program.shell)->Live().Freeze(true);
        EXPECT_FALSE(QuickSave(program.shell, *program.Live()));
        EXPECT_EQ(std::exchange(program.shell.failures, {}), QStringList(u"ids_frozenraw"_s));
        CurrentVideoFrame(program.shell)->Live().Freeze(false);

        camera.rawLevel = -1;
        program.Capture();
        EXPECT_TRUE(WaitUntil([&] { return !program.shell.failures.isEmpty(); }));
        EXPECT_EQ(program.shell.failures, QStringList(u"ids_nostill"_s));
        EXPECT_EQ(program.live->State(), 0u);
    }
}

// The live stack is in the frames, not in what the camera takes apart from them: the user decides.
TEST(Stills, TakeTheStackOrASingleExposure)
{
    using enum QMessageBox::StandardButton;
    const struct {
        const char* what;
        CaptureFormat format;
        int size;
        QMessageBox::StandardButton answer; // NoButton: nobody asks
        bool takesShown, asksCamera;
    } rows[] = {
        {"the stack", CaptureFormat::Raw, -1, Yes, true, false},
        {"sensor data", CaptureFormat::Raw, -1, No, false, true},
        {"neither", CaptureFormat::Raw, -1, Cancel, false, false},
        {"the stack in place of a larger still", CaptureFormat::Rgb48, 1, Yes, true, false},
        {"a format that holds it", CaptureFormat::Rgb48, -1, NoButton, true, false},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        StillProgram program;
        program.camera->model.stills = {{64, 48}, {128, 96}};
        program.Show();
        program.live->SetFormat(row.format);
        program.live->SetStillSize(row.size);
        program.live->BroadcastCameraState(true, LiveStacking);
        auto asked = NoButton;
        const WithDialogs<QMessageBox> user([&](QMessageBox& box) {
            EXPECT_EQ(box.defaultButton(), box.button(Yes));
            EXPECT_TRUE(box.defaultButton()->text().contains(u"RGB48"_s));
            asked = row.answer;
            box.button(row.answer)->click();
        });
        program.Capture();
        EXPECT_EQ(asked, row.answer);
        EXPECT_EQ(program.Captured() != nullptr, row.takesShown);
        EXPECT_EQ(program.camera->asked.size(), size_t(row.asksCamera));
        if (row.takesShown) {
            EXPECT_EQ(program.Captured()->Image().BitCount(), 48);
        }
    }
}

TEST(Stills, FollowThePreferences)
{
    StillProgram program;
    program.Settings().Set(ViewSettings::kCaptureDpi, 300);
    program.Settings().Set(ViewSettings::kFocusNew, false);
    program.Show();
    program.live->SetFormat(CaptureFormat::Rgb48);
    program.Live()->SetGrid(GridMode::Coarse);
    const auto isPlain = [&] {
        const PackedDib& image = program.Captured()->Image();
        return SameImage(image, StillCamera::Picture({image.Width(), image.Height()}, 48));
    };
    program.Capture();
    ASSERT_TRUE(program.Captured());
    EXPECT_EQ(program.Captured()->Image().Header().biXPelsPerMeter, 11811);
    EXPECT_TRUE(isPlain());
    EXPECT_EQ(program.shell.ActiveWindow()->View(), program.Live());

    program.Settings().Set(ViewSettings::kCaptureWithGrid, true);
    program.Capture();
    EXPECT_FALSE(isPlain());
    EXPECT_EQ(program.Captured()->Image().BitCount(), 48);
}

// Each kind of camera knows something else of itself.
TEST(Stills, SayWhatTheCameraKnows)
{
    using enum CameraOptionCode;
    CameraModelInfo cooled{.name = u"Deep"_s, .serialNumber = u"S1"_s, .monochrome = true, .resolutions = {{64, 48}}};
    cooled.stills = {{64, 48}, {32, 24}, {42, 32}};
    const struct {
        const char* what;
        bool astronomy;
        CameraModelInfo model;
        std::map<CameraOptionCode, int> options;
        int still;
        CaptureInfo expected;
    } rows[] = {
        {"a plain one",
         false,
         {.name = u"Web"_s, .resolutions = {{64, 48}}},
         {},
         -1,
         {.binning = 1, .model = u"Web"_s}},
        {"a colour camera in grey",
         false,
         {.name = u"Web"_s, .resolutions = {{64, 48}}},
         {{Gray, 1}, {SensorTemperature, 10}},
         -1,
         {.binning = 1, .model = u"Web"_s, .monochrome = true}},
        {"a cooled one",
         true,
         cooled,
         {{SensorTemperature, -105}, {CoolingTarget, -100}, {DigitalBin, 2}},
         1,
         {.binning = 4,
          .model = u"Deep"_s,
          .serialNumber = u"S1"_s,
          .sensorTemperature = u"-10.5"_s,
          .targetTemperature = u"-10.0"_s,
          .object = u"M 42"_s,
          .imageType = u"Dark"_s,
          .monochrome = true}},
        {"no whole number of pixels", true, cooled, {}, 2, {.binning = 0}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        StillProgram program(row.astronomy);
        program.camera->model = row.model;
        program.camera->options = row.options;
        program.shell.GetNaming().SetTarget(u" M 42 "_s);
        program.Settings().Set(CaptureSettings::kImageType, u"Dark"_s);
        program.Open();
        const LiveGeometry frames = program.live->Geometry();
        CaptureInfo info = program.live->Context().Describe(
            {.exposureTime = 20'000, .gain = 150},
            row.still < 0 ? frames : frames.OfStill(row.model.stills[size_t(row.still)]));
        EXPECT_EQ(info.binning, row.expected.binning);
        if (row.expected.model.isEmpty()) continue;
        EXPECT_EQ(info.exposureNumerator, 20'000);
        EXPECT_EQ(info.exposureDenominator, 1'000'000);
        EXPECT_EQ(info.gain, 150);
        EXPECT_EQ(info.originalTime.size(), 29); // with milliseconds and the offset to UTC
        info.exposureNumerator = info.exposureDenominator = info.gain = 0;
        info.originalTime = info.digitisedTime = QString();
        info.writeImageId = false;
        info.sensorRatio = 0;
        EXPECT_EQ(info, row.expected);
    }
}

TEST(Stills, OfOtherFamiliesTellNothingOfTheSensor)
{
    StillProgram program(false);
    program.camera->model.type = CameraDeviceType::Uvc;
    program.camera->model.pixelWidth = program.camera->model.pixelHeight = 2;
    program.Open();
    const CaptureInfo info = program.live->Context().Describe({}, program.live->Geometry());
    EXPECT_EQ(info.binning, 0);
    EXPECT_EQ(info.pixelWidth, 0);
}

TEST(Stills, CountTheExposureAsTheirFamilyDoes)
{
    using enum CameraDeviceType;
    const struct {
        CameraDeviceType type;
        int64_t microseconds;
        int numerator, denominator, gain;
    } rows[] = {
        {Standard, 20'000, 20'000, 1'000'000, 150},
        {Standard, 3'600'000'000, 3'600'000, 1000, 150}, // an hour doesn't fit as microseconds
        {Fbs, 20'000, 20, 1000, 0},
        {Sam, 20'500, 20'500, 1'000'000, 150},
        {Uvc, 7813, 1, 128, 0},
        {Uvc, 2'000'000, 2, 1, 0},
        {Uvc, 7900, 7900, 1'000'000, 0},
    };
    FakeShell shell;
    CaptureContext context = MakeCaptureContext(shell.GetServices());
    for (const auto& row : rows) {
        SCOPED_TRACE(row.microseconds);
        context.type = row.type;
        const CaptureInfo info = context.Describe({.exposureTime = row.microseconds, .gain = 150}, {});
        EXPECT_EQ(info.exposureNumerator, row.numerator);
        EXPECT_EQ(info.exposureDenominator, row.denominator);
        EXPECT_EQ(info.gain, row.gain);
    }
}

TEST(StillInfo, TheTimeIsThatAtWhichTheExposureBegan)
{
    const TimeZone tokyo("Asia/Tokyo");
    FakeShell shell(true);
    const CaptureContext context = MakeCaptureContext(shell.GetServices());
    const QDateTime start = QDateTime::currentDateTime();
    const auto stamp = uint64_t(std::chrono::steady_clock::now().time_since_epoch() / std::chrono::microseconds(1));
    const struct {
        const char* what;
        CameraFrame frame;
        int secondsAgo;
    } rows[] = {{"one that has waited", {.timestamp = stamp - 5'000'000, .exposureTime = 300'000'000}, 305},
                {"with a clock of its own", {.timestamp = 1, .exposureTime = 2'000'000}, 2},
                {"a video", {.timestamp = stamp - 5'000'000}, 0}};
    for (const auto& row : rows) {
        const QString time = context.Describe(row.frame, {}).originalTime;
        EXPECT_TRUE(time.endsWith(u"+09:00"_s)) << row.what;
        const QDateTime end = QDateTime::fromString(time, Qt::ISODateWithMs).addSecs(row.secondsAgo);
        EXPECT_GT(start.msecsTo(end), -1000) << row.what;
        EXPECT_GT(end.msecsTo(QDateTime::currentDateTime()), -1000) << row.what;
    }
}
