#include "base/parallel.h"
#include "platform/quandril/codec.h"

#include <bit>
#include <cstring>

namespace {

// The header and, in the plain kinds, the pixels too are tokens in a text with comments.
class Tokenizer {
public:
    explicit Tokenizer(std::span<const uint8_t> bytes) : m_left(bytes) {}

    QByteArrayView Next()
    {
        SkipSpace();
        const auto end = std::ranges::find_if(m_left, [](uint8_t byte) { return byte == '#' || IsSpace(byte); });
        const QByteArrayView token(m_left.data(), end - m_left.begin());
        m_left = m_left.subspan(size_t(token.size()));
        return token;
    }
    int NextNumber(int maxValue)
    {
        bool isNumber = false;
        const int number = Next().toInt(&isNumber);
        if (!isNumber || number < 0 || number > maxValue) ThrowDamaged();
        return number;
    }
    int NextDigit() // they needn't stand apart
    {
        SkipSpace();
        if (m_left.empty()) ThrowDamaged();
        const int digit = m_left.front() - '0';
        m_left = m_left.subspan(1);
        return digit;
    }
    std::span<const uint8_t> Left() const { return m_left; }

private:
    static bool IsSpace(uint8_t byte) { return byte == ' ' || (byte >= '\t' && byte <= '\r'); }
    void SkipSpace()
    {
        bool isComment = false;
        const auto end = std::ranges::find_if(m_left, [&](uint8_t byte) {
            isComment = byte == '#' || (isComment && byte != '\n');
            return !isComment && !IsSpace(byte);
        });
        m_left = m_left.subspan(size_t(end - m_left.begin()));
    }

    std::span<const uint8_t> m_left;
};

struct Header {
    int width = 0, height = 0;
    int channels = 1;
    int maxValue = 1; // of a sample
    bool isPlain = false, isBits = false;

