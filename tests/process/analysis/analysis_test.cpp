/*
 * Tests the windows that analyse an image: the histogram dialog and pane, the surface plot and the
 * line profile. The fixture opens stills and a live view fed by a simulated camera, and gives both
 * a measure layer on which lines can be drawn. Pane and profile follow the view in front, so most
 * tests change that view, its image or its selection and wait for the window to catch up. Exports
 * are checked by reading the written files back.
 */
#include "base/files.h"
#include "capture/live/livesource.h"
#include "capture/livefixture.h"
#include "image/samples.h"
#include "measure/panes/measurelayer.h"
#include "modal.h"
#include "platform/quandril/quandril.h"
#include "process/analysis/3ddlg.h"
#include "process/analysis/hisdlg.h"
#include "process/analysis/histogrampane.h"
#include "process/analysis/profiledlg.h"
#include "process/analysis/profiletext.h"
#include "process/analysis/register.h"
#include "view/commands.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/histogramctrl.h"

#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QMessageBox>
#include <QScreen>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// The order of taking down matters: the front view is forgotten before the live view is deleted,
// and the windows go while the measuring objects their layers use still exist.
class Analysis : public testing::Test, protected LiveFixture {
protected:
    Analysis() { shell.Window()->show(); }
    ~Analysis() override
    {
        shell.GetFrontView().Set(nullptr);
        liveView.reset();
        shell.DeleteWindows();
    }

    CScopeView& OpenStill(const PackedDib& image)
    {
        CScopeView& view = *shell.OpenImageWindow({.image = image, .unsaved = false, .activate = false});
        view.AddLayer<MeasureLayer>(shell, view, measuring);
        // Activated after the layer is in place, so whoever follows the front window finds a view
        // that can already hold lines.
        shell.Activate(shell.Windows().last());
        return view;
    }
    PluggedCamera& OpenLive()
    {
        PluggedCamera& camera = Open();
        liveView = std::make_unique<CScopeView>(ViewKind::Live, std::make_unique<LiveSource>(*live));
        liveView->AddLayer<MeasureLayer>(shell, *liveView, measuring);
        shell.GetFrontView().Set(liveView.get());
        // Sends a first frame and waits for it, so callers get a view that already has an image,
        // of level 1.
        camera.SendFrame(1);
        EXPECT_TRUE(WaitUntil([&] { return liveView->HasImage(); }));
        return camera;
    }
    static CMeasureDoc& DocOf(CScopeView& view) { return view.FindLayer<MeasureLayer>()->Document(); }
    static void DrawLine(CScopeView& view, QPoint from, QPoint to)
    {
        MeasureLayer& layer = *view.FindLayer<MeasureLayer>();
        layer.Measure(MeasureMode::Line);
        // A line is made by two separate clicks, each with its own move, press and release, not by
        // a drag.
        for (const QPoint point : {from, to}) {
            // The factor puts neighbouring image points 100 client pixels apart.
            const LayerMouse mouse{.image = point, .client = point * 100, .button = Qt::LeftButton};
            layer.MouseMove({.image = mouse.image, .client = mouse.client});
            layer.MousePress(mouse);
            layer.MouseRelease(mouse);
        }
    }
    CProfileDlg& ShowProfile(CScopeView& view)
    {
        ShowProfileDialog(shell, &view);
        // Finds the dialog among the children of the main window, since the call that shows it
        // hands nothing back.
        return *shell.Window()->findChild<CProfileDlg*>();
    }
    static QAction& Button(QWidget& window, const char* name)
    {
        return *window.findChild<QAction*>(QLatin1String(name));
    }
    QString SaveWith(QWidget& window, const char* button, const QString& name)
    {
        const QString path = shell.Folder() + u'/' + name;
        // Has to live until the action has run, because it answers the file dialog that the action
        // opens.
        const auto chooser = ChooseFile(path);
        Button(window, button).trigger();
        return path;
    }

    // Declared in order of use: measuring refers to the calibration, and the live view, whose
    // layer refers to measuring, comes last and is destroyed first.
    Calibration calibration{shell.GetServices()};
    Measuring measuring{shell.GetServices(), calibration};
    std::unique_ptr<CScopeView> liveView;
};

