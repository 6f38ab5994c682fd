#include "count/autodlg.h"
#include "count/countlistctrl.h"
#include "count/manualdlg.h"
#include "count/manualdlgs.h"
#include "count/optiondlgs.h"
#include "count/register.h"
#include "count/resultlist.h"
#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "measure/panes/measurelayer.h"
#include "modal.h"
#include "officeprogram.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/scopeview.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/histogramgraph.h"
#include "widgets/numedit.h"

#include <QClipboard>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QMenu>
#include <QMessageBox>
#include <QPainter>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

constexpr CommandId kAuto{CommandOwner::View, 31672}, kManual{CommandOwner::View, 30237};

// On white: a red bar of 60 x 20, a red square of 20 and a blue one of 10.
PackedDib Specimen()
{
    QImage image(200, 100, QImage::Format_RGB888);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.fillRect(10, 10, 60, 20, QColor(120, 3, 3));
    painter.fillRect(120, 40, 20, 20, QColor(120, 3, 3));
    painter.fillRect(160, 70, 10, 10, QColor(0, 0, 250));
    return DibFromImage(image);
}

// The action of a menu button, as its menu opens now.
QAction* MenuItem(const QWidget& dialog, const char* button, const QString& text)
{
    QMenu* menu = dialog.findChild<QPushButton*>(QLatin1String(button), Qt::FindDirectChildrenOnly)->menu();
    emit menu->aboutToShow();
    for (QAction* action : menu->actions())
        if (action->iconText() == text) return action;
    return nullptr;
}

QPushButton* OkOf(const QWidget& dialog)
{
    return dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
}

class CountingTest : public testing::Test {
protected:
    CountingTest()
    {
        counting.settings.segmentation.scene = CountScene::Particles;
        RegisterCounting(table, counting);
        pane.reset(table.Panes().front().create(shell));
        list = pane->findChild<CMFCListCtrlCountResult*>();
        shell.Window()->show();
        view = Open(Specimen());
        layer = view->FindLayer<CountLayer>();
    }
    ~CountingTest() override
    {
        shell.DeleteWindows();
        ProcessPostedEvents();
        EXPECT_EQ(shell.failures, QStringList());
    }

    CScopeView* Open(PackedDib image)
    {
        CScopeView* opened = shell.OpenImageWindow({.image = std::move(image), .unsaved = false, .activate = false});
        for (const LayerRow& row : table.Layers())
            row.attach(shell, *opened);
        shell.Activate(shell.Windows().last());
        ProcessPostedEvents();
        return opened;
    }
    Target Front() { return {shell, shell.ActiveWindow(), shell.ActiveWindow()->View()}; }
    bool Start(CommandId id) { return ::Run(*table.Find(id), Front()); }
    QAction* PaneAction(const char* key) const { return pane->findChild<QAction*>(QLatin1String(key)); }
    QPoint At(QPoint pixel) { return Front().view->Map().ToClient(QPointF(pixel)).toPoint(); }
    void Click(QPoint pixel) { QTest::mouseClick(Front().view->viewport(), Qt::LeftButton, {}, At(pixel)); }
    QColor ShownAt(QPoint pixel)
    {
        Wait();
        return view->viewport()->grab().toImage().pixelColor(At(pixel));
    }
    void Wait()
    {
        EXPECT_TRUE(WaitUntil([this] { return !layer->IsBusy(); }));
        ProcessPostedEvents();
    }
    std::vector<double> Areas()
    {
        Wait();
        std::vector<double> areas;
        for (int row = 0; row < list->Table().ExportedRowCount(); ++row)
            areas.push_back(std::get<double>(list->Table().At(row, 4)));
        return areas;
    }

    CCountAutoDlg& AutoDialog() const { return *CCountAutoDlg::Of(*view); }
    CCountMethodDlg& Add(const QString& method)
    {
        Start(kAuto);
        ProcessPostedEvents();
        MenuItem(AutoDialog(), "add", method)->trigger();
        return *AutoDialog().findChild<CCountMethodDlg*>();
    }
    CCountManualDlg* ManualDialog() { return shell.Window()->findChild<CCountManualDlg*>(); }
    void AddClass()
    {
        const WithDialogs<CCountManualAddDlg> answer(&QDialog::accept);
        PressButton(*ManualDialog(), "add");
    }

