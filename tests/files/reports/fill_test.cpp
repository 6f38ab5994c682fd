#include "base/files.h"
#include "base/jobs.h"
#include "files/reports/report.h"
#include "platform/glossan/glossan.h"
#include "platform/office/worddocument.h"
#include "platform/office/zipfile.h"
#include "sourcepath.h"
#include "testprogram.h"

#include <QImage>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

using Parts = std::map<std::string, std::string>;

// Each is known by its target.
std::string Relations(const std::vector<std::pair<std::string, std::string>>& typesAndTargets)
{
    std::string xml = "<Relationships>";
    for (const auto& [type, target] : typesAndTargets)
        xml += "<Relationship Id='" + target + "' Type='http://x/" + type + "' Target='" + target + "'/>";
    return xml + "</Relationships>";
}

std::string WordTable(const std::vector<std::vector<std::string>>& rows)
{
    std::string xml = "<w:tbl><w:tblGrid><w:gridCol w:w='900'/></w:tblGrid>";
    for (const auto& row : rows) {
        xml += "<w:tr>";
        for (const std::string& cell : row) // a cell that begins with a tag is its format
            xml += cell.starts_with('<')
                       ? "<w:tc><w:tcPr>" + cell + "</w:tcPr><w:p/></w:tc>"
                       : "<w:tc><w:tcPr><w:tcW w:w='900'/></w:tcPr><w:p><w:r><w:rPr><w:b/></w:rPr><w:t>" + cell +
                             "</w:t></w:r></w:p></w:tc>";
        xml += "</w:tr>";
    }
    return xml + "</w:tbl>";
}

std::string WordPicture(const std::string& frame, const std::string& titles)
{
    return "<wp:" + frame + "><wp:extent cx='2000' cy='1000'/><wp:docPr " + titles +
           "/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed='old'/><a:srcRect l='5'/></pic:blipFill>"
           "</pic:pic></a:graphicData></a:graphic></wp:" +
           frame + ">";
}

std::string TextCell(const std::string& name, const std::string& text)
{
    return "<c r='" + name + "' s='7' t='inlineStr'><is><t>" + text + "</t></is></c>";
}

// The units take their names from them when they are made.
struct EnglishTexts {
    EnglishTexts() { glossan_init(SourcePath("lang"), u"en"_s); }
};

class ReportFill : public testing::Test, EnglishTexts {
protected:
    ReportFill()
    {
        data.images = {PackedDib(10, 10, 24), PackedDib(40, 10, 8)};
        data.tables = {{{{u"1"_s, u"a"_s, u"1.50"_s}, {u"2"_s, u"=A1"_s, u"2.50"_s}}, false, u"first"_s},
                       {{{u"1"_s, u"{{MH}}"_s, u"<&>\x01"_s}}, true, u"second"_s},
                       {}};
        data.captions = {u"No"_s, u"Name"_s, u"Length"_s};
        data.time = QDateTime({2009, 3, 5}, {7, 4, 9});
    }

