#include "image/dib.h"
#include "image/display.h"
#include "modal.h"
#include "view/fakeshell.h"
#include "view/gridlayer.h"
#include "view/ruler.h"
#include "view/selectionlayer.h"
#include "view/stillimage.h"

#include <QPainter>
#include <QScrollBar>
#include <QTest>
#include <QWheelEvent>
#include <cmath>
#include <gtest/gtest.h>
#include <qpa/qplatformcursor.h>
#include <qpa/qplatformscreen.h>
#include <qpa/qplatformwindow.h>

namespace {

// Every pixel differs from its neighbours, and tells where it is.
PackedDib Chart(int width, int height)
{
    PackedDib image(width, height, 24);
    uint8_t* bits = image.EditBits();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            uint8_t* pixel = bits + (height - 1 - y) * image.Stride() + x * 3;
            pixel[0] = uint8_t(x);
            pixel[1] = uint8_t(y);
            pixel[2] = uint8_t((x / 256 * 16 + y / 256) * 8);
        }
    return image;
}

QRgb ChartColor(int x, int y)
{
    return qRgb((x / 256 * 16 + y / 256) * 8, y & 255, x & 255);
}

// The colour of each pixel is the number of its column. Paints single ones at every zoom, as a video does that isn't
// smoothed.
class SharpChart : public ImageSource {
public:
    SharpChart() : m_image(3000, 400, 32)
    {
        for (int i = 0; i < m_image.Width() * m_image.Height(); ++i)
            reinterpret_cast<uint32_t*>(m_image.EditBits())[i] = uint32_t(i % m_image.Width());
        m_display.SetImage(m_image);
        m_display.SetInterpolation(DisplayInterpolation::Nearest);
    }
    QSize Size() const override { return {m_image.Width(), m_image.Height()}; }
    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override
    {
        PaintImage(painter, map, clip, m_display, Size());
    }
    PackedDib Copy(CaptureInfo*) const override { return m_image; }

private:
    PackedDib m_image;
    DisplayImage m_display;
};

// A view of a chart in a window of 400 x 300.
class ScopeView : public testing::Test {
protected:
    CScopeView& Show(int width, int height)
    {
        m_view = std::make_unique<CScopeView>(ViewKind::Still, std::make_unique<StillImage>());
        m_view->Still()->Load(Chart(width, height), {});
        m_view->AddLayer<SelectionLayer>(*m_view);
        m_view->resize(400, 300);
        m_view->show();
        Settle();
        return *m_view;
    }
    static void Settle() { ProcessPostedEvents(); } // scroll bars come and go by queued calls
    void Wheel(QPointF at, int turn, Qt::KeyboardModifiers modifiers = Qt::NoModifier)
    {
        QWheelEvent event(at, m_view->viewport()->mapToGlobal(at), {}, {0, turn}, Qt::NoButton, modifiers,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(m_view->viewport(), &event);
        Settle();
    }
    void Drag(QPoint from, QPoint to, Qt::KeyboardModifiers modifiers = Qt::NoModifier)
    {
        QTest::mousePress(m_view->viewport(), Qt::LeftButton, modifiers, from);
        Move(to, modifiers);
        QTest::mouseRelease(m_view->viewport(), Qt::LeftButton, modifiers, to);
    }
    void Move(QPoint to, Qt::KeyboardModifiers modifiers = Qt::NoModifier)
    {
        QMouseEvent event(QEvent::MouseMove, to, m_view->viewport()->mapToGlobal(to), Qt::NoButton, Qt::LeftButton,
                          modifiers);
        QApplication::sendEvent(m_view->viewport(), &event);
    }

    FakeShell m_shell;
    std::unique_ptr<CScopeView> m_view;
};

double PixelsOff(const CScopeView& view, QPointF image, QPointF client)
{
    const QPointF way = (view.Map().ToClient(image) - client) * view.devicePixelRatioF();
    return std::max(std::abs(way.x()), std::abs(way.y()));
}

} // namespace

