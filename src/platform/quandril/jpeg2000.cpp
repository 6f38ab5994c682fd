/*
 * Decodes JPEG 2000, as a file of boxes or as a bare code stream, into a packed DIB and encodes a
 * DIB as a file of boxes. OpenJPEG does the coding and reaches its bytes through MemoryFile, which
 * a Session connects to the library's stream. Reading checks the sizes after the header, decodes,
 * joins the planes into rows and then walks the boxes for EXIF, measurements and resolution.
 * Writing runs the other way: planes first, then the library, then a pass that rebuilds the boxes
 * with those extras.
 */
#include "base/parallel.h"
#include "platform/quandril/codec.h"

#include "base/bytes.h"
#include "base/memory.h"

#include <bit>
#include <cstring>
#include <openjpeg.h>

namespace {

// A file is a row of boxes: a length, a type, a content. Private data lies in boxes whose content begins with the 16
// bytes that name it.
constexpr uint32_t BoxType(const char (&name)[5])
{
    // Puts the first letter highest, as a big-endian read of the file does: "uuid" is 0x75756964.
    // The array of 5 admits just names of four letters with the closing zero.
    return uint32_t(name[0]) << 24 | uint32_t(name[1]) << 16 | uint32_t(name[2]) << 8 | uint32_t(name[3]);
}
constexpr QByteArrayView kExif("JpgTiffExif->JP2", 16);
constexpr QByteArrayView kBlob("\x4f\x1c\x8a\x52\xd3\x07\x4b\x6e\x9f\x21\x60\xb5\xe8\x3a\x7d\xc4", 16);
// The marker that opens a code stream and the size marker that has to follow it.
constexpr uint8_t kCodeStream[] = {0xFF, 0x4F, 0xFF, 0x51};
constexpr uint8_t kSignature[] = {0, 0, 0, 12, 'j', 'P', ' ', ' ', '\r', '\n', 0x87, '\n'};

template <size_t size> bool StartsWith(std::span<const uint8_t> bytes, const uint8_t (&start)[size])
{
    return bytes.size() > size && std::memcmp(bytes.data(), start, size) == 0;
}

// Calls action(type, content) for each box, up to the first that doesn't fit.
template <class Action> void ForEachBox(std::span<const uint8_t> bytes, Action action)
{
    // The longest header has 16 bytes, so the three reads below can't run past the end. A rest
    // shorter than that is passed over.
    while (bytes.size() >= 16) {
        ByteReader reader(bytes, ByteOrder::Big);
        uint64_t size = reader.Read<uint32_t>();
        const auto type = reader.Read<uint32_t>();
        // A length of 1 says that the true one follows the type in 64 bits; the position is then
        // 16 and not 8.
        if (size == 1) size = reader.Read<uint64_t>();
        if (size == 0) size = bytes.size(); // the last one
        // The length includes the header. Refusing one that is smaller keeps the subtraction below
        // from wrapping round and makes each round of the loop move forward.
        if (size < reader.Position() || size > bytes.size()) return;
        action(type, bytes.subspan(reader.Position(), size - reader.Position()));
        bytes = bytes.subspan(size);
    }
}

void AppendBox(ByteWriter& file, uint32_t type, QByteArrayView start, QByteArrayView rest)
{
    file.Write(uint32_t(8 + start.size() + rest.size()));
    file.Write(type);
    for (const QByteArrayView part : {start, rest})
        file.Append(SpanOf(part));
}

// Pixels per metre, as a fraction and a power of ten.
double ReadResolution(ByteReader& reader, int position)
{
    // The content holds numerator and denominator for the vertical, then for the horizontal, 2
    // bytes each, then an exponent byte for either. Position 1 thus reads at 4 and at 9. 28350 /
    // 10 with exponent 0 gives 2835.
    reader.Seek(size_t(position) * 4);
    const double numerator = reader.Read<uint16_t>(), denominator = reader.Read<uint16_t>();
    reader.Seek(size_t(8 + position));
    return denominator > 0 ? numerator / denominator * std::pow(10, reader.Read<int8_t>()) : 0;
}

void ReadBoxes(std::span<const uint8_t> bytes, Codec::Decoded& decoded)
{
    // The picture must be in decoded already, since a resolution is stored in it at once. Boxes of
    // type "jp2h" and "res " hold further boxes and are walked in turn; losses.metadata adds up
    // over all levels.
    ForEachBox(bytes, [&](uint32_t type, std::span<const uint8_t> content) {
        const QByteArrayView view(content.data(), qsizetype(content.size()));
        if (type == BoxType("jp2h") || type == BoxType("res ")) ReadBoxes(content, decoded);
        if (type == BoxType("uuid") && view.startsWith(kExif)) decoded.exif = view.sliced(16).toByteArray();
        if (type == BoxType("uuid") && view.startsWith(kBlob)) decoded.blob = view.sliced(16).toByteArray();
        const bool isForeignUuid = type == BoxType("uuid") && !view.startsWith(kExif) && !view.startsWith(kBlob);
        decoded.losses.metadata |= isForeignUuid || type == BoxType("xml ") || type == BoxType("asoc");
        // Four numbers of 2 bytes and two exponents make 10.
        if (type == BoxType("resc") && content.size() >= 10) {
            ByteReader reader(content, ByteOrder::Big);
            const double y = ReadResolution(reader, 0), x = ReadResolution(reader, 1);
            // Exponents go up to 127, so the limit keeps the rounded values within an int.
            if (std::max(x, y) < 1e9) decoded.image.SetResolution(int(std::lround(x)), int(std::lround(y)));
        }
    });
}

// What the library reads from and writes to.
struct MemoryFile {
    // Empty when writing, and Seek tells the two uses apart by that.
    std::span<const uint8_t> source;
    QByteArray written;
    size_t position = 0;