    FakeShell shell;
    Calibration calibration{shell.GetServices()};
    Counting counting{shell.GetServices(), calibration};
    CommandTable table{false};
    std::unique_ptr<QWidget> pane;
    CMFCListCtrlCountResult* list;
    CScopeView* view;
    CountLayer* layer;
};

using Numbers = std::vector<double>;

TEST_F(CountingTest, ListsObjectsAndLeavesThePixelsAlone)
{
    Add(u"OTSU Dark"_s).accept();
    EXPECT_EQ(Areas(), Numbers({1200, 400, 100}));
    const QColor usual = ShownAt({12, 12}), other = ShownAt({122, 42});
    EXPECT_NE(usual, QColor(120, 3, 3));
    list->selectRow(0);
    EXPECT_NE(ShownAt({12, 12}), usual);
    EXPECT_EQ(ShownAt({122, 42}), other);
    EXPECT_TRUE(SameImage(view->BurnMeasurements(view->Source().Copy()), Specimen()));
    EXPECT_FALSE(view->Still()->IsModified());

    Open(Specimen());
    EXPECT_EQ(Areas(), Numbers());
    shell.CloseWindow(shell.ActiveWindow());
    EXPECT_EQ(Areas().size(), 3u);
}

TEST_F(CountingTest, CopiesTheSelectedRows)
{
    Add(u"OTSU Dark"_s).accept();
    EXPECT_EQ(Areas().size(), 3u);
    const auto isForRows = [this](QKeyCombination keys) {
        QKeyEvent edit(QEvent::ShortcutOverride, keys.key(), keys.keyboardModifiers());
        edit.ignore();
        QApplication::sendEvent(list, &edit);
        return edit.isAccepted();
    };
    QApplication::clipboard()->setText(u"before"_s);
    EXPECT_FALSE(isForRows(Qt::CTRL | Qt::Key_C)) << "the picture is copied";
    QTest::keyClick(list, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->text(), u"before"_s);

    list->selectionModel()->select(list->model()->index(2, 0), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    list->selectionModel()->select(list->model()->index(0, 0), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    for (const QKeyCombination keys : {Qt::CTRL | Qt::Key_C, Qt::CTRL | Qt::Key_X, QKeyCombination(Qt::Key_Delete)})
        EXPECT_TRUE(isForRows(keys)) << keys.toCombined(); // or measurements would be gone
    QTest::keyClick(list, Qt::Key_C, Qt::ControlModifier);
    QStringList lines{list->Table().Titles().join(u'\t')};
    for (int row : {0, 2}) {
        QStringList cells;
        for (int column = 0; column < list->model()->columnCount(); ++column)
            cells << list->Table().Text(row, column);
        lines << cells.join(u'\t');
    }
    EXPECT_EQ(QApplication::clipboard()->text(), lines.join(u"\r\n"_s));
}

TEST_F(CountingTest, SplitsAndTheCountAreStepsOfTheHistory)
{
    Add(u"OTSU Dark"_s).accept();
    PaneAction("ids_objsplit")->trigger();
    QTest::mousePress(view->viewport(), Qt::LeftButton, {}, At({30, 5}));
    QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, At({30, 35}));
    EXPECT_EQ(Areas(), Numbers({400, 780, 400, 100}));
    ImageHistory& history = view->Still()->History();
    history.Undo();
    EXPECT_EQ(Areas().size(), 3u);
    EXPECT_FALSE(view->CanEditImage());
    history.Undo();
    EXPECT_EQ(Areas().size(), 0u);
    EXPECT_TRUE(view->CanEditImage());
    history.GoTo(2);
    EXPECT_EQ(Areas().size(), 4u);
}

TEST_F(CountingTest, SplitsAreNotDroppedUnasked)
{
    const WithDialogs<QMessageBox> no([](QMessageBox& box) { box.button(QMessageBox::No)->click(); });
    const auto split = [this](int x) {
        QTest::mousePress(view->viewport(), Qt::LeftButton, {}, At({x, 5}));
        QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, At({x, 35}));
    };
    const auto mayClose = [this] { return shell.ActiveWindow()->CanClose(); };
    Add(u"OTSU Dark"_s).accept();
    PaneAction("ids_objsplit")->trigger();
    EXPECT_TRUE(mayClose()) << "all of that is found again at once";
    split(30);
    Wait();
    EXPECT_FALSE(mayClose());
    {
        const auto choose = ChooseFile(shell.Folder() + u"/splits.csv"_s);
        PaneAction("ids_exportcsv")->trigger();
    }
    EXPECT_TRUE(mayClose());
    split(20);
    EXPECT_FALSE(mayClose());
    layer->EndCount();
    EXPECT_FALSE(mayClose()) << "Undo would bring them back";
    Add(u"OTSU Dark"_s).accept();
    layer->EndCount();
    EXPECT_FALSE(mayClose()) << "also past another count";
    view->Still()->History().GoTo(1);
    EXPECT_TRUE(mayClose()) << "they are undone";
    Wait();
}

