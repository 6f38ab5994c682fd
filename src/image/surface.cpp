/*
 * Turns a 24-bit image into vertices and indices for drawing it as a relief. The constructor scans
 * the image once for its extremes; BuildMesh then samples it at the steps of the look. For each
 * sampled point VertexAt finds position and colour, with light if asked for, and Connect
 * afterwards joins the points by index. Normals are computed from the image and not from the mesh,
 * so a row shared by two bands gets the same vertices in both.
 */
#include "image/surface.h"

#include "image/pixels.h"

#include <algorithm>
#include <cmath>
#include <mutex>

namespace {

using Pixel = Bgr<uint8_t>;

// The weights add up to 1 and the half rounds, so heights run from 0 to 255.
int HeightOf(Pixel pixel)
{
    return int(0.299 * pixel.red + 0.587 * pixel.green + 0.114 * pixel.blue + 0.5);
}

// The sampled points of an image, by pixel column and by row from the bottom.
class Grid {
public:
    // Keeps a pointer to the pixels, not a copy, so the image must outlive the grid.
    Grid(const PackedDib& image, const SurfaceLook& look)
        : m_bits(image.Bits()), m_stride(image.Stride()), m_width(image.Width()), m_height(image.Height()),
          m_columnStep(look.columnStep), m_rowStep(look.rowStep)
    {
    }

    // Checks no bounds: column and row must lie within the image, which Neighbour sees to for
    // points beyond the edge.
    Pixel At(int c, int r) const { return reinterpret_cast<const Pixel*>(m_bits + r * m_stride)[c]; }

    // Where a neighbour lies, seen from the point. Beyond the edge it keeps its place and has the edge's height.
    QVector3D Neighbour(int c, int r, int right, int next) const
    {
        const int column = c + right * m_columnStep, row = r + next * m_rowStep;
        const Pixel pixel = At(column >= 0 && column < m_width ? column : c, row >= 0 && row < m_height ? row : r);
        return {float(right * m_columnStep), float(HeightOf(pixel) - HeightOf(At(c, r))), float(-next * m_rowStep)};
    }

private:
    const uint8_t* m_bits;
    int64_t m_stride;
    int m_width, m_height, m_columnStep, m_rowStep;
};

// The normal of the fan of triangles through these neighbours, which go round so that it points up.
QVector3D FanNormal(const Grid& grid, int c, int r, std::initializer_list<std::pair<int, int>> fan)
{
    // Starting with the last neighbour closes the ring, so the first pass of the loop handles the
    // triangle between last and first. Cross products grow with the area of their triangle, so
    // large ones weigh more in the sum. On flat ground with steps of 10, (10, 0, 0) and (0, 0,
    // -10) give (0, 100, 0), which points up.
    QVector3D sum, previous = grid.Neighbour(c, r, std::rbegin(fan)->first, std::rbegin(fan)->second);
    for (const auto& [right, next] : fan) {
        const QVector3D neighbour = grid.Neighbour(c, r, right, next);
        sum += QVector3D::crossProduct(std::exchange(previous, neighbour), neighbour);
    }
    return sum.normalized();
}

QVector3D ComputeHexNormal(const Grid& grid, int c, int r)
{
    // These six are the points that share an edge with this one when Connect splits each cell
    // along the diagonal from right to next. Another split there needs another fan here.
    return FanNormal(grid, c, r, {{1, -1}, {1, 0}, {0, 1}, {-1, 1}, {-1, 0}, {0, -1}});
}

QVector3D NormalAt(const Grid& grid, int c, int r, SurfaceRenderMode mode)
{
    switch (mode) {
    case SurfaceRenderMode::Line:
        return FanNormal(grid, c, r, {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}});
    case SurfaceRenderMode::Quads:
        return FanNormal(grid, c, r, {{1, 0}, {0, 1}, {-1, 0}, {0, -1}});
    default:
        return ComputeHexNormal(grid, c, r);
    }
}

// The factors by which the light changes red, green and blue.
QVector3D ShadeVertex(QVector3D position, QVector3D normal, QVector3D color, const SurfaceLook& look)
{
    const QVector3D toLight = (look.light - position).normalized();
    const float facing = QVector3D::dotProduct(normal, toLight);
    const QVector3D reflected = 2 * facing * normal - toLight;
    // Cut at zero, since a negative base with a fractional exponent would make the power NaN.
    const float toEye = std::max(0.f, QVector3D::dotProduct(reflected, (look.eye - position).normalized()));
    const float shine =
        std::pow(toEye, look.shininess) * QVector3D::dotProduct(color, {0.299f, 0.587f, 0.114f}) * look.specular;
    return (std::max(0.f, facing) * look.diffuse + look.ambient) * color + QVector3D(shine, shine, shine);
}

QVector3D FalseColor(Pixel pixel)
{
    constexpr struct {
        float below;
        QVector3D color;
    } kBands[] = {
        {63.75f, {0.2f, 0.2f, 0.2f}}, {84.15f, {0, 0.2f, 0.7f}}, {127.5f, {0, 0.6f, 0.5f}}, {191.25f, {1, 0, 0}}};
    // The brightest channel decides, and the first limit above it wins, so the bands must stay in
    // rising order. A value of 100 passes 63.75 and 84.15 and gets the third colour; from 192 on
    // none fits and the result is yellow.
    for (const auto& band : kBands)
        if (std::max({pixel.red, pixel.green, pixel.blue}) < band.below) return band.color;
    return {1, 1, 0};
}

