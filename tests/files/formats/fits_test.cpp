#include "files/formats/fits.h"

#include "base/files.h"
#include "files/formats/fitshandle.h"
#include "files/formats/fitspack.h"
#include "files/formats/metadatastore.h"
#include "image/convert.h"
#include "image/dib.h"
#include "platform/quandril/pictures.h"
#include "timezone.h"

#include <QProcess>
#include <QRandomGenerator>
#include <QStandardPaths>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {
// Every sample its own value, up to the largest.
PackedDib Pattern(int bitCount, int width = 13, int height = 7)
{
    PackedDib image(width, height, bitCount);
    QRandomGenerator random(1);
    const int largest = SampleMax(bitCount);
    const int64_t bytes = image.Stride() * height;
    uint8_t* bits = image.EditBits();
    for (int64_t i = 0; i<bytes; i += largest> 255 ? 2 : 1) {
        const int value = random.bounded(largest + 1);
        bits[i] = uint8_t(value);
        if (largest > 255) bits[i + 1] = uint8_t(value >> 8);
    }
    return image;
}

// The cards of one header, given as "NAME=value" between blanks.
QByteArray Header(const QByteArray& cards)
{
    QByteArray header;
    for (const QByteArray& card : cards.split(' ')) {
        const QByteArray value = card.split('=')[1];
        header += (card.split('=')[0].leftJustified(8) + "= " + (value[0] == '\'' ? value : value.rightJustified(20)))
                      .leftJustified(80);
    }
    return (header + "END").leftJustified(2880);
}

const QByteArray kEmptyPrimary = Header("SIMPLE=T BITPIX=8 NAXIS=0 EXTEND=T");
const QByteArray kExtension = "XTENSION='IMAGE' BITPIX=16 NAXIS=2 NAXIS1=2 NAXIS2=1 ";
const QByteArray kSamples = QByteArray::fromHex("0001 0002").leftJustified(2880, '\0');

// One pixel of 32768 + 5, Rice-compressed, with the scaling before the keywords of the compression.
QByteArray CompressedFile(const QByteArray& groups = "ZPCOUNT=0 ZGCOUNT=1")
{
    return kEmptyPrimary +
           Header("XTENSION='BINTABLE' BITPIX=8 NAXIS=2 NAXIS1=8 NAXIS2=1 PCOUNT=3 GCOUNT=1 TFIELDS=1 BSCALE=1 "
                  "BZERO=32768 TTYPE1='COMPRESSED_DATA' TFORM1='1PB(3)' ZIMAGE=T ZTENSION='IMAGE' ZBITPIX=16 ZNAXIS=2 "
                  "ZNAXIS1=1 ZNAXIS2=1 " +
                  groups +
                  " ZTILE1=1 ZTILE2=1 ZCMPTYPE='RICE_1' ZNAME1='BLOCKSIZE' ZVAL1=32 "
                  "ZNAME2='BYTEPIX' ZVAL2=2") +
           QByteArray::fromHex("00000003 00000000 000500").leftJustified(2880, '\0');
}

class Fits : public testing::Test {
protected:
    void Write(const PackedDib& image, const FitsOptions& options = {.zeroPadding = false},
               const CaptureInfo& capture = {})
    {
        WriteFitsImage(m_path, image, capture, options);
    }
    OpenedImage Read() const { return ReadFitsImage(m_path); }

    // What the library itself finds in the file.
    QString Keyword(const char* name, const QString& path = {})
    {
        fitsfile* file = nullptr;
        int status = 0;
        fits_open_diskfile(&file, QFile::encodeName(path.isEmpty() ? m_path : path), READONLY, &status);
        const FitsHandle handle(file);
        char* text = nullptr;
        fits_read_key_longstr(file, name, &text, nullptr, &status);
        const QString value = status == 0 ? QString::fromLatin1(text) : u"none"_s;
        fits_free_memory(text, &(status = 0));
        return value;
    }