// Any count above zero passes. The size is checked first because the number of bins depends on the
// depth of the image last counted.
bool ShowsPeakAt(const CHistogramCtrl& control, size_t bin)
{
    return control.HasData() && bin < control.Current().counts.size() && control.Current().counts[bin] > 0;
}

} // namespace

TEST_F(Analysis, HistogramDialogReadsLevelsAndRanges)
{
    // Four pixels and three pixels, so the percentages below can be worked out by hand.
    CHisDlg dialog(Row(8, {30, 100, 100, 255})), deep(Row(12, {3000, 3001, 4095}));
    const auto readAfter = [](CHisDlg& shown, QEvent::Type type, int x) {
        QWidget& graph = *shown.findChild<QWidget*>(u"graph"_s);
        graph.setFixedWidth(514); // two pixels are a level of 256, and one is eight of 4096
        QMouseEvent event(type, QPoint(x, 9), QPoint(x, 9), Qt::LeftButton, {}, {});
        QApplication::sendEvent(&graph, &event);
        QStringList texts;
        for (const char* name : {"level", "count", "percentile"})
            texts << shown.findChild<QLabel*>(QLatin1String(name))->text();
        return texts.join(u'|').toStdString();
    };
    // The scale starts at pixel 1: (376 - 1) * 8 = 3000 is the first of the eight levels there. It
    // holds 3000 and 3001, two of three pixels.
    EXPECT_EQ(readAfter(deep, QEvent::MouseMove, 376), "3000...3007|2|66.67 %");
    const auto after = [&](QEvent::Type type, int x) { return readAfter(dialog, type, x); };
    // Level (202 - 1) / 2 = 100. For a single level the percentile counts everything up to it: 30,
    // 100 and 100 are three of four.
    EXPECT_EQ(after(QEvent::MouseMove, 202), "100|2|75.00 %");
    // Beyond the right edge the last level is read.
    EXPECT_EQ(after(QEvent::MouseMove, 600), "255|1|100.00 %");
    // Pressing starts a range, and the percentage is now the share inside it: 0 here, although the
    // pixel of level 30 lies below.
    EXPECT_EQ(after(QEvent::MouseButtonPress, 101), "50...50|0|0.00 %");
    EXPECT_EQ(after(QEvent::MouseMove, 402), "50...200|2|50.00 %");
    // Going back past the start moves the lower end to 30 and leaves 200 as the upper one, so
    // three of four pixels are inside.
    EXPECT_EQ(after(QEvent::MouseMove, 61), "30...200|3|75.00 %");
    EXPECT_EQ(after(QEvent::MouseButtonRelease, 60), "||");
}

TEST_F(Analysis, HistogramDialogDrawsTheChosenChannel)
{
    // Every channel has its peak at another level, so each choice must change the picture.
    CHisDlg dialog(OneColor(24, 50, 100, 150));
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&dialog));
    const auto* graph = dialog.findChild<QWidget*>(u"graph"_s);
    const auto onScreen = [&] { // a picture that the dialog drew for us would always be right
        const QRect place(graph->mapTo(&dialog, QPoint()), graph->size());
        return dialog.screen()->grabWindow(dialog.winId()).toImage().copy(place);
    };
    QImage last = onScreen();
    for (const char* channel : {"red", "green", "blue"}) {
        QTest::keyClick(dialog.findChild<QComboBox*>(), Qt::Key_Down);
        // Painting happens some time after the key press, so the screen is watched until it
        // differs from the previous channel.
        ASSERT_TRUE(WaitUntil([&] { return onScreen() != last; })) << channel;
        last = onScreen();
    }
}

TEST_F(Analysis, SurfacePlotTakesGrayAndSaysWhyItRefusesOtherDepths)
{
    CommandTable table(false);
    RegisterAnalysis(table, *live);
    int shown = 0;
    const WithDialogs<C3DDlg> user([&](C3DDlg& dialog) {
        // Counts the dialogs that open and closes them at once, so the loop can go on to the next
        // depth.
        ++shown;
        dialog.reject();
    });
    for (const PackedDib& image : {Row(8, {1, 2}), Row(16, {1, 2}), Row(24, {1, 2}), Row(48, {1, 2})}) {
        CScopeView& view = OpenStill(image);
        ::Run(*table.Find({CommandOwner::View, 30915}), {shell, shell.ActiveWindow(), &view});
    }
    // Of the four depths three open the plot, and the remaining one gives a single message.
    EXPECT_EQ(shown, 3);
    EXPECT_EQ(shell.failures, QStringList{u"ids_3ddepth"_s});
}

