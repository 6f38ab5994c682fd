#include "image/convert.h"
#include "image/dib.h"
#include "image/resample.h"
#include "measure/objects/scalebar.h"
#include "measure/panes/measuretest.h"
#include "measure/panes/objectdialogs.h"
#include "modal.h"
#include "process/register.h"
#include "view/clipboard.h"
#include "view/frames/register.h"
#include "view/save/saverun.h"
#include "view/settings.h"
#include "widgets/numedit.h"

#include <QAbstractButton>
#include <QClipboard>
#include <QLineEdit>
#include <QMessageBox>
#include <QMimeData>
#include <QPlainTextEdit>

using namespace Qt::StringLiterals;

namespace {

PackedDib Gray(int width, int height)
{
    PackedDib image(width, height, 8);
    std::fill_n(image.EditBits(), image.Stride() * height, uint8_t(100));
    return image;
}

// A camera whose stills are larger than what it shows.
class LargeStills : public ImageSource {
public:
    QSize Size() const override { return {100, 80}; }
    double Scale() const override { return 1000; }
    void Paint(QPainter&, const ViewMap&, const QRectF&) override {}
    PackedDib Copy(CaptureInfo*) const override { return Gray(100, 80); }
    bool TakeStill(const StillCallback& handOver) override
    {
        handOver(still, {}, {.scale = 2});
        return true;
    }
    PackedDib still = Gray(200, 160);
};

QRect BoxOf(const Mobj& object)
{
    return QRect(object.Points().at(0), object.Points().at(1) - QPoint(1, 1)).normalized();
}

// Of any colour of any pixel.
int LargestDifference(const QImage& a, const QImage& b)
{
    if (a.size() != b.size()) return 255;
    int largest = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int i = 0; i < 4 * a.width(); ++i)
            largest = std::max(largest, std::abs(a.constScanLine(y)[i] - b.constScanLine(y)[i]));
    return largest;
}

void AddRedLine(CScopeView& view, QPoint from, QPoint to, int width = 0)
{
    CMeasureDoc& doc = view.FindLayer<MeasureLayer>()->Document();
    auto line = MakeMobj(doc.Scene(), MeasureMode::Line);
    line->look.pen = {.width = width, .color = qRgb(255, 0, 0)};
    line->Begin(from);
    line->AddPoint(to, {});
    doc.AddObjectToCurrentLayer(std::move(line));
}

QImage SeenByOthers()
{
    return QImage::fromData(QApplication::clipboard()->mimeData()->data(u"image/png"_s));
}

std::vector<int> RedPixels(const QImage& image, int row)
{
    std::vector<int> columns;
    for (int x = 0; x < image.width(); ++x)
        if (const QColor color = image.pixelColor(x, row); color.red() > color.green()) columns.push_back(x);
    return columns;
}

} // namespace

TEST_F(MeasureTest, WhatIsDrawnStaysWithTheImage)
{
    calibration.Add({u"10X"_s, 5000, u"mm"_s});
    CScopeView& view = Open({.image = Gray(200, 100), .unsaved = false});
    view.Still()->SetCalibrationScale(5000);
    view.Still()->MarkSaved();
    ASSERT_TRUE(Start(DrawLine));
    Click(view, {10, 10});
    QTest::keyClick(&view, Qt::Key_Escape);
    EXPECT_FALSE(view.Still()->IsModified()) << "a line that was given up is nothing to save";
    Click(view, {20, 30});
    Click(view, {120, 30});
    ASSERT_EQ(DocOf(view).GetObjectCount(), 1);
    EXPECT_TRUE(view.Still()->IsModified());

    const ImageToSave saved(view);
    EXPECT_FALSE(saved.info.onlyScale);
    CScopeView& again = Open({.image = saved.image, .info = saved.info, .unsaved = false});
    EXPECT_FALSE(again.Still()->IsModified());
    EXPECT_EQ(again.Still()->Scale(), 5000);
    EXPECT_EQ(DocOf(again).Scene().calibration, u"10X"_s);
    EXPECT_EQ(FirstOf(again).Points(), (std::vector<QPoint>{{20, 30}, {120, 30}}));
    EXPECT_EQ(WriteBlob(DocOf(again)), saved.info.measurementBlob);
}

