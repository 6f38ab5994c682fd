#include "measure/objects/scalebar.h"
#include "measure/objects/shapepainter.h"
#include "measure/objects/text.h"
#include "objecttest.h"

namespace {

QImage Paint(const Mobj& object, double zoom = 1, double ratio = 1)
{
    QImage image((QSizeF(200, 100) * zoom * ratio).toSize(), QImage::Format_RGB32);
    image.setDevicePixelRatio(ratio);
    image.fill(Qt::white);
    QPainter canvas(&image);
    ShapePainter painter(canvas, zoom, {}, false);
    object.Draw(painter);
    return image;
}

// The pixels that aren't white.
QRect InkOf(const QImage& image)
{
    QRect ink;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (image.pixelColor(x, y) != Qt::white) ink |= QRect(x, y, 1, 1);
    return ink;
}

int ColumnOf(const QImage& image, int x, QRgb color)
{
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
        count += image.pixel(x, y) == color;
    return count;
}

} // namespace

TEST(Drawing, LevelLinesAreSharpOnEveryScreen)
{
    Desk desk;
    const QRgb red = qRgb(255, 0, 0);
    const auto line = desk.Draw(MeasureMode::Line, {{10, 50}, {90, 50}});
    const struct {
        int width;
        double zoom, ratio;
        int pixels;
    } rows[] = {{0, 1, 1, 1}, {0, 0.3, 1, 1}, {0, 1, 2, 2}, {0, 1.7, 1.5, 2}, {3, 1, 1, 3}, {3, 2, 1, 6}, {2, 2, 2, 8}};
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << row.width << " at " << row.zoom << " x " << row.ratio);
        line->look.pen.width = row.width;
        const QImage image = Paint(*line, row.zoom, row.ratio);
        const int middle = int(50 * row.zoom * row.ratio);
        EXPECT_EQ(ColumnOf(image, middle, red), row.pixels);
        EXPECT_EQ(ColumnOf(image, middle, qRgb(255, 255, 255)), image.height() - row.pixels);
    }
}

TEST(Drawing, FillsAndCovers)
{
    Desk desk;
    const auto box = desk.Draw(MeasureMode::Rectangle2, {{80, 60}, {20, 10}});
    EXPECT_EQ(InkOf(Paint(*box)), QRect(20, 10, 61, 51));
    EXPECT_EQ(Paint(*box).pixelColor(50, 30), Qt::white);
    box->look.filled = true;
    EXPECT_EQ(Paint(*box).pixel(50, 30), qRgb(0xC0, 0xC0, 0xC0));
    for (MeasureMode mode : {MeasureMode::Point, MeasureMode::Ellipse2, MeasureMode::Arrow, MeasureMode::Line3}) {
        std::vector<QPoint> clicks{{40, 40}, {90, 60}, {100, 30}};
        clicks.resize(size_t(KindOf(mode).points));
        const auto object = desk.Draw(mode, clicks);
        const QRect ink = InkOf(Paint(*object));
        EXPECT_FALSE(ink.isEmpty());
        EXPECT_TRUE(object->Extent().toAlignedRect().adjusted(-1, -1, 1, 1).contains(ink)) << int(mode);
    }
}

TEST(Drawing, TextScalesWithTheImage)
{
    Desk desk;
    const auto text = desk.Draw<Text>(MeasureMode::Text, {{150, 90}, {10, 10}});
    text->textLook.alignment = 0;
    text->SetText(QStringLiteral("HH\nHH"));
    const QRect ink = InkOf(Paint(*text)), twice = InkOf(Paint(*text, 2));
    EXPECT_TRUE(QRect(10, 10, 140, 80).contains(ink));
    EXPECT_NEAR(ink.width() * 2, twice.width(), 3);
    EXPECT_NEAR(ink.height() * 2, twice.height(), 3);

    const int size = text->textLook.size;
    text->Transform(QTransform::fromScale(2, 2)); // as when the image is resized
    EXPECT_NEAR(InkOf(Paint(*text)).width(), twice.width(), 3);
    for (const double zoom : {0.5, 0.01, 100.0, 1.0})
        text->Transform(QTransform::fromScale(zoom, zoom).rotate(90));
    EXPECT_EQ(text->textLook.size, size);

    const auto smallest = desk.Draw<Text>(MeasureMode::Text, {{150, 90}, {10, 10}});
    smallest->textLook.size = 1;
    smallest->Transform(QTransform::fromScale(8, 8));
    EXPECT_EQ(smallest->textLook.size, 8);
}

TEST(Drawing, ScaleBarIsAsLongAsItSays)
{
    Desk desk;
    desk.Calibrate(2);
    const auto bar = desk.Draw<Scalebar>(MeasureMode::ScaleBar, {{100, 50}});
    EXPECT_TRUE(InkOf(Paint(*bar)).isEmpty());
    EXPECT_FALSE(bar->HitTest({100, 50}));
    bar->lengthMetres = 30.5e-6;
    EXPECT_EQ(bar->FormatScaleBarText(), u"30.5µm");
    EXPECT_EQ(InkOf(Paint(*bar)).width(), 61);
    EXPECT_EQ(InkOf(Paint(*bar)).left(), 70);
    EXPECT_TRUE(bar->HitTest({129, 50}));
    bar->bar.rotation = 1;
    EXPECT_EQ(InkOf(Paint(*bar)).height(), 61);
    EXPECT_TRUE(bar->HitTest({100, 79}));
    EXPECT_FALSE(bar->HitTest({129, 50}));
    bar->lengthMetres = 30.6e-6;
    EXPECT_NEAR(*bar->GetValues().length, 30.6, 1e-9); // not that of its whole pixels
    bar->lengthPixels = 40;
    EXPECT_FALSE(bar->GetValues().length);
    EXPECT_EQ(bar->FormatScaleBarText(), u"40px");
    EXPECT_EQ(InkOf(Paint(*bar)).height(), 40);
    EXPECT_TRUE(bar->IsInsideRect({0, 0, 200, 100}));
    EXPECT_FALSE(bar->IsInsideRect({0, 0, 200, 65}));
}