    void Fill(const QString& name, Parts parts)
    {
        parts.try_emplace("[Content_Types].xml", "<Types/>");
        std::vector<ZipEntry> entries;
        for (const auto& [part, xml] : parts)
            entries.push_back({QString::fromStdString(part), QByteArray::fromStdString(xml)});
        ReplaceFile(folder.filePath(name), WriteZip(entries));
        Progress progress;
        report = FillReport(folder.filePath(name), data, progress);
    }
    void FillWord(const std::string& body, Parts parts = {})
    {
        parts["_rels/.rels"] = Relations({{"officeDocument", "word/document.xml"}});
        parts["word/_rels/document.xml.rels"] = Relations({{"header", "header.xml"}, {"footer", "footer.xml"}});
        parts["word/document.xml"] = "<w:document><w:body>" + body + "</w:body></w:document>";
        Fill(u"t.docx"_s, parts);
    }
    void FillExcel(const std::string& rows, const std::string& rest = {}, Parts parts = {})
    {
        parts["_rels/.rels"] = Relations({{"officeDocument", "xl/book.xml"}});
        parts["xl/book.xml"] = "<workbook><sheets><sheet name='S' r:id='s.xml'/><sheet name='O' r:id='o.xml'/></sheets>"
                               "<definedNames><definedName>S!$A$1:$C$3</definedName></definedNames></workbook>";
        parts["xl/_rels/book.xml.rels"] = Relations({{"worksheet", "s.xml"},
                                                     {"worksheet", "o.xml"},
                                                     {"sharedStrings", "strings.xml"},
                                                     {"styles", "styles.xml"},
                                                     {"calcChain", "chain.xml"}});
        parts["xl/_rels/s.xml.rels"] =
            Relations({{"table", "table.xml"}, {"drawing", "drawing.xml"}, {"vmlDrawing", "v.vml"}});
        parts["xl/s.xml"] = "<worksheet><sheetData>" + rows + "</sheetData>" + rest + "</worksheet>";
        parts.try_emplace("xl/o.xml", "<worksheet><sheetData/></worksheet>");
        Fill(u"t.xlsx"_s, parts);
    }

    QByteArray BytesOf(const char* part) const
    {
        for (const ZipEntry& entry : ReadZip(report))
            if (entry.name == QLatin1String(part)) return entry.bytes;
        return {};
    }
    // The texts or attributes at an XPath, with "|" between them.
    std::string At(const char* part, const char* path) const
    {
        pugi::xml_document xml;
        EXPECT_TRUE(xml.load_string(BytesOf(part).constData())) << part;
        pugi::xpath_node_set found = xml.select_nodes(path);
        found.sort();
        QStringList texts;
        for (const pugi::xpath_node& node : found)
            texts << QString::fromStdString(pugi::xpath_query("string(.)").evaluate_string(node));
        return texts.join(u'|').toStdString();
    }
    std::string InWord(const char* path) const { return At("word/document.xml", path); }
    std::string InSheet(const char* path) const { return At("xl/s.xml", path); }
    std::string WordRows() const
    {
        QStringList rows;
        for (WordDocument document(report); const WordRow& row : document.TableRows())
            rows << row.Texts().join(u',');
        return rows.join(u'|').toStdString();
    }

    QTemporaryDir folder;
    ReportData data;
    QByteArray report;
};

} // namespace

TEST_F(ReportFill, ReplacesTexts)
{
    data.units.currentUnit = 1; // of the second image alone: the first has no scale
    const std::pair<std::string, std::string> rows[] = {
        {"{{YYYY}} {{YY}} {{mm}} {{m}} {{DD}} {{D}} {{HH}} {{MM}} {{SS}}", "2009 9 03 3 05 5 07 04 09"},
        {"{{su}} {{au}} {{AU}}", "px² (image 1), m² (image 2) ° Degrees"},
        {"{{MT.2.1.1}} {{lu}}", "1 m"},
        {"{{MT.1.2.3}} {{MT.1.-1.3}} {{MT.1.-2.2}} {{MT.2.1.3}}", "2.50 2.50 a <&>"},
        {"{{MT.1.3.1}}{{MT.1.-3.1}}{{MT.1.1.4}}{{MT.3.1.1}}.", "."},
        {"{{MT.01.1.1}}{{dd}}", ""},
        {"{{{D}}}", "{5}"},
    };
    for (const auto& [text, expected] : rows) {
        FillWord("<w:p><w:r><w:t>" + text + "</w:t></w:r></w:p>");
        EXPECT_EQ(InWord("//w:t"), expected.empty() ? text : expected);
    }
    const std::string unit = "<w:p><w:r><w:t>{{lu}}</w:t></w:r></w:p>";
    data.tables[2].rows = data.tables[0].rows;
    FillWord(unit);
    EXPECT_EQ(InWord("//w:t"), "px (images 1, 3), m (image 2)");
    data.tables[0].rows.clear();
    data.tables[2].rows.clear();
    FillWord(unit);
    EXPECT_EQ(InWord("//w:t"), "m");
}

