#include "image/samples.h"
#include "modal.h"
#include "process/analysis/3ddlg.h"
#include "process/analysis/3dsurface.h"
#include "process/analysis/surfacecanvas.h"
#include "view/fakeshell.h"
#include "waituntil.h"

#include <QLabel>
#include <QSlider>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize kPlot(720, 520);

PackedDib Flat(int width, int height, int level)
{
    PackedDib image(width, height, 24);
    std::fill_n(image.EditBits(), image.Stride() * height, level);
    return image;
}

} // namespace

TEST(SurfaceCamera, SeesTheImageFromAboveAsItIsAndHeightsUpwards)
{
    const HeightField field(Noise(200, 100, 24));
    SurfaceCamera camera{.rotationX = -90, .rotationZ = 0, .pan = {10, 20}};
    const QPointF topLeft = camera.ToScreen(field, kPlot, {0, 0, -100});
    EXPECT_NEAR(topLeft.x(), 370 - 204.8, 0.01);
    EXPECT_NEAR(topLeft.y(), 280 - 102.4, 0.01);

    camera = {};
    const QMatrix4x4 matrix = camera.Matrix(field, kPlot);
    const QVector3D foot = matrix.map(QVector3D(100, 0, -50)), peak = matrix.map(QVector3D(100, 255, -50));
    EXPECT_GT(peak.y(), foot.y());
    EXPECT_LT(peak.z(), foot.z()); // nearer
    EXPECT_LT(matrix.map(QVector3D(100, 0, 0)).z(), foot.z());
}

TEST(SurfaceCamera, TurnsAndZoomsWithinItsLimits)
{
    SurfaceCamera camera;
    camera.Turn({500, -500});
    EXPECT_EQ(std::pair(camera.rotationZ, camera.rotationX), std::pair(-90, -10));
    const std::pair<int, float> steps[] = {{-120, 0.05f}, {-120, 0.03125f}, {120, 0.05625f}, {120, 0.15625f}};
    for (const auto& [delta, scale] : steps) {
        camera.Zoom(delta, 512);
        EXPECT_NEAR(camera.scale, scale, 1e-5);
    }
    for (int i = 0; i < 30; ++i)
        camera.Zoom(120, 512);
    EXPECT_NEAR(camera.scale, 1.95625, 1e-4);
}

TEST(SurfaceAxes, AreLabelledInsideThePlotAlsoForUniformAndTinyImages)
{
    const struct {
        PackedDib image;
        const char* labels;
    } rows[] = {{Noise(1234, 500, 24), "X 200 400 600 800 1000 1200 Z 200 400 Y 100 200"},
                {Flat(350, 100, 200), "X 60 120 180 240 300 Z 60 Y 100 200"},
                {Flat(1, 1, 0), "X Z Y 100 200"}};
    for (const auto& row : rows) {
        const HeightField field(row.image);
        const SurfaceCamera camera;
        QStringList texts;
        for (const SurfaceAxes::Label& label : BuildAxes(field, camera).labels) {
            texts << label.text;
            const bool alongPixels = !texts.contains(u"Y"_s) && row.image.Width() > 1;
            EXPECT_TRUE(!alongPixels || QRectF({}, kPlot).contains(camera.ToScreen(field, kPlot, label.foot)));
        }
        EXPECT_EQ(texts.join(u' ').toStdString(), row.labels);
    }
}

TEST(SurfaceDialog, KeepsItsSwitchesInStepAndRemembersTwo)
{
    FakeShell shell;
    Profile& profile = shell.GetServices().profile;
    C3DDlg dialog(Noise(200, 100, 24), profile);
    dialog.show();
    C3DSurface& surface = *dialog.findChild<C3DSurface*>();
    const auto enabled = [&](const char* name) { return dialog.findChild<QWidget*>(QLatin1String(name))->isEnabled(); };
    EXPECT_EQ(dialog.findChild<QLabel*>(u"noOpenGl"_s) == nullptr, SurfaceCanvas::IsAvailable());

    PressButton(dialog, "line");
    EXPECT_FALSE(surface.look.filled || enabled("polygon"));
    PressButton(dialog, "triangle");
    EXPECT_TRUE(surface.look.filled);

    EXPECT_FALSE(enabled("specular"));
    PressButton(dialog, "light");
    PressButton(dialog, "axis");
    dialog.findChild<QSlider*>(u"specular"_s)->setValue(10);
    dialog.findChild<QSlider*>(u"lightZ"_s)->setValue(7);
    EXPECT_EQ(std::pair(surface.look.specular, surface.look.light.z()), std::pair(0.2f, 7.f));
    PressButton(dialog, "trueColor");
    EXPECT_FALSE(surface.look.lighting || enabled("light") || enabled("specular"));

    QTest::mousePress(&surface, Qt::LeftButton, {}, {50, 50});
    QMouseEvent move(QEvent::MouseMove, QPoint(80, 50), QPoint(80, 50), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(&surface, &move);
    QTest::mouseRelease(&surface, Qt::LeftButton, {}, {80, 50});
    EXPECT_EQ(dialog.findChild<QSlider*>(u"rotationZ"_s)->value(), -20);

    PressButton(dialog, "reset");
    EXPECT_EQ(surface.look, surface.Field().DefaultLook());
    EXPECT_TRUE(enabled("light") && !surface.axisShown && surface.camera.rotationZ == 10);
    const C3DDlg next(Noise(20, 10, 24), profile);
    EXPECT_TRUE(next.findChild<C3DSurface*>()->axisShown && next.findChild<C3DSurface*>()->look.lighting);
}

// It needs a display, so ./test runs it once more on a virtual one.
TEST(SurfaceCanvas, ReplacesItsDraftByTheFullPicture)
{
    if (!SurfaceCanvas::IsAvailable()) GTEST_SKIP() << "no OpenGL";
    constexpr int kSide = 680; // of which a draft has every fourth row
    PackedDib image = Flat(kSide, kSide, 100);
    for (int r = 0; r < kSide; ++r) // red but for those
        for (int c = 0; c < kSide && r % 4 != 0; ++c)
            image.EditBits()[r * image.Stride() + 3 * c + 2] = 255;
    const HeightField field(image);
    SurfaceCanvas canvas(field);
    canvas.resize(kPlot);
    canvas.Show({.rowStep = 1, .columnStep = 1}, {.rotationX = -90, .rotationZ = 0}, false);
    const auto redRows = [&] {
        const QImage picture = canvas.grabFramebuffer();
        int rows = 0;
        for (int y = 0; y < picture.height(); ++y)
            rows += qRed(picture.pixel(360, y)) > qGreen(picture.pixel(360, y)) + 10;
        return rows;
    };
    EXPECT_EQ(redRows(), 0);
    canvas.show();
    EXPECT_TRUE(WaitUntil([&] { return redRows() > 380; }));
}

TEST(SurfaceCanvas, LeavesTheMainWindowAsItIs) // only newer versions of Qt would replace it
{
    FakeShell shell;
    const WId window = shell.Window()->winId();
    const C3DDlg dialog(Noise(20, 10, 24), shell.GetServices().profile, shell.Window());
    EXPECT_EQ(shell.Window()->winId(), window);
}