TEST_F(Analysis, ExportsAreProposedBesideTheImage)
{
    CScopeView& view = OpenStill(Row(8, {10, 20, 30, 40}));
    view.Still()->SetPath(shell.Folder() + u"/cell 1.png"_s);
    DrawLine(view, {0, 0}, {3, 0});
    QStringList proposed;
    // Notes the proposed name and cancels, so nothing is written.
    const WithDialogs<QFileDialog> user([&](QFileDialog& dialog) {
        proposed << dialog.selectedFiles().value(0);
        dialog.reject();
    });
    CProfileDlg& profile = ShowProfile(view);
    // This still comes to the front but has no line. The profile keeps the curve of the first one,
    // and the proposals must name the image that curve came from.
    OpenStill(Row(8, {50, 60})).Still()->SetPath(shell.Folder() + u"/without line.png"_s);
    for (const char* button : {"ids_export", "ids_exportexcel", "ids_saveas"})
        Button(profile, button).trigger();
    // In the order of the buttons above: text, sheet, picture.
    QStringList expected;
    for (const char* extension : {"txt", "xlsx", "png"})
        expected << shell.Folder() + u"/cell 1."_s + QLatin1String(extension);
    EXPECT_EQ(proposed, expected);
}

TEST_F(Analysis, PaneFollowsTheStillInFront)
{
    CHistogramPane pane(shell, *live);
    const CHistogramCtrl& control = *pane.findChild<CHistogramCtrl*>();
    CScopeView& gray = OpenStill(Row(8, {10, 10}));
    // A still is open, but the hidden pane has counted nothing yet, so there is nothing to export.
    EXPECT_FALSE(Button(pane, "ids_export").isEnabled());
    pane.show();
    ASSERT_TRUE(WaitUntil([&] { return ShowsPeakAt(control, 10); }));
    for (const int level : {20, 30, 40}) // faster than they are counted
        gray.Still()->Show(Row(8, {level, level}));
    // Counts of the older images may finish in between; the last image has to win.
    ASSERT_TRUE(WaitUntil([&] { return ShowsPeakAt(control, 40); }));

    OpenStill(OneColor(36, 0, 1, 4095));
    // 36 bits are three channels of 12, which makes 4096 levels.
    ASSERT_TRUE(WaitUntil([&] { return control.Current().bits == 12; }));
    const QByteArray text = ReadWholeFile(SaveWith(pane, "ids_export", u"counts.txt"_s));
    // Columns are level, red, green and blue. The one pixel shows up as red at 0, green at 1 and
    // blue at 4095.
    EXPECT_TRUE(text.startsWith("0 1 0 0\r\n1 0 1 0\r\n2 0 0 0\r\n") && text.endsWith("\n4095 0 0 1\r\n"));

    while (!shell.Windows().isEmpty()) // the last one goes while it is counted
        shell.CloseWindow(shell.ActiveWindow());
    EXPECT_FALSE(control.HasData());
}

TEST_F(Analysis, PaneStoresItsOptions)
{
    CHistogramPane pane(shell, *live);
    const WithDialogs<QDialog> options([](QDialog& dialog) {
        dialog.findChild<QComboBox*>()->setCurrentIndex(0);
        // A click toggles, so the test counts on the statistics being off at first.
        dialog.findChild<QCheckBox*>()->click();
        dialog.accept();
    });
    Button(pane, "ids_options").trigger();
    // A second pane can know the options only from where the first one stored them.
    const CHistogramPane next(shell, *live);
    EXPECT_TRUE(next.findChild<CHistogramCtrl*>()->IsLinear() && next.findChild<CHistogramCtrl*>()->ShowsStatistics());
}

