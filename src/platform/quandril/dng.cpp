#include "platform/quandril/cameraraw.h"
#include "platform/quandril/tiff.h"

#include <tiff.h>

namespace {

constexpr char kModel[] = "Orvalen"; // by it the program knows its own files, whose samples it takes as they are
constexpr uint16_t kLinearRaw = 34892, kDaylight = 21;

// From the eye's colours (CIE XYZ) to those of sRGB, in ten-thousandths.
const std::vector<int32_t> kColorMatrix = {32405, -15371, -4985, -9693, 18760, 416, 556, -2040, 10572};

// The picture is kept as it shows, with the tones of a screen. This table tells other programs how much light each
// value stands for.
std::vector<uint16_t> LightTable(size_t values)
{
    std::vector<uint16_t> table(values);
    for (size_t i = 0; i < values; ++i) {
        const double tone = double(i) / double(values - 1);
        const double light = tone <= 0.04045 ? tone / 12.92 : std::pow((tone + 0.055) / 1.055, 2.4);
        table[i] = uint16_t(std::lround(light * 65535));
    }
    return table;
}

std::vector<TiffEntry> DngEntries(const PackedDib& image)
{
    const bool isGray = image.Kind() == PixelKind::Gray16 || image.BitCount() == 8;
    std::vector<TiffEntry> entries = {
        TiffNumbers<uint8_t>(TIFFTAG_DNGVERSION, TiffType::Byte, {1, 4, 0, 0}),
        TiffNumbers<uint8_t>(TIFFTAG_DNGBACKWARDVERSION, TiffType::Byte, {1, 1, 0, 0}),
        TiffText(TIFFTAG_UNIQUECAMERAMODEL, QString::fromLatin1(kModel)),
        TiffShorts(TIFFTAG_PHOTOMETRIC, {kLinearRaw}),
        TiffShorts(TIFFTAG_LINEARIZATIONTABLE, LightTable(HasDeepSamples(image) ? 65536 : 256)),
        TiffLongs(TIFFTAG_WHITELEVEL, std::vector<uint32_t>(isGray ? 1 : 3, 65535)),
    };
    if (isGray) return entries;
    std::vector<int32_t> matrix;
    for (const int32_t factor : kColorMatrix)
        matrix.insert(matrix.end(), {factor, 10000});
    entries.push_back(TiffNumbers(TIFFTAG_COLORMATRIX1, TiffType::SignedRational, matrix));
    entries.push_back(TiffShorts(TIFFTAG_CALIBRATIONILLUMINANT1, {kDaylight}));
    entries.push_back(TiffRationals(TIFFTAG_ASSHOTNEUTRAL, {1, 1, 1, 1, 1, 1}));
    return entries;
}

bool Matches(std::span<const uint8_t> bytes)
{
    return !TiffStructure(ViewOf(bytes)).First().Bytes(TIFFTAG_DNGVERSION).isEmpty();
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress* progress)
{
    const QString model = TiffStructure(ViewOf(bytes)).First().Text(TIFFTAG_UNIQUECAMERAMODEL);
    return model == QLatin1String(kModel) ? ReadTiff(bytes, progress) : ReadCameraRaw(bytes, progress);
}

QByteArray Encode(const PackedDib& original, const Codec::Extras& extras, const SaveOptions&)
{
    const bool isPalette = PaletteEntries(original.BitCount()) > 0;
    const PackedDib image =
        isPalette && (original.BitCount() < 8 || !HasGrayPalette(original)) ? ToBgr24(original) : original;
    return WriteTiff(image, extras, TiffCompression::None, DngEntries(image));
}

} // namespace

const Codec DngCodec = {Matches, Decode, Encode};