TEST_F(CountingTest, EndingFreesTheImageAndCanBeUndone)
{
    Add(u"OTSU Dark"_s).accept();
    PaneAction("ids_objsplit")->trigger();
    QTest::mousePress(view->viewport(), Qt::LeftButton, {}, At({30, 5}));
    QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, At({30, 35}));
    ImageHistory& history = view->Still()->History();
    history.Clear(); // as when its steps have gone to make room
    history.PushHistoryStep({}, view->Still()->Image());

    PaneAction("ids_countend")->trigger();
    EXPECT_EQ(Areas(), Numbers());
    EXPECT_TRUE(view->CanEditImage());
    view->Still()->Edit({}, [](PackedDib& image) { return bool(image = PackedDib(20, 20, 8)); });
    history.GoTo(0);
    EXPECT_EQ(Areas(), Numbers({400, 780, 400, 100}));
    EXPECT_FALSE(view->CanEditImage());
    history.Redo();
    EXPECT_TRUE(view->CanEditImage());
}

TEST_F(CountingTest, DeletingACategoryGivesItsPixelsToTheLaterOnes)
{
    const CountCategory blue{.name = u"blue"_s, .param = {.box = {0, 0, 0, 0, 250, 250}}};
    const CountCategory dark{.name = u"dark"_s, .param = {.method = CountMethod::OtsuDark}};
    for (const bool whileCounting : {false, true}) {
        layer->SetCategories({blue, dark});
        if (!whileCounting) Wait();
        layer->DeleteCategory(0);
        EXPECT_EQ(Areas(), Numbers({1200, 400, 100}));
        EXPECT_EQ(list->Table().Text(2, 1), u"dark");
    }
}

TEST_F(CountingTest, SaysHowManyThereAreAndWhyACategoryHasNone)
{
    glossan_init(SourcePath("lang"), u"en"_s);
    const CountCategory dark{.name = u"dark"_s, .param = {.method = CountMethod::OtsuDark}};
    const CountCategory blue{.name = u"blue"_s, .param = {.box = {0, 0, 0, 0, 250, 250}}};
    const auto* summary = pane->findChild<QLabel*>();
    layer->SetCategories({dark, blue});
    Wait();
    EXPECT_EQ(summary->text(), u"Objects: 3  blue has none, because earlier categories have its pixels."_s);
    layer->SetCategories({dark});
    Wait();
    EXPECT_EQ(summary->text(), u"Objects: 3"_s);
    layer->EndCount();
    EXPECT_TRUE(summary->isHidden());
}