TEST_F(ScopeView, OpensFittedButNeverEnlarged)
{
    EXPECT_EQ(Show(4000, 1500).GetImageRect().width(), 400);
    EXPECT_EQ(m_view->horizontalScrollBar()->maximum(), 0);
    m_view->resize(200, 300); // follows the window
    EXPECT_EQ(m_view->GetImageRect().width(), 200);

    CScopeView& small = Show(100, 50);
    EXPECT_EQ(small.CurrentZoom(), (Zoom{1, 1}));
    EXPECT_EQ(small.GetImageRect().center(), QRectF(small.viewport()->rect()).center());
    small.ZoomToFit(); // on request it is
    EXPECT_EQ(small.GetImageRect().width(), 400);
}

// ./test runs it once more at 150 %, where a pixel of the display isn't a whole unit.
TEST_F(ScopeView, KnowsThePixelThatIsPaintedBelowThePointer)
{
    QWidget window(nullptr, Qt::FramelessWindowHint);
    window.resize(500, 400);
    CScopeView& view = Show(300, 200);
    m_view.release()->setParent(&window);
    view.move(7, 5);
    view.show();
    window.show();
    Settle();
    view.SetMode(MouseMode::ImageSelect);
    QPointF image;
    QObject::connect(&view, &CScopeView::PointerMoved, [&image](auto point) { image = point.value_or(QPointF()); });
    const QImage painted = window.grab().toImage();
    const QPlatformWindow* native = window.windowHandle()->handle();
    const int middle = int(180 * window.devicePixelRatioF());
    for (int pixel = middle - 40; pixel < middle + 40; ++pixel) {
        window.screen()->handle()->cursor()->setPos(native->mapToGlobal({pixel, pixel}));
        Settle();
        EXPECT_EQ(painted.pixel(pixel, pixel), ChartColor(int(image.x()), int(image.y()))) << pixel;
        const QPointF told = image;
        QTest::keyRelease(&view, Qt::Key_Space);
        view.SetActive(false);
        view.SetActive(true); // finds the pointer where it rests
        Settle();
        EXPECT_EQ(image, told) << pixel;
        if (pixel % 2) QTest::keyPress(&view, Qt::Key_Space); // and drags to the next one
        EXPECT_EQ(image, told) << pixel;
    }
}

// The status bar names it, ticks and lines begin with it, and the ruler marks it.
TEST_F(ScopeView, KnowsThePixelAtEveryZoom)
{
    const RulerUnit& unit = m_shell.GetRulerUnit();
    m_view = std::make_unique<CScopeView>(ViewKind::Still, std::make_unique<SharpChart>());
    CScopeView& view = *m_view;
    CScopeRuler ruler(Qt::Horizontal, &view, unit);
    view.AddLayer<GridLayer>(view, m_shell.GetServices().profile, unit);
    view.resize(400, 300);
    ruler.resize(400, CScopeRuler::kWidth);
    view.show();
    int named = 0;
    QObject::connect(&view, &CScopeView::PointerMoved, [&named](auto point) {
        if (point) named = int(point->x());
    });
    for (const Zoom zoom : {Zoom{1, 4}, Zoom{37, 100}, Zoom{2, 3}, Zoom{41, 50}, Zoom{1, 1}, Zoom{5, 4}, Zoom{3, 2},
                            Zoom{61, 20}, Zoom{7, 1}}) {
        view.SetZoomRatio(zoom);
        Settle();
        view.verticalScrollBar()->setValue(0);
        const int step = int(ComputeRulerTicks(view, unit).distance);
        for (int scrolled = 1; scrolled < 20; ++scrolled) {
            SCOPED_TRACE(std::to_string(zoom.Ratio()) + ", scrolled by " + std::to_string(scrolled));
            view.horizontalScrollBar()->setValue(scrolled);
            view.SetGrid(GridMode::None);
            const QImage painted = view.viewport()->grab().toImage();
            view.SetGrid(GridMode::Automatic);
            const QImage grid = view.viewport()->grab().toImage();
            const QPoint pointer(100 + scrolled, 150);
            Move(pointer);
            const QImage marked = ruler.grab().toImage();
            QEvent leave(QEvent::Leave);
            QApplication::sendEvent(view.viewport(), &leave);
            const QImage ticks = ruler.grab().toImage();

            const double screen = view.devicePixelRatioF();
            const int top = int(view.GetImageRect().top() * screen) + 3, foot = ticks.height() - 4;
            const auto column = [&](int x) { return int(painted.pixel(x, top) & RGB_MASK); };
            const auto isTick = [&](int x) { return ticks.pixelColor(x, foot) != ruler.palette().window().color(); };
            for (int x = 1; x < painted.width(); ++x) {
                EXPECT_EQ(isTick(x) && !isTick(x - 1), column(x) / step != column(x - 1) / step) << x;
                if (column(x) / step / 10 != column(x - 1) / step / 10) {
                    EXPECT_EQ(grid.pixel(x, top), qRgb(255, 0, 0));
                }
            }
            const int below = qRound(pointer.x() * screen);
            EXPECT_EQ(named, column(below));
            EXPECT_EQ(marked.pixelColor(below, foot), ruler.palette().highlight().color());
        }
    }
}

