#include "base/files.h"
#include "files/formats/capturedata.h"
#include "files/formats/fits.h"
#include "files/formats/fitshandle.h"
#include "files/formats/fitspack.h"
#include "image/pixels.h"
#include "platform/quandril/codec.h"

#include <QFileInfo>

namespace {
void CheckRead(int status)
{
    if (status != 0) ThrowDamaged(FitsErrorText(status));
}

struct FitsPicture {
    int width = 0;
    int height = 0;
    int planes = 1;
    bool deep = false;                   // 16 bits for each sample
    int bitCount = 0;                    // of the picture that holds the samples
    int shift = 0;                       // brings them into its range
    std::optional<MosaicPattern> mosaic; // of grey that was taken through colour filters
};

// A file in memory, at its first picture.
class FitsReader {
public:
    explicit FitsReader(std::span<const uint8_t> bytes)
        : m_bytes(const_cast<uint8_t*>(bytes.data())), m_size(bytes.size())
    {
        fitsfile* file = nullptr;
        int status = 0;
        fits_open_memfile(&file, "fits", READONLY, &m_bytes, &m_size, 0, nullptr, &status);
        m_file.reset(file);
        CheckRead(status);
        GoToPicture();
    }

    FitsPicture Describe();
    int UnitCount();
    QString Keyword(const char* name);

    // The next samples, in the order of the file.
    template <class Sample> void Read(int64_t first, std::span<Sample> samples)
    {
        int status = 0;
        fits_read_img(m_file.get(), sizeof(Sample) == 1 ? TBYTE : TUSHORT, first + 1, int64_t(samples.size()), nullptr,
                      samples.data(), nullptr, &status);
        if (status != NUM_OVERFLOW) CheckRead(status); // what is darker than black was cut off
    }

private:
    void GoToPicture();
    void CheckSize(const FitsPicture& picture);