    int64_t RowSamples() const { return int64_t(width) * channels; }
    int64_t RowSize() const // in the file; of plain kinds its minimum
    {
        if (isBits) return isPlain ? width : (int64_t(width) + 7) / 8;
        return RowSamples() * (isPlain || maxValue > 255 ? 2 : 1);
    }
};

constexpr int kMaxSide = std::numeric_limits<int32_t>::max();

Header ReadPamHeader(Tokenizer& tokens)
{
    Header header;
    for (QByteArrayView name = tokens.Next(); name != "ENDHDR"; name = tokens.Next()) {
        if (name == "WIDTH")
            header.width = tokens.NextNumber(kMaxSide);
        else if (name == "HEIGHT")
            header.height = tokens.NextNumber(kMaxSide);
        else if (name == "DEPTH")
            header.channels = tokens.NextNumber(4);
        else if (name == "MAXVAL")
            header.maxValue = tokens.NextNumber(65535);
        else if (tokens.Next().isEmpty())
            ThrowDamaged();
    }
    return header;
}

Header ReadHeader(Tokenizer& tokens)
{
    const int kind = tokens.Next().last(1).toInt();
    if (kind == 7) return ReadPamHeader(tokens);
    Header header;
    header.isPlain = kind <= 3;
    header.isBits = kind % 3 == 1;
    header.channels = kind % 3 == 0 ? 3 : 1;
    header.width = tokens.NextNumber(kMaxSide);
    header.height = tokens.NextNumber(kMaxSide);
    if (!header.isBits) header.maxValue = tokens.NextNumber(65535);
    return header;
}

// In these files a set bit is black.
void ReadBits(std::span<const uint8_t> pixels, const Header& header, PackedDib& image)
{
    const auto rows = EditRows<uint8_t>(image);
    Tokenizer tokens(pixels);
    const size_t rowSize = (size_t(header.width) + 7) / 8;
    for (int y = 0; y < header.height; ++y) {
        uint8_t* row = rows[y];
        if (!header.isPlain) {
            std::ranges::transform(pixels.subspan(size_t(y) * rowSize, rowSize), row,
                                   [](uint8_t byte) { return uint8_t(~byte); });
            continue;
        }
        std::memset(row, 0, rowSize);
        for (int x = 0; x < header.width; ++x)
            if (tokens.NextDigit() == 0) row[x / 8] |= uint8_t(0x80 >> x % 8);
    }
}

void ReadPlain(std::span<const uint8_t> pixels, const Header& header, PackedDib& image)
{
    const auto rows = EditRows<uint8_t>(image);
    Tokenizer tokens(pixels);
    std::vector<uint16_t> samples(size_t(header.RowSamples()));
    for (int y = 0; y < header.height; ++y) {
        for (uint16_t& sample : samples)
            sample = uint16_t(tokens.NextNumber(header.maxValue));
        StoreSamples(samples.data(), header.channels, header.maxValue, header.width, image.BitCount(), rows[y]);
    }
}

void ReadBinary(std::span<const uint8_t> pixels, const Header& header, PackedDib& image)
{
    const auto rows = EditRows<uint8_t>(image);
    const size_t rowSize = size_t(header.RowSize());
    ForEachBand(header.height, header.RowSize(), [&](int64_t first, int64_t last) {
        std::vector<uint16_t> samples(size_t(header.RowSamples()));
        for (int64_t y = first; y < last; ++y) {
            const uint8_t* in = &pixels[size_t(y) * rowSize];
            for (size_t i = 0; i < samples.size(); ++i)
                samples[i] = header.maxValue > 255 ? uint16_t(in[2 * i] << 8 | in[2 * i + 1]) : in[i];
            StoreSamples(samples.data(), header.channels, header.maxValue, header.width, image.BitCount(), rows[y]);
        }
    });
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress*)
{
    Tokenizer tokens(bytes);
    const Header header = ReadHeader(tokens);
    if (header.channels < 1 || header.maxValue < 1) ThrowDamaged();
    const int bits = std::bit_width(unsigned(header.maxValue));
    const int bitCount = header.isBits ? 1 : BitCountFor(header.channels, bits);
    CheckPictureSize(header.width, header.height, bitCount);
    const auto pixels = tokens.Left().subspan(header.isPlain || tokens.Left().empty() ? 0 : 1); // behind one space
    if (header.RowSize() > int64_t(pixels.size()) / header.height) ThrowDamaged();

    PackedDib image(header.width, header.height, bitCount);
    if (header.isBits)
        ReadBits(pixels, header, image);
    else if (header.isPlain)
        ReadPlain(pixels, header, image);
    else
        ReadBinary(pixels, header, image);
    const QByteArray rest =
        header.isPlain ? ViewOf(pixels) : ViewOf(pixels.subspan(size_t(header.RowSize() * header.height)));
    return {.image = std::move(image),
            .losses = {.morePages = rest.contains('P'),
                       .scaled = header.maxValue != SampleMax(bitCount),
                       .converted = header.channels % 2 == 0,
                       .metadata = ViewOf(bytes.first(bytes.size() - pixels.size())).contains('#')},
            .storedBits = header.maxValue == UINT16_MAX ? 16 : 0}; // the file tells: nobody has to guess
}

// One row in the file's order: red first, high bytes first.
template <class Sample> void StoreRow(const uint8_t* row, int width, int channels, char* out)
{
    const auto* in = reinterpret_cast<const Sample*>(row);
    for (int x = 0; x < width; ++x, in += channels)
        for (int i = channels - 1; i >= 0; --i) {
            if (sizeof(Sample) == 2) *out++ = char(in[i] >> 8);
            *out++ = char(in[i]);
        }
}

QByteArray EncodeBits(const PackedDib& image)
{
    QByteArray file = "P4\n" + QByteArray::number(image.Width()) + ' ' + QByteArray::number(image.Height()) + '\n';
    for (int y = 0; y < image.Height(); ++y)
        for (const uint8_t byte : std::span(image.Row(y), (size_t(image.Width()) + 7) / 8))
            file += char(~byte);
    return file;
}

QByteArray Encode(const PackedDib& original, const Codec::Extras&, const SaveOptions&)
{
    const bool isGrayPalette = HasGrayPalette(original);
    if (original.BitCount() == 1 && isGrayPalette) return EncodeBits(original);
    const bool isDeep = IsDeep(original);
    const PackedDib image = isDeep ? original : isGrayPalette ? ToIndexed8(original) : ExpandDibTo24(original);
    const int channels = image.BitCount() < 24 ? 1 : 3;
    const int maxValue = SampleMax(isGrayPalette ? original.BitCount() : image.BitCount());

    const QByteArray header = (channels == 1 ? "P5\n" : "P6\n") + QByteArray::number(image.Width()) + ' ' +
                              QByteArray::number(image.Height()) + '\n' + QByteArray::number(maxValue) + '\n';
    const int64_t rowSize = int64_t(image.Width()) * channels * (isDeep ? 2 : 1);
    const int64_t size = header.size() + rowSize * image.Height();
    QByteArray file = ReserveBuffer(size).append(header);
    file.resize(size);
    char* pixels = file.data() + header.size();
    ForEachBand(image.Height(), size / image.Height(), [&](int64_t first, int64_t last) {
        const auto store = isDeep ? StoreRow<uint16_t> : StoreRow<uint8_t>;
        for (int64_t y = first; y < last; ++y)
            store(image.Row(int(y)), image.Width(), channels, pixels + y * rowSize);
    });
    return file;
}

bool Matches(std::span<const uint8_t> bytes)
{
    return bytes.size() > 8 && bytes[0] == 'P' && bytes[1] >= '1' && bytes[1] <= '7' &&
           (bytes[2] <= ' ' || bytes[2] == '#');
}

} // namespace

const Codec PnmCodec = {Matches, Decode, Encode};
