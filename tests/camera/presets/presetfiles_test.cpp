/*
 * Pins down the stored forms of camera presets and regions: the binary parameter file, the JSON
 * file behind a tag, and the region blob in the profile. The tests build the expected bytes by
 * hand with the helpers below and compare them whole, so a change to a writer that would lock out
 * existing files shows up here. The readers are then given damaged, foreign and older data, and
 * have to answer with a particular failure key, a converted record or a shorter list.
 */
#include "base/files.h"
#include "camera/presets/camerapreset.h"
#include "camera/presets/pgtfile.h"
#include "capture/live/roipresets.h"
#include "testprogram.h"
#include "view/fakeshell.h"

#include <QFileInfo>
#include <zlib.h>

using namespace Qt::StringLiterals;

namespace {

// Two bytes for each UTF-16 unit, in the machine's byte order, then zeros: "Cam" in 128 bytes is 6
// bytes of text and 122 zeros. A text longer than the field isn't cut.
QByteArray Utf16(const QString& text, int bytes)
{
    return QByteArray(reinterpret_cast<const char*>(text.utf16()), text.size() * 2).leftJustified(bytes, '\0');
}

// The checksum covers all bytes before it, and its 4 bytes follow in the machine's order.
QByteArray WithCrc(const QByteArray& bytes)
{
    const auto crc = uint32_t(crc32(0, reinterpret_cast<const Bytef*>(bytes.data()), uInt(bytes.size())));
    return bytes + QByteArray(reinterpret_cast<const char*>(&crc), 4);
}

// No byte is 0, and none like those near it.
QByteArray Pattern(int size, int seed = 0)
{
    // The values run from 6 to 246 and start again after 241 bytes. The seed shifts them, so that
    // records with neighbouring seeds differ at each place.
    QByteArray bytes;
    for (int i = 0; i < size; ++i)
        bytes += char(6 + (i + seed) % 241);
    return bytes;
}

const QByteArray kPgtId = QByteArray::fromHex("62a088927b4c0743aec15056488aea8c");
const QByteArray kHpstTag = QByteArray::fromHex("a56f92e3ba937348b3e3d935d57e26e5");
// Has to agree with kMode below, as the blob written for that mode is compared with it. fromHex
// skips the blanks.
const QByteArray kRoiHeader = QByteArray::fromHex("69e6e580d8df2f4ba880d473ab58da2e 4100 6200 0000 01000000");
const RoiMode kMode{u"Ab"_s, 1, {640, 480}};

} // namespace

TEST(PgtFile, IsWrittenByteForByteAndClampsWhenRead)
{
    // Read as little-endian numbers, the two places hold 1000 and 1001. The first comes back as it
    // is, the second as 0.
    QByteArray record = Pattern(528).replace(346, 2, "\xE8\x03").replace(370, 2, "\xE9\x03");
    const QByteArray file = WritePgtParameterFile(u"Cam"_s, {record});
    EXPECT_EQ(file, WithCrc(kPgtId + Utf16(u"Cam"_s, 128) + record));
    // Changing the record here doesn't touch the file, which was built from it before.
    EXPECT_EQ(ReadPgtParameterFile(file, u"Cam"_s), std::vector{record.replace(370, 2, QByteArray(2, 0))});
    EXPECT_TRUE(ReadPgtParameterFile(WritePgtParameterFile(u"Cam"_s, {}), u"Cam"_s).empty());
}