    // The name of the compression of the second unit, whose picture the library must be able to read.
    QString CompressionInFile()
    {
        fitsfile* file = nullptr;
        int status = 0;
        fits_open_diskfile(&file, QFile::encodeName(m_path), READONLY, &status);
        const FitsHandle handle(file);
        fits_movabs_hdu(file, 2, nullptr, &status);
        LONGLONG sides[3] = {1, 1, 1};
        fits_get_img_sizell(file, 3, sides, &status);
        std::vector<uint16_t> samples(size_t(sides[0] * sides[1] * sides[2]));
        fits_read_img(file, TUSHORT, 1, LONGLONG(samples.size()), nullptr, samples.data(), nullptr, &status);
        char name[FLEN_VALUE] = "";
        fits_read_key_str(file, "ZCMPTYPE", name, nullptr, &status);
        return status == 0 ? QString::fromLatin1(name) : FitsErrorText(status);
    }

    // A file of another program.
    struct Foreign {
        int type = USHORT_IMG;
        std::vector<long> sides{4, 2};
        int compression = 0;
        std::vector<int> samples{0, 1, 2, 3, 4, 5, 6, 700};
        double maximum = 0;
    };
    void WriteForeign(const Foreign& foreign)
    {
        QFile::remove(m_path);
        fitsfile* file = nullptr;
        int status = 0;
        fits_create_diskfile(&file, QFile::encodeName(m_path), &status);
        const FitsHandle handle(file);
        if (foreign.compression) fits_set_compression_type(file, foreign.compression, &status);
        auto sides = foreign.sides;
        fits_create_img(file, foreign.type, int(sides.size()), sides.data(), &status);
        if (foreign.maximum > 0) fits_update_key_dbl(file, "DATAMAX", foreign.maximum, -15, nullptr, &status);
        auto samples = foreign.samples;
        std::vector<uint16_t> words(samples.begin(), samples.end()); // compressed they are written without conversion
        if (foreign.compression)
            fits_write_img(file, TUSHORT, 1, int64_t(words.size()), words.data(), &status);
        else if (!sides.empty())
            fits_write_img(file, TINT, 1, int64_t(samples.size()), samples.data(), &status);
        ASSERT_EQ(status, 0);
    }

    QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath(u"M31 (test) [1].fits"_s);
};
} // namespace

TEST_F(Fits, PicturesComeBackAsTheyWere)
{
    for (const int bitCount : {8, 9, 12, 15, 16, 24, 30, 33, 36, 42, 48}) {
        const PackedDib image = Pattern(bitCount);
        Write(image);
        EXPECT_TRUE(SameImage(Read().image, image)) << bitCount;
    }
    for (const int bitCount : {1, 4, 32}) {
        const PackedDib image = Pattern(bitCount);
        Write(image);
        EXPECT_TRUE(SameImage(Read().image, ExpandDibTo24(image))) << bitCount;
    }
}

TEST_F(Fits, CompressedPicturesComeBackToo)
{
    const struct {
        const char* name;
        FitsCompression compression;
    } rows[] = {{"GZIP_1", FitsCompression::Gzip},
                {"RICE_1", FitsCompression::Rice},
                {"HCOMPRESS_1", FitsCompression::Hcompress}};
    for (const auto& row : rows)
        for (const int bitCount : {8, 12, 16, 24, 36}) {
            SCOPED_TRACE(testing::Message() << row.name << ", " << bitCount << " bits");
            const PackedDib image = Pattern(bitCount, 300, 37);
            Write(image, {.compression = row.compression, .zeroPadding = false}, {.gain = 7});
            EXPECT_EQ(CompressionInFile(), QLatin1String(row.name));
            EXPECT_TRUE(SameImage(Read().image, image));
        }
    for (const auto& row : rows) {
        Write(Pattern(16, 9, 3), {.compression = row.compression});
        EXPECT_TRUE(SameImage(Read().image, Pattern(16, 9, 3))) << "a tiny one, " << row.name;
    }
}

