/*
 * Tests how lengths, points and unit labels are turned into text, and how the table of units is
 * saved and loaded. TableWithUserUnits adds two units behind the ten built-in ones, which gives
 * the file tests something to find again. Changed patches one number in a saved file and renews
 * the digest, so that loading gets past the digest and has to cope with the number itself. Tests
 * that change the default locale or the layout direction restore them through a scope guard, since
 * these settings hold for the whole process.
 */
#include "measure/units/unitfile.h"

#include "base/bytes.h"
#include "base/md5.h"
#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "sourcepath.h"
#include "testprogram.h"

#include <QGuiApplication>
#include <QLocale>
#include <QScopeGuard>
#include <QTextLayout>

using namespace Qt::StringLiterals;

namespace {

// The 176 bytes are two 32-bit integers, a double, a name of 64 UTF-16 units and an abbreviation
// of 16: 4 + 4 + 8 + 128 + 32.
constexpr int kPartSize = 39 + 176; // a record behind its marker

class Units : public testing::Test {
protected:
    // Runs before each test, so that the texts compared below come from the English language files
    // in the source tree.
    void SetUp() override { glossan_init(SourcePath("lang"), u"en"_s); }

    static UnitTable TableWithUserUnits()
    {
        UnitTable table;
        // The factor is the number of units in a metre: 100 cm / 2.54 / 12 gives about 3.28 feet.
        table.units.push_back({false, 100 / 2.54 / 12, u"Foot"_s, u"ft"_s});
        table.units.push_back({false, 5, u"Ell"_s, u"el"_s});
        table.currentUnit = 11;
        table.angleUnit = AngleUnit::Pi;
        return table;
    }

    // The file with a changed number and the digest that belongs to it.
    template <class Value> static QByteArray Changed(QByteArray file, int position, Value value, int records = 24)
    {
        std::memcpy(file.data() + position, &value, sizeof value);
        Md5Context digest;
        // The digest covers the 176 data bytes of a record and the 4 bytes of each number behind
        // the records, but not the 39-byte markers. It is stored right after the two numbers, at
        // 24 * 215 + 86 = 5246 in a file of 24 records.
        for (int i = 0; i < records; ++i)
            md5_update(digest, file.constData() + i * kPartSize + 39, 176);
        for (int i = 0; i < 2; ++i)
            md5_update(digest, file.constData() + records * kPartSize + i * 43 + 39, 4);
        const Md5Digest bytes = md5_final(digest);
        std::memcpy(file.data() + records * kPartSize + 86, bytes.data(), bytes.size());
        return file;
    }
};

} // namespace

TEST_F(Units, ShowLengths)
{
    // Small values keep significant digits instead of vanishing: 0.00001234 m is 0.01234 in unit 3
    // and shows as 0.0123, although two decimals are set. Trailing zeros are dropped, and zero,
    // negative lengths and unit 0 give an empty text.
    const struct {
        double metres;
        int unit, decimals;
        QString text;
    } rows[] = {
        {0.0123, 3, 2, u"12.3"_s},
        {100, 1, 0, u"100"_s},
        {1.23456, 1, 4, u"1.2346"_s},
        {0.5, 1, 2, u"0.5"_s},
        {0.00001234, 3, 2, u"0.0123"_s},
        {0.000807, 1, 2, u"0.000807"_s},
        {0.9999, 1, 2, u"1"_s},
        {0.09999, 1, 2, u"0.1"_s},
        {0, 1, 2, {}},
        {-1, 1, 2, {}},
        {1, 0, 2, {}},
    };
    for (const auto& row : rows) {
        UnitTable table;
        table.decimals = row.decimals;
        EXPECT_EQ(table.FormatUnitValue(row.metres, row.unit), row.text) << row.metres;
        table.currentUnit = row.unit;
        EXPECT_EQ(table.FormatUnitValue(row.metres), row.text) << row.metres;
    }
}

TEST_F(Units, PartTheNumbersOfAPointByWhatIsNoDecimalSign)
{
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    QLocale::setDefault(QLocale::English);
    EXPECT_EQ(UnitTable().FormatPoint(26.6, -53.82), u"(26.60, -53.82)"_s);
    QLocale::setDefault(QLocale::German);
    EXPECT_EQ(UnitTable().FormatPoint(26.6, -53.82), u"(26,60; -53,82)"_s);
}

TEST_F(Units, StandBehindNumbers)
{
    UnitTable table = TableWithUserUnits();
    // Without an abbreviation the label falls back to the full name.
    table.units[11].abbreviation.clear();
    EXPECT_EQ(table.AppendUnitLabel({}, true), u"Ell"_s);
    table.currentUnit = 4;
    table.unitSpacing = true;
    EXPECT_EQ(table.AppendUnitLabel({}, true), u" µm"_s);
    EXPECT_EQ(table.AppendUnitLabel({}, false), u" px"_s);
    EXPECT_EQ(table.AppendAreaUnitLabel({}, true), u" µm²"_s);
    EXPECT_EQ(table.AppendAngleUnitSymbol({}), u"π"_s);
    table.showUnit = false;
    EXPECT_EQ(table.AppendUnitLabel({}, true) + table.AppendAreaUnitLabel({}, true) + table.AppendAngleUnitSymbol({}),
              QString());
}

