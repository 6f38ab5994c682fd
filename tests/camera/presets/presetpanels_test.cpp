/*
 * Tests the preset and region panels from the button down to the simulated camera, and the
 * cameras' preset lists by themselves. The fixture builds a pane with these two panels, and its
 * helpers answer the modal dialogs that a click opens: a name dialog or manager is prepared before
 * the click, and message boxes are closed and their texts collected in messages. Simulated cameras
 * keep presets from one test to the next, so tests that save some clear them again. In the preset
 * list, entry 0 is the factory settings and the user's presets follow from 1.
 */
#include "base/files.h"
#include "camera/panecamera.h"
#include "camera/presets/camerapreset.h"
#include "camera/presets/pgtfile.h"
#include "camera/presets/register.h"
#include "camera/presets/roidlg.h"
#include "capture/live/meteringareas.h"
#include "capture/live/roilayer.h"
#include "capture/live/stills.h"
#include "capture/live/videoframe.h"
#include "modal.h"
#include "platform/sarnix/settingsfile.h"
#include "platform/sarnix/simulated/simulated.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QMenu>
#include <QMessageBox>

using namespace Qt::StringLiterals;
using enum CameraOptionCode;

namespace {

// The pane with these two panels alone.
class PresetPanels : public PaneFixture {
protected:
    PresetPanels()
    {
        RegisterRoiPanel(m_own);
        RegisterPresetPanel(m_own);
        pane = std::make_unique<CCameraPane>(shell, live, m_none, m_own);
        pane->show();
    }
    ~PresetPanels() override
    {
        // The pane is a member of the base class and would outlive the two tables it was made
        // with, so it has to go first.
        pane.reset();
        shell.DeleteWindows();
        for (const QString& id : {u"simulated-microscope"_s, u"simulated-trigger-stills"_s}) // they remember
            OpenSimulatedCamera(id)->Query<ISarnixPresets>()->Replace({});
    }

    void Open(const char* id)
    {
        // Goes on to the last resolution of the model, which the expected sizes in the tests below
        // rest on.
        PaneFixture::Open(id);
        live.OnSetLiveResolution(int(live.Model().resolutions.size()) - 1);
    }
    QPushButton& Button(const char* name) { return *pane->findChild<QPushButton*>(QLatin1String(name)); }
    QComboBox& List() { return *pane->findChild<QComboBox*>(u"presets"_s); }
    // The returned object has to live until the click that opens the dialog is over. A name that
    // is taken leaves the dialog open after accept, and without the reject the test would hang in
    // it.
    static WithDialogs<CNameDlg> Typing(const QString& name)
    {
        return WithDialogs<CNameDlg>([name](CNameDlg& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            dialog.accept();
            if (dialog.isVisible()) dialog.reject();
        });
    }
    void Save(const QString& name)
    {
        const auto typing = Typing(name);
        Button("save").click();
    }
    // Works the manager that the action opens, and leaves it with OK.
    static void Manage(const std::function<void()>& open, const std::function<void(QDialog&, CListCtrlCy&)>& work)
    {
        // Set before open(), which doesn't return while the dialog is up: the timer fires in the
        // dialog's own event loop. The references stay valid for the same reason.
        QTimer::singleShot(0, [&] {
            auto& dialog = *qobject_cast<QDialog*>(QApplication::activeModalWidget());
            work(dialog, *dialog.findChild<CListCtrlCy*>());
            dialog.accept();
            if (dialog.isVisible()) dialog.reject();
        });
        open();
    }
    // Emitting aboutToShow brings the menu up to date, as opening it would. So ask again for an
    // item after a change instead of keeping the pointer. Gives null if there is no such item.
    QAction* RoiItem(const QString& text)
    {
        QMenu& menu = *Button("preset").menu();
        emit menu.aboutToShow();
        for (QAction* action : menu.findChildren<QAction*>())
            if (action->text() == text) return action;
        return nullptr;
    }

    // Declared before m_reader, which writes to it, so that it is there for as long as the reader
    // is.
    QStringList messages;

private:
    CommandTable m_none{false};
    CameraPanelTable m_own;
    // accept() closes the box without pressing one of its buttons, which a question takes as a no.
    WithDialogs<QMessageBox> m_reader{[this](QMessageBox& box) {
        messages << box.text();
        box.accept();
    }};
};

} // namespace