TEST_F(Fits, ZeroPaddingFillsGrayUpTo16Bits)
{
    PackedDib image = Pattern(12);
    Write(image, {.zeroPadding = true});
    EXPECT_EQ(Keyword("BITDEPTH"), u"none"_s);
    const PackedDib read = Read().image;
    EXPECT_EQ(read.BitCount(), 16);
    EXPECT_EQ(PixelAt(read, 3, 2).red, PixelAt(image, 3, 2).red * 16);
    Write(image, {.zeroPadding = false});
    EXPECT_EQ(Keyword("BITDEPTH"), u"12"_s);
    Write(Pattern(36), {.zeroPadding = true});
    EXPECT_EQ(Keyword("BITDEPTH"), u"36"_s);
}

TEST_F(Fits, TheMaximumOfACameraTellsItsDepth)
{
    for (const auto& [maximum, storedBits] : {std::pair(4095., 12), {700., 0}, {65535., 0}}) {
        WriteForeign({.maximum = maximum});
        EXPECT_EQ(Read().info.storedBits, storedBits) << maximum;
    }
}

TEST_F(Fits, OneChannelOfAMonochromeCameraIsEnough)
{
    const PackedDib gray = Pattern(8), color = ExpandDibTo24(gray);
    Write(color, {}, {.monochrome = true});
    EXPECT_TRUE(SameImage(Read().image, gray));
    Write(color);
    EXPECT_TRUE(SameImage(Read().image, color));
    Write(Pattern(36), {}, {.monochrome = true});
    EXPECT_TRUE(SameImage(Read().image, Pattern(36))) << "there is colour in it";
}

TEST_F(Fits, RawFramesAreShownInColor)
{
    for (const int bits : {8, 12, 13}) {
        const PackedDib frame = Pattern(bits, 6, 5);
        Write(frame, {.zeroPadding = false, .mosaic = MosaicPattern::Gbrg});
        EXPECT_EQ(Keyword("BAYERPAT"), u"GBRG"_s);
        EXPECT_EQ(Keyword("BAYOFFX") + Keyword("BAYOFFY"), u"01"_s);
        const PackedDib picture = Read().image;
        EXPECT_EQ(picture.BitCount(), bits == 8 ? 24 : bits == 12 ? 36 : 42);
        EXPECT_EQ(PixelAt(picture, 0, 0).green, PixelAt(frame, 0, 0).red << (bits == 13));
        EXPECT_EQ(PixelAt(picture, 1, 0).blue, PixelAt(frame, 1, 0).red << (bits == 13));
        EXPECT_EQ(PixelAt(picture, 0, 1).red, PixelAt(frame, 0, 1).red << (bits == 13));
    }
}

