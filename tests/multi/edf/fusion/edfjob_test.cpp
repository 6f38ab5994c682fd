/*
 * Checks the fusion of image stacks on synthetic scenes, where the right answer is known or can be
 * made by fusing sharp images. Helpers wrap a list of pictures in an EdfJob and pass it to
 * edf_worker, or stop after edf_align to look at the corrections. Most limits are relative,
 * comparing a result with a worse stack or with the method's own best output, because the methods
 * alter tones even when they choose the right parts.
 */
#include "multi/edf/fusion/edfjob.h"

#include "image/samples.h"
#include "multi/edf/fusion/align.h"
#include "platform/sebrinox/scenes.h"
#include "testprogram.h"

namespace {
constexpr QSize kSize(160, 120);
constexpr EdfMethod kPyramidMethods[] = {EdfMethod::Selection, EdfMethod::Weighting};

EdfJob JobOf(const std::vector<PackedDib>& slices, const EdfOptions& options = {})
{
    // The loader keeps its own copy of the slices, so the job may outlive the argument.
    EdfJob job{.options = options, .load = [slices](int index) { return slices[index]; }};
    // The names are what tells the job how many slices it has.
    for (size_t index = 0; index < slices.size(); ++index)
        job.names << QString::number(index);
    return job;
}

PackedDib Fuse(const std::vector<PackedDib>& slices, const EdfOptions& options = {})
{
    Progress progress;
    return edf_worker(JobOf(slices, options), progress);
}

PackedDib Step(int left, int right)
{
    // Column 79 is the last on the left, column 80 the first on the right.
    return Picture([=](double x, double) { return x < 80 ? left : right; }, kSize);
}

// Sharp in one third of its width.
PackedDib Slice(int third, const QTransform& moved = {}, double brightness = 1)
{
    const Scene sharp = Specimen(1, kSize), blurred = Specimen(1, kSize, 2.5);
    const auto scene = [=](double x, double y) {
        // Fully sharp within 28 pixels of the third's centre, fully blurred from 34 on. For third
        // 1 the centre is 80, so columns 52 to 108 are sharp. Neighbouring bands overlap a little,
        // so a stack of three has a sharp source everywhere.
        const double share = std::clamp((34 - std::abs(x - 160 * (third + 0.5) / 3)) / 6, 0.0, 1.0);
        return brightness * (share * sharp(x, y) + (1 - share) * blurred(x, y));
    };
    return Picture(scene, kSize, moved);
}

std::vector<SliceCorrection> Align(const std::vector<PackedDib>& images, EdfAlignMode mode)
{
    Progress progress;
    const EdfJob job = JobOf(images);
    Slices slices(job, progress);
    return edf_align(slices, mode, 20, progress);
}
} // namespace

TEST(Edf, PadsToSizesThatHalveWell)
{
    // The padded sizes have many factors of two and a small odd rest: 108 is 4 * 27, 2304 is 256 *
    // 9, 18432 is 2048 * 9.
    for (const auto& [size, padded] : {std::pair(1, 8), {100, 108}, {2048, 2304}, {1536, 1600}, {16381, 18432}})
        EXPECT_EQ(edf_padded_size(size), padded);
    // Width 100 is padded to 108, and half of the added 8 lies before the image.
    EXPECT_EQ(PaddedFrame({100, 2048}).offset, 4);
}

TEST(Edf, OneSliceStaysAsItIs)
{
    // The narrow and tiny sizes matter here: there is hardly anything to halve, and still no pixel
    // may change.
    for (const PackedDib& slice : {Step(50, 200), Noise(37, 21, 24), Noise(1, 1, 24), Noise(300, 2, 24)})
        EXPECT_EQ(Distance(Fuse({slice}), slice), 0) << slice.Width();
    // This method rounds on every level, which must not darken.
    for (const PackedDib& slice : {Step(50, 200), Picture(Spots(1, 300, kSize, 2, 3, 8, 4), kSize)})
        EXPECT_LT(Distance(Fuse({slice}, {EdfMethod::Weighting}), slice), 1);
}

TEST(Edf, EachMethodTakesTheSharpParts)
{
    const PackedDib truth = Picture(Specimen(1, kSize), kSize);
    for (const EdfMethod method : {EdfMethod::Selection, EdfMethod::Weighting, EdfMethod::Quick}) {
        // The reference is made once per method from two sharp slices. Measuring against it
        // instead of the plain scene keeps the method's own tone changes out of the error.
        const auto error = [&, best = Fuse({truth, truth}, {method})](const std::vector<PackedDib>& slices) {
            return Distance(Fuse(slices, {method}), best);
        };
        // The yardstick is a stack in which just the middle third is sharp.
        EXPECT_LT(error({Slice(0), Slice(1), Slice(2)}), 0.6 * error({Slice(1), Slice(1)})) << int(method);
    }
}

