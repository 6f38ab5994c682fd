/*
 * Connects the filters offered by name to the routines that carry them out. Three constant tables,
 * one for each family, pair a name with a routine, its options and its kernel family. A caller
 * picks an entry from NamedFilters and passes it to DibApplyFilter, which calls the entry's
 * routine and hands the entry itself along. The adapters check the parts of the choice that they
 * use as an index, look up a kernel where they need one, and pass the rest on. DibApplyElement is
 * the way in for a structuring element of the caller's own.
 */
#include "image/filters/filters.h"

#include "image/filters/equalize.h"
#include "image/filters/morphology.h"
#include "image/filters/rank.h"

namespace {

bool HasSize(const FilterChoice& choice)
{
    // The kernel lookup throws for a name that isn't in the table, so the adapters test this
    // before they build one from the size.
    return choice.sizeIndex >= 0 && choice.sizeIndex <= 2;
}

int SizeOf(const NamedFilter& filter, const FilterChoice& choice)
{
    // With a smallest size of 3 the indices give 3, 5 and 7; High Gauss starts at 5 and gives 5, 7
    // and 9.
    return filter.smallestSize + 2 * choice.sizeIndex;
}

bool Convolve(PackedDib& image, const NamedFilter& filter, const FilterChoice& choice, Progress& progress)
{
    return HasSize(choice) && DibConvolve(image, BuiltinKernel(filter.kernel, SizeOf(filter, choice)), choice.passes,
                                          choice.strength, progress);
}

bool Sculpt(PackedDib& image, const NamedFilter& filter, const FilterChoice& choice, Progress& progress)
{
    // This kernel has one size and is found by its bare name, so sizeIndex plays no part.
    return DibConvolve(image, BuiltinKernel(filter.kernel), choice.passes, choice.strength, progress);
}

bool Equalize(PackedDib& image, const NamedFilter&, const FilterChoice& choice, Progress& progress)
{
    // Has to come before the cast below, because EqualizeCurve has no counterpart to BestFit.
    if (choice.mode == HistogramMode::BestFit)
        return choice.local ? DibLocalStretch(image, choice.windowSize, progress) : DibStretch(image);
    if (choice.mode < HistogramMode::Linear || choice.mode > HistogramMode::BestFit) return false;
    // Works by position: the first three modes and the curves must stay in the same order.
    const auto curve = EqualizeCurve(choice.mode);
    return choice.local ? DibLocalEqualize(image, curve, choice.windowSize, progress) : DibEqualize(image, curve);
}

bool TakeRank(PackedDib& image, const NamedFilter& filter, const FilterChoice& choice, Progress& progress)
{
    // An entry without the Rank option ignores choice.rank, so a value left over from another
    // filter can't shift the median.
    const int rank = filter.options & NamedFilter::Rank ? choice.rank : kMedianRank;
    return HasSize(choice) && DibRankFilter(image, SizeOf(filter, choice), choice.passes, rank, progress);
}

template <MorphType type>
bool WithElement(PackedDib& image, const NamedFilter&, const FilterChoice& choice, Progress& progress)
{
    // The position is the elementIndex of a choice, and the text must match a kernel name letter
    // by letter, "Colomn" included.
    constexpr std::array kElements{"Square 2x2", "Row 3x1",    "Colomn 1x3",  "Cross 3x3",
                                   "Circle 5x5", "Circle 7x7", "Circle 11x11"};
    // A negative index turns into a huge one, so the single comparison below refuses both ends.
    const auto index = size_t(choice.elementIndex);
    return index < kElements.size() &&
           DibApplyElement(image, type, BuiltinKernel(kElements[index]), choice.passes, progress);
}

bool Gradient(PackedDib& image, const NamedFilter& filter, const FilterChoice& choice, Progress& progress)
{
    return HasSize(choice) && DibMorphGradient(image, BuiltinKernel("Square", SizeOf(filter, choice)), progress);
}

using F = NamedFilter;
constexpr int kConvolution = F::Size | F::Passes | F::Strength;

// An entry without a routine still holds its place: Flatten is at 6, which keeps Median at 7. High
// Gauss needs its own smallest size because the kernel table begins that family at 5.
constexpr F kEnhanceFilters[] = {
    {.name = "Low Pass", .run = Convolve, .options = kConvolution, .kernel = "lopass"},
    {.name = "High Pass", .run = Convolve, .options = kConvolution, .kernel = "hipass"},
    {.name = "Gauss", .run = Convolve, .options = kConvolution, .kernel = "gauss"},
    {.name = "High Gauss", .run = Convolve, .options = kConvolution, .kernel = "higauss", .smallestSize = 5},
    {.name = "Equalization", .run = Equalize, .options = F::Histogram, .wholeImage = true},
    {.name = "Sharpness", .run = Convolve, .options = kConvolution, .kernel = "unsharp"},
    {.name = "Flatten", .run = nullptr},
    {.name = "Median", .run = TakeRank, .options = F::Size | F::Passes},
    {.name = "Rank", .run = TakeRank, .options = F::Size | F::Passes | F::Rank},
};

// The lambdas capture nothing, so they convert to the plain function pointer that run is; they
// drop the arguments that the routine doesn't take. The space at the end of "sculpt " is part of
// the kernel's name.
constexpr F kEdgeFilters[] = {
    {.name = "Sobel",
     .run = [](PackedDib& image, const F&, const FilterChoice&,
               Progress& progress) { return DibSobel(image, progress); }},
    {.name = "Roberts",
     .run = [](PackedDib& image, const F&, const FilterChoice&,
               Progress& progress) { return DibRoberts(image, progress); }},
    {.name = "Sculpt", .run = Sculpt, .options = F::Passes | F::Strength, .kernel = "sculpt "},
    {.name = "Laplace", .run = Convolve, .options = kConvolution, .kernel = "laplace"},
    {.name = "Variance", .run = nullptr},
    {.name = "Horizontal", .run = Convolve, .options = kConvolution, .kernel = "horzedge"},
    {.name = "Vertical", .run = Convolve, .options = kConvolution, .kernel = "vertedge"},
};

// Top hat and Well are ordinary convolutions here and take strength instead of an element.
// DibApplyFilter acts on neither takesColor nor wholeImage; they only describe the entry.
constexpr F kMorphologyFilters[] = {
    {.name = "Erode", .run = WithElement<MorphType::Erode>, .options = F::Element | F::Passes},
    {.name = "Dilate", .run = WithElement<MorphType::Dilate>, .options = F::Element | F::Passes},
    {.name = "Open", .run = WithElement<MorphType::Open>, .options = F::Element | F::Passes},
    {.name = "Close", .run = WithElement<MorphType::Close>, .options = F::Element | F::Passes},
    {.name = "Top hat", .run = Convolve, .options = kConvolution, .kernel = "tophat"},
    {.name = "Well", .run = Convolve, .options = kConvolution, .kernel = "well"},
    {.name = "Gradient", .run = Gradient, .options = F::Size | F::Passes, .takesColor = false},
    {.name = "Distance",
     .run = [](PackedDib& image, const F&, const FilterChoice& choice,
               Progress& progress) { return DibDistanceMap(image, choice.threshold, progress); },
     .options = F::Threshold,
     .takesColor = false,
     .wholeImage = true},
    {.name = "Thinning",
     .run = [](PackedDib& image, const F&, const FilterChoice& choice,
               Progress& progress) { return DibThin(image, choice.threshold, progress); },
     .options = F::Threshold,
     .takesColor = false,
     .wholeImage = true},
    {.name = "Watershed", .run = nullptr},
};

} // namespace

std::span<const NamedFilter> NamedFilters(FilterFamily family)
{
    // The spans refer to constant tables that last as long as the program, so entries may be kept
    // by address. A value outside the enumeration gets the morphology table.
    switch (family) {
    case FilterFamily::Enhance:
        return kEnhanceFilters;
    case FilterFamily::Edge:
        return kEdgeFilters;
    default:
        return kMorphologyFilters;
    }
}

bool DibApplyFilter(PackedDib& image, const NamedFilter& filter, const FilterChoice& choice, Progress& progress)
{
    // The entry goes to its own routine because several share one: Convolve learns from it which
    // kernel family to use.
    return filter.run && filter.run(image, filter, choice, progress);
}

bool DibApplyElement(PackedDib& image, MorphType type, const KERNAL& element, int passes, Progress& progress)
{
    // Indexed by MorphType, so both must keep the same order. The cast makes a negative type fail
    // the range test.
    constexpr std::array kRoutines{DibErode, DibDilate, DibOpen, DibClose};
    return size_t(type) < kRoutines.size() && kRoutines[size_t(type)](image, element, passes, progress);
}