TEST_F(Fits, WhatTheUserWantsStandsInTheHeader)
{
    const CaptureInfo capture{.exposureNumerator = 2500,
                              .exposureDenominator = 1'000'000,
                              .gain = 120,
                              .binning = 2,
                              .pixelWidth = 2.9F,
                              .pixelHeight = 2.9F,
                              .timestamp = 5'000'000'000,
                              .frameNumber = 17,
                              .originalTime = u"2026-02-03T04:05:06.12Z"_s,
                              .model = u"Camera \u00c9"_s,
                              .sensorTemperature = u"-10.0"_s,
                              .object = u"M 31"_s};
    Edition edition;
    edition.features.astronomy = true;
    CMetadataStore metadata(edition);
    const QString notes = u"It's a long story. "_s.repeated(10).trimmed();
    const std::pair<const char*, QString> values[] = {
        {"observer", u"J\u00fcrgen"_s}, {"description", notes},      {"comment", u"seen twice"_s},
        {"latitude", u"12.30.00S"_s},   {"longitude", u"unknown"_s}, {"focal", u"1200.5"_s},
        {"airmass", u"thin"_s},
    };
    for (const auto& [key, value] : values)
        metadata.SetMetadataValue(QLatin1String(key), value);
    metadata.AddFitsKeyword({u"seeing"_s, u"3"_s, TFitsKeyword::Int});
    metadata.AddFitsKeyword({u"HUMID"_s, u"0.55"_s, TFitsKeyword::Real});
    metadata.AddFitsKeyword({u"OFF"_s, u"1"_s, TFitsKeyword::Str, false});
    std::ranges::find(metadata.fields, std::string_view("exptime"), &TMetadataField::key)->enabled = false;
    Write(Pattern(16), {.metadata = &metadata}, capture);

    const std::pair<const char*, QString> expected[] = {
        {"EXPTIME", u"none"_s},
        {"EXPOSURE", u"0.0025"_s},
        {"GAIN", u"120"_s},
        {"XPIXSZ", u"2.9"_s},
        {"YBINNING", u"2"_s},
        {"DATE-OBS", u"2026-02-03T04:05:06.12"_s},
        {"DATE", u"none"_s},
        {"INSTRUME", u"Camera E"_s},
        {"CCD-TEMP", u"-10."_s},
        {"SET-TEMP", u"none"_s},
        {"TIMESTAM", u"5000000000"_s},
        {"SEQUENCE", u"17"_s},
        {"CREATOR", metadata.software},
        {"OBSERVER", u"Jurgen"_s},
        {"NOTES", notes},
        {"LATITUDE", u"-12.5"_s},
        {"LONGITUD", u"none"_s},
        {"FOCALLEN", u"1200.5"_s},
        {"AIRMASS", u"none"_s},
        {"SEEING", u"3"_s},
        {"HUMID", u"0.55"_s},
        {"OFF", u"none"_s},
    };
    for (const auto& [keyword, value] : expected)
        EXPECT_EQ(Keyword(keyword), value) << keyword;
    EXPECT_TRUE(ReadWholeFile(m_path).contains("COMMENT seen twice "));

    const OpenedImage opened = Read();
    EXPECT_TRUE(SameImage(opened.image, Pattern(16)));
    CaptureInfo known = capture; // as far as the header can hold it
    known.model = u"Camera E"_s;
    known.header = opened.info.capture.header;
    EXPECT_EQ(opened.info.capture, known);

    Write(Pattern(16), {}, capture);
    EXPECT_EQ(Keyword("EXPOSURE"), u"none"_s);
    EXPECT_EQ(Read().info.capture, CaptureInfo());
}

TEST_F(Fits, TimesAreInUtcOrKeepTheirScale)
{
    const TimeZone tokyo("Asia/Tokyo");
    Edition edition;
    edition.features.astronomy = true;
    const CMetadataStore metadata(edition);
    const struct {
        const char* what;
        QByteArray cards;
        QString read, written, scale = u"UTC"_s;
    } rows[] = {
        {"another program's text", "DATE-OBS='2026-02-03T04:05:06.1'", u"2026-02-03T04:05:06.1Z"_s,
         u"2026-02-03T04:05:06.1"_s},
        {"only a date", "DATE-OBS='2026-02-03'", u"2026-02-03"_s, u"2026-02-03"_s},
        {"a time that says itself what it is", "DATE-OBS='2026-02-03T04:05:06Z'", u"2026-02-03T04:05:06Z"_s,
         u"2026-02-03T04:05:06"_s},
        {"an older file of ours", "DATE-OBS='2026-02-03T13:05:06' SWCREATE='Orvalen'", u"2026-02-03T13:05:06"_s,
         u"2026-02-03T04:05:06.000"_s},
        {"one with its time system", "DATE-OBS='2026-02-03T04:05:06.25' TIMESYS='UTC' SWCREATE='Orvalen'",
         u"2026-02-03T04:05:06.25Z"_s, u"2026-02-03T04:05:06.25"_s},
        {"atomic time", "DATE-OBS='2026-02-03T04:05:43' TIMESYS='TAI'", u"2026-02-03T04:05:43 TAI"_s,
         u"2026-02-03T04:05:43"_s, u"TAI"_s},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        ReplaceFile(m_path,
                    Header("SIMPLE=T BITPIX=8 NAXIS=2 NAXIS1=1 NAXIS2=1 DATE='2026-02-04T00:00:00' " + row.cards) +
                        QByteArray(2880, '\0'));
        const OpenedImage opened = Read();
        EXPECT_EQ(opened.info.capture.originalTime, row.read);
        EXPECT_FALSE(opened.info.losses.Any());
        Write(opened.image, {.metadata = &metadata}, opened.info.capture);
        EXPECT_EQ(Keyword("DATE-OBS"), row.written);
        EXPECT_EQ(Keyword("TIMESYS"), row.scale);
        const QDateTime made = QDateTime::fromString(Keyword("DATE") + u'Z', Qt::ISODate);
        EXPECT_LT(std::abs(made.secsTo(QDateTime::currentDateTime())), 60);
    }
    Write(Pattern(8), {.metadata = &metadata}, {.originalTime = u"2026-02-03T13:05:06.789+09:00"_s});
    EXPECT_EQ(Keyword("DATE-OBS"), u"2026-02-03T04:05:06.789"_s);
}

