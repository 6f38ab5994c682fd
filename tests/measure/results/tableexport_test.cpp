/*
 * Tests how result rows leave the program as CSV, HTML, an Excel file and a running log. For the
 * tables, shapes are drawn into the fixture's Bench, Results() builds the rows of its layers, and
 * the bytes are compared. Tables drop a column without values, while the log keeps it. A small
 * disk, a held file and folders that take no files provoke the failures, which are told apart by
 * their keys.
 */
#include "measure/results/tableexport.h"

#include "base/bytes.h"
#include "base/files.h"
#include "base/text.h"
#include "heldfile.h"
#include "measure/results/csv.h"
#include "measure/results/csvlog.h"
#include "resulttest.h"
#include "smalldisk.h"

#include <QLocale>
#include <QScopeGuard>
#include <zlib.h>

using namespace Qt::StringLiterals;
using C = ListColumn;
using M = MeasureMode;

namespace {

// Names that other programs may take for something else.
constexpr const char16_t* kNames[] = {u"a,b", u"say \"no\"", u"two\nlines", u"=1+1", u"Größe 細胞", u"<b>&"};

struct Tables : testing::Test {
    // A line has no distance, so the second column stays empty.
    Tables() { bench.Show({C::Length, C::Distance}); }
    void DrawAll()
    {
        for (const char16_t* name : kNames)
            bench.Draw(M::Line, {{0, 0}, {10, 0}}).name = QString::fromUtf16(name);
    }
    std::vector<ResultRowSet> Results() { return BuildAllResultRows(bench.doc, bench.definitions.Get(), bench.own); }
    Bench bench;
};

// A file within a zip archive.
QByteArray Unzipped(const QByteArray& archive, const QByteArray& name)
{
    constexpr qsizetype kHeader = 30;
    // A zip entry starts with 30 fixed bytes followed by its name, so it begins 30 before the
    // first match. Without a match indexOf gives -1, start is -31, and the result is empty.
    const qsizetype start = archive.indexOf(name) - kHeader;
    if (start < 0) return {};
    ByteReader header(archive);
    // Byte 18 holds the packed size. The full size and the lengths of the name and the extra field
    // follow, up to byte 30, and the data begins behind those two.
    header.Seek(size_t(start) + 18);
    const auto packed = header.Read<uint32_t>(), size = header.Read<uint32_t>();
    const auto nameLength = header.Read<uint16_t>(), extraLength = header.Read<uint16_t>();
    const auto bytes = header.Take(nameLength + extraLength + packed).subspan(size_t(nameLength) + extraLength);
    QByteArray file(qsizetype(size), 0);
    z_stream stream{};
    stream.next_in = const_cast<uint8_t*>(bytes.data());
    stream.avail_in = packed;
    stream.next_out = reinterpret_cast<uint8_t*>(file.data());
    stream.avail_out = size;
    // Zip holds deflate data without zlib's header, which is what a negative window size asks for.
    // The output has room for the full size, so one call with Z_FINISH must reach the end.
    EXPECT_EQ(inflateInit2(&stream, -MAX_WBITS), Z_OK);
    EXPECT_EQ(inflate(&stream, Z_FINISH), Z_STREAM_END);
    inflateEnd(&stream);
    return file;
}

} // namespace

TEST_F(Tables, AsCsvKeepEveryText)
{
    DrawAll();
    // The name =1+1 becomes a formula that yields just this text, ="=1+1", and its quotes are then
    // doubled like those in any other field.
    const QByteArray expected = "No.,Name,Length\r\n"
                                "1,\"a,b\",10.00\r\n"
                                "2,\"say \"\"no\"\"\",10.00\r\n"
                                "3,\"two\nlines\",10.00\r\n"
                                "4,\"=\"\"=1+1\"\"\",10.00\r\n"
                                "5,Größe 細胞,10.00\r\n"
                                "6,<b>&,10.00\r\n";
    EXPECT_EQ(MakeCsvTable(Results(), false), expected) << "without the column that is empty";
    EXPECT_EQ(MakeCsvTable(Results(), true), "\xEF\xBB\xBF" + expected);
}

