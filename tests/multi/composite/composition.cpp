/*
 * Tests the arithmetic behind colour composites and the formats that store their presets and dyes.
 * ComposeChannels takes pictures with tint, levels and offset and adds them up; Composition keeps
 * such channels, puts a live picture into the one that waits, and measures levels for a best fit.
 * Most pictures here have one level throughout, so a single pixel tells the result. The preset
 * tests assemble their bytes from hex pieces, and the dye tests compare whole tables as text.
 */
#include "multi/composite/composition.h"

#include "base/paths.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "multi/composite/compositepresets.h"
#include "multi/composite/dyetable.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

using Rgb = std::array<int, 3>;
constexpr QRgb kPureRed = 0xffff0000, kPureGreen = 0xff00ff00;

// Fills whole rows with their padding, byte by byte for 8-bit samples and in 16-bit words for
// deeper ones. The level is not limited to the bit count, which lets a test put 60000 into 10-bit
// samples.
PackedDib OfLevel(int bitCount, int level, QSize size = {5, 4})
{
    PackedDib image(size.width(), size.height(), bitCount);
    if (SampleMax(bitCount) == 255)
        std::fill_n(image.EditBits(), image.Stride() * image.Height(), level);
    else
        std::fill_n(reinterpret_cast<uint16_t*>(image.EditBits()), image.Stride() / 2 * image.Height(), level);
    return image;
}

Rgb At(const PackedDib& image, int x = 0, int y = 0)
{
    const PixelValue pixel = PixelAt(image, x, y);
    return {pixel.red, pixel.green, pixel.blue};
}

// The digest is taken of the body alone, so the same body can stand behind different version tags.
QByteArray Blob(const char* tag, const QByteArray& bodyHex)
{
    const QByteArray body = QByteArray::fromHex(bodyHex);
    return QByteArray::fromHex(tag) + QCryptographicHash::hash(body, QCryptographicHash::Md5) + body;
}

} // namespace