TEST_F(PresetPanels, LoadBringsBackWhatWasSaved)
{
    for (const char* id : {"simulated-trigger-stills", "simulated-his"}) {
        SCOPED_TRACE(id);
        Open(id);
        // The automatics go off before the values are put, so that these are still there when the
        // preset is saved or compared.
        const auto put = [&](OptionValues values) {
            for (const auto automatic : {AutoExposure, AutoWhiteBalance}) // else the camera goes on changing the values
                live.Put(automatic, 0);
            for (const auto& [option, value] : values)
                live.Put(option, value);
        };
        const auto expect = [&](const OptionValues& values) {
            for (const auto& [option, value] : values)
                EXPECT_EQ(live.Get(option), value) << CameraOptionName(option);
        };
        const OptionValues first{{ExposureTime, 70'000}, {Hue, -90}, {RedGain, 50}, {Negative, 1}, {FlipVertical, 1}};
        const OptionValues second{{ExposureTime, 2000}, {Hue, 10}, {RedGain, 20}, {Negative, 0}, {FlipVertical, 0}};
        put(first);
        Save(u"Dark"_s);
        // Neither the name just given nor that of the factory entry can be used again, so the list
        // ends with two entries.
        Save(u"Dark"_s);
        Save(List().itemText(0));
        EXPECT_EQ(std::exchange(messages, {}).size(), 2) << "both names are taken";
        ASSERT_EQ(List().count(), 2);
        EXPECT_FALSE(Button("overwrite").isEnabled());

        // The preset now gets the second set of values. Loading the factory settings in between
        // makes sure that they later come from the preset and not from what the camera still had.
        put(second);
        List().setCurrentIndex(1);
        Button("load").click();
        expect(first);
        put(second);
        Button("overwrite").click();
        List().setCurrentIndex(0);
        Button("load").click();
        expect({{Hue, 0}, {AutoWhiteBalance, live.Range(AutoWhiteBalance)->defaultValue}});

        // After closing and opening again the presets have to come from where they are stored.
        live.Close();
        Open(id);
        List().setCurrentIndex(1);
        Button("load").click();
        expect(second);
    }
    EXPECT_TRUE(QFile::exists(CameraPresetPath(shell.GetServices().paths, u"Simulated HIS camera"_s)));
    EXPECT_TRUE(shell.failures.isEmpty());
}

// Also fails when cameras get a setting that presets don't know of.
TEST(CameraPresets, CarryEverySettingToBothEndsOfItsRange)
{
    const auto kept = [](const ISarnixCamera& camera) {
        OptionValues values = ReadOptionValues(camera);
        for (const CameraOptionCode option : {Rotation, HardwareBin, DigitalBin, Focus}) // the size, and what moves
            values.erase(option);
        return values;
    };
    for (const CameraDevice& device : SimulatedCameras(false)) {
        const auto camera = OpenSimulatedCamera(device.id);
        auto* presets = camera->Query<ISarnixPresets>();
        if (!presets) continue;
        std::vector<OptionValues> saved{kept(*camera)}; // the factory's
        for (const auto end : {&OptionRange::max, &OptionRange::min}) {
            // A range may open up only after another setting has moved, so the second pass puts
            // again what the first couldn't bring to its end.
            for (int pass = 0; pass < 2; ++pass) // ranges depend on other settings
                for (const auto& [option, value] : saved.front())
                    camera->put_Option(option, *camera->range_Option(option).*end);
            saved.push_back(kept(*camera));
            presets->Save(QString::number(saved.size()));
        }
        // The user's presets are 0 for the upper ends and 1 for the lower ones. saved has the
        // factory's values in front, hence index + 1, which needs kFactorySettings to be -1. The
        // order goes between the two presets both ways and from each to the factory settings.
        for (const int index : {0, ISarnixPresets::kFactorySettings, 1, 0, 1, ISarnixPresets::kFactorySettings}) {
            presets->Apply(index);
            for (const auto& [option, value] : saved[size_t(index + 1)])
                EXPECT_EQ(camera->get_Option(option), value)
                    << qPrintable(device.id) << ' ' << index << ' ' << CameraOptionName(option);
        }
        presets->Replace({});
    }
}

TEST(CameraPresets, FactorySettingsResetAllButTheFocus)
{
    std::ranges::for_each(SimulatedModels(), ForgetSettings); // those of the tests before
    for (const CameraDevice& device : SimulatedCameras(false)) {
        const auto camera = OpenSimulatedCamera(device.id);
        auto* presets = camera->Query<ISarnixPresets>();
        if (!presets) continue;
        OptionValues factory;
        // Read-only options are left out, as they can't be moved away and brought back.
        for (const CameraOptionCode option : AllCameraOptions())
            if (const auto range = camera->range_Option(option); range && !range->readOnly)
                factory[option] = camera->get_Option(option);
        for (const auto& [option, value] : factory) {
            const auto range = camera->range_Option(option);
            // Takes the upper end, or the lower one if the option is already at the top, so that
            // there is something to reset wherever the range allows it.
            camera->put_Option(option, value == range->max ? range->min : range->max);
        }
        // Expect the focus where it was just moved to, not where the factory had it.
        factory[Focus] = camera->get_Option(Focus);
        camera->Query<ILevels>()->put_Levels({{50, 50, 50, 50}, {60, 60, 60, 60}});
        presets->Apply(ISarnixPresets::kFactorySettings);
        for (const auto& [option, value] : factory)
            EXPECT_EQ(camera->get_Option(option), value) << qPrintable(device.id) << ' ' << CameraOptionName(option);
        EXPECT_EQ(camera->Query<ILevels>()->get_Levels(), CameraLevels());
    }
}

TEST_F(PresetPanels, TheCaptureFormatFollowsOnlyAnotherBitDepth)
{
    Open("simulated-microscope");
    live.Put(BitDepth, 12);
    Save(u"Deep"_s);
    List().setCurrentIndex(1);
    // The camera is still at 12 bits when the preset with 12 bits is loaded, so the user's choice
    // of format stays. After the change to 8 bits, loading brings 12 back and the format goes to
    // Rgb48.
    live.SetFormat(CaptureFormat::Rgb24);
    Button("load").click();
    EXPECT_EQ(live.GetCaptureFormat(), CaptureFormat::Rgb24);
    live.Put(BitDepth, 8);
    Button("load").click();
    EXPECT_EQ(live.GetCaptureFormat(), CaptureFormat::Rgb48);
}

TEST_F(PresetPanels, FactorySettingsResetTheSizeAndWaitForCaptures)
{
    Open("simulated-microscope");
    live.Put(Rotation, 90);
    live.SetLiveRoi({0, 0, 64, 64});
    Save(u"A"_s);
    // During a time lapse the factory settings can't be loaded, as they would change the size. The
    // user's preset can.
    live.BroadcastCameraState(true, TimeLapse);
    EXPECT_FALSE(Button("load").isEnabled());
    List().setCurrentIndex(1);
    EXPECT_TRUE(Button("load").isEnabled());
    auto* window = new CVideoFrame(shell, live);
    shell.CreateChildFrame(window);
    QString loss = u"It was measured in"_s;
    // The layer gives a reason why a change of size would lose work, and an empty text means that
    // there is nothing to lose. It reads the variable each time, so clearing it below is enough to
    // avoid the question.
    window->View()->AddLayer<WorkLayer>([&loss] { return loss; });
    const int small = live.Resolution();
    Button("load").click();
    EXPECT_EQ(messages, QStringList()) << "a preset of the user keeps the size";
    List().setCurrentIndex(0);
    live.BroadcastCameraState(false, TimeLapse);
    Button("load").click();
    EXPECT_EQ(messages.size(), 1) << "he says no";
    EXPECT_EQ(live.Resolution(), small);
    loss.clear();
    Button("load").click();
    // The size equals the first resolution with its sides unswapped, so the rotation and the
    // region are reset as well.
    EXPECT_EQ(live.Geometry().GetLiveImageSize(), live.Model().resolutions[0]);
    live.Areas().SetArea(CameraArea::AutoExposure, {0, 0, 8, 8});
    Button("load").click();
    EXPECT_GT(live.Areas().GetLiveOverlayRect(CameraArea::AutoExposure).width(), 8);
}

TEST_F(PresetPanels, TheManagerReordersRenamesAndExchangesFiles)
{
    Open("simulated-microscope");
    Save(u"A"_s);
    Save(u"B"_s);
    const auto open = [&] { Button("manage").click(); };
    const QString path = shell.Folder() + u"/list.pgt"_s;
    const auto file = ChooseFile(path);
    Manage(open, [&](QDialog& dialog, CListCtrlCy& list) {
        // Row 1 is B. The first click moves it to the top and the second has nowhere to go.
        // Renamed to C, it stands before A.
        list.SelectRow(1);
        PressButton(dialog, "up");
        PressButton(dialog, "up");
        const auto typing = Typing(u"C"_s);
        PressButton(dialog, "rename");
    });
    EXPECT_EQ(List().itemText(1) + List().itemText(2), u"CA"_s);
    const auto records = live.Query<ISarnixPresets>()->Records();
    Manage(open, [&](QDialog& dialog, CListCtrlCy&) { PressButton(dialog, "export"); });
    EXPECT_EQ(ReadPgtParameterFile(ReadWholeFile(path), live.Model().name), records);

    // Importing replaces the list instead of adding to it. 40 records are more than the camera
    // takes, and the three entries stay; an empty file leaves the factory settings alone.
    const auto import = [&](size_t count) {
        ReplaceFile(path, WritePgtParameterFile(live.Model().name, std::vector(count, records[0])));
        Manage(open, [&](QDialog& dialog, CListCtrlCy&) { PressButton(dialog, "import"); });
    };
    import(40);
    EXPECT_EQ(shell.failures, QStringList{u"ids_presetfull"_s}) << "the camera refuses";
    EXPECT_EQ(List().count(), 3);
    import(0);
    EXPECT_EQ(List().count(), 1);
}

TEST_F(PresetPanels, TheDrawnRectangleBecomesTheRegion)
{
    Open("simulated-microscope");
    live.Put(DigitalBin, 2);
    auto* window = new CVideoFrame(shell, live);
    shell.CreateChildFrame(window);
    shell.Window()->show();
    CScopeView& view = *window->View();
    // Places in the view mean nothing until a picture has arrived. 640 × 360 is the live size with
    // binning 2.
    ASSERT_TRUE(WaitUntil([&] { return view.Source().Size() == QSize(640, 360); }));
    const auto drag = [&](QPointF from, QPointF to) {
        QTest::mousePress(view.viewport(), Qt::LeftButton, {}, view.Map().ToClient(from).toPoint());
        QTest::mouseMove(view.viewport(), view.Map().ToClient(to).toPoint());
        QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, view.Map().ToClient(to).toPoint());
    };
    drag({0, 0}, {101, 50});
    EXPECT_EQ(Button("size").text(), u"640 × 360"_s) << "its group is collapsed";
    Click("Region of Interest");
    // Pulls the upper left corner inwards. The left edge goes from 101 down to the even 100, and
    // the width from 539 to 538; the height is 360 - 50 = 310.
    drag({0, 0}, {101, 50});
    EXPECT_EQ(Button("size").text(), u"538 × 310"_s);
    view.SetMode(MouseMode::Measure);
    drag({300, 200}, {280, 180}); // measures, and leaves the rectangle where it is
    Button("apply").click();
    // The camera gets unbinned pixels: 100, 50, 538 and 310 times 2.
    EXPECT_EQ(live.Geometry().roi, QRect(200, 100, 1076, 620));

    view.FindLayer<RoiLayer>()->SetRect({0, 0, 31, 100});
    Button("apply").click();
    EXPECT_EQ(shell.failures, QStringList{u"ids_roitosmall"_s});
    live.BroadcastCameraState(true, LiveStacking);
    EXPECT_FALSE(Button("maximum").isEnabled());
    live.BroadcastCameraState(false, LiveStacking);
    Button("maximum").click();
    EXPECT_EQ(Button("size").text(), u"640 × 360"_s);
}

TEST_F(PresetPanels, TheRegionDialogTakesOnlyWhatFits)
{
    // Offsets and sizes have to be even and a side has 32 to 640 pixels; an empty field gets the
    // message about even numbers too. Height and Y offset stay as the constructor got them.
    const struct {
        const char *x, *width, *message;
    } rows[] = {{"0", "33", "even"},
                {"", "64", "even"},
                {"0", "30", "too small"},
                {"0", "642", "32 to 640"},
                {"100", "600", "X Offset + Width = 700 > 640"}};
    CRoiDlg dialog(nullptr, {0, 2, 640, 478}, {640, 480});
    const auto type = [&](const char* x, const char* width) {
        dialog.findChildren<CNumEdit*>()[0]->SetText(QLatin1String(x));
        dialog.findChildren<CNumEdit*>()[2]->SetText(QLatin1String(width));
        dialog.accept();
        return std::exchange(messages, {}).join(u' ');
    };
    for (const auto& row : rows)
        EXPECT_TRUE(type(row.x, row.width).contains(QLatin1String(row.message))) << row.message;
    // None of the refused inputs has closed the dialog as accepted. 40 + 600 = 640 then fits
    // exactly.
    EXPECT_EQ(dialog.result(), QDialog::Rejected);
    EXPECT_EQ(type("40", "600"), QString());
    EXPECT_EQ(dialog.Rect(), QRect(40, 2, 600, 478));
}

TEST_F(PresetPanels, ADefaultRegionComesWithItsBinning)
{
    Open("simulated-telescope");
    const QRect roi(200, 100, 128, 64);
    live.Put(HardwareBin, 2);
    // Without a region there is nothing to save.
    EXPECT_FALSE(RoiItem(u"&Save..."_s)->isEnabled());
    live.SetLiveRoi(roi);
    for (const QString& name : {u"First"_s, u"M&M"_s}) {
        const auto typing = Typing(name);
        RoiItem(u"&Save..."_s)->trigger();
    }
    RoiItem(u"&Defaults"_s)->trigger();
    EXPECT_FALSE(live.Geometry().RoiOn()) << "none is marked";
    Manage([&] { RoiItem(u"&Management..."_s)->trigger(); },
           [](QDialog&, CListCtrlCy& list) {
               // Both rows are checked, but there is one default: the later mark takes it from the
               // first. The menu shows it with an asterisk.
               for (const int row : {0, 1})
                   list.topLevelItem(row)->setCheckState(1, Qt::Checked);
           });
    // The menu gives sizes in binned pixels, 128 × 64 divided by 2. The ampersand is doubled, as a
    // single one would mark a shortcut.
    ASSERT_TRUE(RoiItem(u"M&&M [64 × 32]*"_s) && RoiItem(u"First [64 × 32]"_s));
    RoiItem(u"First [64 × 32]"_s)->trigger();
    EXPECT_EQ(live.Geometry().roi, roi);

    // The presets belong to binning 2. With binning 1 they are gone from the menu, and going back
    // to 2 applies the default by itself.
    live.SetLiveRoi({});
    live.Put(HardwareBin, 1);
    EXPECT_FALSE(RoiItem(u"First [64 × 32]"_s) || live.Geometry().RoiOn());
    live.Put(HardwareBin, 2);
    EXPECT_EQ(live.Geometry().roi, roi);
}

TEST_F(PresetPanels, ARecordingKeepsItsRegion)
{
    Open("simulated-sam");
    Click("Region of Interest");
    // Live stacking leaves this camera's region free, while the other two lock it. A locked button
    // has to have a tooltip.
    for (const auto& [state, isFree] : {std::pair(Recording, false), {TimeLapse, false}, {LiveStacking, true}}) {
        live.BroadcastCameraState(true, state);
        for (const char* name : {"apply", "maximum", "preset"}) {
            EXPECT_EQ(Button(name).isEnabled(), isFree) << name;
            EXPECT_EQ(Button(name).toolTip().isEmpty(), isFree) << "it says why";
        }
        live.BroadcastCameraState(false, state);
    }
}

TEST_F(PresetPanels, ADefaultRegionCutsTheStillsAndFramesOfItsResolution)
{
    Open("simulated-trigger-stills");
    const QRect roi(200, 100, 128, 64);
    // Saved while the last resolution is the live one, since CurrentRoiMode names the mode it is
    // stored for. The live picture then goes to resolution 1 with a region of its own, so the two
    // can't be mixed up unnoticed.
    SaveRoiPresets(shell.GetServices().profile, {{roi, true}}, live.CurrentRoiMode());
    live.SetStillSize(live.Resolution());
    live.OnSetLiveResolution(1);
    live.SetLiveRoi({0, 0, 64, 64});
    live.Put(Rotation, 90);
    LiveImage still;
    GrabLiveImage(live, {}, false, &live, [&](const LiveImage& taken) { still = taken; });
    ASSERT_TRUE(WaitUntil([&] { return !still.image.IsNull(); }));
    // The region of 128 × 64 comes out as 64 × 128 because of the rotation by 90°. The geometry
    // keeps it unrotated.
    EXPECT_EQ(QSize(still.image.Width(), still.image.Height()), QSize(64, 128));
    EXPECT_EQ(still.geometry.roi, roi);
    live.OnSetLiveResolution(2);
    EXPECT_EQ(live.Geometry().roi, roi);
}