TEST(Edf, GainsActOnTheirOwnParts)
{
    const PackedDib flat = Step(100, 100);
    // Even columns are 80 and odd ones 120, the finest detail possible, with a contrast of 40.
    const PackedDib lines = Picture([](double x, double) { return int(x) % 2 ? 120 : 80; }, kSize);
    for (const EdfMethod method : kPyramidMethods) {
        SCOPED_TRACE(int(method));
        const auto at = [&](const PackedDib& slice, EdfParams params, int x = 80) {
            return RgbAt(Fuse({slice}, {method, EdfAlignMode::None, params}), x, 60)[0];
        };
        // The gains are percentages: 100 * 1.07 is 107. A flat image has no detail, so the
        // foreground gain of 240 must leave it at 100.
        EXPECT_EQ(at(flat, {.brightness = 107}), 107);
        EXPECT_EQ(at(flat, {.foreground = 240}), 100);
        // Column 81 is bright and column 80 dark, so this is the contrast after the gain: nearly
        // 1.6 times the original 40.
        EXPECT_NEAR(at(lines, {.foreground = 160}, 81) - at(lines, {.foreground = 160}), 40 * 1.55, 1.5);
        EXPECT_NEAR(at(flat, {.background = 80}), 77, 1) << "80 % at the top, a little less below";
    }
}

TEST(Edf, LongStacksOfHardContrastDoNotOverflow)
{
    // The sum is evaluated before the condition, so one pixel in each block of 4 by 4 is black and
    // the rest are white.
    const auto dots = [](double x, double y) { return int(x) % 4 + int(y) % 4 ? 255 : 0; };
    const PackedDib slice = Picture(dots, {12, 12});
    const EdfOptions options{EdfMethod::Weighting};
    // Equal slices must average to themselves; sums over 256 of them would show an accumulator
    // that is too narrow.
    EXPECT_TRUE(SameImage(Fuse(std::vector(256, slice), options), Fuse({slice}, options)));
}

TEST(Edf, FindsTheStepsAndSumsThemUp)
{
    const auto shifted = [](int dx, int dy) { return Picture(Specimen(1, kSize), kSize, Moved(kSize, dx, dy)); };
    for (const EdfAlignMode mode : {EdfAlignMode::ShiftScale, EdfAlignMode::Rotation}) {
        // Each slice is corrected towards the last. The first needs the steps added up, -3 and -2
        // giving -5, while the last two are identical and need no turn.
        const auto corrections = Align({shifted(0, 0), shifted(3, 0), shifted(5, 4), shifted(5, 4)}, mode);
        EXPECT_EQ(corrections[0].motion.dx, -5);
        EXPECT_EQ(corrections[0].motion.dy, 4) << "rows count from the bottom";
        EXPECT_EQ(corrections[0].motion.scale, 1);
        EXPECT_EQ(corrections[1].motion.dx, -2);
        EXPECT_NEAR(corrections[2].motion.angle, 0, 0.003);
    }
}

TEST(Edf, AlignsToTheLastSlice)
{
    const PackedDib truth = Picture(Specimen(1, kSize), kSize);
    const struct {
        EdfAlignMode mode;
        double degrees, scale;
    } rows[] = {{EdfAlignMode::ShiftScale, 0, 0.025}, {EdfAlignMode::Rotation, 1.5, 0}};
    for (const auto& row : rows) {
        // Counts steps away from the last slice: two steps mean a shift of 6 and -4 with 3 degrees
        // or a scale of 1.05.
        const auto moved = [&](int steps) {
            return Moved(kSize, 3 * steps, -2 * steps, row.degrees * steps, 1 + row.scale * steps);
        };
        // The brightness differs as well, so shifting and turning alone wouldn't bring the result
        // close to the truth.
        const std::vector slices{Slice(0, moved(2), 0.8), Slice(1, moved(1), 1.1), Slice(2)};
        EXPECT_LT(Distance(Fuse(slices, {.alignMode = row.mode}), truth, 12), 0.3 * Distance(Fuse(slices), truth, 12))
            << int(row.mode);
    }
}