TEST(CsvLine, HasNoFormulasForProgramsThatPartFieldsElsewhere)
{
    // Where a program splits at semicolons or tabs, a part could start with =, +, - or @, so an
    // apostrophe goes before it, also after a line break or a quote. In "x; a=1 - 2" no part
    // starts with such a sign, and -5 is a plain number, so both stay as they are.
    const struct {
        QString text;
        const char* field;
    } rows[] = {
        {u"x;=1+1;y"_s, "x;'=1+1;y"},     {u"x\t@a"_s, "x\t'@a"},
        {u"x,;+1"_s, "\"x,;'+1\""},       {u"x;\"-a\""_s, "\"x;\"\"'-a\"\"\""},
        {u"two\n=1;"_s, "\"two\n'=1;\""}, {u"=1;=2"_s, "\"=\"\"=1;'=2\"\"\""},
        {u"x; a=1 - 2"_s, "x; a=1 - 2"},  {u"-5"_s, "-5"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(CsvLine({u"1"_s, row.text}), "1," + QByteArray(row.field) + "\r\n");
}

TEST(CsvLine, HasNumbersThatOtherProgramsRead)
{
    // The default locale belongs to the whole process; without this, later tests would run with
    // the last one set here.
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    for (const auto& [language, field] :
         {std::pair(QLocale::Hebrew, "-1.5"), {QLocale::Swedish, "\"-1,5\""}, {QLocale::English, "-1.5"}}) {
        QLocale::setDefault(language);
        // Hebrew and Swedish locales don't write the minus as a bare hyphen, which the field must
        // have. The Swedish decimal comma stays, so that field needs quotes.
        EXPECT_EQ(CsvLine({NumberToText(-1.5, 1)}), QByteArray(field) + "\r\n");
    }
}

TEST_F(Tables, KeepTheirNumbersAndLeaveOutWhatIsBeingDrawn)
{
    bench.Define([](DefinitionSet& set) {
        // Hides the number in the list; the exports show it all the same.
        set.layout[0].visible = false;
        set.statistics[size_t(Statistic::Count)] = true;
    });
    bench.Draw(M::Line, {{0, 0}, {10, 0}});
    // An unfinished shape has its row in the list but isn't counted. The export leaves it out, so
    // the count gets number 2 there.
    bench.Draw(M::Line, {{0, 0}, {20, 0}}).finished = false;
    EXPECT_EQ(TextOf(bench.Rows()), "L1|10.00|\nL2|20.00|\nCount|1|");
    EXPECT_EQ(MakeCsvTable(Results(), false), "No.,Name,Length\r\n1,L1,10.00\r\n2,Count,1\r\n");
    EXPECT_TRUE(MakeHtmlTable(Results()).contains("<th>No.</th><th>Name</th>"));
}

TEST_F(Tables, AsHtmlHaveTheLayersBeside)
{
    bench.Draw(M::Line, {{0, 0}, {10, 0}}).name = u"<b>&"_s;
    bench.doc.AddLayer(u"empty"_s);
    bench.doc.AddLayer(u"\"B\""_s);
    bench.Draw(M::Line, {{0, 0}, {10, 0}});
    bench.Draw(M::Line, {{0, 0}, {20, 0}});
    const QByteArray page = MakeHtmlTable(Results());
    // The layer's cell spans its rows, so the second row of "B" starts straight with its number.
    for (const char* part : {"<th rowspan=1>No name</th><td>1</td><td>&lt;b&gt;&amp;</td><td>10.00</td></tr>",
                             "<th rowspan=2>&quot;B&quot;</th><td>1</td><td>L1</td>", "<td>2</td><td>L2</td>"})
        EXPECT_TRUE(page.contains(part)) << part << "\nin\n" << page.constData();
    EXPECT_FALSE(page.contains("empty"));
}

TEST_F(Tables, AsExcelHoldNumbersAndTextsButNoFormulas)
{
    DrawAll();
    bench.Draw(M::Curve2, {{0, 0}, {3, 0}, {3, 4}, {3, 4}});
    const QByteArray file = ExportRowSetsToExcel(Results());
    const QByteArray sheet = Unzipped(file, "xl/worksheets/sheet1.xml"), texts = Unzipped(file, "xl/sharedStrings.xml");
    EXPECT_TRUE(sheet.contains("<c r=\"B2\" s=\"1\"><v>10</v></c>")) << sheet.constData();
    // The headings take row 1 and the six lines rows 2 to 7, which leaves row 8 for the curve. Its
    // sides, 3 and 4, follow its length in B.
    EXPECT_TRUE(sheet.contains("<c r=\"C8\" s=\"1\"><v>3</v></c><c r=\"D8\" s=\"1\"><v>4</v></c>")) << "its sides";
    EXPECT_FALSE(sheet.contains("<f>"));
    for (const char* text : {"=1+1", "a,b", "two\nlines", "Größe 細胞", "&lt;b&gt;&amp;"})
        EXPECT_TRUE(texts.contains(text)) << text << " in " << texts.constData();
}

TEST_F(Tables, AsExcelAreNeverCutShort)
{
    for (int i = 0; i < 500; ++i)
        bench.Draw(M::Line, {{0, 0}, {10, 0}});
    const auto results = Results();
    // Measured before the disk gets small, as this export has to succeed.
    const auto size = rlim_t(ExportRowSetsToExcel(results).size());
    for (const rlim_t room : {size / 2, size + 100}) { // the latter has room for the file, but not for its parts
        const SmallDisk disk(room);
        EXPECT_EQ(FailureKeyOf([&] { ExportRowSetsToExcel(results); }), "ids_savefilefail2") << room << " of " << size;
    }
    const auto restore = qScopeGuard([before = qgetenv("TMPDIR")] { qputenv("TMPDIR", before); });
    // No file can be created in /proc, not even by root, so there is no place for the parts.
    qputenv("TMPDIR", "/proc");
    EXPECT_EQ(FailureKeyOf([&] { ExportRowSetsToExcel(results); }), "ids_errfolder");
}

TEST_F(Tables, LogWhatGoes)
{
    const QString path = bench.folder.filePath(u"log.csv"_s);
    CsvLog log(bench.profile, bench.definitions, bench.own);
    Mobj& line = bench.Draw(M::Line, {{0, 0}, {10, 0}});
    log.WriteCsvLog(bench.doc, {&line});
    EXPECT_FALSE(QFile::exists(path)) << "it is off";

    bench.profile.Set(kCsvUtf8, true);
    log.Start(path);
    log.WriteCsvLog(bench.doc, {&line});
    bench.Draw(M::Text, {{0, 0}, {10, 10}});
    bench.doc.AddLayer();
    bench.Draw(M::Line, {{0, 0}, {20, 0}});
    // Without a list of objects both layers are written, 10.00 and 20.00, but not the text.
    log.WriteCsvLog(bench.doc);
    // The literal is split because a hex escape takes in the hex digits that follow it, here the
    // 10. The byte order mark stands once at the start, and the empty distance keeps its comma.
    const QByteArray rows("\xEF\xBB\xBF"
                          "10.00,\r\n10.00,\r\n20.00,\r\n");
    EXPECT_EQ(ReadWholeFile(path), rows);
    {
        // A row such as 10.00, with its line end takes 8 bytes, so 12 cut the second of two rows
        // in half. The first must not stay behind either.
        const SmallDisk disk(rlim_t(rows.size() + 12)); // which has room for one row and a half
        EXPECT_EQ(FailureKeyOf([&] { log.WriteCsvLog(bench.doc); }), "ids_savefilefail2");
    }
    EXPECT_EQ(ReadWholeFile(path), rows);

    {
        const HeldFile drive(path);
        EXPECT_EQ(FailureKeyOf([&] { log.WriteCsvLog(bench.doc); }), "ids_savefilefail2") << "it doesn't answer";
    }
    // The write that was given up may still be under way. Waiting for it shows that it adds no
    // rows afterwards.
    while (IsWorkLeft())
        std::this_thread::yield();
    EXPECT_EQ(ReadWholeFile(path), rows);

    log.Start(bench.folder.path()); // can't be written
    EXPECT_EQ(FailureKeyOf([&] { log.WriteCsvLog(bench.doc); }), "ids_savefilefail2");
    EXPECT_EQ(FailureKeyOf([&] { log.CheckWritable(); }), "ids_savefilefail2");
}