TEST_F(ScopeView, KnowsThePixelsOfASingleRow)
{
    const CScopeView& view = Show(900, 1);
    std::optional<QPointF> image;
    QObject::connect(&view, &CScopeView::PointerMoved, [&image](auto point) { image = point; });
    Move({200, int(view.GetImageRect().top())});
    ASSERT_TRUE(image);
    EXPECT_EQ(int(image->y()), 0);
}

TEST_F(ScopeView, KnowsThePaintedPixelAtEveryZoom)
{
    CScopeView& view = Show(300, 200);
    QPointF image;
    QObject::connect(&view, &CScopeView::PointerMoved, [&image](auto point) { image = point.value_or(QPointF()); });
    for (const Zoom zoom : {Zoom{5, 4}, Zoom{3, 2}, Zoom{61, 20}, Zoom{7, 1}}) {
        view.SetZoomRatio(zoom);
        Settle();
        for (int scrolled = 0; scrolled < 20; ++scrolled) {
            view.horizontalScrollBar()->setValue(scrolled);
            const QImage painted = view.viewport()->grab().toImage();
            for (int pixel = 100; pixel < 140; ++pixel) {
                Move({pixel, pixel});
                EXPECT_EQ(painted.pixel(pixel, pixel), ChartColor(int(image.x()), int(image.y())))
                    << pixel << " at " << zoom.Ratio() << ", scrolled by " << scrolled;
            }
        }
        const int scrolled = view.horizontalScrollBar()->value();
        Drag({100, 100}, {99, 100});
        Drag({99, 100}, {100, 100});
        EXPECT_EQ(view.horizontalScrollBar()->value(), scrolled) << "the hand moves it as far as itself";
    }
}

// ./test runs it once more on a platform that has no pointer.
TEST_F(ScopeView, IsUsableWithoutAPointer)
{
    CScopeView& view = Show(300, 200);
    view.SetActive(true);
    Settle();
    view.SetMode(MouseMode::ImageSelect);
    QTest::keyClick(&view, Qt::Key_Right, Qt::AltModifier);
    QTest::keyClick(&view, Qt::Key_Space);
    EXPECT_FALSE(view.Selection());
}

TEST_F(ScopeView, TheWheelKeepsThePointBelowThePointer)
{
    CScopeView& view = Show(5000, 4000);
    const QPointF pointer(123, 77);
    const QPointF image = view.Map().ToImage(pointer);
    Wheel(pointer, 120 * 3);
    for (int turn : {120, 120, 15, 15, 120, 120, 120, 120, -120, -120, -40, 120, -120, -120, -120}) {
        Wheel(pointer, turn, turn == 15 ? Qt::ControlModifier : Qt::NoModifier);
        EXPECT_LE(PixelsOff(view, image, pointer), 0.51) << view.CurrentZoom().Percent();
    }
}