TEST_F(MeasureTest, AnUnmeasuredImageKeepsItsScale)
{
    EXPECT_TRUE(ImageToSave(Open({.image = Gray(20, 20)})).info.measurementBlob.isEmpty());
    const ImageToSave saved(Open({.image = Gray(20, 20), .scale = 300}));
    EXPECT_TRUE(saved.info.onlyScale);
    EXPECT_EQ(Open({.image = saved.image, .info = saved.info}).Still()->Scale(), 300);
}

TEST_F(MeasureTest, DamagedMeasurementsAreSaidAndKept)
{
    const QByteArray damaged(200, 'x');
    CScopeView& view = Open({.image = Gray(200, 100), .info = {.measurementBlob = damaged}, .unsaved = false});
    EXPECT_EQ(shell.failures, QStringList(u"ids_measurementsdamaged"_s));
    EXPECT_EQ(ImageToSave(view).info.measurementBlob, damaged) << "another program may read them";
    Start(DrawRectangle);
    Click(view, {20, 20});
    Click(view, {50, 50});
    EXPECT_EQ(ImageToSave(view).info.measurementBlob, WriteBlob(DocOf(view)));
}

// A rectangle around a bright spot is still there after the image was turned, and back when that is undone.
TEST_F(MeasureTest, ObjectsMoveWithTheImage)
{
    CommandTable commands(false);
    RegisterImageCommands(commands);
    const QRect spot(20, 30, 24, 12);
    for (int number : {30896, 30897, 30898, 30900, 30901, 30902}) {
        SCOPED_TRACE(number);
        PackedDib image(100, 80, 8);
        for (int y = spot.top(); y <= spot.bottom(); ++y)
            std::fill_n(image.EditBits() + image.Stride() * (79 - y) + spot.left(), spot.width(), uint8_t(255));
        CScopeView& view = Open({.image = image});
        auto object = MakeMobj(DocOf(view).Scene(), MeasureMode::Rectangle2);
        object->Begin(spot.topLeft());
        object->AddPoint(spot.bottomRight() + QPoint(1, 1), {});
        DocOf(view).AddObjectToCurrentLayer(std::move(object));

        view.SetSelection(QRectF(5, 10, 60, 50));
        ASSERT_TRUE(::Run(*commands.Find({CommandOwner::View, number}), {shell, shell.ActiveWindow(), &view}));
        const QRect turned = BoxOf(FirstOf(view));
        const PackedDib inside = DibCopyRect(view.Still()->Image(), turned);
        EXPECT_EQ(turned.width() * turned.height(), spot.width() * spot.height());
        for (int y = 0; y < inside.Height(); ++y)
            EXPECT_EQ(std::count(inside.Bits() + inside.Stride() * y,
                                 inside.Bits() + inside.Stride() * y + inside.Width(), 255),
                      inside.Width());
        view.Still()->History().Undo();
        EXPECT_EQ(BoxOf(FirstOf(view)), spot);
    }
}

