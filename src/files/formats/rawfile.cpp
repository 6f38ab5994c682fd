/*
 * Writes the samples of a grey picture behind a header that the user lays out, and keeps that
 * layout with two switches in the settings. WriteRawFile builds the file in memory, first the
 * fields by AddHeader, then the rows by AddRows, and passes the bytes to ReplaceFile in one go.
 * The layout is stored as JSON with a digest; when it can't be read, files get no header.
 */
#include "files/formats/rawfile.h"

#include "base/bytes.h"
#include "base/files.h"
#include "base/json.h"
#include "base/memory.h"
#include "files/formats/capturedata.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "platform/quandril/codec.h"

namespace {
// These are positions in kKinds, so a new field must take the same place in both lists.
enum Kind : uint8_t { Width, Height, Bayer, BitDepth, Exposure, Gain };

// The first name of each row is what the settings store. After a renaming, older layouts no longer
// find their field.
const std::vector<RawHeaderKind> kKinds = {
    {"Width", "ids_width", {0, 2, 4}}, {"Height", "ids_height", {0, 2, 4}},
    {"Bayer", "ids_bayer", {0, 4}},    {"Bitdepth", "ids_bitdepth", {0, 1, 2, 4}},
    {"ExpoTime", "ids_expti", {0, 4}}, {"ExpoGain", "ids_gain", {0, 2, 4}},
};

constexpr IntSetting kStretch{"Settings", "RawStretch", 1, 0, 1};
constexpr IntSetting kBigEndian{"Settings", "RawByteOrder", 0, 0, 1};
const QString kSection = QStringLiteral("Settings"), kLayout = QStringLiteral("traw");

// The Bayer pattern as it stands in the file, which begins with the bottom row.
QByteArray BayerLetters(const PackedDib& image, std::optional<MosaicPattern> mosaic)
{
    // Four letters even without a mosaic, so that the fields behind this one keep their place.
    if (!mosaic || size_t(*mosaic) >= std::size(kFitsPatterns)) return "YYYY";
    const QByteArray fromTop = kFitsPatterns[size_t(*mosaic)];
    // With an even height the bottom row is the second of the pattern, so its pairs change places:
    // RGGB becomes GBRG. With an odd height the bottom row has the phase of the top one.
    return image.Height() % 2 == 0 ? fromTop.mid(2) + fromTop.first(2) : fromTop;
}

Json RawHeaderEntryToJson(const RawHeaderEntry& entry)
{
    return Json::Object({{"b", entry.size}, {"e", kKinds[entry.kind < kKinds.size() ? entry.kind : 0].name}});
}

std::vector<RawHeaderEntry> RawHeaderEntriesFromJson(const Json& json)
{
    std::vector<RawHeaderEntry> header;
    for (const Json& entry : json.Items()) {
        // An unknown name counts as the first kind, Width. The size is taken unchecked;
        // WriteIntField skips one that it doesn't know.
        const auto kind = std::ranges::find(kKinds, entry["e"].ToString().toStdString(), &RawHeaderKind::name);
        header.push_back({uint8_t(kind == kKinds.end() ? 0 : kind - kKinds.begin()), uint8_t(entry["b"].ToInt())});
    }
    return header;
}

void WriteIntField(ByteWriter& file, int size, uint32_t value)
{
    // A size other than 1, 2 or 4 writes nothing, so 0 leaves a field out. High bits are cut off:
    // 70000 in two bytes becomes 4464.
    if (size == 1) file.Write(uint8_t(value));
    if (size == 2) file.Write(uint16_t(value));
    if (size == 4) file.Write(value);
}

void AddHeader(ByteWriter& file, const PackedDib& image, const CaptureInfo& capture, const RawHeader& header)
{
    for (const auto [kind, size] : header) {
        if ((kind == Bayer || kind == Exposure) && size != 4) continue;
        switch (kind) {
        case Width:
            WriteIntField(file, size, uint32_t(image.Width()));
            break;
        case Height:
            WriteIntField(file, size, uint32_t(image.Height()));
            break;
        case Bayer:
            file.Append(SpanOf(BayerLetters(image, capture.mosaic)));
            break;
        case BitDepth:
            WriteIntField(file, size, uint32_t(image.BitCount()));
            break;
        case Exposure:
            WriteIntField(file, size, uint32_t(capture.exposureNumerator));
            break;
        case Gain:
            WriteIntField(file, size, uint32_t(capture.gain));
            break;
        }
    }
}

template <class Sample> void AddRows(ByteWriter& file, const PackedDib& image, int shift, bool swapped)
{
    const auto rows = ReadRows<Sample>(image);
    std::vector<Sample> line(size_t(image.Width()));
    // Bottom row first, which BayerLetters relies on. Just the width is copied, so the padding of
    // the rows stays out of the file.
    for (int64_t y = image.Height() - 1; y >= 0; --y) {
        std::transform(rows[y], rows[y] + image.Width(), line.begin(), [=](Sample sample) {
            const auto value = Sample(sample << shift);
            // The samples are appended as plain bytes, so the swap must be done here. 0x1234
            // becomes 0x3412.
            return swapped ? Sample(value << 8 | value >> 8) : value;
        });
        file.Append({reinterpret_cast<const uint8_t*>(line.data()), line.size() * sizeof(Sample)});
    }
}
} // namespace