TEST_F(CountingTest, DeepColorIsCountedInItsOwnRange)
{
    for (const int bits : {30, 33, 36, 42, 48}) {
        SCOPED_TRACE(bits);
        const int scale = 1 << (bits / 3 - 8);
        const PackedDib specimen = Specimen();
        PackedDib deep(specimen.Width(), specimen.Height(), bits);
        for (int y = 0; y < deep.Height(); ++y)
            std::ranges::transform(std::span(specimen.Row(y), size_t(3 * deep.Width())), EditRows<uint16_t>(deep)[y],
                                   [scale](uint8_t sample) { return uint16_t(sample * scale); });
        view = Open(deep);
        layer = view->FindLayer<CountLayer>();

        CCountMethodDlg& cube = Add(u"Color Cube"_s);
        Click({165, 75});
        EXPECT_EQ(cube.Category().param.samples.at(0).box,
                  (CountColorBox{0, 10 * scale, 0, 10 * scale, 240 * scale, 256 * scale - 1}));
        cube.accept();
        CCountMethodDlg& hsv = Add(u"HSV Histogram"_s);
        EXPECT_EQ(hsv.Category().param.box.bmax, 256 * scale - 1);
        hsv.reject();
        Add(u"OTSU Dark"_s).accept();
        EXPECT_EQ(Areas(), Numbers({100, 1200, 400}));
        EXPECT_NEAR(std::get<double>(list->Table().At(0, 6)), 0.114 * 250 * scale, 1);
        EXPECT_EQ(ImageFromDib(layer->Counted()->dulex_segm_outimg()).pixelColor(10, 10), QColor(Qt::red));
    }
}

TEST_F(CountingTest, RegionFollowsTheSelection)
{
    Add(u"OTSU Dark"_s).accept();
    PaneAction("ids_roi")->trigger();
    EXPECT_EQ(view->Mode(), MouseMode::ImageSelect);
    view->SetSelection(QRectF(100, 0, 100, 50));
    EXPECT_EQ(Areas(), Numbers({200}));
    EXPECT_EQ(list->Table().Text(0, 5), u"4.00");
    PaneAction("ids_roi")->trigger();
    EXPECT_EQ(Areas().size(), 3u);
}

TEST_F(CountingTest, DraggingTheRegionPilesUpNoCounts)
{
    Add(u"OTSU Dark"_s).accept();
    PaneAction("ids_roi")->trigger();
    Wait();
    const auto latch = KeepWorkersBusy(shell);
    std::vector<std::weak_ptr<const SegmentationResult>> steps; // a count keeps that of its region until it ends
    for (int x = 0; x < 20; ++x) {
        view->SetSelection(QRectF(x, 0, 100, 50));
        steps.emplace_back(layer->StartSegmentation().dulex_segm_result());
    }
    EXPECT_EQ(std::ranges::count_if(steps, [](const auto& step) { return !step.expired(); }), 2);
    latch->count_down();
    view->SetSelection(QRectF(100, 0, 100, 50));
    EXPECT_EQ(Areas(), Numbers({200}));
}

TEST_F(CountingTest, ColorCubeTakesClicksAndCancelRestoresTheResult)
{
    CCountMethodDlg& cube = Add(u"Color Cube"_s);
    Click({-20, 5});
    EXPECT_FALSE(OkOf(cube)->isEnabled());
    view->window()->activateWindow(); // as the click does
    ASSERT_TRUE(QTest::qWaitForWindowActive(view->window()));
    Click({165, 75});
    EXPECT_TRUE(WaitUntil([&] { return QApplication::activeWindow() == &cube; })) << "for the tolerance";
    PressButton(cube, "count-pipette-minus");
    Click({20, 20});
    const std::vector<CountColorSample> samples{{{0, 10, 0, 10, 240, 255}, false}, {{110, 130, 0, 13, 0, 13}, true}};
    EXPECT_EQ(cube.Category().param.samples, samples);
    OkOf(cube)->click();
    EXPECT_EQ(Areas(), Numbers({100}));

    CCountMethodDlg& second = Add(u"Color Cube"_s);
    Click({20, 20});
    EXPECT_NE(ShownAt({12, 12}), QColor(120, 3, 3));
    AutoDialog().findChild<CCountListCtrl*>()->SelectRow(0);
    EXPECT_FALSE(AutoDialog().findChild<QPushButton*>(u"delete"_s)->isEnabled());
    second.reject();
    EXPECT_EQ(ShownAt({12, 12}), QColor(120, 3, 3));
    EXPECT_EQ(Areas(), Numbers({100}));
}