TEST_F(MeasureTest, LengthsSurviveAResizeAndAnyTurn)
{
    CScopeView& view = Open({.image = Gray(400, 200),
                             .info = {.capture = {.pixelWidth = 3}}, // and square
                             .scale = 5000,
                             .unsaved = false});
    StillImage& still = *view.Still();
    const auto add = [&](MeasureMode mode, QPoint from, QPoint to) -> const Mobj& {
        auto object = MakeMobj(DocOf(view).Scene(), mode);
        object->Begin(from);
        object->AddPoint(to, {});
        const Mobj& added = *object;
        DocOf(view).AddObjectToCurrentLayer(std::move(object));
        return added;
    };
    const Mobj& line = add(MeasureMode::HorizontalLine, {23, 37}, {223, 37});
    const Mobj& box = add(MeasureMode::Rectangle2, {101, 53}, {181, 93});
    const auto metres = [&] { return QLineF(line.Points()[0], line.Points()[1]).length() / DocOf(view).Scene().scale; };
    const auto move = [&](QSize size, const QTransform& moved) {
        still.Edit(
            u"Move"_s, [&](PackedDib& image) { return bool(image = Gray(size.width(), size.height())); }, moved);
    };
    still.MarkSaved();

    move({40, 20}, QTransform::fromScale(0.1, 0.1));
    EXPECT_NEAR(metres(), 0.04, 1e-9);
    EXPECT_DOUBLE_EQ(still.Info().capture.sensorRatio, 10) << "a calibration that is chosen now has to know";
    move({80, 20}, QTransform::fromScale(2, 1));
    const CaptureInfo& capture = still.Info().capture;
    EXPECT_EQ(QSizeF(capture.pixelWidth, capture.pixelHeight), QSizeF(15, 30));
    EXPECT_EQ(DocOf(view).Scene().scale, 0) << "no scale holds for both directions";
    move({20, 80}, QTransform().rotate(90));
    EXPECT_EQ(QSizeF(capture.pixelWidth, capture.pixelHeight), QSizeF(30, 15));
    move({71, 71}, QTransform().rotate(45));
    still.History().GoTo(0);
    EXPECT_EQ(QSizeF(capture.pixelWidth, capture.pixelHeight), QSizeF(3, 3));
    EXPECT_EQ(still.Scale(), 5000);
    EXPECT_EQ(line.Points(), (std::vector<QPoint>{{23, 37}, {223, 37}}));
    EXPECT_FALSE(still.IsModified());

    move({446, 373}, RotationTransform({400, 200}, 30));
    EXPECT_NEAR(metres(), 0.04, 1.0 / 5000);
    EXPECT_EQ(line.GetMeasureMode(), MeasureMode::Line);
    EXPECT_EQ(BoxOf(box).size(), QSize(80, 40));
    still.History().Undo();
    EXPECT_EQ(line.GetMeasureMode(), MeasureMode::HorizontalLine);
    EXPECT_EQ(BoxOf(box), QRect(101, 53, 80, 40));
}