TEST_F(ReportFill, JoinsRunsAndLeavesOtherPartsAlone)
{
    const std::string untouched = "<?xml version='1.0'?>\n<w:ftr ><w:p><w:t>{{x}}</w:t></w:p></w:ftr >";
    FillWord("<w:p><w:r><w:t>a{{Y</w:t></w:r><w:r><w:t>YY</w:t></w:r><w:hyperlink><w:r><w:t>Y}}-{{D</w:t></w:r>"
             "</w:hyperlink><w:r><w:t>}}b</w:t></w:r><w:r><w:t xml:space='preserve'> </w:t></w:r></w:p>",
             {{"word/header.xml", "<w:hdr><w:p><w:t>{{DD}}</w:t></w:p></w:hdr>"}, {"word/footer.xml", untouched}});
    EXPECT_EQ(InWord("//w:t[position() = 1 and string()]"), "a2009|-5|b");
    EXPECT_TRUE(BytesOf("word/document.xml").contains("> </w:t>"));
    EXPECT_EQ(At("word/header.xml", "//w:t"), "05");
    EXPECT_EQ(BytesOf("word/footer.xml").toStdString(), untouched);
}

TEST_F(ReportFill, FillsWordTables)
{
    const struct {
        const char* what;
        std::vector<std::vector<std::string>> table;
        const char* expected;
    } rows[] = {
        {"the last column is split",
         {{"{{MH}}"}, {"{{MT}}"}, {"end"}},
         "No,Name,Length|1,a,1.50|2,=A1,2.50|1,{{MH}},<&>|end,,"},
        {"with names", {{"{{MTN}}"}}, "Image 1: first|1,a,1.50|2,=A1,2.50|Image 2: second|1,{{MH}},<&>"},
        {"no other is", {{"x", "{{MT.1}}", "y"}}, ",1,a|x,2,=A1"},
        {"only the leftmost counts", {{"{{MT.1.2}}", "", "", "{{MH}}"}}, "2,=A1,2.50,{{MH}}"},
        {"a table without rows", {{"{{MT.3}}"}}, ",,"},
        {"what doesn't exist", {{"{{MT.4}}", "{{MT.1.3}}", " {{MT}}"}}, ",, {{MT}}"},
        {"a value is no placeholder", {{"{{MT.2.1.2}}"}}, "{{MH}}"},
    };
    for (const auto& row : rows) {
        FillWord(WordTable(row.table));
        EXPECT_EQ(WordRows(), row.expected) << row.what;
    }
    data.tables = {{}};
    FillWord(WordTable({{"{{MH}}"}, {"{{MT}}"}}));
    EXPECT_EQ(WordRows(), ",,|,,");
}

TEST_F(ReportFill, WordTablesKeepFormatsAndMerges)
{
    FillWord(
        WordTable({{"<w:gridSpan w:val='2'/>"}, {"<w:vMerge w:val='restart'/>", "{{MT.1}}"}, {"<w:vMerge/>", "z"}}));
    EXPECT_EQ(InWord("//w:gridCol/@w:w"), "300|300|300");
    EXPECT_EQ(InWord("//w:gridSpan/@w:val"), "4");
    EXPECT_EQ(InWord("//w:tr[2]//w:tcW/@w:w"), "300|300|300");
    EXPECT_EQ(InWord("//w:tr[2]//w:r[w:rPr/w:b]"), "1|a|1.50");
    EXPECT_EQ(InWord("//w:tr[.//w:vMerge]/w:tc[2]"), "2|z");
}

