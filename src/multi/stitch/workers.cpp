#include "multi/stitch/workers.h"

#include "base/parallel.h"
#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "platform/sebrinox/hdr.h"

#include <ranges>

namespace {
struct Loaded : SourceImage {
    int index = 0; // among the chosen
};

// Without an image when it can't be read: it is then named among those that are left out.
Loaded LoadIfReadable(const QList<ChosenImage>& chosen, int index, const Progress& progress)
{
    try {
        return {LoadSource(chosen[index], progress), index};
    } catch (const Failure&) {
        return {};
    }
}

// On all cores: reading a scan takes as long as joining it.
std::vector<Loaded> LoadReadable(const QList<ChosenImage>& chosen, Progress& progress)
{
    constexpr int64_t kImageBytes = 1 << 20;
    std::vector<Loaded> sources(chosen.size());
    ForEachBand(std::ssize(chosen), kImageBytes, [&](int64_t first, int64_t last) {
        for (int64_t index = first; index < last; ++index)
            sources[index] = LoadIfReadable(chosen, int(index), progress);
    });
    std::erase_if(sources, [](const Loaded& source) { return source.image.IsNull(); });
    return sources;
}

// Deep images get the depth of the deepest.
std::vector<PackedDib> Images(const std::vector<Loaded>& sources)
{
    int bits = 0;
    for (const Loaded& source : sources)
        bits = std::max(bits, SourceDepth(source.image.BitCount()));
    std::vector<PackedDib> images;
    for (const Loaded& source : sources)
        images.push_back(WithSampleBits(source.image, bits));
    return images;
}

int StoredBits(const std::vector<Loaded>& sources)
{
    return std::ranges::max(sources | std::views::transform(&Loaded::storedBits));
}

QStringList TitlesWithout(const QList<ChosenImage>& chosen, const std::vector<Loaded>& used)
{
    QStringList titles;
    for (int index = 0; index < std::ssize(chosen); ++index)
        if (!std::ranges::count(used, index, &Loaded::index)) titles << chosen[index].title;
    return titles;
}

JoinedImages StitchLoaded(const QList<ChosenImage>& chosen, std::vector<Loaded> sources, const StitchOptions& options,
                          Progress& progress)
{
    Panorama panorama = dulex_stitch(options, Images(sources), progress);
    if (!panorama.image) throw Failure("ids_stitchfail");

    std::vector<std::optional<QPointF>> corners(chosen.size());
    for (size_t index = 0; const Loaded& source : sources)
        corners[source.index] = panorama.corners[index++];
    std::erase_if(sources, [&](const Loaded& source) { return !corners[source.index]; });
    const PixelScale pixelScale = CommonPixelScale({sources.begin(), sources.end()});
    return {{pixelScale, std::move(panorama.image), StoredBits(sources)},
            TitlesWithout(chosen, sources),
            std::move(corners)};
}

void CheckExposure(const PackedDib& image, const PackedDib& first, const QString& title)
{
    if (image.BitCount() < 8 || IsDeep(image) != IsDeep(first)) throw Failure("ids_hdrfail");
    if (image.Width() != first.Width() || image.Height() != first.Height())
        throw Failure("ids_imagesizemismatch", {title});
}

JoinedImages MergeExposures(const QList<ChosenImage>& chosen, const std::vector<Loaded>& sources, Progress& progress)
{
    PackedDib result = dulex_hdr(Images(sources), progress);
    if (!result) throw Failure("ids_hdrfail");
    return {{PixelScale(sources.front()), std::move(result), StoredBits(sources)}, TitlesWithout(chosen, sources), {}};
}
} // namespace

JoinedImages StitchImageWorker(const QList<ChosenImage>& chosen, const StitchOptions& options, Progress& progress)
{
    std::vector<Loaded> sources = LoadReadable(chosen, progress);
    std::erase_if(sources, [](const Loaded& source) { return source.image.BitCount() < 8; });
    const bool isDeep = !sources.empty() && IsDeep(sources.front().image);
    std::erase_if(sources, [isDeep](const Loaded& source) { return IsDeep(source.image) != isDeep; });
    return StitchLoaded(chosen, std::move(sources), options, progress);
}

JoinedImages HdrWorker(const QList<ChosenImage>& chosen, Progress& progress)
{
    const std::vector<Loaded> sources = LoadReadable(chosen, progress);
    for (const Loaded& source : sources)
        CheckExposure(source.image, sources.front().image, chosen[source.index].title);
    return MergeExposures(chosen, sources, progress);
}

// One file after the other: these may be all of a large folder, which mustn't be read only to be refused.
JoinedImages BatchHdrWorker(const QList<ChosenImage>& files, Progress& progress)
{
    std::vector<Loaded> sources;
    for (int index = 0; index < std::ssize(files); ++index) {
        Loaded source = LoadIfReadable(files, index, progress);
        if (source.image.IsNull()) continue;
        sources.push_back(std::move(source));
        CheckExposure(sources.back().image, sources.front().image, files[index].title);
    }
    return MergeExposures(files, sources, progress);
}
