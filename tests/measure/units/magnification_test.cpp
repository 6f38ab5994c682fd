/*
 * Tests the table of magnifications: which entry stays current while records move, vanish or are
 * replaced, how the table is laid out in its file, how older layouts are read, and how typed names
 * are tidied. ThreeEntries supplies the sample table, and CurrentName reduces its current entry to
 * a name or "none" for comparing. A loadable file ends in an MD5 digest, so a test that writes its
 * own bytes passes them through WithDigest first.
 */
#include "measure/units/magnification.h"

#include "base/bytes.h"
#include "base/md5.h"
#include "testprogram.h"

using namespace Qt::StringLiterals;

namespace {

MagnificationTable ThreeEntries(int current)
{
    return {{{u"4X"_s, 1e6, u"µm"_s}, {u"10X"_s, 2.5e6, u"mm"_s}, {u"40X"_s, 1e7, {}}}, current};
}

QString CurrentName(const MagnificationTable& table)
{
    return table.Current() ? table.Current()->name : u"none"_s;
}

QByteArray WithDigest(ByteWriter table)
{
    Md5Context digest;
    md5_update(digest, table.Bytes().constData(), table.Size());
    table.Append(md5_final(digest));
    return table.Bytes();
}

} // namespace

TEST(Magnifications, TheCurrentOneStaysInForce)
{
    for (int current = -1; current < 3; ++current) {
        SCOPED_TRACE(current);
        const QString before = CurrentName(ThreeEntries(current));
        MagnificationTable table = ThreeEntries(current);
        // With 4X current, index 0 has to become 1 here and 0 again after the removal, so an index
        // that stayed put would name another entry.
        table.SwapRecords(0, 1);
        EXPECT_EQ(CurrentName(table), before);
        table.Remove(0); // 10X
        EXPECT_EQ(CurrentName(table), before == u"10X" ? u"none"_s : before);
    }
    MagnificationTable table = ThreeEntries(1);
    table.Replace({{u"100X"_s, 5, {}}, ThreeEntries(0).entries[1]});
    EXPECT_EQ(CurrentName(table), u"10X"_s);
    table.Replace({{u"100X"_s, 5, {}}, {u"10X"_s, 7, {}}}); // the same name, another scale
    EXPECT_EQ(CurrentName(table), u"none"_s);
}

TEST(Magnifications, AreKeptInTheirFile)
{
    const QByteArray file = SaveCalibrationTable(ThreeEntries(1));
    // 1024 records of 104 bytes (64 for the name, 8 for the scale, 32 for the unit), 4 bytes for
    // the index and 16 for the digest make 106516.
    ASSERT_EQ(file.size(), 106516);
    ByteReader second(file);
    second.Seek(104);
    EXPECT_EQ(second.TakeText16(32), u"10X"_s);
    EXPECT_EQ(second.Read<double>(), 2.5e6);
    EXPECT_EQ(second.TakeText16(16), u"mm"_s);
    const MagnificationTable read = LoadCalibrationTable(file);
    EXPECT_EQ(read.entries, ThreeEntries(1).entries);
    EXPECT_EQ(read.currentIndex, 1);

    QByteArray damaged = file;
    damaged[106496] = 2; // the index
    // Index 2 would be valid with three entries, so it is the digest that betrays the change. The
    // 740 zero bytes have the size of the oldest layout, which must not be enough either.
    for (const QByteArray& bad : {damaged, file.chopped(1), QByteArray(740, '\0'), QByteArray()})
        EXPECT_EQ(FailureKeyOf([&] { LoadCalibrationTable(bad); }), "ids_errordata");
}

TEST(Magnifications, AreReadFromOlderFiles)
{
    const struct {
        int records, size;
        bool wideName, wholeNumber;
    } rows[] = {{1024, 73748, true, false}, {1024, 69652, true, true}, {20, 740, false, true}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.size);
        ByteWriter file;
        for (int i = 0; i < row.records; ++i) {
            const QString name = i < 3 ? u"Nr. %1"_s.arg(i) : QString();
            row.wideName ? file.AppendText16(name, 32) : file.AppendText8(name, 32);
            row.wholeNumber ? file.Write(int32_t(1000 + i)) : file.Write(1000.0 + i);
        }
        // Three records have names and the nameless rest is dropped, so 7 lies past the end and
        // loading settles on the last entry, 2.
        file.Write(int32_t(7));
        const QByteArray bytes = WithDigest(file);
        ASSERT_EQ(bytes.size(), row.size);
        const MagnificationTable table = LoadCalibrationTable(bytes);
        ASSERT_EQ(table.entries.size(), 3u);
        EXPECT_EQ(table.entries[2], (MagnificationEntry{u"Nr. 2"_s, 1002, {}}));
        EXPECT_EQ(table.currentIndex, 2);
    }
}

TEST(Magnifications, HaveTheirUsualNames)
{
    // A bare number gets an X, a small x right behind a number is raised, and outer blanks go.
    // Text without a number, or with a blank before the x, stays as typed.
    const char16_t* const rows[][2] = {{u"10", u"10X"},   {u" 2.5x ", u"2.5X"}, {u"10X", u"10X"},
                                       {u"x", u"x"},      {u"", u""},           {u"Objective A", u"Objective A"},
                                       {u"10 x", u"10 x"}};
    for (const auto& [typed, name] : rows)
        EXPECT_EQ(GetMagnificationName(QString::fromUtf16(typed)), QString::fromUtf16(name));
}