TEST_F(Fits, AnotherProgramAcceptsTheFiles)
{
    const QString verifier = QStandardPaths::findExecutable(u"fitsverify"_s);
    if (verifier.isEmpty()) GTEST_SKIP() << "fitsverify isn't installed";
    Edition edition;
    edition.features.astronomy = true;
    CMetadataStore metadata(edition);
    for (TMetadataField& field : metadata.fields)
        metadata.SetMetadataValue(QLatin1String(field.key),
                                  field.kind == MetadataKind::Text ? u"it's "_s.repeated(30) : u"1"_s);
    for (const TFitsKeyword& keyword : {TFitsKeyword{u"site"_s, u"Zürich, 'Uto' & more "_s.repeated(5)},
                                        {u"NIGHT7"_s, u"-12"_s, TFitsKeyword::Int},
                                        {u"SKYMAG"_s, u"2.1e1"_s, TFitsKeyword::Real},
                                        {u"EMPTY"_s, {}, TFitsKeyword::Real}})
        ASSERT_TRUE(metadata.AddFitsKeyword(keyword));
    // Keywords that the standard reserves, with values that it doesn't allow them: kept out, or made right.
    for (const char* name : {"EXTEND", "BLANK", "BUNIT", "EQUINOX", "DATAMAX", "EXTNAME", "EXTVER", "TFIELDS", "TFORM1",
                             "XTENSION", "GROUPS", "PCOUNT", "CHECKSUM", "DATASUM", "CONTINUE", "END", "ZIMAGE"})
        metadata.AddFitsKeyword({QLatin1String(name), u"7"_s, TFitsKeyword::Str});
    const CaptureInfo capture{
        .exposureNumerator = 1, .exposureDenominator = 3, .gain = 1, .originalTime = u"2026-02-03T04:05:06"_s};
    const QString path = m_folder.filePath(u"a.fits"_s);
    const std::pair<int, FitsCompression> rows[] = {{8, FitsCompression::None},      {12, FitsCompression::None},
                                                    {24, FitsCompression::None},     {48, FitsCompression::None},
                                                    {16, FitsCompression::Gzip},     {48, FitsCompression::Rice},
                                                    {24, FitsCompression::Hcompress}};
    for (const auto& [bitCount, compression] : rows) {
        WriteFitsImage(path, Pattern(bitCount), capture, {.compression = compression, .metadata = &metadata});
        QProcess process;
        process.start(verifier, {u"-q"_s, path});
        ASSERT_TRUE(process.waitForFinished());
        const QString words = QString::fromLocal8Bit(process.readAll());
        EXPECT_TRUE(words.contains(u"verification OK"_s)) << qPrintable(words);
        EXPECT_TRUE(ReadWholeFile(path).contains("NIGHT7  =                  -12"));
    }
}

