/*
 * Checks that resizing treats grey pictures of several depths as it treats the same pictures in
 * colour, and that shrinking averages the pixels that fall into one.
 */
#include "platform/sebrinox/resize.h"

#include "image/composite.h"
#include "image/samples.h"

#include <gtest/gtest.h>

namespace {

constexpr ResizeMethod kMethods[] = {ResizeMethod::Automatic, ResizeMethod::Bilinear, ResizeMethod::Bicubic,
                                     ResizeMethod::Area, ResizeMethod::Lanczos};

PackedDib Resized(PackedDib image, QSize size, ResizeMethod method)
{
    Progress progress;
    EXPECT_TRUE(DibResize(image, size, method, progress));
    return image;
}

PackedDib InColor(const PackedDib& gray)
{
    return gray.Kind() == PixelKind::Gray16 ? DeepGrayToColor(gray) : ExpandDibTo24(gray);
}

} // namespace

TEST(Resize, GrayComesOutAsItWouldInColor)
{
    for (const int bits : {8, 12, 16}) {
        PackedDib gray = Noise(31, 22, bits);
        std::ranges::copy(PackedDib(1, 1, bits).Palette(), gray.EditPalette().begin()); // the ramp
        for (const ResizeMethod method : kMethods)
            for (const QSize size : {QSize(13, 9), QSize(50, 40)}) {
                // Resizing before or after the change to colour must give the same picture, both
                // when 31 x 22 shrinks and when it grows.
                const PackedDib resized = Resized(gray, size, method);
                EXPECT_EQ(resized.BitCount(), bits);
                EXPECT_TRUE(SameImage(InColor(resized), Resized(InColor(gray), size, method)))
                    << bits << " bits, method " << int(method) << ", width " << size.width();
            }
    }
}

TEST(Resize, ThinLinesAreAveragedWithTheirSurroundings)
{
    const std::vector<int> lines{0, 240, 240, 0, 240, 240, 0, 240, 240};
    PackedDib palette = Row(8, lines); // of few colours
    // Indexes 1 to 200 now show one grey, so an index no longer tells the brightness; 0 and 240,
    // which the lines use, are left as they were.
    std::ranges::fill(palette.EditPalette().subspan(1, 200), RgbQuad{160, 160, 160});
    // The middle pixel covers 0, 240 and 240, which makes 480 / 3 = 160; picking a single pixel
    // would give 0 or 240.
    for (const PackedDib& image : {Row(8, lines), Row(12, lines), Row(24, lines), Row(48, lines), palette})
        for (const auto method : {ResizeMethod::Automatic, ResizeMethod::Area})
            EXPECT_EQ(RgbAt(Resized(image, {3, 1}, method), 1, 0), (Rgb{160, 160, 160})) << image.BitCount();
}