// The live picture is captured with what is selected of it, here in twice its size.
TEST_F(MeasureTest, CapturesTakeTheMeasurementsAlong)
{
    QWidget window;
    CScopeView view(ViewKind::Live, std::make_unique<LargeStills>(), &window);
    Attach(view);
    auto object = MakeMobj(DocOf(view).Scene(), MeasureMode::Rectangle2);
    object->look.filled = true;
    object->look.fill = qRgb(255, 0, 0);
    object->Begin({30, 30});
    object->AddPoint({60, 50}, {});
    DocOf(view).AddObjectToCurrentLayer(std::move(object));
    auto outside = MakeMobj(DocOf(view).Scene(), MeasureMode::Line);
    outside->Begin({2, 2});
    outside->AddPoint({90, 2}, {});
    DocOf(view).AddObjectToCurrentLayer(std::move(outside));
    view.SetSelection(QRectF(10, 20, 80, 50));

    Profile& profile = shell.GetServices().profile;
    profile.Set(CExportOptionsDlg::kShowDlg, false);
    for (const auto way : {CapturedMeasurements::Drawn, CapturedMeasurements::Attached, CapturedMeasurements::None}) {
        SCOPED_TRACE(int(way));
        profile.Set(ViewSettings::kCaptureWithMeasurement, int(way));
        DocOf(view).NotifyChanged(FirstOf(view));
        TakePicture(shell, view, [&](const ImageToSave& picture) {
            EXPECT_EQ(picture.scale, 2000);
            CScopeView& taken = Open({.image = picture.image, .info = picture.info, .scale = picture.scale});
            EXPECT_EQ(taken.Still()->Scale(), 2000);
            EXPECT_EQ(DocOf(taken).GetObjectCount(), way == CapturedMeasurements::Attached);
            if (way == CapturedMeasurements::Attached) {
                EXPECT_EQ(BoxOf(FirstOf(taken)), QRect(40, 20, 60, 40));
            }
            const QColor inside = ImageFromDib(picture.image).pixelColor(95, 55), gray(100, 100, 100);
            EXPECT_EQ(inside, way == CapturedMeasurements::Drawn ? QColor(255, 0, 0) : gray);
            view.NotifyPictureSaved(picture.info, u"a.tif"_s);
        });
        EXPECT_FALSE(DocOf(view).IsExported()) << "the line lies outside";
        view.SetSelection(std::nullopt);
        const auto saveAs = [&view](const QString& path) {
            return [&view, path](const ImageToSave& picture) { view.NotifyPictureSaved(picture.info, path); };
        };
        const auto areLost = [&view] { return !view.LossesBy(ViewEnd::Closed).isEmpty(); };
        TakePicture(shell, view, [&](const ImageToSave& picture) {
            CScopeView& capture = Open({.image = picture.image, .info = picture.info, .unsaved = false});
            view.NotifyPictureOpened(picture.info, capture);
            EXPECT_EQ(areLost(), way == CapturedMeasurements::None);
            capture.NotifyPictureSaved(ImageToSave(capture).info, u"a.pnm"_s);
            shell.CloseWindow(shell.WindowOf(&capture));
            EXPECT_EQ(areLost(), way != CapturedMeasurements::Drawn) << "the file has only pixels";
        });
        DocOf(view).NotifyChanged(FirstOf(view));
        view.BurnMeasurements(view.Source().Copy(), {.layers = {LayerOrder::Measurements}}); // as for a report
        TakePicture(shell, view, saveAs(u"a.pnm"_s)); // has no measurements but those in its pixels
        EXPECT_EQ(DocOf(view).IsExported(), way == CapturedMeasurements::Drawn);
        TakePicture(shell, view, saveAs(u"a.tif"_s));
        EXPECT_EQ(DocOf(view).IsExported(), way != CapturedMeasurements::None);
        view.SetSelection(QRectF(10, 20, 80, 50));
    }

    profile.Set(CExportOptionsDlg::kShowDlg, true);
    profile.Set(ViewSettings::kCaptureWithMeasurement, int(CapturedMeasurements::Drawn));
    const WithDialogs<CExportOptionsDlg> cancels([](QDialog& dialog) { dialog.reject(); });
    PackedDib kept;
    TakePicture(shell, view, [&](const ImageToSave& picture) { kept = picture.image; });
    EXPECT_TRUE(SameImage(kept, Gray(160, 100))) << "Cancel leaves out the measurements, not the capture";

    PackedDib& deep = static_cast<LargeStills&>(view.Source()).still = PackedDib(200, 160, 16);
    std::fill_n(deep.EditBits(), deep.Stride() * 160, uint8_t(1));
    profile.Set(CExportOptionsDlg::kShowDlg, false);
    TakePicture(shell, view, [&](const ImageToSave& picture) { return bool(kept = picture.image); });
    EXPECT_TRUE(SameImage(kept, DibCopyRect(deep, {0, 0, 160, 100}))) << "nothing is drawn into deep data";
}