TEST_F(CountingTest, HistogramBoundsAreTypedPerChannel)
{
    CCountMethodDlg& dialog = Add(u"RGB Histogram"_s);
    const auto type = [&](const char* name, const char* text) {
        auto* edit = dialog.findChild<CNumEdit*>(QLatin1String(name));
        edit->setFocus();
        edit->selectAll();
        QTest::keyClicks(edit, QLatin1String(text));
        QTest::keyClick(edit, Qt::Key_Return);
    };
    dialog.findChild<QComboBox*>(u"channel"_s)->setCurrentIndex(2);
    EXPECT_FALSE(OkOf(dialog)->isEnabled());
    type("high", "100");
    type("low", "200");
    ASSERT_TRUE(dialog.isVisible());
    EXPECT_EQ(dialog.Category().param.box, (CountColorBox{100, 200, 0, 255, 0, 255}));
    OkOf(dialog)->click();
    EXPECT_EQ(Areas(), Numbers({1200, 400}));
}

TEST_F(CountingTest, MarkersOnTheFrameCanBeGrabbedFromInside)
{
    const auto* graph = Add(u"RGB Histogram"_s).findChild<CHistogramGraph*>();
    EXPECT_EQ(graph->HitTest({6, 20}), CHistogramGraph::Marker::Low);
    EXPECT_EQ(graph->HitTest({graph->width() - 7, 20}), CHistogramGraph::Marker::High);
}

TEST_F(CountingTest, OptionsFilterAndTheCheckBoxDisables)
{
    Add(u"OTSU Dark"_s).accept();
    auto* categories = AutoDialog().findChild<CCountListCtrl*>();
    categories->SelectRow(0);
    const WithDialogs<CCountOptionDlg> answer([&](CCountOptionDlg& dialog) {
        const auto edits = dialog.findChildren<QLineEdit*>();
        EXPECT_FALSE(OkOf(dialog)->isEnabled());
        edits[0]->setText(u"10 px"_s);
        OkOf(dialog)->click();
        EXPECT_EQ(std::exchange(shell.failures, {}), QStringList{u"ids_inputv"_s});
        edits[0]->setText(u" 500,5 "_s);
        edits[1]->setText(u"2e2"_s);
        OkOf(dialog)->click();
    });
    Wait();
    PressButton(AutoDialog(), "options");
    EXPECT_EQ(Areas(), Numbers({400}));
    categories->topLevelItem(0)->setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(Areas(), Numbers());
}

TEST_F(CountingTest, CategoriesAreRenamedAndColoredByKeys)
{
    Add(u"OTSU Dark"_s).accept();
    auto* categories = AutoDialog().findChild<CCountListCtrl*>();
    categories->SelectRow(0);
    QTest::keyClick(categories, Qt::Key_Right);
    QTest::keyClick(categories, Qt::Key_Space);
    auto* name = categories->viewport()->findChild<QLineEdit*>();
    ASSERT_TRUE(name);
    name->setText(u"nuclei"_s);
    QTest::keyClick(name, Qt::Key_Return);
    Wait();
    EXPECT_EQ(categories->topLevelItem(0)->text(1), u"nuclei"_s);

    bool wereOffered = false;
    QTimer::singleShot(0, categories, [&wereOffered] {
        QWidget* colors = QApplication::activePopupWidget();
        wereOffered = colors && colors->close();
    });
    QTest::keyClick(categories, Qt::Key_Right);
    QTest::keyClick(categories, Qt::Key_Space);
    EXPECT_TRUE(wereOffered);
}

TEST_F(CountingTest, PresetsAreOfferedForTheirDepthAndImportsAreCut)
{
    QList<Preset> many;
    for (int i = 0; i < 40; ++i)
        many.append({QString::number(i),
                     CountAutoSave{i ? 48 : 24, {{.param = {.method = CountMethod::OtsuDark}}}}.ToJson().Dump()});
    QFile file(shell.Folder() + u"/many.capst"_s);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(kAutoPresets.ToFile(many));
    file.close();

    Start(kAuto);
    int messages = 0;
    const auto choose = ChooseFile(file.fileName());
    const WithDialogs<QMessageBox> confirm([&](QMessageBox& box) { ++messages, box.accept(); });
    const WithDialogs<QDialog> import([](QDialog& manager) {
        if (!manager.findChild<QPushButton*>(u"import"_s)) return;
        PressButton(manager, "import");
        manager.accept();
    });
    MenuItem(AutoDialog(), "preset", u"Management"_s)->trigger();
    EXPECT_EQ(messages, 1);
    EXPECT_EQ(kAutoPresets.Storage(shell.GetServices().profile).load(), many.first(32));
    EXPECT_FALSE(MenuItem(AutoDialog(), "preset", u"1"_s));
    MenuItem(AutoDialog(), "preset", u"0"_s)->trigger();
    EXPECT_EQ(Areas().size(), 3u);
}