TEST_F(ScopeView, TheWheelStopsAtTheTrueSize)
{
    CScopeView& view = Show(5000, 4000);
    view.SetZoomRatio({9, 10});
    Wheel({50, 50}, 120);
    EXPECT_EQ(view.CurrentZoom(), (Zoom{1, 1}));
    Wheel({50, 50}, 120);
    Wheel({50, 50}, -240);
    EXPECT_EQ(view.CurrentZoom(), (Zoom{1, 1}));
}

TEST_F(ScopeView, AHugeImageCanBeSeenWhole)
{
    CScopeView& view = Show(20000, 100);
    EXPECT_EQ(view.CurrentZoom(), (Zoom{1, 50}));
    view.SetZoomRatio({1, 1});
    view.SetZoomRatio({1, 100});
    EXPECT_EQ(view.CurrentZoom(), (Zoom{1, 50}));
}

TEST_F(ScopeView, ZoomsToAllOfAPart)
{
    CScopeView& view = Show(5000, 4000);
    for (const QRect part : {QRect(1001, 703, 333, 250), {4690, 3090, 300, 900}, {0, 999, 5000, 77}}) {
        view.ZoomToFit();
        Settle();
        view.ZoomToRect(part);
        Settle();
        const QRectF shown = view.Map().ToClient(QRectF(part)), room = view.viewport()->rect();
        EXPECT_TRUE(room.contains(shown)) << part.x();
        EXPECT_TRUE(room.width() - shown.width() < 2 || room.height() - shown.height() < 2) << part.x();
    }
}

TEST_F(ScopeView, ShowsPixelsOneToOne)
{
    CScopeView& view = Show(2000, 1000);
    view.SetZoomRatio({1, 1});
    view.ScrollTo({1100, 600});
    Settle();
    const QImage screen = view.viewport()->grab().toImage();
    const double scale = view.devicePixelRatioF();
    for (QPoint at : {QPoint(0, 0), QPoint(17, 5), QPoint(200, 130)}) {
        const QPointF image = view.Map().ToImage(QPointF(at) / scale);
        EXPECT_NEAR(image.x(), std::round(image.x()), 1e-6);
        EXPECT_EQ(screen.pixel(at), ChartColor(int(std::lround(image.x())), int(std::lround(image.y())))) << at.x();
    }
}

TEST_F(ScopeView, PansWithTheGrabbedPoint)
{
    CScopeView& view = Show(2000, 2000);
    view.SetZoomRatio({1, 1});
    Settle();
    const QPointF image = view.Map().ToImage(QPointF(200, 100));
    QTest::mousePress(view.viewport(), Qt::LeftButton, {}, {200, 100});
    EXPECT_EQ(view.viewport()->cursor().shape(), Qt::ClosedHandCursor);
    Move({150, 160});
    QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, {150, 160});
    EXPECT_LE(PixelsOff(view, image, {150, 160}), 0.51);
    EXPECT_EQ(view.viewport()->cursor().shape(), Qt::OpenHandCursor);
}

TEST_F(ScopeView, SelectsWholePixelsAtEveryZoom)
{
    CScopeView& view = Show(3000, 2000);
    view.SetMode(MouseMode::ImageSelect);
    for (Zoom zoom : {Zoom{1, 7}, Zoom{1, 1}, Zoom{2, 3}, Zoom{16, 1}}) {
        SCOPED_TRACE(zoom.Percent());
        view.SetZoomRatio(zoom);
        Settle();
        view.SetSelection(std::nullopt);
        const auto place = [&](QPoint client) {
            const QPointF image = view.Map().ToImage(QPointF(client));
            return QPointF(std::round(image.x()), std::round(image.y()));
        };
        const QPointF from = place({60, 50}), to = place({260, 170});
        Drag({260, 170}, {60, 50}); // from the lower right
        ASSERT_TRUE(view.Selection());
        EXPECT_EQ(*view.Selection(), QRectF(from, to));

        Drag({160, 100}, {180, 110}); // moved, it keeps its size
        EXPECT_EQ(view.Selection()->size(), QRectF(from, to).size());
        const QRectF moved = *view.Selection();
        const QPoint edge = view.Map().ToClient(QPointF(moved.right(), moved.center().y())).toPoint();
        Drag(edge, edge + QPoint(48, 30)); // the right edge alone
        EXPECT_EQ(view.Selection()->topLeft(), moved.topLeft());
        EXPECT_EQ(view.Selection()->height(), moved.height());
        EXPECT_NEAR(view.Selection()->width(), moved.width() + 48 / view.Map().scale, 0.51);
    }
}