TEST_F(Analysis, PaneFollowsTheCameraUnlessPaused)
{
    CHistogramPane pane(shell, *live);
    const CHistogramCtrl& control = *pane.findChild<CHistogramCtrl*>();
    pane.show();
    PluggedCamera& camera = OpenLive();
    // Sends a new frame at every poll, so the test does not depend on one particular frame being
    // counted.
    const auto follows = [&](uint8_t level, int timeout = 100'000) {
        return QTest::qWaitFor(
            [&] {
                camera.SendFrame(level);
                return ShowsPeakAt(control, level);
            },
            timeout);
    };
    ASSERT_TRUE(follows(50));
    ASSERT_TRUE(WaitUntil([&] { return Button(pane, "ids_pause").isEnabled(); }));
    Button(pane, "ids_pause").trigger();
    // This wait is meant to run out, so it is kept to 200 milliseconds.
    EXPECT_FALSE(follows(60, 200));

    OpenStill(Row(8, {10}));
    shell.GetFrontView().Set(liveView.get()); // paused and without data: there must be a way out
    Button(pane, "ids_pause").trigger();
    EXPECT_TRUE(follows(70));

    live->Close();
    // Closing the camera must leave the last histogram on show.
    EXPECT_TRUE(ShowsPeakAt(control, 70));
}

TEST_F(Analysis, ProfileFollowsLineImageAndView)
{
    CScopeView& view = OpenStill(Row(16, {10, 20, 30, 40, 50, 60, 70, 80}));
    int tips = 0;
    const WithDialogs<QMessageBox> messages([&](QMessageBox& box) {
        ++tips;
        box.accept();
    });
    CProfileDlg& dialog = ShowProfile(view);
    // A reference into the graph, so the later checks see the data of that moment.
    const GraphData& shown = dialog.findChild<CGraphBase*>()->GetData();
    // Without a line the dialog explains itself in a message box, which arrives after the dialog
    // is shown.
    ASSERT_TRUE(WaitUntil([&] { return tips == 1; }));
    EXPECT_FALSE(Button(dialog, "ids_export").isEnabled());

    DrawLine(view, {1, 0}, {7, 0});
    EXPECT_EQ(shown.maximum, 65535);
    EXPECT_FALSE(Button(dialog, "ids_mexport").isEnabled());
    // The line stays while the image changes, so the profile is read again: columns 1 to 7 hold
    // the values 1 to 7.
    view.Still()->Show(Row(8, {0, 1, 2, 3, 4, 5, 6, 7}));
    DocOf(view).Selection().Clear(); // the last profile stays
    EXPECT_EQ(ReadWholeFile(SaveWith(dialog, "ids_export", u"gray.txt"_s)), "1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n");
    EXPECT_EQ(Quandril_Open(SaveWith(dialog, "ids_saveas", u"plot.png"_s)).image.Width(), dialog.width());

    CScopeView& other = OpenStill(Noise(40, 40, 24));
    DrawLine(other, {0, 0}, {30, 5});
    // One sample per step along the longer side, both ends included: 30 + 1.
    EXPECT_EQ(shown.samples.size(), 31u);
    const WithDialogs<QDialog> channels([](QDialog& chooser) {
        // The handler sees every dialog, the file chooser too; the check box tells the channel
        // chooser apart.
        if (!chooser.findChild<QCheckBox*>(u"red"_s)) return;
        PressButton(chooser, "red");
        PressButton(chooser, "blue");
        chooser.accept();
    });
    // Two columns remain after red and blue are switched off, which is one tab in each of the 31
    // lines.
    EXPECT_EQ(ReadWholeFile(SaveWith(dialog, "ids_export", u"color.txt"_s)).count('\t'), 31);
    shell.DeleteWindows();
    EXPECT_TRUE(dialog.isVisible());
    // The hint about the missing line is given once and not repeated when the views go.
    EXPECT_EQ(tips, 1);
}

