#include "platform/sarnix/lightfield.h"

#include "base/parallel.h"
#include "platform/sarnix/simulated/texture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

// A stained section: connective tissue with cells in several depths. Two stains take light away, a violet one in the
// nuclei and a pink one everywhere.

namespace {

constexpr float kBlurPerFocus = 0.05f; // pixels of the sensor that an edge widens for each step out of focus
constexpr float kSharpest = 1.3f;      // what the lens itself leaves

struct Blob {
    float x, y;
    float cos, sin;      // of its long axis
    float across, along; // 1 / radius, of the short and the long axis
    float radius;        // the short one
    float depth;         // the focus at which it is sharp
    float violet, pink;  // how much of the stains it takes
};

// The cells of one tile of the slide, the same at every start.
std::vector<Blob> MakeBlobs(QPoint tile)
{
    std::mt19937 random(tile.isNull() ? 1871 : HashGridPoint(uint32_t(tile.x()), uint32_t(tile.y()), 1871));
    const auto between = [&](double low, double high) {
        return float(low + (high - low) * double(random()) / double(std::mt19937::max()));
    };
    std::vector<Blob> blobs;
    for (int i = 0; i < 920; ++i) {
        const float angle = between(0, M_PI), radius = between(15, 30), stretch = between(1, 1.7);
        Blob nucleus{.x = between(-kSceneEdge, kSlide.width() + kSceneEdge),
                     .y = between(-kSceneEdge, kSlide.height() + kSceneEdge),
                     .cos = std::cos(angle),
                     .sin = std::sin(angle),
                     .across = 1 / radius,
                     .along = 1 / (radius * stretch),
                     .radius = radius,
                     .depth = 500 + between(-60, 60) + between(-60, 60),
                     .violet = between(0.5, 1.1),
                     .pink = 0.1f};
        Blob body = nucleus;
        const float size = between(1.6, 2.3);
        body.across /= size;
        body.along /= size;
        body.radius *= size;
        body.violet = 0.04f;
        body.pink = between(0.12, 0.35);
        blobs.push_back(body);
        blobs.push_back(nucleus);
        for (int grain = 0; grain < 3; ++grain) { // what is dense within the nucleus
            Blob dense = nucleus;
            dense.x += between(-0.5, 0.5) * radius;
            dense.y += between(-0.5, 0.5) * radius;
            dense.radius = between(3, 6);
            dense.across = dense.along = 1 / dense.radius;
            dense.violet = between(0.2, 0.6);
            blobs.push_back(dense);
        }
    }
    return blobs;
}

Blob Magnified(Blob blob, const SceneView& view)
{
    const float zoom = float(view.zoom);
    blob.x += (zoom - 1) * (blob.x - float(view.sensor.width()) / 2);
    blob.y += (zoom - 1) * (blob.y - float(view.sensor.height()) / 2);
    blob.radius *= zoom;
    blob.across /= zoom;
    blob.along /= zoom;
    return blob;
}

// Where a place of the sensor, along a side of this length, looks at.
double OnSlide(double place, int length, double zoom)
{
    return place + (1 / zoom - 1) * (place - length / 2.0);
}

// Those that the view may show, placed from the sensor's corner.
std::vector<Blob> BlobsAround(const SceneView& view)
{
    const int reach = view.margin + 2 * kSceneEdge;
    const QRectF around = QRectF(QPointF(), view.sensor).adjusted(-reach, -reach, reach, reach);
    const QSize pitch = kSlide + QSize(2 * kSceneEdge, 2 * kSceneEdge);
    const auto tileAt = [&](QPointF point) {
        point += view.stage + QPoint(kSceneEdge, kSceneEdge);
        return QPoint(int(std::floor(point.x() / pitch.width())), int(std::floor(point.y() / pitch.height())));
    };
    const QRect tiles(tileAt(around.topLeft()), tileAt(around.bottomRight()));
    std::vector<Blob> blobs;
    for (int row = tiles.top(); row <= tiles.bottom(); ++row)
        for (int column = tiles.left(); column <= tiles.right(); ++column)
            for (Blob blob : MakeBlobs({column, row})) {
                blob.x += float(column * pitch.width() - view.stage.x());
                blob.y += float(row * pitch.height() - view.stage.y());
                if (around.contains(blob.x, blob.y)) blobs.push_back(Magnified(blob, view));
            }
    return blobs;
}

struct StainRow {
    std::vector<float> violet, pink;
};

// A blob as one focus shows it.
struct SeenBlob {
    const Blob* blob;
    float slope; // how steep its edge is
    float reach; // how far from its middle it goes
};

std::vector<SeenBlob> SeeBlobs(const std::vector<Blob>& blobs, const SceneView& view)
{
    std::vector<SeenBlob> seen;
    for (const Blob& blob : blobs) {
        const float blur =
            kSharpest + kBlurPerFocus * std::abs(blob.depth - float(view.focus)) + 0.3f * float(view.scale);
        const float slope = blob.radius / (2 * blur);
        seen.push_back({&blob, slope, std::sqrt(1 + 1 / (2 * slope)) / std::min(blob.across, blob.along)});
    }
    return seen;
}

void AddBlob(StainRow& row, const SeenBlob& seen, const SceneView& view, float y)
{
    const Blob& blob = *seen.blob;
    const float dy = y - blob.y;
    if (std::abs(dy) >= seen.reach) return;
    const auto pixel = [&view](float x) { return int((x + float(view.margin)) / float(view.scale)); };
    const int first = std::max(0, pixel(blob.x - seen.reach));
    const int last = std::min(int(row.violet.size()), pixel(blob.x + seen.reach) + 1);
    const float left = float(view.ToSensor(0)) - blob.x, step = float(view.scale);
    float *violet = row.violet.data(), *pink = row.pink.data();
    for (int i = first; i < last; ++i) {
        const float dx = left + float(i) * step;
        const float u = (dx * blob.cos + dy * blob.sin) * blob.along;
        const float v = (dy * blob.cos - dx * blob.sin) * blob.across;
        const float inside = std::min(std::max(0.5f + (1 - u * u - v * v) * seen.slope, 0.0f), 1.0f);
        violet[i] += inside * blob.violet;
        pink[i] += inside * blob.pink;
    }
}

// exp(-density / 2) for what a slide's densities are.
float RootOfLight(float density)
{
    const float step = std::max(0.0f, 1 - density / 32);
    const float step4 = step * step * step * step;
    return step4 * step4 * step4 * step4;
}

void Stain(const StainRow& row, uint16_t* out)
{
    // What each stain takes of blue, green and red; the lamp is a little warm.
    constexpr std::array<float, 3> kViolet{0.35f, 1.05f, 0.85f}, kPink{0.35f, 1.0f, 0.08f}, kLamp{0.95f, 0.98f, 1.0f};
    for (size_t x = 0; x < row.violet.size(); ++x)
        for (size_t c = 0; c < 3; ++c) {
            const float density = std::max(0.0f, row.violet[x]) * kViolet[c] + std::max(0.0f, row.pink[x]) * kPink[c];
            *out++ = uint16_t(65535 * kLamp[c] * RootOfLight(density));
        }
}

} // namespace