TEST(ComposeChannels, AddsTintedChannelsWithTheirLevels)
{
    // Tints multiply and the sums are cut off at the largest sample: in the first row 100 * 128 /
    // 255 = 50 plus 30 gives green 80, and in the 12-bit row 3000 + 3000 ends at 4095. With gamma
    // 0 the level 128 becomes 8 before the tint makes 8 * 128 / 255 = 4 of it. Channels of another
    // size or depth, empty ones and those shifted out of the picture add nothing.
    const struct {
        const char* what;
        int bitCount;
        std::vector<TintedChannel> channels;
        CompositeLevels global;
        Rgb expected;
    } rows[] = {
        {"grey and colour mix", 24, {{OfLevel(8, 100), qRgb(255, 128, 0)}, {OfLevel(24, 30)}}, {}, {130, 80, 30}},
        {"saturates", 24, {{OfLevel(8, 255), kPureRed}, {OfLevel(8, 255), kPureRed}}, {}, {255, 0, 0}},
        {"12 bits", 36, {{OfLevel(36, 3000), qRgb(255, 0, 51)}, {OfLevel(36, 3000), kPureRed}}, {}, {4095, 0, 600}},
        {"many don't spill over",
         48,
         std::vector<TintedChannel>(70, {OfLevel(48, 65535), kPureGreen}),
         {},
         {0, 65535, 0}},
        {"a sample beyond its bits", 30, {{OfLevel(30, 60000), kPureRed}}, {}, {1023, 0, 0}},
        {"gamma, before the tint", 24, {{OfLevel(8, 128), qRgb(255, 128, 0), {50, 50, 0}}}, {}, {8, 4, 0}},
        {"deep levels", 36, {{OfLevel(36, 1000), kPureRed, {75, 75, 100}}}, {}, {3814, 0, 0}},
        {"global levels", 24, {{OfLevel(8, 191), kPureRed}}, {75, 50, 0}, {255, 0, 0}},
        {"another size or depth", 24, {{OfLevel(8, 9, {4, 4})}, {OfLevel(48, 9)}, {PackedDib()}}, {}, {0, 0, 0}},
        {"moved out",
         24,
         {{OfLevel(8, 9), kUntinted, {}, {-5, 0}}, {OfLevel(8, 9), kUntinted, {}, {0, 4}}},
         {},
         {0, 0, 0}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(At(ComposeChannels({5, 4}, row.bitCount, row.channels, row.global)), row.expected) << row.what;
}

TEST(Composition, OffsetsGoRightAndUpAndOnlyTheFirstWaitingChannelIsLive)
{
    PackedDib dot = OfLevel(8, 0);
    // The dot starts at column 1, row 2. Both offsets add up to 2 to the right and 2 upwards,
    // which puts it at column 3, row 0.
    EditRows<uint8_t>(dot)[2][1] = 200;
    Composition composition{.size = {5, 4}, .global = {.offset = {1, 0}}};
    // The second channel is switched off, so the green one takes the live picture. The last one
    // waits too but must stay empty, or red and blue would show at (1, 2).
    composition.channels = {{{.color = kPureRed, .adjustment = {.offset = {1, 2}}}, {}, dot},
                            {{}, {}, {}, 0, true, false},
                            {{.color = kPureGreen}},
                            {}};
    const PackedDib result = composition.Recompose(OfLevel(8, 50));
    EXPECT_EQ(At(result, 3, 0), (Rgb{200, 50, 0}));
    EXPECT_EQ(At(result, 1, 2), (Rgb{0, 50, 0}));
    // The global offset moves the live picture by one column, so column 0 is left black.
    EXPECT_EQ(At(result, 0, 2), (Rgb{0, 0, 0}));
    EXPECT_EQ(At(composition.ExportChannel(composition.channels[0]), 3, 0), (Rgb{200, 0, 0}));
}

TEST(Composition, BestFitMeasuresTheRawSumWithoutItsOutliers)
{
    PackedDib image = OfLevel(24, 0, {100, 2});
    const auto rows = EditRows<Bgr<uint8_t>>(image);
    std::fill_n(rows[0], 100, Bgr<uint8_t>{0, 40, 0});  // luminance 23
    std::fill_n(rows[1], 100, Bgr<uint8_t>{0, 200, 0}); // 117
    rows[0][0] = {0, 0, 0};
    rows[1][0] = {255, 255, 255};
    // These levels must not influence the result, because the fit is measured on the sum before
    // any levels are applied. The black and the white pixel are too few among 200 to count.
    Composition composition{.size = {100, 2}, .global = {{0, 0, 0}, {}}};
    composition.channels = {{{.adjustment = {{90, 10, 20}, {}}}, {}, image}};
    EXPECT_EQ(composition.BestFit(), (CompositeLevels{72, 91, 50}));
    // A picture of one level has no range to stretch and gets the default levels.
    EXPECT_EQ(ComputeAutoLevels(OfLevel(36, 900)), CompositeLevels());
}

TEST(Composition, BestFitKeepsTheBackgroundOfADimChannelBlack)
{
    PackedDib image = OfLevel(8, 5, {100, 2});
    std::fill_n(EditRows<uint8_t>(image)[1], 100, uint8_t(40));
    const CompositeLevels levels = ComputeAutoLevels(image);
    EXPECT_EQ(levels, (CompositeLevels{85, 100, 50})) << "no darker than it has to be";
    // Applies the measured levels to the same picture, to prove that the background of 5 really
    // ends at 0.
    const PackedDib result = ComposeChannels({100, 2}, 24, {{image, kUntinted, levels}});
    EXPECT_EQ(ReadRows<Bgr<uint8_t>>(result)[0][0].green, 0);
}

TEST(TintImageBits, MultipliesEveryFormatAndLeavesCopiesAlone)
{
    // The 36-bit row shows that the cut comes after the multiplication: green is 5000 * 128 / 255
    // = 2509, while cutting to 4095 first would give 2055.
    for (const auto& [bitCount, level, expected] : {std::tuple(8, 100, Rgb{100, 50, 0}),
                                                    {24, 100, {100, 50, 0}},
                                                    {32, 100, {100, 50, 0}},
                                                    {36, 5000, {4095, 2509, 0}},
                                                    {12, 1000, {1000, 501, 0}}}) {
        const PackedDib original = OfLevel(bitCount, level);
        // The copy is tinted and the original compared afterwards, as the two must not share their
        // changed pixels.
        PackedDib image = original;
        TintImageBits(image, qRgb(255, 128, 0));
        EXPECT_EQ(At(image, 4, 3), expected) << bitCount;
        EXPECT_TRUE(SameImage(original, OfLevel(bitCount, level)));
    }
}

TEST(CompositePresets, ReadsAllVersionsAndWritesTheNewest)
{
    // The three tags mark formats that build on each other: the second adds the exposure behind a
    // channel, the third also the name of the dye. Numbers are little-endian, so e8030000 is 1000.
    const char *first = "24882e524228634ab219951607885df9", *second = "50addb63a3e8bb479c49c7e1ac688770";
    const char* third = "9caf1ab67dee464cab568588795790b2";
    const QByteArray head = "01000000 01000000 4100 0a000000 14000000 1e000000 ffffffff 02000000";
    const QByteArray channel = "01000000 ff800000 01000000 02000000 03000000 04000000 05000000 00000000";
    const QByteArray exposure = "00000000 e8030000 c8000000", dye = "01000000 4400";
    const QByteArray newest = Blob(third, head + channel + exposure + dye);

    CompositePreset expected{{{10, 20, 30}, {-1, 2}}, {{qRgb(255, 128, 0), {{1, 2, 3}, {4, 5}}}}};
    const auto expectOne = [&](const QByteArray& blob) {
        const QList<Preset> presets = ParseCompositePresets(blob);
        ASSERT_EQ(presets.size(), 1);
        EXPECT_EQ(presets[0].name, u"A"_s);
        EXPECT_EQ(CompositePreset::FromBytes(presets[0].data), expected);
    };
    expectOne(Blob(first, head + channel));
    // Files of the first format have no exposure, so this is expected from the second format on.
    expected.channels[0].record = {false, 1000, 200};
    expectOne(Blob(second, head + channel + exposure));
    expected.channels[0].dyeName = u"D"_s;
    expectOne(newest);
    EXPECT_EQ(SerializeCompositePresets({{u"A"_s, expected.ToBytes()}}), newest);

    // The digests of the last three are right, so the parser has to catch the impossible counts
    // and the text length 0x7fffffff itself, without reading past the end.
    for (const QByteArray& damaged :
         {QByteArray(), newest.chopped(1), Blob(third, "ffffffff"), Blob(third, head + "ffffffff"),
          Blob(third, head + channel + exposure + "ffffff7f")})
        EXPECT_TRUE(ParseCompositePresets(damaged).isEmpty()) << damaged.toHex().toStdString();
}

TEST(DyeTable, KeepsWhatItCannotEdit)
{
    // A line gives emission before excitation, the record the reverse. Blanks separate as well as
    // tabs, and the lone byte b5, which is not valid UTF-8, is read as µ. The line of -1 ends the
    // table.
    const DyeTable table =
        ParseDyeTable("mine\r\n520\t490\t0\t255\t0\tzeta\r\n820\t780\t9\t0\t0\tinfrared\r\nnonsense\r\n"
                      "500\t400\t1\t1\t1\t\r\n461 358 0 0 255 \xb5 dye\r\n-1\t-1\t-1\t-1\t-1\r\n"
                      "500\t400\t1\t2\t3\tbehind the end");
    EXPECT_EQ(table.dyes,
              (std::vector<DyeRecord>{{490, 520, kPureGreen, u"zeta"_s}, {358, 461, 0xff0000ff, u"µ dye"_s}}));
    EXPECT_EQ(table.outOfRange.size(), 1u);
    // The editable dyes are written first, then those out of range, then the lines that could not
    // be read, so editing loses nothing that stood before the end mark.
    EXPECT_EQ(
        SerializeDyeTable(table).toStdString(),
        "mine\r\n520\t490\t0\t255\t0\tzeta\r\n461\t358\t0\t0\t255\tµ dye\r\n820\t780\t9\t0\t0\tinfrared\r\nnonsense\r\n"
        "500\t400\t1\t1\t1\t\r\n-1\t-1\t-1\t-1\t-1");
    EXPECT_EQ(ParseDyeTable(SerializeDyeTable({.dyes = table.dyes})).dyes.size(), 2u); // none is taken for the header
}

TEST(DyeTable, EveryShippedDyeIsFoundByItsColour)
{
    for (const QString& program : {u"/orvalen"_s, u"/orvalen-accounts"_s}) {
        // There is no user file at this path, so the shipped table is read.
        const DyeFiles files{u"/nowhere"_s,
                             FindModuleDataFile(QCoreApplication::applicationDirPath() + program, u".dye"_s)};
        ASSERT_FALSE(files.shipped.isEmpty()) << program.toStdString();
        EXPECT_TRUE(ReadDyeTable(files).keptLines.isEmpty());
        // The list is looked up by colour, so two dyes of the same colour would make it shorter
        // than the table.
        EXPECT_EQ(ReadDyeList(files).size(), ReadDyeTable(files).dyes.size());
        EXPECT_EQ(ReadDyeList(files).at(0xff0000ff), u"DAPI"_s);
    }
}
