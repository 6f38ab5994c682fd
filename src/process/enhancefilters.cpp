#include "process/enhancefilters.h"

#include "image/convert.h"
#include "platform/sebrinox/filters.h"

#include <bit>

using namespace Qt::StringLiterals;

namespace {

constexpr AcceptedImages kGray{IsGrayscaleDib, "ids_takesgray"};
constexpr AcceptedImages kGrayOr24{
    [](const PackedDib& image) { return IsGrayscaleDib(image) || image.BitCount() == 24; }, "ids_takesgrayor24"};
constexpr AcceptedImages kNoPalette{
    [](const PackedDib& image) { return IsGrayscaleDib(image) || image.BitCount() > 8; }, "ids_takesnopalette"};
constexpr AcceptedImages kGrayOrColor{
    [](const PackedDib& image) { return kNoPalette.test(image) && image.Kind() != PixelKind::Bgrx32; },
    "ids_takesgrayorcolor"};

PackedDib NonLocalMeans(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    return set[0] == 1 ? image : dulex_nlm(image, float(set[0]), float(set[0]), set[1] | 1, set[2] | 1, progress);
}

int Bm3dBlock(const EnhanceSettings& set)
{
    return int(std::bit_ceil(unsigned(set[1]) + 1));
}

int Bm3dSearch(const EnhanceSettings& set)
{
    return std::max(set[2], Bm3dBlock(set) + 1);
}

PackedDib Bm3d(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    return set[0] == 1 ? image : dulex_bm3d(image, float(set[0]), Bm3dBlock(set), Bm3dSearch(set), progress);
}

PackedDib Bilateral(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    return dulex_bilateral(image, set[0], set[1], progress);
}

PackedDib Equalize(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    return dulex_clahe(image, set[0], progress);
}

PackedDib UnsharpMask(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    return dulex_unsharp_mask(image, set[0], set[1], set[2], progress);
}

PackedDib CorrectLocally(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    return dulex_llc(image, 101 - set[0], progress);
}

PackedDib Smooth(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    const SmoothFilter filter = set.choice == 0 ? SmoothFilter::Recursive : SmoothFilter::NormalizedConvolution;
    return dulex_edgepreservingsmooth(image, filter, set[0], set[1], progress);
}

PackedDib EnhanceDetail(const PackedDib& image, const EnhanceSettings& set, Progress& progress)
{
    return dulex_detailenhance(image, set[0], set[1], progress);
}

int SmoothMargin(const EnhanceSettings& set)
{
    return 4 * set[0]; // less than a grey level comes from further away
}

} // namespace

EnhanceSettings EnhanceFilter::Defaults() const
{
    EnhanceSettings settings;
    for (const NumberField& field : sliders)
        settings.sliders += field.value;
    return settings;
}

std::span<const EnhanceFilter> EnhanceFilters()
{
    static const QList<NumberField> sigmas{{u"&Spatial Sigma:"_s, 0, 200, 60}, {u"&Range Sigma:"_s, 0, 100, 40}};
    // clang-format off
    static const EnhanceFilter filters[] = {
        {.name = "nlm", .command = 30263, .text = "ids_menunlm", .order = 200,
         .dialog = "IDD_NLM", .title = "Non Local Means", .stepKey = "ids_den", .accepted = kGrayOr24,
         .sliders = {{u"&Strength:"_s, 1, 20, 5}, {u"&Template Window:"_s, 1, 28, 7}, {u"Search &Window:"_s, 5, 84, 21}},
         .hasDefaultsButton = true,
         .run = NonLocalMeans, .margin = [](const EnhanceSettings& set) { return set[1] / 2 + set[2] / 2; }},
        {.name = "bm3d", .command = 31524, .text = "ids_menubm3d", .order = 210,
         .dialog = "IDD_NLM", .title = "BM3D", .stepKey = nullptr, .accepted = kGray,
         .sliders = {{u"&Strength:"_s, 1, 4, 1}, {u"&Template Window:"_s, 1, 16, 4}, {u"Search &Window:"_s, 4, 64, 16}},
         .hasDefaultsButton = true,
         .run = Bm3d, .margin = [](const EnhanceSettings& set) { return Bm3dBlock(set) + Bm3dSearch(set) / 2; }},
        {.name = "bilateral", .command = 30264, .text = "ids_menubilateral", .order = 220,
         .dialog = "IDD_BF", .title = "Bilateral Filter", .stepKey = "ids_den", .accepted = kNoPalette,
         .sliders = {{u"&Value domain:"_s, 1, 10, 5}, {u"&Space domain:"_s, 1, 100, 20}},
         .run = Bilateral, .margin = [](const EnhanceSettings& set) { return set[1] / 5 + 1; }},
        {.name = "smooth", .command = 30781, .text = "ids_menuedgesmooth", .order = 230,
         .dialog = "IDD_EDGEPRESERVINGSMOOTH", .title = "Edge Preserving Smooth", .stepKey = "ids_smooth",
         .accepted = kGrayOrColor, .sliders = sigmas, .choices = {u"R&ecursive"_s, u"&Normalized Convolution"_s},
         .run = Smooth, .margin = SmoothMargin},
        {.name = "unsharp", .command = 31403, .text = "ids_menuunsharpmask", .order = 300,
         .dialog = "IDD_UNSHARPMASK", .title = "Unsharp Mask", .stepKey = "ids_sharpen", .accepted = kNoPalette,
         .sliders = {{u"&Radius:"_s, 1, 5, 1}, {u"&Threshold:"_s, 1, 255, 5}, {u"&Amount:"_s, 1, 255, 1}},
         .run = UnsharpMask, .margin = [](const EnhanceSettings& set) { return 3 * set[0]; }},
        {.name = "detail", .command = 30782, .text = "ids_menudetailenhance", .order = 310,
         .dialog = "IDD_DETAILENHANCE", .title = "Detail Enhance", .stepKey = "ids_detailenhance",
         .accepted = kGrayOrColor, .sliders = sigmas,
         .run = EnhanceDetail, .margin = SmoothMargin},
        {.name = "clahe", .command = 31400, .text = "ids_menuclahe", .order = 320,
         .dialog = "IDD_CLAHE", .title = "Histogram Equalization", .stepKey = "ids_pdhistogram", .accepted = kGrayOr24,
         .sliders = {{u"&Strength:"_s, 1, 200, 10}},
         .run = Equalize},
        {.name = "llc", .command = 30955, .text = "ids_menullc", .order = 330,
         .dialog = "IDD_LLC", .title = "Local Color Correction", .stepKey = "ids_llc", .accepted = kGrayOr24,
         .sliders = {{u"&Strength:"_s, 1, 100, 50}},
         .run = CorrectLocally},
    };
    // clang-format on
    return filters;
}

const EnhanceFilter* FindEnhanceFilter(std::string_view name)
{
    const auto filter = std::ranges::find(EnhanceFilters(), name, &EnhanceFilter::name);
    return filter == EnhanceFilters().end() ? nullptr : &*filter;
}
