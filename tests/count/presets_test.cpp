#include "base/bytes.h"
#include "count/manualclass.h"
#include "testservices.h"

#include <QCryptographicHash>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QByteArray Digested(const QByteArray& body)
{
    return QCryptographicHash::hash(body, QCryptographicHash::Md5) + body;
}

QByteArray Utf16(const QString& text)
{
    return {reinterpret_cast<const char*>(text.utf16()), text.size() * 2};
}

const QByteArray kExtra = R"({"bEnableArea": 1, "bEnablePerimeter": 0, "labelcolor": 65280, "strmaxArea": "",
    "strmaxPerimeter": "", "strminArea": "12.5", "strminPerimeter": ""})";
const QByteArray kBox = R"({"bmax": 6, "bmin": 5, "gmax": 4, "gmin": 3, "rmax": 2, "rmin": 1})";
const QByteArray kSamples = R"([{"invert": 1, "r": )" + kBox + "}]";
const QByteArray kNamed = R"("category": "Kerne ä", "color": 255, "extra": )" + kExtra;
const QByteArray kAutoJson = R"([{"name": "A", "bits": 24, "vec": [{)" + kNamed +
                             R"(, "param": {"enable": 0, "method": 2, "r": )" + kBox + R"(, "v": )" + kSamples +
                             "}}]}]";

const CountCategory kCategory{u"Kerne ä"_s,
                              qRgb(255, 0, 0),
                              {false, CountMethod::ColorCube, {1, 2, 3, 4, 5, 6}, {{{1, 2, 3, 4, 5, 6}, true}}},
                              {.area = {true, u"12.5"_s}}};

QByteArray FileOf(const QString& extension, const QByteArray& json)
{
    return Utf16(extension) + Digested(Json::Parse(json).Dump());
}

TEST(CountPresets, EachKindHasItsFile)
{
    const struct {
        const CountPresetKind& kind;
        Json record;
        QByteArray file;
    } rows[] = {
        {kAutoPresets, CountAutoSave{24, {kCategory}}.ToJson(), FileOf(u".capst"_s, kAutoJson)},
        {kColorCubePresets, CountColorCubeSave{48, kCategory}.ToJson(),
         FileOf(u".ccpst"_s, R"([{"name": "A", "bits": 48, "vec": )" + kSamples + "," + kNamed + "}]")},
        {kOtsuPresets, CountOtsuSave{kCategory}.ToJson(), FileOf(u".ccpst"_s, R"([{"name": "A", )" + kNamed + "}]")},
        {kHsvPresets, CountHistogramSave{24, kCategory}.ToJson(),
         FileOf(u".chpst"_s, R"([{"name": "A", "bits": 24, "low": [5, 3, 1], "high": [6, 4, 2], )" + kNamed + "}]")},
        {kOptionPresets, CountOptionsSave{kCategory}.ToJson(),
         FileOf(u".copst"_s, R"([{"name": "A", "color": 255, "extra": )" + kExtra + "}]")},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.kind.section);
        const QList<Preset> presets{{u"A"_s, row.record.Dump()}};
        EXPECT_EQ(row.kind.ToFile(presets), row.file);
        EXPECT_EQ(row.kind.FromFile(row.file), presets);
        EXPECT_TRUE(row.kind.FromFile(QByteArray(row.file).replace("255", "254")).isEmpty());
        EXPECT_TRUE(row.kind.FromFile(row.file.left(20)).isEmpty());
    }
    EXPECT_EQ(kOtsuPresets.FromFile(rows[1].file), kOtsuPresets.FromFile(rows[2].file));
    EXPECT_TRUE(kColorCubePresets.FromFile(rows[2].file).isEmpty());
    EXPECT_TRUE(kOptionPresets.FromFile(rows[2].file).isEmpty());
}

TEST(CountPresets, WhatAStoredListMayHold)
{
    const struct {
        const char *from, *to;
        bool reads;
    } rows[] = {
        {"12.5", "12,5", true},
        {R"("enable": 0)", R"("enable": false)", true},
        {R"("strminPerimeter": "")", R"("strminPerimeter": "left over")", true},
        {"12.5", "12abc", false},
        {R"("method": 2)", R"("method": true)", false},
        {R"("method": 2)", R"("method": 6)", false},
        {R"("bits": 24,)", "", false},
    };
    TestServices program;
    for (const auto& row : rows) {
        SCOPED_TRACE(row.to);
        program.profile.WriteProfileBinary(u"CountAutoDlg"_s, u"preset1"_s,
                                           Digested(QByteArray(kAutoJson).replace(row.from, row.to)));
        const QList<Preset> presets = kAutoPresets.Storage(program.profile).load();
        ASSERT_EQ(presets.size(), row.reads ? 1 : 0);
        if (!row.reads) continue;
        EXPECT_EQ(CountAutoSave::FromJson(Json::Parse(presets[0].data)).categories, std::vector{kCategory});
    }
}

TEST(CountPresets, ManualFiles)
{
    const auto file = [](const char* signature, const char* body) {
        return Utf16(u".cmpst"_s) + QByteArray::fromHex(signature) + Digested(QByteArray::fromHex(body));
    };
    const char *format1 = "0EBED7CB99961E4A9F58F5A19C059866", *format2 = "644241BF90BBBA43BC33A19A2B4B3D8F";
    const auto presetOf = [](uint8_t size, ManualMarkShape shape) {
        return QList<Preset>{{u"P"_s, CountManualSaveV2{{{u"ab"_s, qRgb(1, 2, 3), size, shape}}}.ToBytes()}};
    };
    const QByteArray whole = file(format2, "01000000 01000000 5000 01000000 01020300 05 06 02000000 61006200");
    EXPECT_EQ(kManualPresets.ToFile(presetOf(5, ManualMarkShape::Diamond)), whole);
    EXPECT_EQ(kManualPresets.FromFile(whole), presetOf(5, ManualMarkShape::Diamond));
    EXPECT_EQ(kManualPresets.FromFile(file(format1, "01000000 01000000 5000 01000000 01020300 02000000 61006200")),
              presetOf(3, ManualMarkShape::Square));
    for (const char* greedy : {"FFFFFFFF", "01000000 FFFFFFFF 5000", "01000000 00000000 FFFFFFFF 01020300"})
        EXPECT_TRUE(kManualPresets.FromFile(file(format2, greedy)).isEmpty()) << greedy;
    EXPECT_TRUE(kManualPresets.FromFile(whole.chopped(1) + 'x').isEmpty());
}

} // namespace
