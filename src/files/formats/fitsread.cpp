#include "base/files.h"
#include "files/formats/capturedata.h"
#include "files/formats/fits.h"
#include "files/formats/fitshandle.h"
#include "files/formats/fitspack.h"
#include "image/pixels.h"
#include "platform/quandril/codec.h"

#include <QRegularExpression>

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
    int usedBits = 0;                    // of samples that have 16; 0: unknown
    bool scaled = false;                 // BSCALE or BZERO make fractions, which are cut off
    std::optional<MosaicPattern> mosaic; // of a Bayer frame
};

void CheckGroupCard(QStringView name, QStringView value)
{
    const char* expected = name == u"PCOUNT" ? "0" : name == u"GCOUNT" ? "1" : nullptr;
    if (expected && value != QLatin1String(expected)) ThrowDamaged(QStringLiteral("%1 = %2").arg(name, value));
}

struct FitsCard {
    QString name, value, comment;
};

// Whether a card only says how the samples are stored. The writer makes these anew.
bool IsStructural(const FitsCard& card)
{
    static const QRegularExpression names(
        QStringLiteral("^(SIMPLE|XTENSION|EXTEND|BITPIX|NAXIS\\d*|[PG]COUNT|BZERO|"
                       "BSCALE|BITDEPTH|USEDBITS|CHECKSUM|DATASUM|LONGSTRN|CONTINUE)$"));
    static const QRegularExpression libraryComments(
        QStringLiteral("^ *(FITS \\(Flexible Image|and Astrophysics', vol|This FITS file may contain long string|"
                       "continued over multiple keywords|character at the end of each substring|"
                       "on the next keyword which has the name CONTINUE|$)"));
    if (card.name.isEmpty() || card.name == QLatin1String("COMMENT")) return card.comment.contains(libraryComments);
    return card.name.contains(names) || (card.name == QLatin1String("COLORTYP") && card.value == QLatin1String("RGB"));
}

// The library reads whole records, also behind the end of a file that lacks the filling of its last one. Such a file
// gets a copy with that filling; others get none.
QByteArray FilledCopy(std::span<const uint8_t> bytes)
{
    constexpr size_t kRecordBytes = 2880;
    const size_t rest = bytes.size() % kRecordBytes;
    return rest == 0 ? QByteArray() : ViewOf(bytes).leftJustified(qsizetype(bytes.size() - rest + kRecordBytes), '\0');
}

// A file in memory, at its first picture.
class FitsReader {
public:
    explicit FitsReader(std::span<const uint8_t> bytes)
        : m_filled(FilledCopy(bytes)),
          m_bytes(const_cast<uint8_t*>((m_filled.isEmpty() ? bytes : SpanOf(m_filled)).data())), m_size(bytes.size())
    {
        fitsfile* file = nullptr;
        int status = 0;
        fits_open_memfile(&file, "fits", READONLY, &m_bytes, &m_size, 0, nullptr, &status);
        m_file.reset(file);
        CheckRead(status);
        GoToPicture();
    }

    FitsPicture Describe();
    QString Keyword(const char* name);
    QMap<QString, QString> Header(); // the texts of all keywords but those that say how the samples are stored

    // Adds what the file holds besides the picture and its capture data. Afterwards nothing more can be read.
    void FindLosses(const CaptureInfo& capture, ReadLosses& losses);

    // The next samples, in the order of the file. False when some were out of range, and clipped.
    template <class Sample> bool Read(int64_t first, std::span<Sample> samples)
    {
        int status = 0;
        fits_read_img(m_file.get(), sizeof(Sample) == 1 ? TBYTE : TUSHORT, first + 1, int64_t(samples.size()), nullptr,
                      samples.data(), nullptr, &status);
        if (status != NUM_OVERFLOW) CheckRead(status);
        return status == 0;
    }

private:
    void GoToPicture();
    bool IsWhole(const char* name);
    std::vector<FitsCard> Cards();
    QString Comments();
    void CheckSize(const FitsPicture& picture);

    const QByteArray m_filled;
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
        if (status == END_OF_FILE && unit > 1) ThrowUnsupported(QStringLiteral("FITS without an image"));
        if (type == IMAGE_HDU) fits_get_img_dim(m_file.get(), &dimensions, &status);
        CheckRead(status);
    }
}

