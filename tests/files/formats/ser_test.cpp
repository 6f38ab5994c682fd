/*
 * Checks the reading of SER recordings with files made byte by byte. Ser puts a header together
 * from Fields, whose defaults describe one grey frame of two pixels, so a test names only what
 * differs. The fixture writes the file and opens a reader on it, and the tests then look at the
 * header, at frames or at the failure. They cover the kinds of samples, times after the frames,
 * recordings that were cut short, headers that can't be right and the colour patterns of sensors.
 */
#include "files/formats/ser.h"

#include "base/bytes.h"
#include "base/files.h"
#include "image/convert.h"
#include "image/demosaic.h"
#include "testprogram.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {
// What a writer puts into the fields of the header.
struct Fields {
    int color = 0;
    int littleEndian = 0;
    int width = 2, height = 1;
    int depth = 8;
    int frames = 1;
};

// The header takes 178 bytes: 14 of text, seven numbers of 4 bytes, three texts of 40 and two
// times of 8. The order is that of the file format, so a field can't be moved here without
// breaking the tests.
QByteArray Ser(const Fields& fields, const QByteArray& data)
{
    ByteWriter writer;
    writer.AppendText8(u"ANY-WRITER"_s, 14);
    for (const int field :
         {0, fields.color, fields.littleEndian, fields.width, fields.height, fields.depth, fields.frames})
        writer.Write<int32_t>(field);
    // The blank after "Camera 5" is there on purpose, as the reader is expected to remove it.
    for (const char* text : {"Ann", "Camera 5 ", "Refractor"})
        writer.AppendText8(QString::fromUtf8(text), 40);
    writer.Write<int64_t>(639'000'000'000'000'000); // 2025-11-29 08:00:00
    writer.Write<int64_t>(0);
    return writer.Bytes() + data;
}

class SerFile : public testing::Test {
protected:
    // Replaces both the file and the reader. The reference is valid only until the next call,
    // which destroys the reader it refers to.
    SerReader& Write(const Fields& fields, const QByteArray& data)
    {
        ReplaceFile(m_path, Ser(fields, data));
        m_reader.emplace(m_path);
        return *m_reader;
    }

    QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath(u"a.ser"_s);
    // Declared after the folder, so the reader is destroyed first and has let go of the file when
    // the folder is removed.
    std::optional<SerReader> m_reader;
};
} // namespace

TEST_F(SerFile, SamplesOfEveryKind)
{
    // The last pixel of each is looked at.
    const struct {
        const char* what;
        Fields fields;
        // Hexadecimal. The bytes 34 02 are 0x234 while littleEndian is 0, and with 1 the file has
        // 02 34, so the flag works the other way round from its name. 0x2340 doesn't fit into 12
        // bits and is moved down by four. Samples of 9 bits are doubled to fill 10: 1, 2 and 257
        // become 2, 4 and 514.
        const char* data;
        int bits, red, green, blue;
    } rows[] = {
        {"grey", {}, "0102", 8, 2, 2, 2},
        {"12 bits", {.depth = 12}, "00003402", 12, 0x234, 0x234, 0x234},
        {"12 bits, the other order", {.littleEndian = 1, .depth = 12}, "00000234", 12, 0x234, 0x234, 0x234},
        {"12 bits at the top of 16", {.depth = 12}, "00004023", 12, 0x234, 0x234, 0x234},
        {"red first", {.color = 100}, "000000010203", 24, 1, 2, 3},
        {"blue first", {.color = 101}, "000000010203", 24, 3, 2, 1},
        {"colour of 9 bits gets 10", {.color = 100, .width = 1, .depth = 9}, "010002000101", 30, 2, 4, 514},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const PackedDib image = Write(row.fields, QByteArray::fromHex(row.data)).ReadFrame(0);
        ASSERT_EQ(image.BitCount(), row.bits);
        const PixelValue pixel = PixelAt(image, image.Width() - 1, 0);
        EXPECT_EQ(pixel.red, row.red);
        EXPECT_EQ(pixel.green, row.green);
        EXPECT_EQ(pixel.blue, row.blue);
    }
}