TEST_F(ReportFill, AssignsPictures)
{
    const auto inText = [](const char* titles) { return WordPicture("inline", titles); };
    const std::pair<std::string, const char*> rows[] = {
        // The first image gets 1000 x 1000, the second 2000 x 500; a placeholder stays 2000 x 1000.
        {inText("title='{{IP2}}'") + inText("descr='{{IP1'"), "2000|500|1000|1000"},
        {inText("title='{{IP2}}'") + inText("title='{{IP}}'") + inText("title='{{IP1}}'"),
         "1000|1000|2000|500|2000|1000"},
        {inText("title='logo' descr='{{IP}}'") + inText("title='{{IP3}}'"), "2000|1000|2000|1000"},
        {WordPicture("anchor", "title='{{IP}}'") + inText("title='{{IP}}'"), "2000|500|1000|1000"},
    };
    for (const auto& [body, sizes] : rows) {
        FillWord(body);
        EXPECT_EQ(InWord("//wp:extent/@*"), sizes) << body;
    }
    EXPECT_EQ(CountReportImages(folder.filePath(u"t.docx"_s)), 2);
    EXPECT_EQ(InWord("//a:srcRect/@l | //@title | //wp:anchor//@r:embed"), "report2");
    EXPECT_EQ(At("word/_rels/document.xml.rels", "//*[@Id = 'report2']/@Target"), "media/report2.png");
    EXPECT_EQ(At("[Content_Types].xml", "//*[@PartName = '/word/media/report2.png']/@ContentType"), "image/png");
}

TEST_F(ReportFill, PicturesHaveThePixelsThatPrintersShow)
{
    const std::string place = "<w:pict><v:shape alt='{{IP}}' style='width:2in;height:1in'><v:imagedata r:id='old'/>"
                              "</v:shape></w:pict>";
    data.images = {PackedDib(4000, 3000, 24), PackedDib(40, 10, 8)};
    FillWord(place + place);
    EXPECT_EQ(QImage::fromData(BytesOf("word/media/report1.png")).size(), QSize(400, 300));
    EXPECT_EQ(QImage::fromData(BytesOf("word/media/report2.png")).size(), QSize(40, 10)) << "never enlarged";
}

TEST_F(ReportFill, ReplacesPicturesOfConvertedDocuments)
{
    FillWord("<w:pict><v:shape alt='{{IP}}' style='z-index:1;width:2in;height:100pt'>"
             "<v:imagedata r:id='old' cropleft='9f'/></v:shape></w:pict>");
    EXPECT_EQ(InWord("//@*"), "z-index:1;width:100pt;height:100pt|report1");
}

TEST_F(ReportFill, WritesNumbersAndStringsPastColumnZ)
{
    FillExcel("<row r='2' ht='30'>" + TextCell("A2", "left") + TextCell("Y2", "{{MT}}") + "</row><row r='129'>" +
              TextCell("A129", "{{MH}}") + "</row>");
    EXPECT_EQ(InSheet("//c[v][not(@t)]/@r"), "Y2|AA2|Y3|AA3|Y4");
    EXPECT_EQ(InSheet("//c[@r = 'AA3']"), "2.5");
    EXPECT_EQ(InSheet("//c[@t = 'inlineStr']"), "a|=A1|left|{{MH}}|<&>|{{MH}}");
    EXPECT_EQ(InSheet("//row[@ht = 30]/c[@s = 7]/@r"), "A2|Y2|A3|Y3|A4|Y4");
    EXPECT_EQ(InSheet("//row[last()]//@r"), "131|A131");
}

TEST_F(ReportFill, ScansExcelRowsAsFarAsTheirKindAllows)
{
    FillExcel("<row r='1'>" + TextCell("A1", "{{MH}}") + TextCell("B1", "{{MT}}") + TextCell("D1", "{{MT.1.1}}") +
              TextCell("H1", "{{MH}}") + "</row><row r='2'>" + TextCell("A2", "{{MT.3}}") + TextCell("B2", "{{MH}}") +
              "</row>");
    EXPECT_EQ(InSheet("//c"), "No|Name|Length|1|a|1.5|{{MH}}||No|Name|Length");
}