    void* m_bytes; // the library looks here all the time
    size_t m_size;
    FitsHandle m_file;
};

void FitsReader::GoToPicture()
{
    int status = 0, dimensions = 0;
    for (int unit = 1; dimensions == 0; ++unit) {
        int type = 0;
        fits_movabs_hdu(m_file.get(), unit, &type, &status);
        if (status == END_OF_FILE && unit > 1) throw Failure("ids_unsupportformat");
        if (type == IMAGE_HDU) fits_get_img_dim(m_file.get(), &dimensions, &status);
        CheckRead(status);
    }
}

QString FitsReader::Keyword(const char* name)
{
    char* value = nullptr;
    int status = 0;
    fits_read_key_longstr(m_file.get(), name, &value, nullptr, &status);
    const QString text = status == 0 ? QString::fromUtf8(value) : QString();
    status = 0;
    if (value) fits_free_memory(value, &status);
    return text;
}

// Pictures and tables, with their headers.
int FitsReader::UnitCount()
{
    int status = 0, count = 0;
    fits_get_num_hdus(m_file.get(), &count, &status);
    return count;
}

// Before memory is taken for the picture: the file must have as much as it claims.
void FitsReader::CheckSize(const FitsPicture& picture)
{
    int status = 0;
    LONGLONG header = 0, data = 0, end = 0;
    fits_get_hduaddrll(m_file.get(), &header, &data, &end, &status);
    CheckRead(status);
    const int64_t bytes = int64_t(picture.width) * picture.height * picture.planes * (picture.deep ? 2 : 1);
    if (bytes > int64_t(m_size) - data) ThrowDamaged();
}

FitsPicture FitsReader::Describe()
{
    int status = 0, type = 0, dimensions = 0;
    LONGLONG sides[3] = {1, 1, 1};
    fits_get_img_paramll(m_file.get(), 3, &type, &dimensions, sides, &status);
    CheckRead(status);
    const bool isPicture = dimensions == 2 || (dimensions == 3 && (sides[2] == 1 || sides[2] == 3));
    if (!isPicture || (type != BYTE_IMG && type != SHORT_IMG)) throw Failure("ids_unsupportformat");
    CheckPictureSize(sides[0], sides[1], 8);

    FitsPicture picture{.width = int(sides[0]), .height = int(sides[1]), .planes = int(sides[2])};
    picture.deep = type == SHORT_IMG;
    const int claimed = picture.deep ? Keyword("BITDEPTH").toInt() : 0;
    if (picture.planes == 3) {
        picture.bitCount = !picture.deep ? 24 : IsDeepColor(claimed) ? claimed : 48;
    } else {
        const auto pattern = std::ranges::find(kFitsPatterns, Keyword("COLORTYP").toStdString());
        if (pattern != std::end(kFitsPatterns)) picture.mosaic = MosaicPattern(pattern - kFitsPatterns);
        const int bits = !picture.deep ? 8 : claimed > 8 && claimed < 16 ? claimed : 16;
        picture.bitCount = picture.mosaic ? BitCountFor(3, bits) / 3 : bits; // colour doesn't come in every depth
        picture.shift = picture.bitCount - bits;
    }
    CheckSize(picture);
    return picture;
}

template <class Sample> PackedDib ReadSamples(FitsReader& file, const FitsPicture& picture)
{
    PackedDib image(picture.width, picture.height, picture.bitCount);
    const auto rows = EditRows<Sample>(image);
    const int largest = SampleMax(picture.bitCount) >> picture.shift;
    std::vector<Sample> line(size_t(picture.width));
    for (int plane = 0; plane < picture.planes; ++plane)
        for (int64_t y = 0; y < picture.height; ++y) {
            file.Read<Sample>((plane * int64_t(picture.height) + y) * picture.width, line);
            Sample* to = rows[y] + (picture.planes - 1 - plane); // red comes first in the file, last in a pixel
            for (const Sample sample : line) {
                *to = Sample(std::min<int>(sample, largest) << picture.shift);
                to += picture.planes;
            }
        }
    return picture.mosaic ? Demosaic(image, *picture.mosaic) : image;
}

// Compressed pictures stand in a table that says so in one line of its header. Lines have 80 characters.
bool IsCompressed(std::span<const uint8_t> bytes)
{
    constexpr std::string_view kMark = "ZIMAGE";
    for (size_t line = 0; line + kMark.size() <= bytes.size(); line += 80)
        if (std::memcmp(bytes.data() + line, kMark.data(), kMark.size()) == 0) return true;
    return false;
}

OpenedImage ReadFits(std::span<const uint8_t> bytes)
{
    FitsReader file(bytes);
    const FitsPicture picture = file.Describe();
    PackedDib image = picture.deep ? ReadSamples<uint16_t>(file, picture) : ReadSamples<uint8_t>(file, picture);
    const CaptureInfo capture = CaptureOfFits([&](const char* keyword) { return file.Keyword(keyword); });
    return {std::move(image), {.capture = capture, .hasCapture = capture != CaptureInfo()}};
}

// Hands over the bytes of a file, without its compression.
template <class Use> auto WithFile(const QString& path, Use use)
{
    const FileBlock block(path, INT64_MAX);
    return ForFile(path, [&] {
        if (!IsCompressed(block.Bytes())) return use(block.Bytes());
        const QByteArray unpacked = UnpackFits(path);
        if (IsCompressed(SpanOf(unpacked))) ThrowDamaged();
        return use(SpanOf(unpacked));
    });
}
} // namespace

OpenedImage ReadFitsImage(const QString& path)
{
    return WithFile(path, ReadFits);
}

bool FitsHoldsOnePicture(const QString& path)
{
    if (!QFileInfo::exists(path)) return true;
    try {
        return WithFile(path, [](std::span<const uint8_t> bytes) {
            FitsReader file(bytes);
            return file.UnitCount() == 1 && !file.Describe().mosaic;
        });
    } catch (const Failure&) {
        return false; // nobody knows what is in it
    }
}