// The sharp slice shows less of the scene than the last one. Its frame is filled there with what isn't in the scene.
TEST(Edf, SlicesCountOnlyWhereTheyAre)
{
    const QSize size(480, 360);
    const PackedDib last = Picture(Specimen(1, size, 3), size);
    for (const EdfAlignMode mode : {EdfAlignMode::ShiftScale, EdfAlignMode::Rotation})
        for (const EdfMethod method : kPyramidMethods) {
            SCOPED_TRACE(testing::Message() << int(mode) << ' ' << int(method));
            const double degrees = mode == EdfAlignMode::Rotation ? 1 : 0;
            // Magnified by 1.06, the slice covers about 453 of 480 columns and leaves some 13 free
            // on either side.
            const PackedDib sharp = Picture(Specimen(1, size), size, Moved(size, 0, 0, degrees, 1.06));
            const PackedDib fused = Fuse({sharp, last}, {method, mode});
            const auto difference = [&](int left) { // from the last slice
                double sum = 0;
                for (int y = 30; y < 330; ++y)
                    for (int x = left; x < left + 6; ++x)
                        sum += std::pow(fused.Row(y)[3 * x] - last.Row(y)[3 * x], 2);
                return std::sqrt(sum / 1800);
            };
            // Columns 0 to 5 lie outside the sharp slice and must look like the last one. Columns
            // 24 to 29 lie inside it and must differ by its detail. The next check does the same
            // on the right.
            EXPECT_LT(difference(0), 0.2 * difference(24));
            EXPECT_LT(difference(474), 0.2 * difference(450));
        }
}

TEST(Edf, NothingComesInFromTheOppositeEdge)
{
    // The edge moves from 80 to 110. Column 0 now reads from beyond the left border and must
    // repeat 50; wrapping around would bring in 200.
    const PackedDib moved = Corrected(Step(50, 200), {.motion = {.dx = -30, .angle = 0.01}}, EdfAlignMode::Rotation);
    EXPECT_EQ(RgbAt(moved, 0, 60)[0], 50);
    EXPECT_EQ(RgbAt(moved, 100, 60)[0], 50);
    EXPECT_EQ(RgbAt(moved, 115, 60)[0], 200);
}

TEST(Edf, EqualisesBrightnessWithinLimits)
{
    const auto corrections = Align({OneColor(24, 200, 0, 50), OneColor(24, 100, 90, 0)}, EdfAlignMode::ShiftScale);
    // Gains are in 64ths and ordered blue, green, red. Red 200 to 100 is one half, or 32. Blue 50
    // to 0 and green 0 to 90 have no usable ratio and stop at the limits of a quarter, 16, and
    // fourfold, 256.
    EXPECT_EQ(corrections[0].gains, (ChannelGains{16, 256, 32}));
    PackedDib pixel = OneColor(24, 200, 100, 20);
    edf_equalise_brightness(pixel, {128, 128, 128});
    // Doubling gives 400, 200 and 40. All three are then scaled by 255 / 400 so that the brightest
    // fits, which keeps the hue where clipping each channel would shift it.
    EXPECT_EQ(RgbAt(pixel, 0, 0), (Rgb{255, 127, 25}));
}

TEST(Edf, QuickMethodCompressesHighlightsAndLeavesBlackBlack)
{
    const PackedDib result = Fuse({Step(0, 255), Step(0, 255)}, {EdfMethod::Quick});
    EXPECT_NEAR(RgbAt(result, 120, 60)[0], 247, 1);
    EXPECT_EQ(RgbAt(result, 80, 60)[0], 255) << "the edge is boosted";
    EXPECT_EQ(RgbAt(result, 79, 60)[0], 0) << "no fringe";
}

TEST(Edf, QuickMethodAlignsToItsReferenceAndLeavesOutStrangers)
{
    const PackedDib sharp = Picture(Specimen(1, kSize), kSize), stranger = Picture(Specimen(2, kSize, 1), kSize);
    const PackedDib blurred = Picture(Specimen(1, kSize, 2), kSize, Moved(kSize, 9, 0));
    const EdfOptions automatic{.method = EdfMethod::Quick, .params = {.autoReference = true}};
    // The sharp slice must become the reference though it is neither first nor next to a match.
    // The stranger must leave no trace, so the result equals that of the stack without it.
    const PackedDib result = Fuse({blurred, stranger, sharp}, automatic);
    EXPECT_LT(Distance(result, sharp), 5);
    EXPECT_TRUE(SameImage(result, Fuse({blurred, sharp}, automatic)));
    EXPECT_GT(Distance(Fuse({blurred, sharp}, {EdfMethod::Quick}), sharp), 15);
    // Once the stranger is left out, a single slice remains, which is an error and not a result.
    EXPECT_EQ(FailureKeyOf([&] { Fuse({sharp, stranger}, automatic); }), "ids_edfnomatch");
}