TEST(PgtFile, ConvertsEveryOlderLayout)
{
    // The new record from its start: "a-b" takes these bytes of the old one, "@n" fills with zeros up to byte n, and
    // "=hex" is given.
    const std::string k = " =01 @408 =0500000005 ", kept = "0-399 =01 401-407 =0500000005 ";
    const std::string limits = " @476 =30570500f401";
    const struct {
        const char* id;
        int size;
        std::string expected;
    } rows[] = {
        {"5e00df46105a6d49a8db3d6edc00742d", 376, "0-367 @400" + k + "@456 368-370 @461 =01" + limits},
        {"6afc10b535d2e24585e4e5e5eb397f15", 384, "0-375 @400" + k + "@456 376-378 @461 =01" + limits},
        {"2626eaf3a52c004188b405339aca7d57", 392, "0-375 @400" + k + "@456 376-380 =01 @464 384-387" + limits},
        {"31ffa4da3ff6d84b803f0addb3091416", 400, "0-375 @400" + k + "@456 376-380 =01 @464 384-395" + limits},
        {"0386a733014f53478cff7982b793b1af", 400, "0-375 @400" + k + "@456 376-380 =01 382-395" + limits},
        {"c5f57d7bf3d0554ebb74b8ad97eeb288", 416, "0-391 @400" + k + "@456 392-396 =01 398-411" + limits},
        {"cda884ae7a511240851280e7caa43225", 432, "0-399" + k + "@456 400-427"},
        {"2aec8d957c2d854db4b5b701cbc1455d", 440, kept + "@456 408-435"},
        {"38ebadffa463384d89141dbd469d32cb", 456, kept + "@416 416-423 @456 424-451"},
        {"4d1221e959dbf44b80733b8345af0156", 464, kept + "@416 416-423 @456 424-451 @489 457-457"},
        {"bf4f5e471b291c458af3bc4f26adafa8", 464, "0-463"},
        {"b80642c6e11d4e4b9a2428d5f735c04b", 472, "0-471"},
        {"17b92ee64c506f4ab923c1226ccd0658", 472, "0-471"},
        {"f3ea1c26570d154eaba1838b13719cd1", 488, "0-423 @456 424-466 @500 468-474"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.id);
        // The name takes 128 bytes in the layout with records of 488 bytes, and 64 in the others.
        QByteArray file = QByteArray::fromHex(row.id) + Utf16(u"Cam"_s, row.size == 488 ? 128 : 64), expected;
        // Each record has its own seed, and the last one, with seed 59, is compared below. A wrong
        // record size would have shifted it by then.
        for (int i = 0; i < 60; ++i)
            file += Pattern(row.size, i);
        for (const QString& step : QString::fromStdString(row.expected).split(u' ')) {
            // A single byte has to be written as "457-457", since a missing end would read as 0.
            // For the other two kinds of step these numbers aren't used.
            const int first = step.section(u'-', 0, 0).toInt(), last = step.section(u'-', 1).toInt();
            if (step[0] == u'@')
                expected = expected.leftJustified(step.mid(1).toInt(), '\0');
            else if (step[0] == u'=')
                expected += QByteArray::fromHex(step.mid(1).toLatin1());
            else
                expected += Pattern(row.size, 59).mid(first, last - first + 1);
        }
        const auto records = ReadPgtParameterFile(WithCrc(file), u"Cam"_s);
        ASSERT_EQ(records.size(), 60u);
        EXPECT_EQ(records.back().toHex().toStdString(), expected.leftJustified(528, '\0').toHex().toStdString());
    }
}