TEST_F(MeasureTest, TheEditMenuWorksOnWhatTheMouseWorksOn)
{
    CommandTable edit(false);
    RegisterViewCommands(edit);
    RegisterSaveCommands(edit);
    CScopeView& view = Open({.image = Gray(200, 100)});
    const auto run = [&](int number) {
        return ::Run(*edit.Find({CommandOwner::View, number}), {shell, shell.ActiveWindow(), &view});
    };
    enum { Copy = 57634, Cut = 57635, Paste = 57637, Delete = 30231, SelectAll = 30778 };
    Start(DrawRectangle);
    for (QPointF corner : {QPointF(20, 20), QPointF(50, 50), QPointF(80, 20), QPointF(110, 50)})
        Click(view, corner);
    ASSERT_EQ(DocOf(view).GetObjectCount(), 2);

    EXPECT_TRUE(run(SelectAll));
    EXPECT_EQ(DocOf(view).Selected().size(), 2u);
    EXPECT_TRUE(run(Cut));
    EXPECT_EQ(DocOf(view).GetObjectCount(), 0);
    EXPECT_FALSE(run(Delete)) << "nothing is selected";
    EXPECT_TRUE(run(Paste));
    EXPECT_EQ(DocOf(view).Selected().size(), 2u);
    {
        WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
        EXPECT_TRUE(run(Delete));
    }
    EXPECT_EQ(DocOf(view).GetObjectCount(), 0);

    EXPECT_TRUE(run(Paste));
    view.SetMode(MouseMode::Pan);
    DocOf(view).Selection().Select(DocOf(view).Selected().front());
    EXPECT_TRUE(run(Copy));
    EXPECT_TRUE(run(Paste));
    EXPECT_EQ(DocOf(view).GetObjectCount(), 3) << "objects are copied whatever the mouse does";
    EXPECT_EQ(view.Mode(), MouseMode::Pan);

    DocOf(view).SetCurrentLayer(-1);
    EXPECT_FALSE(run(Paste)) << "there is no layer for the objects";
    EXPECT_EQ(DocOf(view).GetObjectCount(), 3);
    DocOf(view).SetCurrentLayer(0);

    EXPECT_TRUE(run(SelectAll));
    EXPECT_TRUE(view.Selection());
    EXPECT_TRUE(run(Copy));
    EXPECT_TRUE(run(Paste));
    EXPECT_NE(shell.ActiveWindow()->View(), &view) << "a picture opens in a window of its own";
}

// A live picture, of which the user wants captures without measurements.
TEST_F(MeasureTest, OtherProgramsGetThePictureOfCopiedObjects)
{
    shell.GetServices().profile.Set(ViewSettings::kCaptureWithMeasurement, int(CapturedMeasurements::None));
    QWidget window;
    CScopeView view(ViewKind::Live, std::make_unique<LargeStills>(), &window);
    Attach(view);
    AddRedLine(view, {30, 10}, {30, 70});
    for (EditAction action : {EditAction::Copy, EditAction::Cut}) {
        DocOf(view).Selection().SelectAll();
        view.FindLayer<MeasureLayer>()->Edit(action);
        EXPECT_EQ(SeenByOthers().size(), QSize(100, 80));
        EXPECT_EQ(RedPixels(SeenByOthers(), 20), std::vector{30});
        EXPECT_EQ(FailureKeyOf([this] { Paste(shell); }), "ids_clipboardempty") << "here, they need an image";
    }
    EXPECT_EQ(DocOf(view).GetObjectCount(), 0);
    view.FindLayer<MeasureLayer>()->Edit(EditAction::Paste);
    EXPECT_EQ(DocOf(view).GetObjectCount(), 1);
}