TEST_F(ReportFill, NamesStandAboveTheRowsOfSeveralImages)
{
    std::string formats; // TextCell has the last one, under which a long name would be too small to read
    for (int i = 0; i < 7; ++i)
        formats += "<xf/>";
    formats += "<xf><alignment horizontal='center' shrinkToFit='1'/></xf>";
    FillExcel("<row r='1'>" + TextCell("A1", "{{MTN}}") + "</row>", "",
              {{"xl/styles.xml", "<styleSheet><cellXfs count='8'>" + formats + "</cellXfs></styleSheet>"}});
    EXPECT_EQ(InSheet("//c[@r = 'A1' or @r = 'A2' or @r = 'A4' or @r = 'A5']"), "Image 1: first|1|Image 2: second|1");
    EXPECT_EQ(InSheet("//c[@r = 'A1' or @r = 'A2' or @r = 'A4' or @r = 'A5']/@s"), "8|7|9|7");
    EXPECT_EQ(At("xl/styles.xml", "//cellXfs/@count | //alignment/@*"), "10|center|1|left|left");
    data.tables.erase(data.tables.begin());
    FillExcel("<row r='1'>" + TextCell("A1", "{{MTN}}") + "</row>");
    EXPECT_EQ(InSheet("//row/@r | //c[@r = 'A1']"), "1|Image 1: second|2") << "the other image has no rows";
    data.tables.resize(1);
    FillExcel("<row r='1'>" + TextCell("A1", "{{MTN}}") + "</row>");
    EXPECT_EQ(InSheet("//row/@r | //c[@r = 'A1']"), "1|1") << "a single image needs none";
}

TEST_F(ReportFill, ReplacesSharedStringsOnTheSheetInFrontOnly)
{
    const std::string other =
        "<worksheet><sheetData><row r='1'><c r='A1' t='s'><v>0</v></c></row></sheetData></worksheet>";
    const std::string strings =
        "<sst><si><r><t>on {{</t></r><r><rPr><b/></rPr><t>DD}}!</t></r></si><si><t>{{YYYY}}</t></si></sst>";
    FillExcel("<row><c t='s'><v>0</v></c><c t='s'><v>1</v></c><c t='s'><v>9</v></c></row>", "",
              {{"xl/strings.xml", strings}, {"xl/o.xml", other}});
    EXPECT_EQ(InSheet("//c[@r = 'A1']/is/r"), "on 05|!");
    EXPECT_EQ(InSheet("//c[not(@t)]/v"), "2009");
    EXPECT_EQ(BytesOf("xl/strings.xml").toStdString(), strings);
    EXPECT_EQ(BytesOf("xl/o.xml").toStdString(), other);
}