// One slice shows less of the scene than the reference does.
TEST(Edf, QuickMethodLeavesNoLinesWhereSlicesChangeTheirSize)
{
    const QSize size(480, 360);
    const Scene sharp = Specimen(1, size), blurred = Specimen(1, size, 2.5);
    const PackedDib best = Fuse({Picture(sharp, size), Picture(sharp, size)}, {EdfMethod::Quick});
    const struct {
        const char* what;
        Scene reference, smaller;
        double most;
    } rows[] = {{"its edge isn't taken for detail", sharp, blurred, 2}, {"it fades out", blurred, sharp, 5}};
    for (const auto& [what, reference, smaller, most] : rows) {
        SCOPED_TRACE(what);
        // The smaller slice ends near column 13, inside the range scanned below.
        const PackedDib second = Picture(smaller, size, Moved(size, 0, 0, 0, 1.06));
        const PackedDib fused = Fuse({Picture(reference, size), second}, {EdfMethod::Quick});
        const auto error = [&](int x, int y) { return fused.Row(y)[3 * x] - best.Row(y)[3 * x]; };
        double strongest = 0; // change of the error from one column to the next
        for (int x = 12; x < 40; ++x) {
            double sum = 0;
            // A line is a sudden change of the error between neighbouring columns that runs down
            // the picture. An even error isn't counted, hence the difference of differences,
            // averaged over 260 rows.
            for (int y = 50; y < 310; ++y)
                sum += std::pow(error(x, y) - error(x - 1, y), 2);
            strongest = std::max(strongest, std::sqrt(sum / 260));
        }
        EXPECT_LT(strongest, most);
    }
}

// Where a sharp slice ends, the next best ones take over within many pixels: a step would be seen as a line.
TEST(Edf, QuickMethodFadesSharpSlicesOut)
{
    const QSize size(480, 360);
    const auto slice = [&](double blur, double scale = 1) {
        return Picture(Specimen(1, size, blur), size, Moved(size, 0, 0, 0, scale));
    };
    const EdfOptions quick{.method = EdfMethod::Quick};
    const PackedDib best = Fuse({slice(0), slice(0)}, quick), without = Fuse({slice(4), slice(2)}, quick);
    const PackedDib fused = Fuse({slice(4), slice(0, 1.06), slice(2)}, quick);
    const auto part = [&](int x) { // of the sharp slice in one column
        double product = 0, square = 0;
        for (int y = 50; y < 310; ++y) {
            const auto gain = [&](const PackedDib& image) { return image.Row(y)[3 * x] - without.Row(y)[3 * x]; };
            product += gain(fused) * gain(best);
            square += gain(best) * gain(best);
        }
        // Least squares fit of the gain in detail over the blurred stack: 0 means that nothing of
        // the sharp slice is used, 1 that it is used as fully as in the best result.
        return product / square;
    };
    EXPECT_LT(part(14), 0.1);
    EXPECT_GT(part(80), 0.6);
    // The share has to rise from below 0.1 to above 0.6, but by less than 0.3 within 4 columns.
    for (int x = 14; x < 80; ++x)
        EXPECT_LT(part(x + 4) - part(x), 0.3) << x;
}

TEST(Edf, QuickMethodShowsNoTiles)
{
    constexpr QSize size(1000, 600);
    const Scene scene = Specimen(1, size);
    const auto fusedFrom = [&](int left, int top) {
        const PackedDib slice = Picture([&](double x, double y) { return scene(x + left, y + top); }, {900, 500});
        return Fuse({slice, slice}, {EdfMethod::Quick});
    };
    // Both windows show the same scene, offset by 70 and 50 pixels. Tiles laid out from the image
    // corner would fall on different parts of it, so any trace of them shows up as a difference.
    const PackedDib whole = fusedFrom(0, 0), moved = fusedFrom(70, 50);
    int most = 0;
    // Stays at least 40 pixels away from the borders of both pictures, where the results may
    // differ for other reasons.
    for (int y = 40; y < 410; ++y)
        for (int x = 40; x < 790; ++x)
            most = std::max(most, std::abs(RgbAt(whole, x + 70, y + 50)[0] - RgbAt(moved, x, y)[0]));
    EXPECT_LE(most, 2);
}

TEST(Edf, RefusesWhatDoesNotFitAndStopsWhenCancelled)
{
    const PackedDib good = Noise(20, 20, 24);
    for (const EdfOptions options : {EdfOptions(), {EdfMethod::Quick}, {.alignMode = EdfAlignMode::ShiftScale}}) {
        const auto failure = [&](const std::vector<PackedDib>& slices) {
            return FailureKeyOf([&] { Fuse(slices, options); });
        };
        EXPECT_EQ(failure({good, Noise(20, 20, 8), good}), "ids_watermarkdlg24bit");
        EXPECT_EQ(failure({good, good, Noise(21, 20, 24)}), "ids_imagesizenotsame");
        EXPECT_EQ(failure(std::vector(513, good)), "ids_maxedf");

        Progress progress;
        EdfJob job = JobOf(std::vector(9, good), options);
        job.load = [&](int index) {
            if (index == 2) progress.Cancel();
            // After the cancel at index 2, one more slice may still be requested. Index 8 is the
            // last slice, which alignment uses as its reference and may load early. Loading 4 to 7
            // would mean that the job went on.
            EXPECT_TRUE(index <= 3 || index == 8);
            return good;
        };
        EXPECT_THROW(edf_worker(job, progress), Cancelled);
    }
}