    static MemoryFile& Of(void* file) { return *static_cast<MemoryFile*>(file); }
    static OPJ_SIZE_T Read(void* out, OPJ_SIZE_T count, void* data)
    {
        MemoryFile& file = Of(data);
        // Seek lets position go no further than the size, so the difference can't wrap.
        count = std::min(count, file.source.size() - file.position);
        if (count == 0) return OPJ_SIZE_T(-1); // the end
        std::memcpy(out, file.source.data() + file.position, count);
        file.position += count;
        return count;
    }
    static OPJ_SIZE_T Write(void* bytes, OPJ_SIZE_T count, void* data)
    {
        MemoryFile& file = Of(data);
        // Overwrites from position on and lengthens the file where needed: 10 bytes at 95 of a
        // file of 100 make it 105. The library can thus go back and fill in a length that it
        // didn't know before.
        file.written.replace(qsizetype(file.position), qsizetype(count), static_cast<const char*>(bytes),
                             qsizetype(count));
        file.position += count;
        return count;
    }
    static OPJ_BOOL Seek(OPJ_OFF_T position, void* data)
    {
        MemoryFile& file = Of(data);
        const bool isReading = !file.source.empty();
        if (position < 0 || (isReading && size_t(position) > file.source.size())) return OPJ_FALSE;
        // A gap is filled with zeros, so Write finds position within the file or at its end.
        if (!isReading) file.written.resize(std::max<qsizetype>(file.written.size(), position), '\0');
        file.position = size_t(position);
        return OPJ_TRUE;
    }
    static OPJ_OFF_T Skip(OPJ_OFF_T count, void* data)
    {
        return Seek(OPJ_OFF_T(Of(data).position) + count, data) ? count : -1;
    }
};

template <auto destroy> struct Destroy {
    template <class Object> void operator()(Object* object) const { destroy(object); }
};
using Components = std::unique_ptr<opj_image_t, Destroy<opj_image_destroy>>;

// The library's side of one file.
struct Session {
    // Takes over newCodec, also when the stream can't be created.
    Session(opj_codec_t* newCodec, bool reads, std::span<const uint8_t> source = {})
        : file{source, {}}, codec(newCodec), stream(opj_stream_create(1 << 20, reads))
    {
        if (!codec || !stream) throw std::bad_alloc();
        opj_stream_set_user_data(stream.get(), &file, nullptr);
        opj_stream_set_user_data_length(stream.get(), source.size());
        opj_stream_set_read_function(stream.get(), MemoryFile::Read);
        opj_stream_set_write_function(stream.get(), MemoryFile::Write);
        opj_stream_set_seek_function(stream.get(), MemoryFile::Seek);
        opj_stream_set_skip_function(stream.get(), MemoryFile::Skip);
        // Messages pile up in error until Check puts them in the exception.
        opj_set_error_handler(
            codec.get(), [](const char* text, void* data) { *static_cast<QByteArray*>(data) += text; }, &error);
    }
    Session(const Session&) = delete;

    void UseAllCores(int64_t size) const // to be called once the codec is set up
    {
        constexpr int64_t kWorthIt = 256 << 10; // starting threads takes longer than a small picture
        // Decode passes the size of the file, Encode that of the pixels.
        if (size > kWorthIt) opj_codec_set_threads(codec.get(), opj_get_num_cpus());
    }