TEST_F(ReportFill, InsertedRowsMoveWhatRefersToCells)
{
    const auto anchor = [](const std::string& how, char top) {
        return "<twoCellAnchor editAs='" + how + "'><from><row>" + top +
               "</row></from><to><row>5</row></to></twoCellAnchor>";
    };
    FillExcel("<row r='1'>" + TextCell("A1", "{{MH}}") +
                  "<c r='E1'><f t='shared' si='0' ref='E1:E3'>D1+D2</f><v>1</v></c></row>" + "<row r='2'>" +
                  TextCell("A2", "{{MT}}") + "</row><row r='3'><c r='E3'><f t='shared' si='0'/><v>1</v></c></row>",
              "<mergeCells count='2'><mergeCell ref='F2:G2'/><mergeCell ref='H1:H3'/></mergeCells>"
              "<conditionalFormatting sqref='C2'><cfRule><formula>C2&gt;$D$3</formula></cfRule></conditionalFormatting>"
              "<rowBreaks><brk id='1'/><brk id='2'/></rowBreaks>",
              {{"[Content_Types].xml",
                "<Types><Override PartName='/xl/chain.xml'/><Override PartName='/xl/chart.xml' ContentType="
                "'application/vnd.openxmlformats-officedocument.drawingml.chart+xml'/></Types>"},
               {"xl/chain.xml", "<calcChain/>"},
               {"xl/chart.xml", "<c:chartSpace><c:f>S!$C$1:$C$3</c:f><c:f>O!$C$3</c:f></c:chartSpace>"},
               {"xl/o.xml", "<worksheet><sheetData><row><c><f>S!A3+A3+SUM(T[x])</f></c></row></sheetData></worksheet>"},
               {"xl/table.xml",
                "<table displayName='T' ref='C1:D3'><tableColumn name='x'/><tableColumn name='length'/></table>"},
               {"xl/v.vml",
                "<xml><x:ClientData><x:Anchor>1, 0, 1, 0, 3, 0, 4, 0</x:Anchor><x:Row>2</x:Row></x:ClientData></xml>"},
               {"xl/drawing.xml", "<wsDr>" + anchor("twoCell", '0') + anchor("oneCell", '0') + anchor("oneCell", '1') +
                                      anchor("absolute", '1') + "</wsDr>"}});
    EXPECT_EQ(InSheet("//c[f]/@r | //c[f]"), "D1+D4|E1|D5+D6|E5");
    EXPECT_EQ(InSheet("//mergeCells//@*"), "4|F4:G4|H1:H5|F2:G2|F3:G3");
    EXPECT_EQ(InSheet("//conditionalFormatting/@sqref | //formula | //brk/@id"), "C2:C4|C2>$D$5|1|4");
    EXPECT_EQ(At("xl/book.xml", "//definedName"), "S!$A$1:$C$5");
    EXPECT_EQ(At("xl/chart.xml", "//c:f"), "S!$C$1:$C$5|O!$C$3");
    EXPECT_EQ(At("xl/drawing.xml", "//row"), "0|7|0|5|3|7|1|5");
    EXPECT_EQ(At("xl/v.vml", "//x:Row"), "4");

    // The captions have renamed a column of the table.
    EXPECT_EQ(At("xl/table.xml", "//@ref | //@name"), "C1:D5|Length2|length");
    EXPECT_EQ(InSheet("//c[@r = 'C1']"), "Length2");
    EXPECT_EQ(At("xl/o.xml", "//f"), "S!A5+A3+SUM(T[Length2])");
    for (const char* part : {"xl/chain.xml", "[Content_Types].xml", "xl/_rels/book.xml.rels"})
        EXPECT_FALSE(BytesOf(part).toLower().contains("chain")) << part;
}

TEST_F(ReportFill, AnExcelPictureKeepsItsCorner)
{
    FillExcel(
        "", "",
        {{"xl/_rels/drawing.xml.rels", Relations({})},
         {"xl/drawing.xml",
          "<x:wsDr><x:twoCellAnchor editAs='oneCell'><x:from><x:row>3</x:row></x:from><x:to><x:row>9</x:row></x:to>"
          "<x:pic><x:nvPicPr><x:cNvPr descr='{{IP}}'/></x:nvPicPr><x:blipFill><a:blip r:embed='old'/></x:blipFill>"
          "<x:spPr><a:xfrm rot='5'><a:ext cx='200' cy='100'/></a:xfrm></x:spPr></x:pic></x:twoCellAnchor></x:wsDr>"}});
    EXPECT_EQ(At("xl/drawing.xml", "//x:oneCellAnchor//x:row | //@*"), "3|100|100|report1|100|100");
}

TEST_F(ReportFill, ADamagedTemplateFails)
{
    EXPECT_EQ(FailureKeyOf([&] { FillWord("<w:p>"); }), "ids_officedamaged");
    const QByteArray nested = QByteArray("<w:p>").repeated(500) + QByteArray("</w:p>").repeated(500);
    EXPECT_EQ(FailureKeyOf([&] { FillWord(nested.toStdString()); }), "ids_officedamaged");
    EXPECT_EQ(FailureKeyOf([&] { Fill(u"t.xlsx"_s, {}); }), "ids_officedamaged");
    EXPECT_EQ(FailureKeyOf([&] { FillExcel("<row>" + TextCell("A1", "{{MT}}") + "</row><row r='1048575'/>"); }),
              "ids_officerows");
}
