#include "image/filters/filters.h"

#include "image/filters/equalize.h"
#include "image/filters/morphology.h"
#include "image/filters/rank.h"

namespace {

bool HasSize(const FilterOptions& options)
{
    return options.sizeIndex >= 0 && options.sizeIndex <= 2;
}

int SizeOf(const FilterOptions& options, int smallest = 3)
{
    return smallest + 2 * options.sizeIndex;
}

bool Convolve(PackedDib& image, const char* family, const FilterOptions& options, Progress& progress, int smallest = 3)
{
    return HasSize(options) && DibConvolve(image, BuiltinKernel(family, SizeOf(options, smallest)), options.passes,
                                           options.strength, progress);
}

bool Equalize(PackedDib& image, const EnhanceChoice& choice, Progress& progress)
{
    if (choice.mode == HistogramMode::BestFit)
        return choice.local ? DibLocalStretch(image, choice.windowSize, progress) : DibStretch(image);
    if (choice.mode < HistogramMode::Linear || choice.mode > HistogramMode::BestFit) return false;
    const auto curve = EqualizeCurve(choice.mode);
    return choice.local ? DibLocalEqualize(image, curve, choice.windowSize, progress) : DibEqualize(image, curve);
}

} // namespace

bool DibApplyEnhanceFilter(PackedDib& image, const EnhanceChoice& choice, Progress& progress)
{
    const FilterOptions& options = choice.options;
    switch (choice.type) {
    case EnhanceType::LowPass:
        return Convolve(image, "lopass", options, progress);
    case EnhanceType::HighPass:
        return Convolve(image, "hipass", options, progress);
    case EnhanceType::Gauss:
        return Convolve(image, "gauss", options, progress);
    case EnhanceType::HighGauss:
        return Convolve(image, "higauss", options, progress, 5);
    case EnhanceType::Equalization:
        return Equalize(image, choice, progress);
    case EnhanceType::Sharpness:
        return Convolve(image, "unsharp", options, progress);
    case EnhanceType::Median:
    case EnhanceType::Rank:
        return HasSize(options) &&
               DibRankFilter(image, SizeOf(options), options.passes,
                             choice.type == EnhanceType::Rank ? choice.rank : kMedianRank, progress);
    default:
        return false;
    }
}

bool DibApplyEdgeFilter(PackedDib& image, EdgeType type, const FilterOptions& options, Progress& progress)
{
    switch (type) {
    case EdgeType::Sobel:
        return DibSobel(image, progress);
    case EdgeType::Roberts:
        return DibRoberts(image, progress);
    case EdgeType::Sculpt:
        return DibConvolve(image, BuiltinKernel("sculpt "), options.passes, options.strength, progress);
    case EdgeType::Laplace:
        return Convolve(image, "laplace", options, progress);
    case EdgeType::Horizontal:
        return Convolve(image, "horzedge", options, progress);
    case EdgeType::Vertical:
        return Convolve(image, "vertedge", options, progress);
    default:
        return false;
    }
}

bool DibApplyMorphFilter(PackedDib& image, const MorphChoice& choice, Progress& progress)
{
    constexpr std::array kElements{"Square 2x2", "Row 3x1",    "Colomn 1x3",  "Cross 3x3",
                                   "Circle 5x5", "Circle 7x7", "Circle 11x11"};
    const FilterOptions& options = choice.options;
    switch (choice.type) {
    case MorphType::TopHat:
        return Convolve(image, "tophat", options, progress);
    case MorphType::Well:
        return Convolve(image, "well", options, progress);
    case MorphType::Gradient:
        return HasSize(options) && DibMorphGradient(image, BuiltinKernel("Square", SizeOf(options)), progress);
    case MorphType::Distance:
        return DibDistanceMap(image, choice.threshold, progress);
    case MorphType::Thinning:
        return DibThin(image, choice.threshold, progress);
    default:
        const auto index = size_t(choice.elementIndex);
        return index < kElements.size() &&
               DibApplyElement(image, choice.type, BuiltinKernel(kElements[index]), options.passes, progress);
    }
}

bool DibApplyElement(PackedDib& image, MorphType type, const KERNAL& element, int passes, Progress& progress)
{
    constexpr std::array kRoutines{DibErode, DibDilate, DibOpen, DibClose};
    return size_t(type) < kRoutines.size() && kRoutines[size_t(type)](image, element, passes, progress);
}