TEST_F(Units, AreKeptInTheirFile)
{
    const QByteArray file = SaveUnitFile(TableWithUserUnits());
    // 24 records of 215 bytes, two numbers of 43 bytes with their markers and a digest of 16
    // bytes. The angle unit thus lies at 5160 + 39 = 5199 and the current unit at 5242.
    ASSERT_EQ(file.size(), 5262);
    EXPECT_EQ(file, Changed(file, 5242, 11)); // the digest is where readers look for it
    ByteReader micrometre(file);
    micrometre.Seek(4 * kPartSize + 39);
    EXPECT_EQ(micrometre.Read<int32_t>(), 1);
    EXPECT_EQ(micrometre.Read<int32_t>(), 1);
    EXPECT_EQ(micrometre.Read<double>(), 1e6);
    EXPECT_EQ(micrometre.TakeText16(64), u"Micrometer"_s);
    EXPECT_EQ(micrometre.TakeText16(16), u"um"_s); // whatever the language says

    const UnitTable read = LoadUnitFile(file);
    ASSERT_EQ(read.units.size(), 12u);
    EXPECT_EQ(read.units[10].name + read.units[11].abbreviation, u"Footel"_s);
    EXPECT_EQ(read.currentUnit, 11);
    EXPECT_EQ(read.angleUnit, AngleUnit::Pi);
}

TEST_F(Units, ReadWhatIsUsableInAFile)
{
    const QByteArray file = SaveUnitFile(TableWithUserUnits());
    // An index beyond the twelve units ends at the last one, 11, and a negative one at 0, so a
    // file with a good digest still loads.
    EXPECT_EQ(LoadUnitFile(Changed(file, 5242, 15)).currentUnit, 11);
    EXPECT_EQ(LoadUnitFile(Changed(file, 5242, -3)).currentUnit, 0);
    EXPECT_EQ(LoadUnitFile(Changed(file, 5199, 7)).angleUnit, AngleUnit::Pi);
    const int foot = 10 * kPartSize + 39;
    // Offset 8 in a record is the factor and offset 16 the first character of the name. A unit
    // that lacks either is left out, and Ell moves up from 11 to 10.
    for (const QByteArray& without : {Changed(file, foot + 8, 0.0), Changed(file, foot + 16, char16_t(0))})
        EXPECT_EQ(LoadUnitFile(without).units.at(10).name, u"Ell"_s);

    // Builds the shorter layout with 12 records and another marker of the same length, so the
    // offsets inside a record still hold. The digest has to be renewed over 12 records instead of
    // 24.
    QByteArray old = file.first(12 * kPartSize) + file.sliced(24 * kPartSize);
    old.replace("{D67AA8E2-D559-4B75-9C1B-D03F58D42DE7}", "{064E3698-563A-4457-AB34-2A4B85014F4B}");
    EXPECT_EQ(LoadUnitFile(Changed(old, 12 * kPartSize + 82, 4, 12)).units.size(), 12u);

    QByteArray damaged = file;
    damaged.back() = char(damaged.back() + 1);
    for (const QByteArray& bad : {damaged, file.chopped(1), QByteArray(), QByteArray("{")})
        EXPECT_EQ(FailureKeyOf([&] { LoadUnitFile(bad); }), "ids_errordata");
}

TEST_F(Units, KeepTheOrderOfAPointInWindowsThatAreTurnedRound)
{
    QGuiApplication::setLayoutDirection(Qt::RightToLeft);
    const auto restore = qScopeGuard([old = QLocale()] {
        QGuiApplication::setLayoutDirection(Qt::LeftToRight);
        QLocale::setDefault(old);
    });
    QTextOption turned;
    turned.setTextDirection(Qt::RightToLeft);
    const auto expectOrder = [&](const QString& text, const QString& first, const QString& second) {
        QTextLayout layout(text);
        layout.setTextOption(turned);
        layout.beginLayout();
        const QTextLine line = layout.createLine();
        layout.endLayout();
        // The cursor position behind the first digit is the middle of a two-digit number, which is
        // the same spot whichever way the text runs.
        const auto middleOf = [&](const QString& number) { return line.cursorToX(int(text.indexOf(number)) + 1); };
        EXPECT_LT(middleOf(first), middleOf(second)) << qPrintable(text);
    };
    expectOrder(SizeText({10, 20}), u"10"_s, u"20"_s);
    for (const QLocale::Language language : {QLocale::Hebrew, QLocale::Arabic}) { // Arabic has digits of its own
        QLocale::setDefault(language);
        expectOrder(UnitTable().FormatPoint(10, 20), NumberToText(10, 0), NumberToText(20, 0));
    }
}