TEST_F(MeasureTest, OtherProgramsGetAMarkedAreaAsItIsSeen)
{
    CScopeView& view = Open({.image = Gray(2000, 1500)});
    Copy(view);
    EXPECT_EQ(SeenByOthers(), ImageFromDib(Gray(2000, 1500)).convertToFormat(SeenByOthers().format()));
    AddRedLine(view, {1000, 100}, {1000, 1400});
    AddRedLine(view, {300, 300}, {600, 500}, 5);
    Copy(view);
    const QImage whole = SeenByOthers();
    EXPECT_EQ(RedPixels(whole, 200).size(), 2u) << "a single pixel would hardly be seen on a page";
    CMeasureDoc& doc = DocOf(view);
    doc.SetCurrentLayer(-1);
    doc.ToggleLayerVisible(0);
    Copy(view);
    EXPECT_EQ(RedPixels(SeenByOthers(), 200).size(), 0u) << "the user has hidden them";
    doc.SetCurrentLayer(0);

    view.SetSelection(QRectF(250, 250, 500, 300));
    Copy(view);
    EXPECT_EQ(SeenByOthers(), whole.copy(250, 250, 500, 300));
    Paste(shell);
    EXPECT_TRUE(SameImage(shell.ActiveWindow()->View()->Still()->Image(), Gray(500, 300))) << "here, it is as it was";
}

TEST_F(MeasureTest, RightClicksAndEscapeLeadBack)
{
    CScopeView& view = Open({.image = Gray(200, 100)});
    const ToolMode& tool = measuring.Tool();
    Click(view, {50, 50}, Qt::RightButton);
    EXPECT_EQ(view.Mode(), MouseMode::Pan) << "nothing was measured here";
    Start(DrawLine);
    Click(view, {20, 20});
    Click(view, {50, 50}, Qt::RightButton);
    EXPECT_EQ(DocOf(view).GetObjectCount(), 0) << "thrown away";
    EXPECT_EQ(tool.GetMeasureMode(), MeasureMode::Line);
    Click(view, {50, 50}, Qt::RightButton);
    EXPECT_EQ(tool.GetMeasureMode(), MeasureMode::Select);
    Click(view, {50, 50}, Qt::RightButton);
    EXPECT_EQ(tool.GetMeasureMode(), MeasureMode::Line);

    Click(view, {20, 20});
    for (const auto& [mode, mouse] : {std::pair(MeasureMode::Line, MouseMode::Measure), // the line goes
                                      {MeasureMode::Select, MouseMode::Measure},
                                      {MeasureMode::Select, MouseMode::Pan}}) {
        QTest::keyClick(&view, Qt::Key_Escape);
        EXPECT_EQ(tool.GetMeasureMode(), mode);
        EXPECT_EQ(view.Mode(), mouse);
        EXPECT_EQ(view.viewport()->cursor().shape() == Qt::ArrowCursor, mode == MeasureMode::Select);
    }
    EXPECT_EQ(DocOf(view).GetObjectCount(), 0);

    DefinitionSet set;
    set.AddObjectType(u"Cell"_s, {MeasureMode::Point, MeasureMode::Line});
    measuring.Definitions().Set(set);
    Start(DrawRectangle);
    view.FindLayer<MeasureLayer>()->MeasureCustom(set.objectTypes[0].guid);
    for (const auto mode : {MeasureMode::Select, MeasureMode::Rectangle2}) {
        Click(view, {50, 50}, Qt::RightButton);
        EXPECT_EQ(tool.GetMeasureMode(), mode);
    }
}

TEST_F(MeasureTest, ALineIsShownAsTheClickWillPlaceIt)
{
    CScopeView& view = Open({.image = Gray(200, 100)});
    Start(DrawLine);
    Click(view, {20, 20});
    const QPoint end = view.Map().ToClient(QPointF(120, 40)).toPoint();
    const auto send = [&](QEvent::Type type, int key, Qt::KeyboardModifiers before) {
        QKeyEvent event(type, key, before);
        QApplication::sendEvent(&view, &event);
        return FirstOf(view).Points()[1].y();
    };
    QTest::mouseMove(view.viewport(), end);
    EXPECT_EQ(send(QEvent::KeyPress, Qt::Key_Control, Qt::NoModifier), 20);
    EXPECT_EQ(send(QEvent::KeyRelease, Qt::Key_Control, Qt::ControlModifier), 40);
}