TEST_F(CountingTest, SharesOfAreaCanBeExportedWhateverTheChoice)
{
    Add(u"OTSU Dark"_s).accept();
    PaneAction("ids_cate")->trigger();
    const WithDialogs<CCountGlobalDlg> answer([](CCountGlobalDlg& dialog) {
        dialog.findChild<QComboBox*>(u"scene"_s)->setCurrentIndex(2);
        dialog.accept();
    });
    PaneAction("ids_settings")->trigger();
    Wait();
    QFile file(shell.Folder() + u"/shares.csv"_s);
    const auto choose = ChooseFile(file.fileName());
    PaneAction("ids_exportcsv")->trigger();
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), ",1700.00,8.50\r\nOthers,18300.00,91.50");
}

TEST_F(CountingTest, SettingsHoldForImagesBehindToo)
{
    Add(u"OTSU Dark"_s).accept();
    EXPECT_EQ(Areas().size(), 3u);
    Open(Specimen());
    const WithDialogs<CCountGlobalDlg> answer([](CCountGlobalDlg& dialog) {
        dialog.findChild<QComboBox*>(u"scene"_s)->setCurrentIndex(2);
        dialog.accept();
    });
    PaneAction("ids_settings")->trigger();
    shell.Activate(shell.Windows().first());
    EXPECT_EQ(list->Table().RowCount(), 0) << "grains aren't phases";
    Wait();
    EXPECT_EQ(layer->Result().segmentation->objects.size(), 1u);
    EXPECT_EQ(list->Table().RowCount(), 2) << "with the rest of the image";
}

TEST_F(CountingTest, GrayImagesAreCountedAndPalettesGetAHint)
{
    for (const int bits : {8, 13, 16}) {
        PackedDib gray(40, 40, bits);
        std::memset(gray.EditBits(), 0, size_t(gray.Stride() * 40));
        std::memset(gray.EditBits() + 10 * gray.Stride(), 1, size_t(5 * gray.Stride()));
        view = Open(gray);
        layer = view->FindLayer<CountLayer>();
        CCountMethodDlg& histogram = Add(u"RGB Histogram"_s);
        EXPECT_EQ(histogram.Category().param.box.rmax, bits == 8 ? 255 : bits == 13 ? 16383 : 65535);
        histogram.reject();
        Add(u"OTSU Bright"_s).accept();
        EXPECT_EQ(Areas(), Numbers({200}));
    }
    EXPECT_TRUE(table.Find(kAuto)->hint(Front()).isEmpty());
    PackedDib palette(20, 20, 8);
    palette.EditPalette()[7] = {1, 2, 3};
    Open(palette);
    EXPECT_FALSE(Start(kAuto));
    EXPECT_FALSE(table.Find(kAuto)->hint(Front()).isEmpty());
}

TEST_F(CountingTest, ImageMayCloseWhileItIsCounted)
{
    const QPointer<QDialog> dialog = &Add(u"HSV Histogram"_s);
    shell.CloseWindow(shell.ActiveWindow());
    ProcessPostedEvents();
    EXPECT_FALSE(dialog);
    EXPECT_FALSE(PaneAction("ids_auto")->isEnabled());
}