TEST_F(ScopeView, TheSelectionStaysInTheImage)
{
    CScopeView& view = Show(300, 200); // from (50, 50) on
    view.SetMode(MouseMode::ImageSelect);
    Drag({20, 20}, {390, 290});
    EXPECT_EQ(view.SelectedPixels(), QRect(0, 0, 300, 200));
    Drag({200, 150}, {390, 290}); // nowhere to go
    EXPECT_EQ(view.SelectedPixels(), QRect(0, 0, 300, 200));

    view.SetSelection(std::nullopt);
    Drag({60, 60}, {250, 100}, Qt::ShiftModifier);
    EXPECT_EQ(view.SelectedPixels(), QRect(10, 10, 190, 190));
    view.SetSelection(std::nullopt);
    Drag({60, 60}, {340, 100}, Qt::ShiftModifier); // the square ends with the image
    EXPECT_EQ(view.SelectedPixels(), QRect(10, 10, 190, 190));

    Drag({10, 10}, {10, 10}); // a click beside it
    EXPECT_FALSE(view.Selection());
    view.SetSelection(QRectF(2.2, 3.4, 0.1, 0.1));
    EXPECT_EQ(view.SelectedPixels(), QRect(2, 3, 1, 1));
}

TEST_F(ScopeView, KeysPointAndDrag)
{
    for (const bool isWayland : {false, true}) { // that keeps the pointer where it is
        SCOPED_TRACE(isWayland);
        if (isWayland) qputenv("WAYLAND_DISPLAY", "wayland-0");
        CScopeView& view = Show(300, 200); // from (50, 50) on
        view.SetMode(MouseMode::ImageSelect);
        const QPoint start = view.viewport()->mapToGlobal(QPoint(60, 60));
        QCursor::setPos(start);
        Settle();
        const auto strike = [&](Qt::Key key, Qt::KeyboardModifiers modifiers, int times) {
            for (; times > 0; --times)
                QTest::keyClick(&view, key, modifiers);
            Settle();
        };
        strike(Qt::Key_Down, Qt::AltModifier, 5);
        const QPoint beside = view.mapToGlobal(view.rect().bottomRight() + QPoint(50, 0));
        if (isWayland) QCursor::setPos(beside); // where it doesn't matter
        Settle();
        QTest::keyPress(&view, Qt::Key_Space);
        strike(Qt::Key_Right, {}, 30);
        strike(Qt::Key_Down, {}, 20);
        QTest::keyRelease(&view, Qt::Key_Space);
        strike(Qt::Key_Right, Qt::AltModifier, 10); // it is no longer dragged
        EXPECT_EQ(view.SelectedPixels(), QRect(10, 15, 30, 20));
        EXPECT_EQ(QCursor::pos(), isWayland ? beside : start + QPoint(40, 25));
    }
    qunsetenv("WAYLAND_DISPLAY");
}

TEST_F(ScopeView, EscapeTakesBackStepByStep)
{
    CScopeView& view = Show(300, 200);
    view.SetMode(MouseMode::ImageSelect);
    Drag({60, 60}, {160, 160});
    const auto before = view.Selection();
    QTest::mousePress(view.viewport(), Qt::LeftButton, {}, {100, 100});
    Move({150, 120});
    EXPECT_NE(view.Selection(), before);
    QTest::keyClick(&view, Qt::Key_Escape);
    EXPECT_EQ(view.Selection(), before);
    QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, {150, 120});
    EXPECT_EQ(view.Selection(), before);
    QTest::keyClick(&view, Qt::Key_Escape);
    EXPECT_FALSE(view.Selection());
    EXPECT_EQ(view.Mode(), MouseMode::ImageSelect);
    QTest::keyClick(&view, Qt::Key_Escape);
    EXPECT_EQ(view.Mode(), MouseMode::Pan);
}