LightField DrawSlide(const SceneView& view)
{
    const std::vector<Blob> blobs = BlobsAround(view);
    const QSize size = view.FieldSize();
    LightField field(size, 3);

    std::vector<float> positions;
    for (int x = 0; x < size.width(); ++x)
        positions.push_back(float(OnSlide(view.ToSensor(x), view.sensor.width(), view.zoom) + view.stage.x()));
    const struct {
        Texture texture;
        double step;
        float strength;
    } fibres[] = {{{1, 420, 260, positions}, 260, 0.16f},
                  {{2, 150, 34, positions}, 34, 0.10f},
                  {{3, 34, 12, positions}, 12, 0.06f},
                  {{4, 7, 6, positions}, 6, 0.04f}};
    const double blur = kBlurPerFocus * std::abs(500 - view.focus) + view.scale;

    const std::vector<SeenBlob> seen = SeeBlobs(blobs, view);
    ForEachBand(size.height(), int64_t(size.width()) * 64, [&](int64_t first, int64_t last) {
        StainRow row;
        for (int64_t line = first; line < last; ++line) {
            const double y = view.ToSensor(int(line));
            row.violet.assign(size_t(size.width()), 0.0f);
            row.pink.assign(size_t(size.width()), 0.10f);
            for (const auto& [texture, step, strength] : fibres)
                texture.AddRow(row.pink.data(), OnSlide(y, view.sensor.height(), view.zoom) + view.stage.y(),
                               strength * float(std::exp(-std::pow(blur / step, 2))));
            for (const SeenBlob& blob : seen)
                AddBlob(row, blob, view, float(y));
            Stain(row, field.Row(int(line)));
        }
    });
    return field;
}