TEST_F(CountingTest, ManualMarksStayWithTheirImage)
{
    ASSERT_TRUE(Start(kManual));
    EXPECT_FALSE(Start(kAuto));
    const CountManualClasses& classes = view->FindLayer<ManualCountLayer>()->classes;
    AddClass();
    for (QPoint pixel : {QPoint(90, 50), {94, 50}, {-9, 50}})
        Click(pixel);
    AddClass();
    Click({90, 50});
    QTest::mouseDClick(Front().view->viewport(), Qt::LeftButton, {}, At({91, 51})); // nobody would see more marks
    EXPECT_EQ(ShownAt({90, 50}), QColor(Qt::green));
    PressButton(*ManualDialog(), "erase");
    Click({90, 52});
    EXPECT_EQ(classes[0].marks, std::vector{QPointF(94.5, 50.5)});
    EXPECT_EQ(ManualDialog()->findChild<CCountListCtrl*>()->topLevelItem(2)->text(3), u"2");

    const CountManualClasses& fresh = Open(Specimen())->FindLayer<ManualCountLayer>()->classes;
    EXPECT_EQ(fresh.size(), 2u);
    EXPECT_EQ(TotalMarks(fresh), 0u);
    shell.CloseWindow(shell.ActiveWindow());
    ProcessPostedEvents();
    EXPECT_EQ(ShownAt({90, 50}), QColor(Qt::green));
    const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
    shell.CloseWindow(shell.ActiveWindow());
    ProcessPostedEvents();
    EXPECT_FALSE(ManualDialog());
}

TEST_F(CountingTest, AMarkTakesTheKeysFromTheMeasurements)
{
    Measuring measuring(shell.GetServices(), calibration);
    auto* measurements = view->AddLayer<MeasureLayer>(shell, *view, measuring);
    measurements->Measure(MeasureMode::Select);
    CMeasureDoc& doc = measurements->Document();
    auto point = MakeMobj(doc.Scene(), MeasureMode::Point);
    point->Begin({50, 50});
    Start(kManual);
    AddClass();
    doc.Selection().Select(&doc.AddObjectToCurrentLayer(std::move(point)));
    Click({20, 20});
    EXPECT_TRUE(doc.Selected().empty());
    view->RemoveLayer(measurements);
}

TEST_F(CountingTest, CameraRectanglesTakeNoClickFromTheManualCount)
{
    struct Rectangle : ViewLayer {
        Rectangle() : ViewLayer(LayerOrder::CameraRectangles) {}
        void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
        bool MousePress(const LayerMouse&) override { return true; }
    };
    view->AddLayer<Rectangle>();
    Start(kManual);
    AddClass();
    Click({90, 50});
    EXPECT_EQ(TotalMarks(view->FindLayer<ManualCountLayer>()->classes), 1u);
}

TEST_F(CountingTest, ManualMarksAreNotDroppedUnasked)
{
    const WithDialogs<QMessageBox> no([](QMessageBox& box) { box.button(QMessageBox::No)->click(); });
    Start(kManual);
    AddClass();
    EXPECT_TRUE(shell.ActiveWindow()->CanClose());
    Click({90, 50});
    EXPECT_FALSE(shell.ActiveWindow()->CanClose());
    MenuItem(*ManualDialog(), "export", u"Export to Clipboard"_s)->trigger();
    EXPECT_TRUE(shell.ActiveWindow()->CanClose());
    Click({60, 50});
    EXPECT_FALSE(shell.ActiveWindow()->CanClose());
    PressButton(*ManualDialog(), "reset");
    PressButton(*ManualDialog(), "delete");
    EXPECT_EQ(TotalMarks(view->FindLayer<ManualCountLayer>()->classes), 2u);
}

TEST_F(CountingTest, DeleteAndResetTakeTheSelectedClass)
{
    const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
    Start(kManual);
    for (int x = 60; x < 100; x += 10) { // one mark in each class; the last one stays the current
        AddClass();
        Click({x, 50});
    }
    const CountManualClasses& classes = view->FindLayer<ManualCountLayer>()->classes;
    auto* list = ManualDialog()->findChild<CCountListCtrl*>();
    list->SelectRow(1);
    PressButton(*ManualDialog(), "reset");
    EXPECT_TRUE(classes[1].marks.empty());
    list->SelectRow(0);
    PressButton(*ManualDialog(), "delete");
    Click({110, 50});
    ASSERT_EQ(classes.size(), 3u);
    EXPECT_EQ(classes[1].marks, std::vector({QPointF(80.5, 50.5)}));
    EXPECT_EQ(classes[2].marks.size(), 2u);

    list->topLevelItem(0)->setCheckState(0, Qt::Checked); // selects it, too
    PressButton(*ManualDialog(), "delete");
    ASSERT_EQ(classes.size(), 2u);
    EXPECT_EQ(classes[1].marks.size(), 2u);
    list->SelectRow(1);
    PressButton(*ManualDialog(), "delete");
    EXPECT_TRUE(list->selectedItems().isEmpty()) << "the next click would delete this one";
}

