/*
 * Draws simple shapes of known area, perimeter and colour, has a session count them and compares
 * the objects it reports. Drawn makes the pictures, Count opens a session on one and runs the
 * categories, and Areas reads the sizes in the order of the result. Some tests go on with the same
 * session, changing its region, categories or cuts, and fetch the result anew after each change.
 */
#include "platform/sebrinox/segmentation.h"

#include "image/dib.h"
#include "image/pixels.h"
#include "image/samples.h"
#include "testprogram.h"

#include <QImage>
#include <numbers>

namespace {

using Shape = std::function<bool(double x, double y)>;

Shape Disc(double centreX, double centreY, double radius)
{
    return [=](double x, double y) { return std::hypot(x - centreX, y - centreY) < radius; };
}

// QRectF::contains takes the edges as inside, but Drawn asks at the centres of pixels, so a box of
// 10 by 10 at whole coordinates covers exactly 100 pixels.
Shape Box(const QRectF& box)
{
    return [=](double x, double y) { return box.contains(x, y); };
}

// Shapes of 8-bit colours, the later above the earlier.
PackedDib Drawn(const std::vector<std::pair<Shape, QColor>>& shapes, QColor ground = Qt::black, int bitCount = 24,
                QSize size = {300, 200})
{
    PackedDib image(size.width(), size.height(), bitCount);
    WithPixelType(bitCount, [&]<class Pixel>(Pixel) {
        // Pixel types without colour channels would not compile below, so for them nothing is
        // drawn.
        if constexpr (requires(Pixel pixel) { pixel.blue; })
            for (int y = 0; y < image.Height(); ++y)
                for (int x = 0; x < image.Width(); ++x) {
                    QColor color = ground;
                    for (const auto& [shape, own] : shapes)
                        if (shape(x + 0.5, y + 0.5)) color = own;
                    Pixel& pixel = EditRows<Pixel>(image)[y][x];
                    // Brings 0..255 to the range of the image: with 12 bits a channel, 51 becomes
                    // 51 * 4095 / 255 = 819.
                    const auto scaled = [&](int value) { return decltype(pixel.red)(value * ColorMax(image) / 255); };
                    pixel = {scaled(color.blue()), scaled(color.green()), scaled(color.red())};
                }
    });
    return image;
}

const SegmentationCategory kBright{{.method = CountMethod::OtsuBright}, {}};

class Segmentation : public testing::Test {
protected:
    // The categories run at once, so the returned session already has a result. The default
    // settings part objects that touch; CountScene::Particles keeps them whole.
    SegmentationSession Count(const PackedDib& image, std::vector<SegmentationCategory> categories = {kBright},
                              SegmentationSettings settings = {})
    {
        auto session = SegmentationSession::dulex_segm_init(image, settings);
        session.dulex_segm_pro(std::move(categories), progress);
        return session;
    }

    static std::vector<double> Areas(const SegmentationSession& session)
    {
        std::vector<double> areas;
        for (const CountResultRecord& object : session.dulex_segm_result()->objects)
            areas.push_back(object.area);
        return areas;
    }

    Progress progress;
};

using Values = std::vector<double>;

} // namespace

