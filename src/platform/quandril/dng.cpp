#include "platform/quandril/cameraraw.h"
#include "platform/quandril/tiff.h"

#include <tiff.h>

namespace {

constexpr char kModel[] = "Orvalen"; // by it the program knows its own files, whose samples it takes as they are
constexpr uint16_t kLinearRaw = 34892, kDaylight = 21;

// From CIE XYZ to sRGB, in ten-thousandths.
const std::vector<int32_t> kColorMatrix = {32405, -15371, -4985, -9693, 18760, 416, 556, -2040, 10572};

// Of the samples.
uint32_t WhiteOf(const PackedDib& image, const Codec::Extras& extras)
{
    return IsDeep(image) ? (1u << extras.usedBits) - 1 : 255;
}

// The samples are stored with the gamma of sRGB. This table tells other programs their linear values.
std::vector<uint16_t> LinearizationTable(uint32_t white)
{
    std::vector<uint16_t> table(white + 1);
    for (size_t i = 0; i < table.size(); ++i) {
        const double encoded = double(i) / white;
        const double linear = encoded <= 0.04045 ? encoded / 12.92 : std::pow((encoded + 0.055) / 1.055, 2.4);
        table[i] = uint16_t(std::lround(linear * 65535));
    }
    return table;
}

std::vector<TiffEntry> CommonEntries()
{
    return {TiffNumbers<uint8_t>(TIFFTAG_DNGVERSION, TiffType::Byte, {1, 4, 0, 0}),
            TiffNumbers<uint8_t>(TIFFTAG_DNGBACKWARDVERSION, TiffType::Byte, {1, 1, 0, 0}),
            TiffText(TIFFTAG_UNIQUECAMERAMODEL, QString::fromLatin1(kModel))};
}

std::vector<TiffEntry> ColorEntries()
{
    std::vector<int32_t> matrix;
    for (const int32_t factor : kColorMatrix)
        matrix.insert(matrix.end(), {factor, 10000});
    return {TiffNumbers(TIFFTAG_COLORMATRIX1, TiffType::SignedRational, matrix),
            TiffShorts(TIFFTAG_CALIBRATIONILLUMINANT1, {kDaylight}),
            TiffRationals(TIFFTAG_ASSHOTNEUTRAL, {1, 1, 1, 1, 1, 1})};
}

std::vector<TiffEntry> DngEntries(const PackedDib& image, const Codec::Extras& extras)
{
    const bool isGray = image.Kind() == PixelKind::Gray16 || image.BitCount() == 8;
    const uint32_t white = extras.raw ? WhiteOf(image, extras) : 65535; // the table has 16 bits for all
    std::vector<TiffEntry> entries = CommonEntries();
    entries.push_back(TiffShorts(TIFFTAG_PHOTOMETRIC, {kLinearRaw}));
    entries.push_back(TiffLongs(TIFFTAG_WHITELEVEL, std::vector<uint32_t>(isGray ? 1 : 3, white)));
    if (!extras.raw)
        entries.push_back(TiffShorts(TIFFTAG_LINEARIZATIONTABLE, LinearizationTable(WhiteOf(image, extras))));
    if (!isGray) std::ranges::copy(ColorEntries(), std::back_inserter(entries));
    return entries;
}

// ---- Bayer mosaics: their samples are linear

// By their MosaicPattern: 0 is red, 1 green, 2 blue.
constexpr uint8_t kCfaPatterns[][4] = {{0, 1, 1, 2}, {1, 0, 2, 1}, {1, 2, 0, 1}, {2, 1, 1, 0}};

bool IsMosaic(const PackedDib& image, std::optional<MosaicPattern> mosaic)
{
    return mosaic && size_t(*mosaic) < std::size(kCfaPatterns) &&
           (image.Kind() == PixelKind::Gray16 || image.BitCount() == 8);
}

std::vector<TiffEntry> MosaicEntries(const PackedDib& image, const Codec::Extras& extras)
{
    const auto& filters = kCfaPatterns[size_t(*extras.mosaic)];
    std::vector<TiffEntry> entries = CommonEntries();
    entries.insert(entries.end(),
                   {TiffShorts(TIFFTAG_PHOTOMETRIC, {PHOTOMETRIC_CFA}), TiffShorts(TIFFTAG_CFAREPEATPATTERNDIM, {2, 2}),
                    TiffNumbers<uint8_t>(TIFFTAG_CFAPATTERN, TiffType::Byte, {std::begin(filters), std::end(filters)}),
                    TiffLongs(TIFFTAG_WHITELEVEL, {WhiteOf(image, extras)})});
    std::ranges::copy(ColorEntries(), std::back_inserter(entries));
    return entries;
}

std::optional<MosaicPattern> MosaicOf(const TiffDirectory& directory)
{
    if (directory.Number(TIFFTAG_PHOTOMETRIC) != PHOTOMETRIC_CFA) return std::nullopt;
    const QByteArray stored = directory.Bytes(TIFFTAG_CFAPATTERN);
    const auto row = std::ranges::find_if(
        kCfaPatterns, [&](const auto& filters) { return std::ranges::equal(filters, SpanOf(stored)); });
    if (row == std::end(kCfaPatterns)) ThrowDamaged();
    return MosaicPattern(row - kCfaPatterns);
}

bool Matches(std::span<const uint8_t> bytes)
{
    return !TiffStructure(ViewOf(bytes)).First().Bytes(TIFFTAG_DNGVERSION).isEmpty();
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress* progress)
{
    const TiffDirectory first = TiffStructure(ViewOf(bytes)).First();
    if (first.Text(TIFFTAG_UNIQUECAMERAMODEL) != QLatin1String(kModel)) return ReadCameraRaw(bytes, progress);
    const std::optional<MosaicPattern> mosaic = MosaicOf(first);
    Codec::Decoded decoded = TiffCodec.decode(bytes, progress);
    if (IsMosaic(decoded.image, mosaic)) decoded.mosaic = mosaic;
    return decoded;
}

QByteArray Encode(const PackedDib& original, const Codec::Extras& extras, const SaveOptions&)
{
    if (IsMosaic(original, extras.mosaic))
        return WriteTiff(original, extras, TiffCompression::None, MosaicEntries(original, extras));
    const bool isPalette = PaletteEntries(original.BitCount()) > 0;
    const PackedDib image =
        isPalette && (original.BitCount() < 8 || !HasGrayPalette(original)) ? ExpandDibTo24(original) : original;
    return WriteTiff(image, extras, TiffCompression::None, DngEntries(image, extras));
}

} // namespace

const Codec DngCodec = {Matches, Decode, Encode};
