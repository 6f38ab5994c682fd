#include "process/analysis/surfacescene.h"

#include <QtMath>
#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr float kViewportWidth = 8192; // of which a plot shows the middle
constexpr float kHeightDivisor = 2;
constexpr float kWheelStep = 12;

// A band that begins at the origin. A tick's length is counted in steps across.
struct Band {
    SurfaceAxes& axes;
    QVector3D origin, along, across;

    void Fill(int length, int width) const
    {
        const auto first = uint32_t(axes.bands.vertices.size());
        for (const auto& [value, steps] : {std::pair(0, 0), {length, 0}, {length, width}, {0, width}})
            axes.bands.vertices.push_back({At(value, steps), {120, 120, 120, 255}});
        for (const uint32_t corner : {0, 1, 2, 0, 2, 3})
            axes.bands.indices.push_back(first + corner);
    }

    void Tick(int value, int length) const
    {
        for (const int steps : {0, length}) {
            axes.ticks.indices.push_back(uint32_t(axes.ticks.vertices.size()));
            axes.ticks.vertices.push_back({At(value, steps), {231, 231, 231, 255}});
        }
    }

    void Label(const QString& text, int value, int width) const
    {
        axes.labels.push_back({text, At(value, 0), across * float(width)});
    }

    QVector3D At(int value, int steps) const { return origin + along * float(value) + across * float(steps); }
};

// A tenth of the longer side, cut down to its first digit.
int TickDistance(const HeightField& field)
{
    const int tenth = std::max(std::max(field.Width(), field.Height()) / 10, 10);
    int power = 10;
    while (power * 10 <= tenth)
        power *= 10;
    return tenth - tenth % power;
}

void AddPixelAxis(const Band& band, const QString& name, int length, int distance)
{
    constexpr int kWidth = 14;
    band.Fill(length, kWidth);
    for (int tenths = 0; tenths * distance / 10 < length; ++tenths)
        band.Tick(tenths * distance / 10, tenths % 10 == 0 ? kWidth : tenths % 5 == 0 ? 7 : 3);
    band.Label(name, 3 * distance / 10, kWidth);
    for (int value = 2 * distance; value < length; value += 2 * distance)
        band.Label(QString::number(value), value, kWidth);
}

void AddHeightAxis(const Band& band, int width)
{
    band.Fill(255, width);
    for (int value = 0; value <= 250; value += 5)
        band.Tick(value, value % 50 == 0 ? width : value % 25 == 0 ? width / 2 : width / 4);
    band.Label(u"Y"_s, 0, width);
    for (const int value : {100, 200})
        band.Label(QString::number(value), value, width);
}

} // namespace

void SurfaceCamera::Turn(QPoint dragged)
{
    rotationZ = std::clamp(rotationZ - dragged.x(), -kMaxRotationZ, kMaxRotationZ);
    rotationX = std::clamp(rotationX - dragged.y(), kMinRotationX, kMaxRotationX);
}

// Steps get finer while the surface is small.
void SurfaceCamera::Zoom(int wheelDelta, int plotHeight)
{
    const float usual = kWheelStep / float(std::abs(wheelDelta));
    float step = kWheelStep;
    if (wheelDelta < 0 && usual >= scale)
        step = std::max(3.f, std::ldexp(kWheelStep, -++wheelLevel));
    else if (wheelDelta > 0 && usual / 2 >= scale)
        step = std::max(3.f, std::ldexp(kWheelStep, -(wheelLevel-- + 1)));
    const float zoomed = std::max(scale + step / float(wheelDelta), float(plotHeight) / (2 * kViewportWidth));
    if (zoomed <= 2) scale = zoomed;
}

QMatrix4x4 SurfaceCamera::Matrix(const HeightField& field, QSize plot) const
{
    const auto width = float(field.Width()), height = float(field.Height()), range = float(field.SampleRange());
    const float perLevel = 1 / (range * kHeightDivisor);
    const float depth = 2 + 255 * perLevel; // nothing reaches so far, not even the axes

    QMatrix4x4 matrix;
    matrix.scale(2.f / float(plot.width()), 2.f / float(plot.height()), 1); // from here on in pixels of the screen
    matrix.translate(float(pan.x()), float(-pan.y()));
    matrix.scale(scale * kViewportWidth / 2, scale * kViewportWidth / 2 * height / width, 1 / depth);
    matrix.rotate(float(rotationZ), 0, 1, 0);
    matrix.rotate(float(rotationX), 1, 0, 0);
    // Depth grows away from the viewer, and the top of the image is the far edge.
    matrix.translate(-0.5f, -float(field.SmallestSample() + field.LargestSample()) / 2 * perLevel, -0.5f);
    matrix.scale(1 / width, perLevel, -1 / height);
    return matrix;
}

QPointF SurfaceCamera::ToScreen(const HeightField& field, QSize plot, QVector3D point) const
{
    const QVector3D seen = Matrix(field, plot).map(point);
    return {(1 + seen.x()) * plot.width() / 2., (1 - seen.y()) * plot.height() / 2.};
}

SurfaceAxes BuildAxes(const HeightField& field, const SurfaceCamera& camera)
{
    // The samples' range is stretched to the same height in every image. The bands lie at its foot and keep their width
    // on the screen: at level 0 those of a pale image would be far outside the window.
    const float tilt = qDegreesToRadians(26.25f - 0.375f * float(camera.rotationX));
    const float down = -std::cos(tilt) * float(field.SampleRange()) / 255, out = std::sin(tilt);
    const auto foot = float(field.SmallestSample()), width = float(field.Width()), height = float(field.Height());
    const float lean = qDegreesToRadians(20.f);
    const int distance = TickDistance(field);

    SurfaceAxes axes;
    AddPixelAxis({axes, {0, foot, 0}, {1, 0, 0}, {0, down, out}}, u"X"_s, field.Width(), distance);
    AddPixelAxis({axes, {width, foot, -height}, {0, 0, 1}, {out, down, 0}}, u"Z"_s, field.Height(), distance);
    AddHeightAxis({axes, {}, {0, 1, 0}, {-std::cos(lean), 0, -std::sin(lean)}}, distance / 4);
    return axes;
}