TEST_F(Segmentation, MeasuresAreaPerimeterCentreAndBrightness)
{
    constexpr double kPi = std::numbers::pi;
    // The edge of the hole counts as well: 2 * pi * (50 + 30) = 160 * pi.
    const Shape ring = [](double x, double y) { return Disc(100, 80, 50)(x, y) && !Disc(100, 80, 30)(x, y); };
    const Shape slanted = [](double x, double y) {
        // Turns the point into the axes of the box with cosine 0.8 and sine 0.6; as 0.64 + 0.36 =
        // 1, the sides remain 80 long.
        return Box({-40, -40, 80, 80})(0.8 * (x - 100) + 0.6 * (y - 80), 0.8 * (y - 80) - 0.6 * (x - 100));
    };
    const struct {
        const char* what;
        Shape shape;
        double area, perimeter;
    } rows[] = {{"disc", Disc(100, 80, 50), kPi * 2500, kPi * 100},
                {"square", Box({60, 40, 80, 80}), 6400, 320},
                {"slanted square", slanted, 6400, 320},
                {"ring", ring, kPi * 1600, kPi * 160}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto result =
            Count(Drawn({{row.shape, QColor(51, 51, 51)}}, Qt::black, 36), {kBright}, {.scene = CountScene::Particles})
                .dulex_segm_result();
        ASSERT_EQ(result->objects.size(), 1u);
        EXPECT_NEAR(result->objects[0].area, row.area, row.area * 0.01);
        // Counting the edges of pixels would give the disc 400 instead of 314, far beyond the 1.5
        // percent.
        EXPECT_NEAR(result->objects[0].perimeter, row.perimeter, row.perimeter * 0.015);
        EXPECT_LT(QLineF(result->objects[0].centre, {100, 80}).length(), 0.1);
        EXPECT_EQ(result->objects[0].intensity, 819);
    }
}

TEST_F(Segmentation, GrayIsCountedAsColourWithEqualChannels)
{
    const PackedDib color = Drawn({{Disc(100, 80, 50), QColor(200, 200, 200)}, {Disc(200, 80, 20), QColor(90, 90, 90)}},
                                  QColor(20, 20, 20), 24);
    PackedDib byte = color, deep(color.Width(), color.Height(), 13);
    DibToGray(byte);
    ConvertPixels(color.Width(), color.Height(), ReadRows<uint8_t>(byte), EditRows<uint16_t>(deep),
                  [](int level) { return level * 32; });
    const struct {
        PackedDib gray;
        int bitCount, scale;
    } rows[] = {{byte, 24, 1}, {deep, 42, 32}};
    for (const auto& [gray, bitCount, scale] : rows)
        for (const CountMethod method : {CountMethod::RgbHistogram, CountMethod::HsvHistogram, CountMethod::ColorCube,
                                         CountMethod::Watershed, CountMethod::OtsuDark, CountMethod::OtsuBright}) {
            SCOPED_TRACE(testing::Message() << bitCount << " bits, method " << int(method));
            // The limits grow with the samples: 80 and 255 become 2560 and 8160 for the deep
            // picture, so they take in the discs of 200 and 90 but not the ground of 20. A grey
            // has neither saturation nor hue, hence the zeros in the HSV box.
            const auto categoryOf = [method](int unit) {
                const int low = 80 * unit, high = 255 * unit;
                const CountColorBox rgb{low, high, low, high, low, high}, hsv{low, high, 0, 0, 0, 0};
                return SegmentationCategory{
                    {true, method, method == CountMethod::HsvHistogram ? hsv : rgb, {{rgb, false}}}, {}};
            };
            EXPECT_EQ(CountedBitCount(gray), bitCount);
            const auto expected = Count(color, {categoryOf(1)}).dulex_segm_result();
            const auto session = Count(gray, {categoryOf(scale)});
            const auto& objects = session.dulex_segm_result()->objects;
            ASSERT_EQ(objects.size(), expected->objects.size());
            ASSERT_FALSE(objects.empty());
            EXPECT_EQ(objects[0].area, expected->objects[0].area);
            EXPECT_EQ(objects[0].intensity, expected->objects[0].intensity * scale);
            EXPECT_EQ(session.dulex_segm_histogram_rgb().counts[1].size(), size_t(SampleMax(bitCount)) + 1);
            EXPECT_EQ(session.dulex_segm_outimg().BitCount(), 24);
        }
    EXPECT_EQ(CountedBitCount(OneColor(8, 1, 2, 3)), 0);
}