// All cards with comments as one text, which the writer breaks at the same places.
QString FitsReader::Comments()
{
    constexpr int kCardText = 72;
    QString text;
    for (const FitsCard& card : Cards())
        if (card.name == QLatin1String("COMMENT") && !IsStructural(card)) text += card.comment.leftJustified(kCardText);
    return text.trimmed();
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

bool FitsReader::IsWhole(const char* name) // or missing
{
    int status = 0;
    double number = 0;
    fits_read_key_dbl(m_file.get(), name, &number, nullptr, &status);
    return number == std::floor(number);
}

// Of the current HDU. A text loses its quotes.
std::vector<FitsCard> FitsReader::Cards()
{
    int status = 0, count = 0;
    fits_get_hdrspace(m_file.get(), &count, nullptr, &status);
    std::vector<FitsCard> cards;
    for (int number = 1; number <= count; ++number) {
        char name[FLEN_CARD] = "", value[FLEN_CARD] = "", comment[FLEN_CARD] = "";
        fits_read_keyn(m_file.get(), number, name, value, comment, &(status = 0));
        QString text = QString::fromUtf8(value);
        if (text.size() > 1 && text.startsWith(u'\''))
            text = text.sliced(1).chopped(1).replace(QLatin1String("''"), QLatin1String("'"));
        cards.push_back({QString::fromLatin1(name).toUpper(), text.trimmed(), QString::fromUtf8(comment)});
    }
    return cards;
}

QMap<QString, QString> FitsReader::Header()
{
    QMap<QString, QString> header;
    for (const FitsCard& card : Cards()) {
        if (IsStructural(card) || header.contains(card.name)) continue;
        const bool goesOn = card.value.endsWith(u'&'); // in the next card
        header[card.name] = card.name == QLatin1String("COMMENT") ? Comments()
                            : goesOn                              ? Keyword(card.name.toLatin1())
                                                                  : card.value;
    }
    return header;
}

void FitsReader::FindLosses(const CaptureInfo& capture, ReadLosses& losses)
{
    int picture = 0;
    fits_get_hdu_num(m_file.get(), &picture);
    for (int unit = 1, status = 0, type = 0; fits_movabs_hdu(m_file.get(), unit, &type, &status) == 0; ++unit) {
        int dimensions = 0;
        if (type == IMAGE_HDU) fits_get_img_dim(m_file.get(), &dimensions, &status);
        losses.morePages |= unit != picture && dimensions > 0;
        losses.metadata |= type != IMAGE_HDU;
        for (const auto& [keyword, text] : Header().asKeyValueRange())
            losses.metadata = losses.metadata || !IsKeptInCapture(keyword, text, capture);
    }
    fits_clear_errmsg();
}

// Before memory is taken for the picture: the file must have as much as it claims. The library would skip PCOUNT
// samples before the first, wherever that leads; an image has no such parameters, and one group.
void FitsReader::CheckSize(const FitsPicture& picture)
{
    for (const FitsCard& card : Cards())
        CheckGroupCard(card.name, card.value);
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
    if (!isPicture)
        ThrowUnsupported(dimensions == 3 ? QStringLiteral("FITS, cube of %1 planes").arg(sides[2])
                                         : QStringLiteral("FITS, %1-dimensional").arg(dimensions));
    if (type != BYTE_IMG && type != SHORT_IMG)
        ThrowUnsupported(QStringLiteral("FITS, %1-bit %2")
                             .arg(std::abs(type))
                             .arg(QLatin1String(type < 0 ? "floating-point" : "integer")));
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
    if (picture.deep && picture.bitCount == 16 * picture.planes && picture.shift == 0)
        picture.usedBits = UsedBitsOf(Keyword(kFitsUsedBits).toInt(), Keyword("DATAMAX").toDouble());
    picture.scaled = picture.shift != 0 || !IsWhole("BSCALE") || !IsWhole("BZERO");
    CheckSize(picture);
    return picture;
}

template <class Sample> OpenedImage ReadSamples(FitsReader& file, const FitsPicture& picture, Progress* progress)
{
    PackedDib image(picture.width, picture.height, picture.bitCount);
    const auto rows = EditRows<Sample>(image);
    const int maximum = SampleMax(picture.bitCount) >> picture.shift;
    ReadLosses losses{.scaled = picture.scaled, .converted = picture.mosaic.has_value()};
    std::vector<Sample> line(size_t(picture.width));
    for (int plane = 0; plane < picture.planes; ++plane)
        for (int64_t y = 0; y < picture.height; ++y) {
            const int64_t row = plane * int64_t(picture.height) + y;
            ReportRow(progress, row, int64_t(picture.planes) * picture.height);
            losses.clipped |= !file.Read<Sample>(row * picture.width, line) || std::ranges::max(line) > maximum;
            Sample* to = rows[y] + (picture.planes - 1 - plane); // red comes first in the file, last in a pixel
            for (const Sample sample : line) {
                *to = Sample(std::min<int>(sample, maximum) << picture.shift);
                to += picture.planes;
            }
        }
    const int bits = picture.bitCount / picture.planes;
    return {picture.mosaic ? Demosaic(image, *picture.mosaic) : image,
            {.losses = losses, .storedBits = bits > 8 && bits < 16 ? bits : picture.usedBits}};
}

// A compressed image stands in a table whose header says so. The library mustn't even parse that header in this
// process, so it is looked for in all that could be a card.
bool IsCompressed(std::span<const uint8_t> bytes)
{
    constexpr size_t kCardBytes = 80;
    bool isCompressed = false;
    for (size_t at = 0; at + kCardBytes <= bytes.size(); at += kCardBytes) {
        if (!QByteArrayView("ZzH ").contains(char(bytes[at]))) continue;
        const QString card = QString::fromLatin1(ViewOf(bytes.subspan(at, kCardBytes))).toUpper();
        const QString name = card.section(u'=', 0, 0).remove(QLatin1String("HIERARCH")).trimmed();
        isCompressed |= name.startsWith(QLatin1String("ZIMAGE"));
        if (name.startsWith(u'Z')) CheckGroupCard(name.sliced(1), card.section(u'=', 1).section(u'/', 0, 0).trimmed());
    }
    return isCompressed;
}

OpenedImage ReadUncompressed(std::span<const uint8_t> bytes, Progress* progress)
{
    FitsReader file(bytes);
    const FitsPicture picture = file.Describe();
    OpenedImage opened = (picture.deep ? ReadSamples<uint16_t> : ReadSamples<uint8_t>)(file, picture, progress);
    ImageInfo& info = opened.info;
    info.capture = CaptureOfFits(file.Header());
    file.FindLosses(info.capture, info.losses);
    return opened;
}
} // namespace

OpenedImage ReadFitsImage(const QString& path, Progress* progress)
{
    const FileBlock block(path, INT64_MAX);
    return ForFile(path, [&] {
        if (!IsCompressed(block.Bytes())) return ReadUncompressed(block.Bytes(), progress);
        const QByteArray unpacked = UnpackFits(path, progress);
        if (IsCompressed(SpanOf(unpacked))) ThrowDamaged();
        return ReadUncompressed(SpanOf(unpacked), progress);
    });
}