TEST_F(Fits, FilesOfOthers)
{
    const struct {
        const char* what;
        Foreign foreign;
        int bitCount, last; // of the bottom right pixel
    } rows[] = {
        {"16 bits", {}, 16, 700},
        {"RICE", {.compression = RICE_1}, 16, 700},
        {"GZIP", {.compression = GZIP_1}, 16, 700},
        {"HCOMPRESS", {.sides = {4, 4}, .compression = HCOMPRESS_1, .samples = std::vector<int>(16, 9)}, 16, 9},
        {"below black", {.type = SHORT_IMG, .samples = {-1, -2, -3, -4, -5, -6, -7, 700}}, 16, 700},
        {"one plane", {.type = BYTE_IMG, .sides = {2, 1, 1}, .samples = {1, 2}}, 8, 2},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        WriteForeign(row.foreign);
        const PackedDib image = Read().image;
        EXPECT_EQ(image.BitCount(), row.bitCount);
        EXPECT_EQ(PixelAt(image, image.Width() - 1, image.Height() - 1).red, row.last);
    }
}

TEST_F(Fits, WhatCanNotBeShownIsRefused)
{
    const struct {
        const char* what;
        Foreign foreign;
    } rows[] = {
        {"FITS, 32-bit floating-point", {.type = FLOAT_IMG}},
        {"FITS, 32-bit integer", {.type = LONG_IMG}},
        {"FITS, cube of 4 planes", {.sides = {2, 1, 4}}},
        {"FITS, 1-dimensional", {.sides = {8}}},
        {"FITS without an image", {.sides = {}}},
    };
    for (const auto& row : rows) {
        WriteForeign(row.foreign);
        EXPECT_EQ(UnsupportedKindOf([&] { Read(); }), row.what);
    }
}