std::span<const RawHeaderKind> RawHeaderKinds()
{
    return kKinds;
}

QByteArray BuildRawHeaderBlock(const RawHeader& header)
{
    return WriteDigestedJson(Json::Array(header, RawHeaderEntryToJson));
}

std::vector<RawHeaderEntry> ParseRawSizePresets(const QByteArray& block)
{
    try {
        return RawHeaderEntriesFromJson(ReadDigestedJson(block));
    } catch (const Failure&) { // the default layout applies
        return {};
    }
}

void LoadRawFileOptions(const Profile& profile, SaveOptions& options)
{
    options.zeroPadding = profile.Get(kStretch);
    options.bigEndian = profile.Get(kBigEndian);
    const auto header = ParseRawSizePresets(profile.GetProfileBinary(kSection, kLayout));
    options.rawHeader = kNoRawHeader;
    // A layout with another number of entries is dropped as a whole, as is the empty one of a
    // damaged block.
    if (header.size() == options.rawHeader.size()) std::ranges::copy(header, options.rawHeader.begin());
}

void StoreRawFileOptions(Profile& profile, const SaveOptions& options)
{
    profile.Set(kStretch, options.zeroPadding);
    profile.Set(kBigEndian, options.bigEndian);
    profile.WriteProfileBinary(kSection, kLayout, BuildRawHeaderBlock(options.rawHeader));
}

void WriteRawFile(const QString& path, const PackedDib& image, const CaptureInfo& capture, const SaveOptions& options,
                  Progress* progress)
{
    ForFile(path, [&] {
        const bool deep = image.Kind() == PixelKind::Gray16;
        if (!deep && !IsGrayscaleDib(image)) throw Failure("ids_unsupportformat");
        // Asked before the writer grows, as it will hold the samples a second time.
        CheckMemory(int64_t(image.Bytes().size()));
        ByteWriter file(options.bigEndian ? ByteOrder::Big : ByteOrder::Little);
        AddHeader(file, image, capture, options.rawHeader);
        // Stretching moves the samples to the top of their 16 bits: with 10 bits the shift is 6,
        // and 1023 becomes 65472. Samples of one byte need neither shift nor swap.
        if (deep)
            AddRows<uint16_t>(file, image, options.zeroPadding ? 16 - image.BitCount() : 0, options.bigEndian);
        else
            AddRows<uint8_t>(file, image, 0, false);
        ReplaceFile(path, file.Bytes(), progress);
    });
}