TEST_F(SerFile, FramesAndWhatIsKnownOfThem)
{
    ByteWriter data;
    // Three frames of two pixels: ab, cd and ef.
    for (const char pixel : {'a', 'b', 'c', 'd', 'e', 'f'})
        data.Write(pixel);
    // The times follow directly after the last frame, one for each, in units of 100 nanoseconds.
    // Steps of 400,000 are 40 ms, hence the 25 frames per second below.
    for (int frame = 0; frame < 3; ++frame)
        data.Write<int64_t>(639'000'000'000'000'000 + frame * 400'000); // 40 ms
    SerReader& reader = Write({.frames = 3}, data.Bytes());
    const SerHeader& header = reader.Header();
    EXPECT_EQ(header.frameCount, 3);
    EXPECT_DOUBLE_EQ(header.frameRate, 25);
    EXPECT_EQ(header.instrument, u"Camera 5"_s);
    EXPECT_EQ(header.time, QDateTime(QDate(2025, 11, 29), QTime(8, 0)));
    // An index beyond either end gives the nearest frame instead of failing: 99 shows the last one
    // and -1 the first.
    const std::pair<int, char> frames[] = {{0, 'a'}, {1, 'c'}, {2, 'e'}, {99, 'e'}, {-1, 'a'}};
    for (const auto& [index, pixel] : frames)
        EXPECT_EQ(reader.ReadFrame(index).Row(0)[0], pixel) << index;
}

TEST_F(SerFile, BrokenOffRecordingsShowWhatIsWhole)
{
    // A frame takes two bytes, so five bytes hold two whole frames, whatever number the header
    // claims.
    EXPECT_EQ(Write({.frames = 100}, "aabbc").Header().frameCount, 2);
    // With a number of 0 the frames are counted from the size of the file: seven bytes make three,
    // and the odd one is ignored.
    EXPECT_EQ(Write({.frames = 0}, "aabbccd").Header().frameCount, 3) << "the number was never written";
    EXPECT_EQ(m_reader->ReadFrame(2).Row(0)[1], 'c');
    // There are no times after the frames, and the rate is then 0, meaning unknown.
    EXPECT_EQ(m_reader->Header().frameRate, 0);
}

TEST_F(SerFile, OtherFilesAreRefused)
{
    // Each row is tried with four bytes of data. The enormous one multiplies two of the largest
    // 32-bit numbers, so its size has to be worked out without overflow to be refused for the
    // right reason.
    const struct {
        const char* what;
        Fields fields;
        const char* key;
    } rows[] = {
        {"no whole frame", {.width = 10}, "ids_errordata"},
        {"unknown colours", {.color = 7}, "ids_errordata"},
        {"too deep", {.depth = 17}, "ids_errordata"},
        {"no width", {.width = 0}, "ids_errordata"},
        {"negative height", {.height = -1}, "ids_errordata"},
        {"enormous", {.width = INT32_MAX, .height = INT32_MAX}, "ids_imagetoobig"},
        {"filters on a single row", {.color = 8}, "ids_errordata"},
    };
    // Write only opens the file and reads no frame, so the refusal has to come from the reader's
    // constructor.
    for (const auto& row : rows)
        EXPECT_EQ(FailureKeyOf([&] { Write(row.fields, "abcd"); }), row.key) << row.what;
    // Shorter than the header itself.
    ReplaceFile(m_path, "short");
    EXPECT_EQ(FailureKeyOf([&] { SerReader reader(m_path); }), "ids_errordata");
}

// A picture of one colour, seen through any filters, comes back as that colour up to its edges.
TEST_F(SerFile, ColorPatterns)
{
    const int red = 10, green = 60, blue = 200;
    // Cyan, yellow and magenta let two colours through, and their samples are the mean: 130, 35
    // and 105. The three colours can be regained exactly from these, for example red as 35 + 105 -
    // 130 = 10, so the comparison below needs no tolerance.
    const std::map<char, int> through = {{'R', red},
                                         {'G', green},
                                         {'B', blue},
                                         {'C', (green + blue) / 2},
                                         {'Y', (red + green) / 2},
                                         {'M', (red + blue) / 2}};
    // The letters are the filters of a block of 2 by 2, the upper row first.
    const std::pair<int, const char*> patterns[] = {{8, "RGGB"},  {9, "GRBG"},  {10, "GBRG"}, {11, "BGGR"},
                                                    {16, "CYYM"}, {17, "YCMY"}, {18, "YMCY"}, {19, "MYYC"}};
    for (const auto& [color, filters] : patterns) {
        SCOPED_TRACE(filters);
        ByteWriter data;
        // Five rows are an odd number, so the last one has only half a block of filters and its
        // missing colours must come from above.
        for (int y = 0; y < 5; ++y)
            for (int x = 0; x < 4; ++x)
                data.Write(uint16_t(through.at(filters[y % 2 * 2 + x % 2])));
        const PackedDib image =
            Write({.color = color, .width = 4, .height = 5, .depth = 12}, data.Bytes()).ReadFrame(0);
        // Three colours of 12 bits each.
        ASSERT_EQ(image.BitCount(), 36);
        for (int y = 0; y < 5; ++y)
            for (int x = 0; x < 4; ++x) {
                const PixelValue pixel = PixelAt(image, x, y);
                ASSERT_TRUE(pixel.red == red && pixel.green == green && pixel.blue == blue) << x << " " << y;
            }
    }
}