TEST_F(MeasureTest, CursorTellsWhileControlMovesCorners)
{
    CScopeView& view = Open({.image = Gray(200, 100)});
    Start(DrawPolygon);
    for (const QPointF corner : {QPointF(20, 20), QPointF(80, 20), QPointF(80, 60)})
        Click(view, corner);
    Click(view, {80, 60}, Qt::RightButton);
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        const bool isDown = type == QEvent::KeyPress;
        QKeyEvent key(type, Qt::Key_Control, isDown ? Qt::NoModifier : Qt::ControlModifier); // those before the event
        QApplication::sendEvent(&view, &key);
        EXPECT_EQ(view.viewport()->cursor().shape() == Qt::SizeAllCursor, isDown);
    }
}

// While the mouse moves an object, the others aren't painted again. Nobody may see that, whatever happens meanwhile.
TEST_F(MeasureTest, ADragLooksLikeAFreshPicture)
{
    CScopeView& view = Open({.image = Gray(400, 100)});
    Start(DrawRectangle);
    for (QPointF corner : {QPointF(20, 20), QPointF(50, 50), QPointF(200, 20), QPointF(230, 50)})
        Click(view, corner);
    Start(ObjectSelect);
    Mobj& first = FirstOf(view);
    const auto shown = [&] { return view.viewport()->grab().toImage().convertToFormat(QImage::Format_RGB32); };
    const struct {
        const char* what;
        QPointF from;
        std::function<void()> meanwhile;
    } rows[] = {
        {"one moves", {20, 28}, [] {}},
        {"another moves", {200, 28}, [] {}},
        {"what rests changes its look",
         {205, 31},
         [&] {
             first.look.pen.color = qRgb(0, 0, 255);
             DocOf(view).NotifyChanged(first, MeasureChangeKind::Looks);
         }},
        {"the zoom changes", {210, 34}, [&] { view.SetZoomRatio(view.CurrentZoom().In()); }},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const QImage before = shown();
        const QPoint from = view.Map().ToClient(row.from).toPoint();
        QTest::mousePress(view.viewport(), Qt::LeftButton, {}, from);
        shown();
        QTest::mouseMove(view.viewport(), from + view.Map().ToClient(QPointF(5, 3)).toPoint() -
                                              view.Map().ToClient(QPointF()).toPoint());
        row.meanwhile();
        const QImage during = shown();
        ASSERT_TRUE(DocOf(view).ToolObject());
        QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, from);
        EXPECT_NE(during, before);
        EXPECT_LE(LargestDifference(during, shown()), 3);
    }
}