namespace {

// Notes what it hears, takes presses when told to, and marks saved pictures.
struct Listener : ViewLayer {
    Listener(LayerOrder order, QString name, QStringList& heard, bool takes = false)
        : ViewLayer(order), name(name), heard(heard), takes(takes)
    {
    }
    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override
    {
        if (saved) painter.fillRect(map.ToClient(QRectF(1, 1, 1, 1)), Qt::red);
    }
    bool HasSavedMarks() const override { return takes; }
    bool MousePress(const LayerMouse&) override
    {
        heard << name + QLatin1String(" press");
        return takes;
    }
    bool MouseMove(const LayerMouse&) override
    {
        heard << name + QLatin1String(" move");
        return false;
    }
    bool MouseRelease(const LayerMouse&) override
    {
        heard << name + QLatin1String(" release");
        return false;
    }
    bool MayEdit() const override { return !takes; }
    bool MayClose() override { return !takes; }
    QString name;
    QStringList& heard;
    bool takes;
};

} // namespace

TEST_F(ScopeView, LayersHearTheMouseFromTheTop)
{
    CScopeView& view = Show(1000, 1000);
    QStringList heard;
    view.AddLayer<Listener>(LayerOrder::Calibration, QStringLiteral("top"), heard);
    view.AddLayer<Listener>(LayerOrder::Grid, QStringLiteral("ground"), heard);
    EXPECT_TRUE(view.CanEditImage() && view.MayClose());
    auto* middle = view.AddLayer<Listener>(LayerOrder::Measurements, QStringLiteral("middle"), heard, true);
    EXPECT_FALSE(view.CanEditImage() || view.MayClose());

    Drag({100, 100}, {120, 100});
    EXPECT_EQ(heard.join(QLatin1String(", ")), QStringLiteral("top press, middle press, middle move, middle release"));
    view.RemoveLayer(middle);
    EXPECT_TRUE(view.CanEditImage() && view.MayClose());
}

TEST_F(ScopeView, SavedPicturesHoldWhatLayersMark)
{
    CScopeView& view = Show(1000, 1000);
    const PackedDib& image = view.Still()->Image();
    EXPECT_TRUE(view.BurnMeasurements(image).SharesWith(image)); // nothing is converted without need
    QStringList heard;
    view.AddLayer<Listener>(LayerOrder::Measurements, QString(), heard, true);
    const PackedDib saved = view.BurnMeasurements(image);
    EXPECT_EQ(saved.Row(1)[3 + 2], 255);
    EXPECT_EQ(saved.Row(1)[6], 2);
    EXPECT_EQ(saved.Width(), 1000);
    EXPECT_TRUE(view.BurnMeasurements(image, {.layers = {LayerOrder::CountMarks}}).SharesWith(image));
    view.AddLayer<Listener>(LayerOrder::CountMarks, QString(), heard, false);
    EXPECT_EQ(view.BurnMeasurements(image, {.layers = {LayerOrder::CountMarks}}).Row(1)[3 + 2], 255)
        << "a layer that is asked for paints whatever it would do by itself";
}

TEST_F(ScopeView, UndoingACropShowsTheSamePlace)
{
    CScopeView& view = Show(3000, 2000);
    view.SetZoomRatio({1, 1});
    const QRect part(2000, 1200, 200, 100);
    view.Still()->Edit(
        QString(), [&](PackedDib& image) { return DibCrop(image, part); },
        QTransform::fromTranslate(-part.x(), -part.y()));
    Settle();
    view.Still()->History().Undo();
    Settle();
    const QPointF centre = view.Map().ToImage(QRectF(view.viewport()->rect()).center());
    EXPECT_LT((centre - QRectF(part).center()).manhattanLength(), 20); // the scroll bars take some room
}