void SetVertexColour(SurfaceVertex& vertex, QVector3D color)
{
    // Light can push a part above 1, so it is cut before the conversion, which is undefined for
    // values that don't fit a byte.
    const auto byte = [](float part) { return uint8_t(std::clamp(part, 0.f, 1.f) * 255 + 0.5f); };
    vertex.color = {byte(color.x()), byte(color.y()), byte(color.z()), 255};
}

SurfaceVertex VertexAt(const Grid& grid, int c, int r, const SurfaceLook& look)
{
    const Pixel pixel = grid.At(c, r);
    SurfaceVertex vertex{{float(c), float(HeightOf(pixel)), float(-r)}, {}};
    QVector3D color = look.trueColor ? QVector3D(pixel.red, pixel.green, pixel.blue) / 255 : FalseColor(pixel);
    if (look.trueColor && look.lighting)
        color *= ShadeVertex(vertex.position, NormalAt(grid, c, r, look.mode), color, look);
    SetVertexColour(vertex, color);
    return vertex;
}

void Connect(const SurfaceLook& look, uint32_t rows, uint32_t columns, SurfaceMesh& mesh)
{
    const auto add = [&](std::initializer_list<uint32_t> indices) { mesh.indices.insert(mesh.indices.end(), indices); };
    const bool rowsOnly = look.mode == SurfaceRenderMode::Line, quads = look.mode == SurfaceRenderMode::Quads;
    mesh.lines = rowsOnly || !look.filled;
    mesh.indices.clear();
    for (uint32_t i = 0, here = 0; i < rows; ++i)
        for (uint32_t j = 0; j < columns; ++j, ++here) {
            // Vertices are numbered row by row, so the one in the next row is a whole row of
            // columns further. With 3 columns, point 0 has 1 to its right and 3 in the next row;
            // as quads its cell becomes 0, 1, 4 and 0, 4, 3.
            const uint32_t right = here + 1, next = here + columns;
            const bool hasRight = j + 1 < columns, hasNext = i + 1 < rows && !rowsOnly;
            if (mesh.lines) {
                if (hasRight) add({here, right});
                if (hasNext) add({here, next});
                if (hasRight && hasNext && !quads) add({right, next});
            } else if (hasRight && hasNext) {
                quads ? add({here, right, next + 1, here, next + 1, next})
                      : add({here, right, next, right, next, next + 1});
            }
        }
}

} // namespace

HeightField::HeightField(PackedDib image) : m_image(std::move(image))
{
    std::mutex mutex;
    ForEachBand(Height(), m_image.Stride(), [&](int64_t first, int64_t last) {
        uint8_t smallest = 255, largest = 0;
        for (int64_t y = first; y < last; ++y)
            for (const uint8_t sample : std::span(m_image.Row(int(y)), 3 * size_t(Width()))) {
                smallest = std::min(smallest, sample);
                largest = std::max(largest, sample);
            }
        std::lock_guard lock(mutex);
        m_smallest = std::min<int>(m_smallest, smallest);
        m_largest = std::max<int>(m_largest, largest);
    });
    // The steps of the look play no part here, because At takes plain pixel coordinates.
    const Grid grid(m_image, {});
    for (int r = 0; r < Height(); r += 10)
        for (int c = 0; c < Width(); c += 10)
            m_maxLuminance = std::max(m_maxLuminance, HeightOf(grid.At(c, r)));
}

SurfaceLook HeightField::DefaultLook() const
{
    SurfaceLook look;
    look.light = look.eye = QVector3D(float(Width() / 2), float(m_maxLuminance), float(Height() / 2));
    return look;
}

SurfaceLook HeightField::Coarsened(const SurfaceLook& look, int vertices) const
{
    SurfaceLook coarse = look;
    // Widens the step of the direction that has more samples, the columns on a tie. With 1000 by
    // 500 pixels, steps of 10 and a limit of 4000, 100 by 50 points are too many; a column step of
    // 13 leaves 77 by 50, or 3850. The limit must be at least 1, since neither count falls below
    // that.
    while (int64_t(SampledRows(coarse)) * SampledColumns(coarse) > vertices)
        ++(SampledRows(coarse) > SampledColumns(coarse) ? coarse.rowStep : coarse.columnStep);
    return coarse;
}

void HeightField::BuildMesh(const SurfaceLook& look, int first, int last, SurfaceMesh& mesh) const
{
    const Grid grid(m_image, look);
    const int rows = last - first + 1, columns = SampledColumns(look);
    mesh.vertices.resize(size_t(rows) * size_t(columns));
    ForEachBand(rows, int64_t(columns) * (look.lighting ? 256 : 32), [&](int64_t from, int64_t to) {
        // Each band of rows writes its own stretch of the vertices, so no lock is needed. The size
        // must be set before, as growing the vector would move them.
        SurfaceVertex* vertex = mesh.vertices.data() + from * columns;
        for (int i = first + int(from); i < first + int(to); ++i)
            for (int j = 0; j < columns; ++j)
                *vertex++ = VertexAt(grid, j * look.columnStep, i * look.rowStep, look);
    });
    // Indices count from the first vertex of this mesh, not from that of the whole field.
    Connect(look, uint32_t(rows), uint32_t(columns), mesh);
}