TEST_F(MeasureTest, AScaleBarHasTheLengthThatIsTyped)
{
    calibration.SetCurrentUnit(3);
    ASSERT_EQ(calibration.Units().Current().abbreviation, u"mm"_s);
    CScopeView& view = Open({.image = Gray(200, 100), .scale = 100'000});
    int refused = 0;
    WithDialogs<QMessageBox> messages([](QMessageBox& box) { box.accept(); });
    WithDialogs<CScalebarlenDlg> dialogs([&](CScalebarlenDlg& dialog) {
        const QString texts[] = {dialog.findChild<CNumEdit*>()->text(), u"2.5x"_s, u"0"_s, u" 0.5 "_s};
        dialog.findChild<CNumEdit*>()->SetText(texts[refused++]);
        dialog.accept();
    });
    ASSERT_TRUE(Start(ScaleBarCommand));
    EXPECT_EQ(refused, 4) << "the length 0 that is offered isn't taken either";
    EXPECT_DOUBLE_EQ(static_cast<Scalebar&>(FirstOf(view)).lengthMetres, 0.0005);
}

// The dialog shows a rounded length; OK alone must not round the bar.
TEST_F(MeasureTest, AnUntouchedLengthStaysExact)
{
    CScalebarlenDlg dialog(nullptr, calibration.Units(), 1.23456789e-3);
    dialog.accept();
    EXPECT_EQ(dialog.Metres(), 1.23456789e-3);
}

// The live picture starts anew in another resolution.
TEST_F(MeasureTest, AnObjectMayGoBehindItsDialog)
{
    CScopeView& view = Open({.image = Gray(200, 100)});
    CMeasureDoc& doc = DocOf(view);
    for (const MeasureMode mode : {MeasureMode::Text, MeasureMode::ScaleBar}) {
        auto drawn = MakeMobj(doc.Scene(), mode);
        drawn->Begin({20, 20});
        drawn->AddPoint({60, 60}, {});
        if (auto* bar = dynamic_cast<Scalebar*>(drawn.get())) bar->lengthPixels = 100;
        Mobj& object = doc.AddObjectToCurrentLayer(std::move(drawn));
        const WithDialogs<CTextDlg> texts([&](CTextDlg& dialog) {
            doc.ClearLayers();
            dialog.findChild<QPlainTextEdit*>()->setPlainText(u"new"_s);
            dialog.accept();
        });
        const WithDialogs<CScalebarpxdlg> lengths([&](CScalebarpxdlg& dialog) {
            doc.ClearLayers();
            dialog.findChild<CNumEdit*>()->SetText(u"50"_s);
            dialog.accept();
        });
        int changes = 0;
        const QMetaObject::Connection counting = QObject::connect(&doc, &CMeasureDoc::Changed, [&] { ++changes; });
        EditProperties(shell.Window(), doc, object);
        QObject::disconnect(counting);
        EXPECT_EQ(changes, 1) << "only the layers have gone";
    }
}

TEST_F(MeasureTest, OtherWindowsGetNoInputWhileAnObjectIsDrawn)
{
    CScopeView& view = Open({.image = Gray(200, 100), .unsaved = false});
    QLineEdit other(shell.Window());
    other.show();
    const auto takesKeys = [&] {
        other.clear();
        QTest::keyClick(&other, Qt::Key_A);
        return !other.text().isEmpty();
    };
    const auto closes = [&view] {
        QCloseEvent event;
        QSpontaneKeyEvent::setSpontaneous(&event); // as by the title bar
        qApp->notify(view.window(), &event);
        return event.isAccepted();
    };
    const struct {
        const char* what;
        std::function<void()> end;
        int objects;
    } rows[] = {
        {"Escape", [&] { QTest::keyClick(&view, Qt::Key_Escape); }, 0},
        {"a right click",
         [&] {
             Click(view, {50, 50}, Qt::RightButton);
         },
         0},
        {"a message", [&] { QMessageBox(&other).open(); }, 0},
        {"the last click",
         [&] {
             Click(view, {50, 50});
         },
         1},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Start(DrawLine);
        Click(view, {10, 10});
        EXPECT_FALSE(takesKeys());
        EXPECT_FALSE(closes());
        row.end();
        EXPECT_TRUE(takesKeys());
        EXPECT_TRUE(closes());
        EXPECT_EQ(DocOf(view).GetObjectCount(), row.objects);
    }
}

TEST_F(MeasureTest, ACustomObjectGoesWithItsType)
{
    CScopeView& view = Open({.image = Gray(200, 100), .unsaved = false});
    DefinitionSet set;
    set.AddObjectType(u"Cell"_s, {MeasureMode::Point, MeasureMode::Line});
    measuring.Definitions().Set(set);
    view.FindLayer<MeasureLayer>()->MeasureCustom(set.objectTypes[0].guid);
    Click(view, {10, 10});
    ASSERT_TRUE(DocOf(view).HasUnfinishedObject());

    measuring.Definitions().Set({});
    EXPECT_EQ(measuring.Tool().GetMeasureMode(), MeasureMode::Select);
    Click(view, {30, 30});
    EXPECT_EQ(DocOf(view).GetObjectCount(), 0);
}