TEST_F(Analysis, ProfileRecordsEachFrameOfItsOwnView)
{
    PluggedCamera& camera = OpenLive();
    DrawLine(*liveView, {0, 0}, {9, 0});
    // The live view keeps its line but has none selected, so bringing it to the front does not yet
    // give the dialog a live curve.
    DocOf(*liveView).Selection().Clear();
    CScopeView& still = OpenStill(Noise(40, 40, 8));
    DrawLine(still, {0, 0}, {9, 0});
    CProfileDlg& dialog = ShowProfile(still);
    QAction& record = Button(dialog, "ids_mexport");
    shell.GetFrontView().Set(liveView.get());
    EXPECT_FALSE(record.isEnabled()) << "it would begin with the curve of the still";
    DocOf(*liveView).Selection().SelectAll();
    const QString path = SaveWith(dialog, "ids_mexport", u"record.txt"_s);
    camera.SendFrame(9);
    ASSERT_TRUE(WaitUntil([&] { return ReadWholeFile(path).endsWith(",9\r\n"); }));
    const QByteArray two = ReadWholeFile(path);
    // A record takes two lines, so these are two: the frame of level 1 already shown when
    // recording began, and the one of level 9.
    EXPECT_EQ(two.count('\n'), 4);
    EXPECT_TRUE(two.contains("\r\n, 20000: 1,1,"));

    // A profile from another view takes over the dialog. The recording pauses without writing that
    // curve, and goes on when the live view returns.
    DrawLine(OpenStill(Noise(40, 40, 8)), {0, 0}, {30, 5});
    EXPECT_FALSE(record.isEnabled() || record.isChecked());
    EXPECT_EQ(ReadWholeFile(path), two);
    shell.GetFrontView().Set(liveView.get());
    EXPECT_TRUE(record.isEnabled() && record.isChecked());

    // When the source closes, the recording ends for good, and the dialog shown again does not
    // take it up.
    emit liveView->Source().Closed();
    EXPECT_FALSE(record.isEnabled() || record.isChecked());
    dialog.reject();
    EXPECT_FALSE(Button(ShowProfile(*liveView), "ids_mexport").isChecked());
    // The device accepts being opened but fails each write for lack of space. The link makes the
    // name exist already, hence the question answered with Yes below.
    QFile::link(u"/dev/full"_s, shell.Folder() + u"/full.txt"_s);
    const WithDialogs<QMessageBox> overwrite([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
    SaveWith(dialog, "ids_mexport", u"full.txt"_s);
    EXPECT_EQ(shell.failures, QStringList{u"ids_profilerecord"_s});
    EXPECT_FALSE(record.isChecked());

    const QString silent = shell.Folder() + u"/silent.txt"_s;
    ASSERT_EQ(mkfifo(qPrintable(silent), 0600), 0);
    // Opened for reading and writing, so the call does not wait for another side; without
    // blocking, the loop below ends once the pipe is full.
    const int pipe = open(qPrintable(silent), O_RDWR | O_NONBLOCK);
    QByteArray page(4096, ' ');
    while (write(pipe, page.constData(), size_t(page.size())) > 0) {
    } // whoever writes more waits
    SaveWith(dialog, "ids_mexport", u"silent.txt"_s);
    // The recording must give up with a message although its write is stuck, instead of freezing
    // the window.
    EXPECT_EQ(shell.failures.size(), 2);
    EXPECT_FALSE(record.isChecked());
    // Emptying the pipe lets the stuck write finish, so the background work can end.
    while (read(pipe, page.data(), size_t(page.size())) > 0) {
    }
    EXPECT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
    // Closed after the work is done, as writing to a pipe that nobody reads would raise a signal
    // and end the process.
    close(pipe);
}

TEST(ProfileFiles, HoldTheChosenColumnsAndExactGreys)
{
    const GraphData profile{{{1, 1, 1}, {255, 100, 0}}};
    // An empty choice means all columns: red, green, blue and grey. The grey of 255, 100, 0 is a
    // weighted 134, not the plain mean of 118.
    EXPECT_EQ(ProfileAsText(profile, {}), "1\t1\t1\t1\r\n255\t100\t0\t134\r\n");
    EXPECT_EQ(ProfileAsText(profile, {false, true, false, true}), "1\t1\r\n100\t134\r\n");
    // A record holds the grey values alone, and its time stamp pads the milliseconds to three
    // digits, 6 as 006.
    EXPECT_EQ(ProfileAsRecord(profile, QDateTime({2026, 1, 2}, {3, 4, 5, 6})), "20260102T03:04:05.006\r\n: 1,134\r\n");
    // The sheet is a zip archive, which begins with these two letters.
    EXPECT_TRUE(ProfileAsSheet(profile).startsWith("PK"));
}