TEST_F(CountingTest, MarksOutsideACropCountAgainOnceItIsUndone)
{
    CountManualClasses& classes = view->FindLayer<ManualCountLayer>()->classes;
    const std::vector<QPointF> marks{{10, 10}, {60, 50}, {190, 90}, {70, 50}};
    classes = {{.marks = marks}};
    const auto crop = [](PackedDib& image) {
        image = DibCopyRect(image, {50, 40, 100, 40});
        return true;
    };
    view->Still()->Edit(u"crop"_s, crop, QTransform::fromTranslate(-50, -40));
    EXPECT_EQ(classes[0].marks, (std::vector<QPointF>{{10, 10}, {20, 10}}));
    view->Still()->History().Undo();
    EXPECT_EQ(classes[0].marks, marks);
}

TEST_F(CountingTest, RoundingMovesNoMarkWhenAChangeIsUndone)
{
    CountManualClasses& classes = view->FindLayer<ManualCountLayer>()->classes;
    classes = {CountManualClass()};
    for (int x = 0; x < 200; ++x)
        classes[0].marks.insert(classes[0].marks.end(), {{x + 0.5, 0.5}, {x + 0.5, 99.5}});
    const std::vector<QPointF> marks = classes[0].marks;
    const auto edit = [&](QSize size, const QTransform& moved) {
        view->Still()->Edit(
            {}, [size](PackedDib& image) { return bool(image = PackedDib(size.width(), size.height(), 24)); }, moved);
    };
    edit({200, 100},
         QTransform::fromTranslate(-100, -50) * QTransform().rotate(45) * QTransform::fromTranslate(100, 50));
    EXPECT_LT(classes[0].marks.size(), 400u);
    view->Still()->History().Undo();
    EXPECT_EQ(classes[0].marks, marks);

    edit({20, 10}, QTransform::fromScale(0.1, 0.1));
    EXPECT_EQ(classes[0].marks.size(), 400u);
    classes[0].marks.emplace_back(12.5, 3.5); // a click meanwhile
    view->Still()->History().Undo();
    EXPECT_EQ(classes[0].marks.back(), QPointF(125, 35));
    classes[0].marks.pop_back();
    EXPECT_EQ(classes[0].marks, marks);
}

TEST_F(CountingTest, SmallMarksShowInTheExportedImage)
{
    Start(kManual);
    AddClass();
    Click({90, 50});
    const WithDialogs<CManualCountExportDlg> answer(&QDialog::accept);
    MenuItem(*ManualDialog(), "export", u"Export to Image"_s)->trigger();
    ASSERT_NE(Front().view, view);
    StillImage& exported = *Front().view->Still();
    EXPECT_EQ(ImageFromDib(exported.Image()).pixelColor(90, 50), QColor(Qt::red));
    EXPECT_TRUE(SameImage(view->Still()->Image(), Specimen()));

    EXPECT_TRUE(exported.IsModified()) << "it has no file yet";
    EXPECT_FALSE(view->LossesBy(ViewEnd::Closed).isEmpty());
    exported.SetPath(u"marked.tif"_s);
    exported.MarkSaved();
    EXPECT_TRUE(view->LossesBy(ViewEnd::Closed).isEmpty());
}

TEST_F(CountingTest, AnExportKeepsTheMarksOfItsOwnImage)
{
    const OfficeProgram excel;
    Start(kManual);
    AddClass();
    Click({90, 50});
    const WithDialogs<QFileDialog> choose([&](QFileDialog& dialog) {
        if (shell.Windows().size() == 1) return void(Open(Specimen())); // as a triggered capture does
        dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(shell.Folder() + u"/marks.xlsx"_s);
        static_cast<QDialog&>(dialog).accept();
    });
    MenuItem(*ManualDialog(), "export", u"Export to Microsoft Excel"_s)->trigger();
    ASSERT_NE(Front().view, view);
    EXPECT_TRUE(view->LossesBy(ViewEnd::Closed).isEmpty());
}

} // namespace

#include "moc_officeprogram.cpp"
