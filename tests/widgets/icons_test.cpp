#include "widgets/icons.h"

#include <QApplication>
#include <QPalette>
#include <QWidget>
#include <gtest/gtest.h>

namespace {
// How light what is drawn of an icon is: 0..255, or -1 when nothing is.
int LightnessOf(const char* name)
{
    const QImage image = ProgramIcon(name).pixmap(22).toImage();
    int lightness = -1;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (const QColor color = image.pixelColor(x, y); color.alpha() == 255)
                lightness = std::max(lightness, color.lightness());
    return lightness;
}
} // namespace

TEST(Icons, TurnWithTheWindows)
{
    const auto shown = [](const char* name) { return ProgramIcon(name).pixmap(22).toImage(); };
    const QImage back = shown("go-previous"), left = shown("arrow-left");
    QApplication::setLayoutDirection(Qt::RightToLeft);
    const QImage forward = shown("go-next"), stillLeft = shown("arrow-left");
    QApplication::setLayoutDirection(Qt::LeftToRight);
    EXPECT_EQ(forward, back);
    EXPECT_EQ(stillLeft, left);
}

TEST(Icons, FollowTheColoursOfTheWindows)
{
    const QPalette before = QApplication::palette();
    for (const char* name : {"document-save-as", "view-object-rulers"}) {
        SCOPED_TRACE(name);
        QApplication::setPalette(QPalette(Qt::white));
        const int onLight = LightnessOf(name);
        EXPECT_GE(onLight, 0);
        EXPECT_LT(onLight, 100);
        QApplication::setPalette(QPalette(QColor(40, 40, 40)));
        EXPECT_GT(LightnessOf(name), 200);
    }
    QApplication::setPalette(before);
}

TEST(Icons, ASwatchKeepsItsColourWhereItIsSelected)
{
    const QIcon swatch = ColorSwatch(Qt::red, QWidget(), {16, 16});
    EXPECT_EQ(swatch.pixmap({16, 16}, QIcon::Selected).toImage().pixelColor(8, 8), QColor(Qt::red));
}