TEST_F(Segmentation, MethodsTakeTheirColoursInclusively)
{
    const PackedDib image = Drawn({{Box({10, 10, 10, 10}), QColor(200, 0, 0)},
                                   {Box({30, 10, 20, 10}), QColor(0, 200, 0)},
                                   {Box({60, 10, 30, 10}), QColor(100, 100, 200)}},
                                  QColor(20, 20, 20));
    // The limits are pairs of lowest and highest for red, green and blue; HsvHistogram reads them
    // as value, saturation and hue.
    const CountColorBox colored{0, 255, 0, 255, 0, 255}, ground{20, 20, 20, 20, 20, 20}, red{200, 200, 0, 0, 0, 0};
    // The colour 100, 100, 200 lies on three limits of the first box and is still taken. The hue
    // of green is 120 / 360 * 255 = 85, and 100, 100, 200 has a saturation of 100 / 200 * 255 =
    // 127.5. Cube samples marked true are taken away, in the order given, so red added afterwards
    // is back.
    const struct {
        const char* what;
        CountMethodParam method;
        Values areas;
    } rows[] = {
        {"rgb", {.box = {100, 200, 0, 100, 0, 200}}, {100, 300}},
        {"hue of green", {.method = CountMethod::HsvHistogram, .box = {0, 255, 1, 255, 85, 85}}, {200}},
        {"half saturated", {.method = CountMethod::HsvHistogram, .box = {200, 200, 120, 135, 0, 255}}, {300}},
        {"cube", {.method = CountMethod::ColorCube, .samples = {{colored}, {ground, true}, {red, true}}}, {200, 300}},
        {"cube, added again", {.method = CountMethod::ColorCube, .samples = {{red, true}, {red}}}, {100}},
        {"empty cube", {.method = CountMethod::ColorCube}, {}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(Areas(Count(image, {{row.method, {}}})), row.areas) << row.what;
    EXPECT_EQ(Areas(Count(Drawn({}, Qt::gray))), Values()) << "a uniform picture has no two sides";
}

TEST_F(Segmentation, WatershedFindsItsSideAndPartsWhatTouches)
{
    const SegmentationCategory watershed{{.method = CountMethod::Watershed}, {}};
    for (const bool dark : {false, true}) {
        const QColor color = dark ? Qt::black : Qt::white; // the two cover more than half of the picture
        const PackedDib image = Drawn({{Disc(85, 100, 75), color}, {Disc(215, 100, 75), color}}, Qt::gray);
        const Values areas = Areas(Count(image, {watershed}, {.scene = CountScene::Particles}));
        ASSERT_EQ(areas.size(), 2u);
        // A disc has pi * 75 * 75 = 17,671 pixels and loses the segment beyond the line between
        // the two, about 506.
        EXPECT_NEAR(areas[0], 17160, 500);
        EXPECT_NEAR(areas[1], areas[0], 150);
    }
    const PackedDib pair = Drawn({{Disc(50, 50, 20), Qt::white}, {Disc(80, 60, 20), Qt::white}});
    const Values whole = Areas(Count(pair, {kBright}, {.scene = CountScene::Particles})), parts = Areas(Count(pair));
    ASSERT_EQ(parts.size(), 2u);
    // The cut costs no pixels: the parts add up to the whole.
    EXPECT_EQ(whole, Values{parts[0] + parts[1]});
}

TEST_F(Segmentation, PartsTouchingGrainsAllAlongAWidePicture)
{
    constexpr int kGrains = 400, kPitch = 30; // pixels
    // A radius of 20 at a pitch of 30 makes neighbours overlap, so the row is one piece until it
    // is parted.
    const Shape chain = [](double x, double y) { return Disc(kPitch / 2, 22, 20)(std::fmod(x, kPitch), y); };
    const Values areas = Areas(Count(Drawn({{chain, Qt::white}}, Qt::black, 24, {kGrains * kPitch, 44})));
    ASSERT_EQ(areas.size(), kGrains);
    EXPECT_EQ(std::ranges::count(areas, areas[1]), kGrains - 2) << "all but those at the ends are alike";
}

TEST_F(Segmentation, HolesBordersRegionFiltersAndPhases)
{
    const PackedDib image = Drawn({{Box({0, 10, 10, 10}), Qt::white},
                                   {Box({50, 50, 30, 30}), Qt::white},
                                   {Box({60, 60, 10, 10}), Qt::black},
                                   {Box({200, 150, 20, 20}), Qt::white}});
    constexpr CountScene kAsTheyAre = CountScene::Particles;
    // The 30 by 30 box has 800 pixels, or 900 with its hole filled. The region ends at column 209
    // and cuts the last box to 10 by 20 = 200. The perimeters are 40, 120 + 40 = 160 and 80, so 50
    // to 100 keeps only the last. Phases puts all 1300 pixels into one object, which stays
    // although it touches the border.
    const struct {
        const char* what;
        SegmentationSettings settings;
        CountFilterParam filter;
        QRect region;
        Values areas;
    } rows[] = {
        {"all", {.scene = kAsTheyAre}, {}, {}, {100, 800, 400}},
        {"holes", {.scene = kAsTheyAre, .fillHoles = true}, {}, {}, {100, 900, 400}},
        {"borders", {.scene = kAsTheyAre, .cleanBorders = true}, {}, {}, {800, 400}},
        {"region", {.scene = kAsTheyAre}, {}, {40, 40, 170, 999}, {800, 200}},
        {"border of the region", {.scene = kAsTheyAre, .cleanBorders = true}, {}, {40, 40, 170, 999}, {800}},
        {"area", {.scene = kAsTheyAre}, {.minArea = 100, .maxArea = 400}, {}, {100, 400}},
        {"perimeter", {.scene = kAsTheyAre}, {.minPerimeter = 50, .maxPerimeter = 100}, {}, {400}},
        {"phases", {.scene = CountScene::Phases, .cleanBorders = true}, {}, {}, {1300}},
    };
    for (const auto& row : rows) {
        auto session = Count(image, {{kBright.method, row.filter}}, row.settings);
        // A null region returns false and leaves the total at 300 * 200 = 60000. The height of 999
        // is cut to the picture, which leaves 170 * 160.
        EXPECT_EQ(session.dulex_segm_roi(row.region, progress), !row.region.isNull()) << row.what;
        EXPECT_EQ(Areas(session), row.areas) << row.what;
        EXPECT_EQ(session.dulex_segm_result()->totalArea, row.region.isNull() ? 60000 : 170 * 160) << row.what;
    }
}

TEST_F(Segmentation, CategoriesKeepTheirNumbersAndShareNoPixel)
{
    const PackedDib image = Drawn({{Box({10, 10, 40, 10}), Qt::white}, {Box({10, 10, 10, 10}), Qt::yellow}});
    const SegmentationCategory yellow{{.box = {255, 255, 255, 255, 0, 0}}, {}};
    SegmentationCategory off = kBright;
    off.method.enable = false;
    // A pixel goes to the first enabled category that takes it, so yellow gets 100 and kBright
    // only the other 300. The disabled one still holds number 0, which makes kBright number 2.
    auto session = Count(image, {off, yellow, kBright});
    EXPECT_EQ(Areas(session), (Values{100, 300}));
    EXPECT_EQ(session.dulex_segm_result()->objects[1].category, 2);
    EXPECT_EQ(session.dulex_segm_render(kBright, progress)->objects.at(0).area, 400);
    EXPECT_EQ(Areas(session), (Values{100, 300})) << "a preview changes nothing";
    // Without yellow its pixels fall to kBright, which moves up to number 1.
    session.dulex_segm_del(1, progress);
    EXPECT_EQ(Areas(session), Values{400});
    EXPECT_EQ(session.dulex_segm_result()->objects[0].category, 1);

    const SegmentationCategory green{{.box = {0, 0, 255, 255, 0, 0}}, {}};
    session.dulex_segm_pro({kBright, yellow, green}, progress);
    // kBright now comes first and takes the yellow pixels too. Yellow is listed as covered because
    // it had pixels and lost them all; green had none to lose.
    EXPECT_EQ(session.dulex_segm_result()->covered, std::vector{1}) << "there is nothing green at all";
}

TEST_F(Segmentation, ASplitCutsInEveryDirectionAndCanBeUndone)
{
    auto session = Count(Drawn({{Disc(100, 100, 30), Qt::white}}), {kBright}, {.fillHoles = true});
    const Values whole = Areas(session);
    // The ends lie beyond the disc of radius 30, and the last pair even outside the picture, at y
    // = 500 and -300. This session fills holes, which must not close the cut.
    for (const QPoint half : {QPoint(40, 0), QPoint(0, 40), QPoint(40, 40), QPoint(-40, 13), QPoint(7, -400)}) {
        session.dulex_segm_split_add({QPoint(100, 100) - half, QPoint(100, 100) + half}, progress);
        EXPECT_EQ(Areas(session).size(), 2u) << half.x() << ", " << half.y();
        session.dulex_segm_split_undo(progress);
        EXPECT_EQ(Areas(session), whole);
    }
}

TEST_F(Segmentation, DrawsOutlinesWhereTheObjectsAreAndLeavesTheSourceAlone)
{
    const PackedDib image = Drawn({{Box({10, 20, 10, 10}), Qt::white}});
    const auto session = Count(image, {kBright}, {.outline = OutlineStyle::Outline});
    const QImage overlay = session.dulex_segm_result()->Overlay({100, 100}, {5, 15}, 4);
    const QRgb red = qRgb(255, 0, 0);
    // The view starts at (5, 15) and shows each pixel as 4 by 4: columns 10 to 19 span (10 - 5) *
    // 4 = 20 to (20 - 5) * 4 - 1 = 59. The line is one view pixel wide.
    for (const auto& [x, color] : {std::pair{19, QRgb(0)}, {20, red}, {21, 0}, {59, red}, {60, 0}})
        EXPECT_EQ(overlay.pixel(x, 40), color) << x;
    EXPECT_EQ(PixelAt(session.dulex_segm_outimg(), 15, 20).green, 0);
    EXPECT_EQ(PixelAt(session.dulex_segm_inimg(), 15, 20).green, 255);
    // Objects are numbered from 1 here, and 0 means none.
    EXPECT_EQ(session.dulex_segm_result()->ObjectAt({19, 29}), 1);
    EXPECT_EQ(session.dulex_segm_result()->ObjectAt({20, 29}), 0);
}

TEST_F(Segmentation, TellsHistogramsAndColoursInTheOrderOfTheBoxes)
{
    const auto session = Count(Drawn({{Box({0, 0, 3, 1}), Qt::blue}}, Qt::black, 30));
    EXPECT_EQ(session.dulex_segm_histogram_rgb().counts[2][1023], 3);
    // The third channel is the hue; blue, at 240 degrees, gives 240 / 360 * 1023 = 682.
    EXPECT_EQ(session.dulex_segm_histogram_hsv().counts[2][682], 3);
    EXPECT_EQ(session.dulex_segm_pos(false, {1, 0}, 0), (std::array{1023, 1023, 682}));
    // A reach of 1 means 3 by 3 pixels, but the row above the picture doesn't exist: 3 blue and 3
    // black ones make 1023 * 3 / 6 = 511.5, rounded to 512.
    EXPECT_EQ(session.dulex_segm_pos(true, {1, 0}, 1), (std::array{0, 0, 512}));
    // Column 300 is just outside, and a reach of 2 back into the picture doesn't make it valid.
    EXPECT_FALSE(session.dulex_segm_pos(true, {300, 0}, 2));
}
