#include "image/surface.h"

#include "image/samples.h"

#include <gtest/gtest.h>

namespace {

using Color = std::array<uint8_t, 4>;

SurfaceMesh MeshOf(const HeightField& field, const SurfaceLook& look)
{
    SurfaceMesh mesh;
    field.BuildMesh(look, 0, field.SampledRows(look) - 1, mesh);
    return mesh;
}

// Grey that grows by so much with each column, and with each row from the bottom.
HeightField Slope(int perColumn, int perRow)
{
    PackedDib image(3, 3, 24);
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 3; ++c)
            std::fill_n(image.EditBits() + r * image.Stride() + 3 * c, 3, 102 + (c - 1) * perColumn + (r - 1) * perRow);
    return HeightField(image);
}

} // namespace

TEST(HeightField, PutsSampledPixelsAtTheirLuminance)
{
    const PackedDib image = Noise(23, 12, 24); // rows with padding, steps that leave a rest
    const HeightField field(image);
    const SurfaceLook look{.rowStep = 5, .columnStep = 10};
    const SurfaceMesh mesh = MeshOf(field, look);
    ASSERT_EQ(mesh.vertices.size(), 9u);
    const auto [red, green, blue] = RgbAt(image, 20, 11 - 5);
    EXPECT_EQ(mesh.vertices[5].position, QVector3D(20, float(qRound(0.299 * red + 0.587 * green + 0.114 * blue)), -5));
    EXPECT_EQ(mesh.vertices[5].color, (Color{uint8_t(red), uint8_t(green), uint8_t(blue), 255}));

    SurfaceMesh band;
    field.BuildMesh(look, 1, 2, band);
    EXPECT_EQ(band.vertices.at(2).position, mesh.vertices[5].position);
    EXPECT_EQ(std::ranges::max(band.indices), 5u);
}

TEST(HeightField, ConnectsTheVerticesAsTheModeSays)
{
    using enum SurfaceRenderMode;
    const struct {
        SurfaceRenderMode mode;
        bool filled, lines;
        std::vector<uint32_t> indices;
    } rows[] = {
        {Line, true, true, {0, 1, 2, 3}},
        {Quads, true, false, {0, 1, 3, 0, 3, 2}},
        {Triangle, true, false, {0, 1, 2, 1, 2, 3}},
        {Quads, false, true, {0, 1, 0, 2, 1, 3, 2, 3}},
        {Triangle, false, true, {0, 1, 0, 2, 1, 2, 1, 3, 2, 3}},
    };
    for (const auto& row : rows) {
        const SurfaceMesh mesh = MeshOf(HeightField(Noise(15, 15, 24)), {.mode = row.mode, .filled = row.filled});
        EXPECT_EQ(mesh.lines, row.lines);
        EXPECT_EQ(mesh.indices, row.indices);
    }
}

TEST(HeightField, LightsSlopesThatFaceTheLampInEveryMode)
{
    const struct {
        int perColumn, perRow;
        QVector3D toLight;
        int expected; // 0.4 x 0.4 x 0.8 of 255 where the light falls straight
    } rows[] = {{0, 0, {0, 1, 0}, 33}, {1, 0, {-1, 1, 0}, 33}, {1, 0, {1, 1, 0}, 0},
                {0, 1, {0, 1, 1}, 33}, {0, 1, {0, 1, -1}, 0},  {0, 1, {0, 1, 0}, 23}};
    for (const auto mode : {SurfaceRenderMode::Line, SurfaceRenderMode::Quads, SurfaceRenderMode::Triangle})
        for (const auto& row : rows) {
            const SurfaceLook look{.rowStep = 1,
                                   .columnStep = 1,
                                   .mode = mode,
                                   .lighting = true,
                                   .ambient = 0,
                                   .specular = 0,
                                   .light = QVector3D(1, 102, -1) + 50 * row.toLight};
            EXPECT_EQ(MeshOf(Slope(row.perColumn, row.perRow), look).vertices[4].color[0], row.expected);
        }
    const SurfaceLook all{.rowStep = 1, .columnStep = 1, .lighting = true, .light = {1, 200, -1}, .eye = {1, 200, -1}};
    EXPECT_EQ(MeshOf(Slope(0, 0), all).vertices[4].color[0], 114); // 102 x 0.4 x (0.8 + 1 + 1)
}

TEST(HeightField, ShowsFalseColorsByTheBrightestChannel)
{
    const std::pair<int, Color> rows[] = {{63, {51, 51, 51, 255}}, {64, {0, 51, 179, 255}}, {85, {0, 153, 128, 255}},
                                          {128, {255, 0, 0, 255}}, {191, {255, 0, 0, 255}}, {192, {255, 255, 0, 255}}};
    for (const auto& [blue, color] : rows)
        EXPECT_EQ(
            MeshOf(HeightField(OneColor(24, 0, 0, blue)), {.trueColor = false, .lighting = true}).vertices[0].color,
            color);
}

TEST(HeightField, CoarsensOnlyWhatIsTooFine)
{
    const HeightField field(Noise(400, 30, 24));
    const SurfaceLook fine{.rowStep = 1, .columnStep = 1}, coarse = field.Coarsened(fine, 1000);
    EXPECT_EQ(field.Coarsened(fine, 12000), fine);
    EXPECT_NEAR(field.SampledRows(coarse) * field.SampledColumns(coarse), 900, 100);
}