    void Check(bool succeeded) const
    {
        if (!succeeded) ThrowDamaged(QString::fromLatin1(error.trimmed()));
    }

    // file and error come before codec and stream, which hold their addresses, and so are
    // destroyed after them.
    MemoryFile file;
    QByteArray error;
    std::unique_ptr<opj_codec_t, Destroy<opj_destroy_codec>> codec;
    std::unique_ptr<opj_stream_t, Destroy<opj_stream_destroy>> stream;
};

// One component of a decoded picture. It may be stored at a lower resolution, with another precision, and signed.
class Plane {
public:
    // Steps are relative to the first component: a dx of 2 beside 1 means that one number serves
    // two columns. The inner max prevents a division by 0, the outer one a step of 0. A signed
    // component of 8 bits gets an offset of 128, which moves -128..127 to 0..255.
    Plane(const opj_image_comp_t& component, const opj_image_comp_t& first, int newMax)
        : m_data(component.data), m_width(component.w), m_height(component.h),
          m_xStep(std::max(1u, component.dx / std::max(1u, first.dx))),
          m_yStep(std::max(1u, component.dy / std::max(1u, first.dy))), m_max((int64_t(1) << component.prec) - 1),
          m_newMax(newMax), m_offset(component.sgnd ? int64_t(1) << (component.prec - 1) : 0)
    {
        // ReadRow takes 1 off both sides, which would wrap at 0.
        if (!m_data || m_width == 0 || m_height == 0) ThrowDamaged();
    }