TEST(PgtFile, RefusesDamagedAndForeignFiles)
{
    const auto of = [](const char* model) { return WritePgtParameterFile(QLatin1String(model), {Pattern(528)}); };
    // The rows also fix the order of the checks. A damaged file of another model is reported as
    // the wrong product, so the name is compared before the checksum, and with regard to case. The
    // chopped file has a good checksum, but 529 bytes after the name, which is no whole number of
    // 528-byte records. With nothing before the bracket, a differing USB version counts as another
    // product.
    const struct {
        QByteArray file;
        const char *camera, *key;
    } rows[] = {
        {{}, "A", "ids_errfileformat"},
        {of("Another").left(100), "A", "ids_errfileformat"}, // ends within the name
        {of("A").replace(0, 1, "x"), "A", "ids_errfileformat"},
        {of("A").replace(300, 1, "\1"), "A", "ids_errfileformat"},
        {WithCrc(of("A").chopped(3)), "A", "ids_errfileformat"},
        {of("a").replace(300, 1, "\1"), "A", "ids_errmsgproduct"},
        {of("A"), "A@WBRGB", "ids_errmode"},
        {of("A(USB2.0)@WBRGB"), "A(USB3.0)", "ids_errusb"},
        {of("(USB2.0)"), "(USB3.0)", "ids_errmsgproduct"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(FailureKeyOf([&] { ReadPgtParameterFile(row.file, QLatin1String(row.camera)); }), row.key)
            << "row " << &row - rows;
}

TEST(CameraPresetFile, IsWrittenByteForByteAndNeedsAllKeys)
{
    QByteArray text = "[\n    {";
    const QByteArray keys = "aexpo aexpotarget again bps brightness chrome codec contrast denoise expotime fliphorz "
                            "flipvert gamma hue hz light_adjustment name negative res saturation sharpness wbblue "
                            "wbgreen wbmode wbred";
    // The numbers count up from -2 and the name takes none, so bps gets the 1 that the changes
    // below look for.
    for (int value = -3; const QByteArray& key : keys.split(' '))
        text += "\n        \"" + key + "\": " + (key == "name" ? "\"µ\""_ba : QByteArray::number(++value)) + ',';
    // chopped takes off the comma after the last key.
    const QByteArray file = kHpstTag + text.chopped(1) + "\n    }\n]";
    const auto changed = [&](const char* from, const char* to) { return QByteArray(file).replace(from, to); };
    EXPECT_EQ(SerializeCameraPresets(ParseCameraPresets(file)), file);
    EXPECT_EQ(SerializeCameraPresets({}), kHpstTag + "[]");
    // Numbers are read leniently: 1.9 is cut to 1 and true counts as 1. A string in the place of a
    // number is refused below.
    for (const char* one : {": 1.9,", ": true,"})
        EXPECT_EQ(ParseCameraPresets(changed(": 1,", one)), ParseCameraPresets(file));
    for (const QByteArray& bad : QByteArrayList{kHpstTag, kHpstTag + "{}", file.mid(1), changed("\"res\"", "\"x\""),
                                                changed(": 1,", ": \"1\",")})
        EXPECT_EQ(FailureKeyOf([&] { ParseCameraPresets(bad); }), "ids_errfileformat");
}

TEST(CameraPresetFile, StaysInTheUsersFolderAndSurvivesDamage)
{
    FakeShell shell;
    const ProgramPaths& paths = shell.GetServices().paths;
    // A dot at the end is dropped, an extension that is already there stays in its own case, and
    // slashes become underscores, so that a model name can't lead out of the folder.
    for (const auto& [model, name] :
         {std::pair("ABC", "/ABC.hpst"), {"ABC.", "/ABC.hpst"}, {"a.HPST", "/a.HPST"}, {"../../x", "/.._.._x.hpst"}})
        EXPECT_EQ(CameraPresetPath(paths, QLatin1String(model)), paths.GetUserDataFilePath() + QLatin1String(name));

    const QString path = CameraPresetPath(paths, u"ABC"_s);
    // The damaged file is kept under another name before the new list takes its place, so the
    // user's data isn't lost.
    ReplaceFile(path, kHpstTag + "[{");
    PresetStore(CameraPresetFile(path)).Replace({});
    EXPECT_EQ(shell.failures, QStringList{u"ids_ownfiledamaged"_s});
    EXPECT_EQ(ReadWholeFile(path + u".damaged"_s), kHpstTag + "[{");
    EXPECT_EQ(ReadWholeFile(path), kHpstTag + "[]");
}

TEST(RoiPresets, AreWrittenByteForByteAndRefusedElsewhere)
{
    const RoiPresets presets{{{10, 20, 100, 200}, true, u"µ"_s}};
    const QByteArray blob = SerializeRoiPresets(presets, kMode);
    // Right and bottom are the edges just past the region: 10 + 100 = 110 and 20 + 200 = 220.
    // QRect::right() would give 109.
    EXPECT_EQ(blob, kRoiHeader + "[\n    {\n        \"bottom\": 220,\n        \"def\": true,\n        \"left\": 10,\n"
                                 "        \"name\": \"µ\",\n        \"right\": 110,\n        \"top\": 20\n    }\n]");
    EXPECT_EQ(ParseRoiPresets(blob, kMode), presets);
    EXPECT_TRUE(ParseRoiPresets(kRoiHeader + "[]", kMode).empty());
    // Unlike the numbers in the camera presets, "def" has to be a real boolean.
    for (const QByteArray& bad :
         QByteArrayList{kRoiHeader, kRoiHeader + "{}", blob.mid(1), QByteArray(blob).replace("true", "1")})
        EXPECT_EQ(FailureKeyOf([&] { ParseRoiPresets(bad, kMode); }), "ids_errfileformat");
    EXPECT_EQ(FailureKeyOf([&] { ParseRoiPresets(blob, {u"AB"_s, 1, kMode.size}); }), "ids_errmsgproduct");
    EXPECT_EQ(FailureKeyOf([&] { ParseRoiPresets(blob, {u"Ab"_s, 0, kMode.size}); }), "ids_errmode");
}

TEST(RoiPresets, ThatDontFitAreDropped)
{
    // An empty rectangle is kept. Otherwise a side needs 32 pixels and the region has to lie in
    // the binned picture: 448 + 32 = 480 just fits, 450 + 32 = 482 doesn't. With binning 3 the
    // width ends at the even 212, although 213 × 3 = 639 is still within 640.
    const struct {
        QRect rect;
        int bin;
        size_t kept;
    } rows[] = {{{}, 2, 1},
                {{0, 0, 31, 100}, 1, 0},
                {{-2, 0, 64, 64}, 1, 0},
                {{608, 448, 32, 32}, 1, 1},
                {{608, 450, 32, 32}, 1, 0},
                {{100, 100, -64, -64}, 1, 0},
                {{0, 0, 212, 160}, 3, 1},
                {{0, 0, 213, 160}, 3, 0}};
    for (const auto& row : rows) {
        const RoiMode mode{kMode.model, 1, kMode.size, row.bin};
        EXPECT_EQ(ParseRoiPresets(SerializeRoiPresets({{row.rect}}, mode), mode).size(), row.kept) << &row - rows;
    }
}

TEST(RoiPresets, HaveASettingForEachModelResolutionAndBinning)
{
    FakeShell shell;
    Profile& profile = shell.GetServices().profile;
    const RoiMode binned{u"A/b"_s, 1, kMode.size, 2};
    SaveRoiPresets(profile, {{{0, 0, 64, 64}}, {{10, 20, 32, 40}, true}}, binned);
    // The slash of the model name is escaped in the key.
    EXPECT_FALSE(profile.GetProfileBinary(u"Roi"_s, u"A%2Fb122"_s).isEmpty());
    // The preset marked as default is taken, not the first, and it comes back in unbinned pixels:
    // 10, 20, 32, 40 times 2.
    EXPECT_EQ(LoadDefaultRoi(profile, binned), QRect(20, 40, 64, 80));
    EXPECT_TRUE(LoadRoiPresets(profile, {binned.model, 1, kMode.size}).empty());
}