TEST_F(Fits, DamagedAndEnormousFiles)
{
    Write(Pattern(16, 100, 100));
    const QByteArray whole = ReadWholeFile(m_path);
    const auto with = [&](const char* old, const char* changed) {
        return QByteArray(whole).replace(old, QByteArray(changed).rightJustified(qsizetype(strlen(old))));
    };
    const struct {
        const char* what;
        QByteArray file;
        const char* key;
    } rows[] = {
        {"empty", {}, "ids_errordata"},
        {"no FITS file", QByteArray(5000, 'x'), "ids_errordata"},
        {"cut in the header", whole.first(1000), "ids_errordata"},
        {"cut in the picture", whole.first(2880 + 19'999), "ids_errordata"},
        {"larger than the file", with("NAXIS1  =                  100", "NAXIS1  =                 1000"),
         "ids_errordata"},
        {"enormous", with("NAXIS1  =                  100", "NAXIS1  =           9999999999"), "ids_imagetoobig"},
        {"parameters beyond the file", kEmptyPrimary + Header(kExtension + "PCOUNT=1000000000 GCOUNT=1") + kSamples,
         "ids_errordata"},
        {"a second PCOUNT", kEmptyPrimary + Header(kExtension + "PCOUNT=0 GCOUNT=1 PCOUNT=3000") + kSamples,
         "ids_errordata"},
        {"no group", kEmptyPrimary + Header(kExtension + "PCOUNT=0 GCOUNT=0") + kSamples, "ids_errordata"},
        {"compressed parameters", CompressedFile("ZPCOUNT=4294967296 ZGCOUNT=1"), "ids_errordata"},
        {"negative", with("NAXIS1  =                  100", "NAXIS1  =                 -100"), "ids_errordata"},
    };
    for (const auto& row : rows) {
        ReplaceFile(m_path, row.file);
        EXPECT_EQ(FailureKeyOf([&] { Read(); }), row.key) << row.what;
    }
    ReplaceFile(m_path, whole.first(2880 + 20'000));
    EXPECT_TRUE(SameImage(Read().image, Pattern(16, 100, 100))) << "only the filling is missing";
    Write(Pattern(16, 60, 10));
    ReplaceFile(m_path, ReadWholeFile(m_path).first(2880 + 1200));
    EXPECT_TRUE(SameImage(Read().image, Pattern(16, 60, 10))) << "the filling would lie behind the file's memory";
}

// Whatever the bytes are, it ends with a picture or a Failure, and soon.
TEST_F(Fits, FlippedBytes)
{
    QRandomGenerator random(1);
    const std::pair<int, int> rounds[] = {{0, 2000}, {RICE_1, 8}, {GZIP_1, 8}, {HCOMPRESS_1, 8}};
    for (const auto& [compression, count] : rounds) {
        WriteForeign({.sides = {20, 20}, .compression = compression, .samples = std::vector<int>(400, 77)});
        const QByteArray whole = ReadWholeFile(m_path);
        for (int round = 0; round < count; ++round) {
            QByteArray damaged = whole;
            for (int i = 0; i < 3; ++i)
                damaged[random.bounded(int(damaged.size()))] = char(random.bounded(256));
            QFile file(m_path); // without waiting for the disk
            ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(damaged) == damaged.size());
            file.close();
            FailureKeyOf([&] { Read(); });
        }
    }
}

TEST_F(Fits, ScalingMayStandBeforeTheCompression)
{
    ReplaceFile(m_path, CompressedFile());
    EXPECT_EQ(PixelAt(Read().image, 0, 0).red, 32773);
    Progress cancelled;
    cancelled.Cancel();
    EXPECT_THROW(UnpackFits(m_path, &cancelled), Cancelled);
}

TEST_F(Fits, TellsWhatItLeavesBehind)
{
    const auto with = [](const QByteArray& cards) {
        return Header("SIMPLE=T BITPIX=16 NAXIS=2 NAXIS1=2 NAXIS2=1 " + cards) + kSamples;
    };
    const QByteArray extension = Header(kExtension + "PCOUNT=0 GCOUNT=1") + kSamples;
    const struct {
        const char* what;
        QByteArray file;
        ReadLosses losses;
    } rows[] = {
        {"what a capture has", with("BZERO=32768 EXPTIME=1.5 OBJECT='M31' GAIN=100 XPIXSZ=2.9"), {}},
        {"in an extension", kEmptyPrimary + extension, {}},
        {"a comment before the picture",
         Header("SIMPLE=T BITPIX=8 NAXIS=0 EXTEND=T COMMENT=1") + extension,
         {.metadata = true}},
        {"compressed", CompressedFile(), {}},
        {"what its user had entered", with("FILTER='Ha' FOCALLEN=1000"), {}},
        {"a position", with("CRVAL1=10.5"), {.metadata = true}},
        {"a pattern", with("BAYERPAT='RGGB'"), {.metadata = true}},
        {"history", with("HISTORY=1"), {.metadata = true}},
        {"more than a capture holds", with("GAIN=1.5"), {.metadata = true}},
        {"before the picture",
         Header("SIMPLE=T BITPIX=8 NAXIS=0 EXTEND=T CRVAL1=10.5") + extension,
         {.metadata = true}},
        {"negative values", with("BZERO=-2"), {.clipped = true}},
        {"fractions", with("BSCALE=0.5"), {.scaled = true}},
        {"a raw frame",
         Header("SIMPLE=T BITPIX=8 NAXIS=2 NAXIS1=2 NAXIS2=2 COLORTYP='RGGB'") + kSamples,
         {.converted = true, .metadata = true}},
        {"two pictures", with("EXTEND=T") + extension, {.morePages = true}},
    };
    for (const auto& row : rows) {
        ReplaceFile(m_path, row.file);
        EXPECT_EQ(Read().info.losses, row.losses) << row.what;
    }

    const CMetadataStore metadata(Edition{.features = {.astronomy = true}});
    for (const auto compression : {FitsCompression::None, FitsCompression::Rice}) {
        Write(Pattern(36), {.compression = compression, .metadata = &metadata},
              {.exposureNumerator = 1,
               .exposureDenominator = 8,
               .binning = 2,
               .pixelWidth = 2.9F,
               .timestamp = 5,
               .sensorTemperature = u"-10.0"_s,
               .object = u"Barnard's Star"_s});
        EXPECT_FALSE(Read().info.losses.Any()) << "a capture of our own";
    }
}

TEST_F(Fits, KeepsWhatItsUserHadEntered)
{
    const CaptureInfo capture{.object = u"M 31"_s};
    CMetadataStore then(Edition{.features = {.astronomy = true}});
    const QString comment = u"thin clouds "_s.repeated(20).trimmed();
    for (const auto& [field, value] : {std::pair("telescope", u"Newton"_s), {"focal", u"1000"_s}, {"comment", comment}})
        then.SetMetadataValue(QLatin1String(field), value);
    Write(Pattern(8), {.metadata = &then}, capture);
    EXPECT_FALSE(Read().info.losses.Any()) << "else it can't be saved in its place";
    then.AddFitsKeyword({u"seeing"_s, u"3"_s, TFitsKeyword::Int});
    Write(Pattern(8), {.metadata = &then}, capture);
    const OpenedImage opened = Read();

    CMetadataStore now(Edition{.features = {.astronomy = true}});
    now.SetMetadataValue(u"telescope"_s, u"Refractor"_s);
    now.SetMetadataValue(u"filter"_s, u"Ha"_s);
    now.AddFitsKeyword({u"seeing"_s, u"5"_s, TFitsKeyword::Int});
    std::ranges::find(now.fields, std::string_view("focal"), &TMetadataField::key)->enabled = false;
    Write(opened.image, {.metadata = &now}, opened.info.capture);
    EXPECT_EQ(Keyword("TELESCOP"), u"Newton"_s);
    EXPECT_EQ(Keyword("FOCALLEN").toDouble(), 1000);
    EXPECT_EQ(Keyword("FILTER"), u"none"_s);
    EXPECT_EQ(Keyword("SEEING"), u"3"_s);
    EXPECT_EQ(Read().info.capture.header[u"COMMENT"_s], comment);

    Write(opened.image, {.metadata = &now}, capture);
    EXPECT_EQ(Keyword("TELESCOP"), u"Refractor"_s) << "a new capture";
}

TEST_F(Fits, EveryFieldOfTheUserIsKept)
{
    CMetadataStore metadata(Edition{.features = {.astronomy = true}});
    for (const TMetadataField& field : metadata.fields) {
        const bool isText = field.kind == MetadataKind::Text;
        const QString value = isText ? u"the observer's own words "_s.repeated(4).trimmed() : u"47.369444"_s;
        metadata.SetMetadataValue(QLatin1String(field.key), value);
    }
    for (const auto compression : {FitsCompression::None, FitsCompression::Rice}) {
        Write(Pattern(8), {.compression = compression, .metadata = &metadata});
        EXPECT_FALSE(Read().info.losses.Any());
    }
}

TEST_F(Fits, AFailureLeavesTheOldFile)
{
    Write(Pattern(8));
    Progress cancelled;
    cancelled.Cancel();
    EXPECT_THROW(WriteFitsImage(m_path, Pattern(24), {}, {}, &cancelled), Cancelled);
    EXPECT_TRUE(SameImage(Read().image, Pattern(8)));
    EXPECT_EQ(FailureKeyOf([&] { WriteFitsImage(m_folder.filePath(u"none/a.fits"_s), Pattern(8), {}, {}); }),
              "ids_savefilefail2");
}
