#include "files/browser/thumbnails.h"

#include "base/memory.h"
#include "files/formats/imagefile.h"
#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "platform/quandril/reduced.h"

#include <cmath>

namespace {
uint8_t RoundedSample(float value)
{
    return uint8_t(std::min(value + 0.5f, 255.f));
}

// Calls add(index, weight) for the source pixels that one pixel of the target covers, each with its covered part.
template <class Add> void ForEachCovered(int index, int targetCount, int sourceCount, Add add)
{
    const double begin = double(index) * sourceCount / targetCount, end = double(index + 1) * sourceCount / targetCount;
    for (int i = int(begin); i < end && i < sourceCount; ++i)
        add(i, float((std::min<double>(i + 1, end) - std::max<double>(i, begin)) / (end - begin)));
}

void AverageAreas(PackedDib& target, const PackedDib& source)
{
    const int width = target.Width(), height = target.Height();
    std::vector<float> sums(size_t(source.Width()) * 3);
    uint8_t* out = target.EditBits();
    for (int y = 0; y < height; ++y, out += target.Stride()) {
        std::ranges::fill(sums, 0.f);
        ForEachCovered(y, height, source.Height(), [&](int row, float weight) {
            const uint8_t* in = source.Bits() + row * source.Stride();
            for (float& sum : sums)
                sum += weight * *in++;
        });
        for (int i = 0; i < width * 3; ++i) {
            float mean = 0;
            ForEachCovered(i / 3, width, source.Width(),
                           [&](int column, float weight) { mean += weight * sums[size_t(column) * 3 + i % 3]; });
            out[i] = RoundedSample(mean);
        }
    }
}

void InterpolateBilinear(PackedDib& target, const PackedDib& source)
{
    const float stepX = float(source.Width()) / target.Width(), stepY = float(source.Height()) / target.Height();
    uint8_t* out = target.EditBits();
    for (int row = 0; row < target.Height(); ++row, out += target.Stride())
        for (int i = 0; i < target.Width() * 3; ++i) {
            const float x = float(i / 3) * stepX, y = float(row) * stepY;
            const auto at = [&](int right, int up) -> float {
                return source.Bits()[std::min(int(y) + up, source.Height() - 1) * source.Stride() +
                                     std::min(int(x) + right, source.Width() - 1) * 3 + i % 3];
            };
            const float fx = x - std::floor(x), fy = y - std::floor(y);
            out[i] = RoundedSample(std::lerp(std::lerp(at(0, 0), at(0, 1), fy), std::lerp(at(1, 0), at(1, 1), fy), fx));
        }
}

constexpr int kRows = 1024; // more don't show in a thumbnail

PackedDib WithFewerRows(const PackedDib& image)
{
    const int step = image.Height() / kRows;
    if (step < 2) return image;
    PackedDib reduced = image.NewLike(image.Width(), (image.Height() + step - 1) / step, image.BitCount());
    uint8_t* to = reduced.EditBits();
    for (int64_t y = 0; y < image.Height(); y += step, to += image.Stride())
        std::copy_n(image.Bits() + y * image.Stride(), image.Stride(), to);
    return reduced;
}

ReducedImage OpenForThumbnails(const QString& path, int box, Progress* progress)
{
    if (auto jpeg = Quandril_OpenReducedJpeg(path, 2 * box, progress)) return std::move(*jpeg);
    if (auto tiff = Quandril_OpenReducedTiff(path, kRows, progress)) {
        ImageInfo info{.storedBits = tiff->storedBits};
        FitDisplayDepth(tiff->image, info);
        return std::move(*tiff);
    }
    const PackedDib image = OpenImageForDisplay(path, progress).image;
    return {WithFewerRows(image), {image.Width(), image.Height()}};
}
} // namespace

QSize ThumbnailSize(QSize image, int box)
{
    const int64_t longer = std::max(image.width(), image.height());
    if (longer <= box) return image;
    return QSize(int(int64_t(box) * image.width() / longer), int(int64_t(box) * image.height() / longer))
        .expandedTo({1, 1});
}

void ResampleRgb24(PackedDib& target, const PackedDib& source)
{
    std::fill_n(target.EditBits(), target.Stride() * target.Height(), 0); // the padding goes into the cache, too
    if (target.Width() >= source.Width() || target.Height() >= source.Height())
        InterpolateBilinear(target, source);
    else
        AverageAreas(target, source);
}

PackedDib MakeThumbnailBitmap(const PackedDib& image, QSize size)
{
    PackedDib thumbnail(size.width(), size.height(), 24);
    ResampleRgb24(thumbnail, image.BitCount() == 24 ? image : ExpandDibTo24(image));
    return thumbnail;
}

Thumbnails LoadThumbnails(const QString& path, ThumbBoxes boxes, Progress* progress)
{
    const BackgroundMemory scope;
    const auto [image, size, storedBits] = OpenForThumbnails(path, boxes.large, progress);
    const PackedDib large = MakeThumbnailBitmap(image, ThumbnailSize(size, boxes.large));
    return {large, MakeThumbnailBitmap(large, ThumbnailSize(size, boxes.small)), size, image.BitCount(),
            IsGrayscaleDib(image)};
}