    // Every step-th number of the row is set.
    void ReadRow(uint32_t y, int width, uint16_t* row, int step) const
    {
        // A coarser component may end early; its last row and column are then repeated.
        const int32_t* in = m_data + int64_t(std::min(y / m_yStep, m_height - 1)) * m_width;
        for (uint32_t x = 0; x < uint32_t(width); ++x, row += step) {
            const uint32_t column = m_xStep == 1 ? x : x / m_xStep;
            // Decoding can overshoot the range, so values are clamped before they are scaled: 8 of
            // a 4-bit component beside an 8-bit first one becomes 8 * 255 / 15 = 136.
            const int64_t value = std::clamp<int64_t>(in[std::min(column, m_width - 1)] + m_offset, 0, m_max);
            *row = uint16_t(m_max == m_newMax ? value : value * m_newMax / m_max);
        }
    }

private:
    const int32_t* m_data;
    uint32_t m_width, m_height, m_xStep, m_yStep;
    int64_t m_max, m_newMax, m_offset;
};

void YccToRgb(uint16_t* pixels, int width, int channels, int maxValue)
{
    // For 8 bits the middle is 128. With y 100, blue 128 and red 228 the result is 240, 29, 100.
    // The three inputs are read before the first output goes over them, and a fourth channel is
    // left alone.
    const float middle = float(maxValue / 2 + 1);
    const auto level = [maxValue](float value) { return uint16_t(std::clamp(value + 0.5f, 0.0f, float(maxValue))); };
    for (int x = 0; x < width; ++x, pixels += channels) {
        const float y = pixels[0], blue = pixels[1] - middle, red = pixels[2] - middle;
        pixels[0] = level(y + 1.402f * red);
        pixels[1] = level(y - 0.344136f * blue - 0.714136f * red);
        pixels[2] = level(y + 1.772f * blue);
    }
}

Codec::Decoded ToPicture(const opj_image_t& source)
{
    const std::span components(source.comps, source.numcomps);
    const auto& first = components[0];
    const int colors = components.size() < 3 ? 1 : 3;
    // Only the component right behind the colours can be alpha; others are left out and reported
    // as moreChannels.
    const bool hasAlpha = int(components.size()) > colors && components[size_t(colors)].alpha;
    const int channels = colors + hasAlpha;
    // Deeper samples are scaled down to 16 bits by Plane.
    const int bits = int(std::min(first.prec, 16u));
    const int maxValue = (1 << bits) - 1;
    // A second component coarser than the first is taken for chroma even if the file doesn't name
    // the colour space.
    const bool isYcc = colors == 3 && (source.color_space == OPJ_CLRSPC_SYCC || components[1].dx > first.dx);

    std::vector<Plane> planes;
    for (int i = 0; i < channels; ++i)
        planes.emplace_back(components[size_t(i)], first, maxValue);
    PackedDib image(int(first.w), int(first.h), BitCountFor(channels, bits));
    const auto rows = EditRows<uint8_t>(image);
    // Each band has a row buffer of its own and writes just its own rows, so bands can run at the
    // same time.
    ForEachBand(image.Height(), image.Stride(), [&](int64_t begin, int64_t end) {
        std::vector<uint16_t> row(size_t(image.Width()) * size_t(channels));
        for (int64_t y = begin; y < end; ++y) {
            for (int i = 0; i < channels; ++i)
                planes[size_t(i)].ReadRow(uint32_t(y), image.Width(), &row[size_t(i)], channels);
            if (isYcc) YccToRgb(row.data(), image.Width(), channels, maxValue);
            StoreSamples(row.data(), channels, maxValue, image.Width(), image.BitCount(), rows[y]);
        }
    });
    const auto isScaled = [newMax = uint64_t(SampleMax(image.BitCount()))](const opj_image_comp_t& component) {
        // 12 bits give 4095; beside a maximum of 65535 that counts as scaled.
        return component.sgnd || (uint64_t(1) << component.prec) - 1 != newMax;
    };
    return {.image = std::move(image),
            .losses = {.moreChannels = int(components.size()) > channels,
                       .scaled = std::ranges::any_of(components.first(size_t(colors)), isScaled),
                       .converted = hasAlpha || isYcc,
                       .metadata = source.icc_profile_len > 0}};
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress*)
{
    const bool isBare = StartsWith(bytes, kCodeStream);
    Session session(opj_create_decompress(isBare ? OPJ_CODEC_J2K : OPJ_CODEC_JP2), true, bytes);
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    session.Check(opj_setup_decoder(session.codec.get(), &parameters));
    session.UseAllCores(int64_t(bytes.size()));

    opj_image_t* header = nullptr;
    const bool isRead = opj_read_header(session.stream.get(), session.codec.get(), &header);
    // Takes ownership before anything can throw, also of a header from a failed read.
    const Components image(header);
    session.Check(isRead && image && image->numcomps > 0);
    if (image->color_space == OPJ_CLRSPC_CMYK || image->color_space == OPJ_CLRSPC_EYCC)
        ThrowUnsupported(image->color_space == OPJ_CLRSPC_CMYK ? QStringLiteral("JPEG 2000, CMYK")
                                                               : QStringLiteral("JPEG 2000, e-YCC"));
    // The corners are unsigned 32-bit numbers; in 64 bits a negative difference stays negative and
    // doesn't wrap.
    const int64_t width = int64_t(image->x1) - image->x0, height = int64_t(image->y1) - image->y0;
    // Has to come before opj_decode, where the library takes the memory. Three components count as
    // 3 * 32 + 48 = 144 bits a pixel.
    CheckPictureSize(width, height, 32 * int(image->numcomps) + 48); // the library keeps 32 bits for every sample
    CheckPixelsPerByte(width, height, bytes.size());
    session.Check(opj_decode(session.codec.get(), session.stream.get(), image.get()) &&
                  opj_end_decompress(session.codec.get(), session.stream.get()));

    Codec::Decoded decoded = ToPicture(*image);
    if (!isBare) ReadBoxes(bytes, decoded);
    return decoded;
}

Components ToComponents(const PackedDib& image)
{
    const bool isDeep = IsDeep(image);
    const int channels = image.BitCount() < 24 ? 1 : 3;
    const auto width = uint32_t(image.Width()), height = uint32_t(image.Height());
    CheckMemory(int64_t(width) * height * channels * 8); // the library keeps 32 bits for every sample, twice
    opj_image_cmptparm_t parameters[3]{};
    for (auto& parameter : parameters) {
        parameter.dx = parameter.dy = 1;
        parameter.w = width;
        parameter.h = height;
        // 8 and 16 bits stay as they are, 24 / 3 gives 8 and 48 / 3 gives 16.
        parameter.prec = uint32_t(image.BitCount() / channels);
    }
    Components result(
        opj_image_create(uint32_t(channels), parameters, channels == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB));
    if (!result) throw std::bad_alloc();
    // The library leaves the image's extent at 0 on creation.
    result->x1 = width;
    result->y1 = height;
    ForEachBand(height, int64_t(width) * channels * 4, [&](int64_t begin, int64_t end) {
        for (int64_t y = begin; y < end; ++y)
            for (int i = 0; i < channels; ++i) {
                const uint8_t* row = image.Row(int(y));
                const auto* deepRow = reinterpret_cast<const uint16_t*>(row);
                // The DIB has blue first, the components red first: with three channels, i = 0
                // goes to component 2.
                int32_t* out = result->comps[channels - 1 - i].data + y * width;
                for (uint32_t x = 0; x < width; ++x)
                    out[x] = isDeep ? deepRow[x * uint32_t(channels) + uint32_t(i)]
                                    : row[x * uint32_t(channels) + uint32_t(i)];
            }
    });
    return result;
}

opj_cparameters_t ParametersFor(const PackedDib& image, const SaveOptions& options)
{
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    const auto shortSide = unsigned(std::min(image.Width(), image.Height()));
    // Each further resolution halves the sides, and the library refuses more than the picture can
    // bear. A short side of 20 allows 5, one of 1 just 1.
    parameters.numresolution = std::min(parameters.numresolution, int(std::bit_width(shortSide)));
    parameters.tcp_mct = image.BitCount() >= 24;
    parameters.tcp_numlayers = 1;
    if (options.lossless) {
        // With the rates left at 0 by the defaults, nothing is cut off.
        parameters.cp_disto_alloc = 1;
    } else {
        parameters.irreversible = 1;
        parameters.cp_fixed_quality = 1;
        // In decibels. They rise with the quality as those of JPEG do: slowly at first, steeply in the end.
        parameters.tcp_distoratio[0] = 30 + 20 * std::pow(float(options.quality) / 100, 4.0f);
    }
    return parameters;
}

// The largest fraction of 16 bits and a power of ten.
QByteArray ResolutionBox(const PackedDib& image)
{
    const int y = image.Header().biYPelsPerMeter, x = image.Header().biXPelsPerMeter;
    if (x <= 0 || y <= 0) return {};
    ByteWriter content(ByteOrder::Big), inner(ByteOrder::Big), outer(ByteOrder::Big);
    int exponents[2] = {0, 0};
    for (int i = 0; i < 2; ++i) {
        double value = i == 0 ? y : x;
        // 100000 becomes 10000 with an exponent of 1.
        for (; value > 65535; value /= 10)
            ++exponents[i];
        content.Write(uint16_t(std::lround(value)));
        content.Write(uint16_t(1));
    }
    // Both exponents follow both fractions, in the order that ReadResolution expects.
    for (const int exponent : exponents)
        content.Write(int8_t(exponent));
    AppendBox(inner, BoxType("resc"), content.Bytes(), {});
    AppendBox(outer, BoxType("res "), inner.Bytes(), {});
    return outer.Bytes();
}

// Adds what the library doesn't write.
QByteArray WithExtras(const QByteArray& file, const PackedDib& image, const Codec::Extras& extras)
{
    // AppendBox writes lengths of 32 bits.
    if (file.size() > std::numeric_limits<uint32_t>::max()) throw Failure("ids_toobigforformat");
    ByteWriter result(ByteOrder::Big);
    // The boxes are written anew because the resolution goes inside "jp2h", whose length then
    // grows.
    ForEachBox(SpanOf(file), [&](uint32_t type, std::span<const uint8_t> content) {
        const QByteArrayView view(content.data(), qsizetype(content.size()));
        AppendBox(result, type, view, type == BoxType("jp2h") ? ResolutionBox(image) : QByteArray());
    });
    if (!extras.exif.isEmpty()) AppendBox(result, BoxType("uuid"), kExif, extras.exif);
    if (!extras.blob.isEmpty()) AppendBox(result, BoxType("uuid"), kBlob, extras.blob);
    return result.Bytes();
}

QByteArray Encode(const PackedDib& original, const Codec::Extras& extras, const SaveOptions& options)
{
    const bool isGray = original.Kind() == PixelKind::Gray16 || IsGrayscaleDib(original);
    // Grey and 48-bit pictures go to the library as they are; the rest becomes 24-bit.
    const PackedDib image = isGray || original.Kind() == PixelKind::Bgr48 ? original : ExpandDibTo24(original);
    Session session(opj_create_compress(OPJ_CODEC_JP2), false);
    opj_cparameters_t parameters = ParametersFor(image, options);
    const Components components = ToComponents(image);
    opj_codec_t* codec = session.codec.get();
    opj_stream_t* stream = session.stream.get();
    session.Check(opj_setup_encoder(codec, &parameters, components.get()));
    session.UseAllCores(int64_t(image.Bytes().size()));
    session.Check(opj_start_compress(codec, components.get(), stream) && opj_encode(codec, stream) &&
                  opj_end_compress(codec, stream));
    session.stream.reset(); // brings out the last bytes
    return WithExtras(session.file.written, image, extras);
}

bool Matches(std::span<const uint8_t> bytes)
{
    return StartsWith(bytes, kSignature) || StartsWith(bytes, kCodeStream);
}

} // namespace

const Codec Jpeg2000Codec = {Matches, Decode, Encode};
