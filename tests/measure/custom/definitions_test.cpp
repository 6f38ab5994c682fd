/*
 * Exercises the user's own columns, rows, object types, scripts, labels, presets and list layout,
 * from the plain DefinitionSet through the files and profile values that CustomDefinitions keeps,
 * to the bundle for another machine. A test usually fills a set with Everything(), stores it
 * through one CustomDefinitions and loads it with another on the same TestServices, so the disk
 * and the profile are what connects them. Failures reach a test in two ways: those met while
 * loading go to the reporter and collect in a list of keys, while those of a direct call are
 * thrown and caught by FailureKeyOf. Damaged input is made by changing the bytes of output that
 * was written correctly.
 */
#include "measure/custom/customdefinitions.h"
#include "measure/custom/definitionfiles.h"
#include "measure/custom/measuretablebundle.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "testprogram.h"
#include "testservices.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

using M = MeasureMode;

class Definitions : public testing::Test {
protected:
    // The failure reporter holds a pointer to this fixture, so it has to be taken back before the
    // fixture is gone.
    Definitions()
    {
        glossan_init(SourcePath("lang"), u"en"_s);
        SetFailureReporter([this](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
    }
    // Without this, a failure reported after the test would be appended to a list that no longer
    // exists.
    ~Definitions() override { SetFailureReporter({}); }

    // One of everything, and what refers to it.
    static DefinitionSet Everything()
    {
        // The steps build on each other: calculations need the GUIDs of the columns, types and
        // rows added before them, and the preset copies the layout as it is at the end. A second
        // call gives other GUIDs, so a test that compares has to keep the set it stored.
        DefinitionSet set;
        // The name holds a character outside the basic plane, two UTF-16 units long, to show that
        // names survive the way into the file and back.
        set.AddObjectType(u"Zelle \U0001F52C"_s, {M::Circle1, M::Line, M::Line});
        set.AddColumn(u"Ratio"_s);
        set.AddColumn(u"Form, \"rund\""_s);
        set.AddRow(u"Anteil"_s);
        const QByteArray code = "function main(o)\n\treturn o[1].area -- µ\nend";
        // A column of the user has number 0 and a GUID, a built-in one has its number and no GUID.
        const ListColumn ratio{0, set.columns[0].guid};
        // The first calculation fills built-in column 4, the other two fill "Ratio". Several tests
        // count on this: without "Ratio", one of the three is left.
        set.AddCalculation({CustomValueKind::Area, {}, code, {4}, M::Line});
        set.AddCalculation({CustomValueKind::Real, {}, code, ratio, M::CustomObject, set.objectTypes[0].guid});
        set.AddCalculation({CustomValueKind::Percent, {}, code, ratio, M::None, set.rows[0].guid});
        set.statistics[size_t(Statistic::Min)] = set.statistics[size_t(Statistic::Count)] = true;
        // New columns go to the end, so this puts "Form" at place 5 and the built-in column from
        // there at the end.
        std::swap(set.layout[5], set.layout.back());
        set.layout[4].visible = false;
        set.layout[3].width = 200;
        set.presets.push_back({u"Short"_s, set.layout});
        return set;
    }
    QString Path(const char* extension) const { return m_test.paths.GetUserDataFilePath(QLatin1String(extension)); }
    void Write(const QString& path, const QByteArray& bytes) const
    {
        QFile file(path);
        // In a helper, a failed ASSERT leaves the helper alone; the calling test runs on with a
        // failure noted.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    QByteArray Read(const QString& path) const
    {
        QFile file(path);
        // The marker text keeps a missing file apart from an empty one.
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("no file");
    }

    QStringList failures;
    TestServices m_test;
};

} // namespace

TEST_F(Definitions, AreThereAgainAtTheNextStart)
{
    int changes = 0;
    {
        // The block ends the first instance before the next one loads, as a restart of the program
        // does.
        CustomDefinitions definitions(m_test.services);
        definitions.Load();
        EXPECT_FALSE(definitions.Get().layout[7].visible);
        QObject::connect(&definitions, &CustomDefinitions::Changed, [&] { ++changes; });
        definitions.Set(Everything());
        // Setting what is there already must not count as a change, nor must the two widths below:
        // the signal is expected once, for the full set.
        definitions.Set(definitions.Get());
        // Widths are kept between 16 and 512, so 5 comes back as 16 and 5000 as 512.
        definitions.SaveColumnWidth({1}, 5);
        definitions.SaveColumnWidth({2}, 5000);
    }
    EXPECT_EQ(changes, 1);
    CustomDefinitions again(m_test.services);
    again.Load();
    // A failed load would leave the lists empty, and the indexing below would run past their ends.
    ASSERT_TRUE(failures.isEmpty());
    EXPECT_EQ(again.Get().layout[2].width, 512);
    EXPECT_EQ(again.Get().layout[1].width, 16);
    EXPECT_EQ(again.Get().objectTypes[0].name, u"Zelle \U0001F52C");
    DefinitionSet set = again.Get();
    EXPECT_EQ(set.calculations.size(), 3u);
    EXPECT_EQ(set.layout.size(), ListColumn::BuiltInCount + 2u);
    // Two statistics are switched on and there is one row of the user, which makes three.
    ASSERT_EQ(set.AllRowTypes().size(), 3u);
    EXPECT_EQ(set.AllRowTypes()[1].name, u"Minimum");

    // Without anything in it, a list has no file.
    for (const char* extension : {".joj", ".jco", ".jro", ".jlu", ".jct", ".jdw"})
        EXPECT_TRUE(QFileInfo::exists(Path(extension))) << extension;
    // The loop above found all six files, so their absence below shows that they are removed, not
    // that they were never written.
    again.Set({});
    for (const char* extension : {".joj", ".jco", ".jro", ".jlu", ".jct", ".jdw"})
        EXPECT_FALSE(QFileInfo::exists(Path(extension))) << extension;
}

// Byte for byte, as other machines read it.
TEST_F(Definitions, KeepTheFormOfTheirFiles)
{
    // The two entries differ in what they belong to: the first has a built-in column and a plain
    // kind, the second a column and an object type of the user.
    const std::vector<LuaCodeObject> calculations{
        {CustomValueKind::Area, "g1", "x = \"µ\"\n", {4}, M::Line},
        {CustomValueKind::Real, "g2", "y", {0, "c"}, M::CustomObject, "t"},
    };
    // A file is a tag of 16 bytes, then indented JSON with sorted keys, with UTF-8 written as it
    // is and no line break at the end. A reference that isn't set is the text "null", not a JSON
    // null. The "t" of the second entry goes to "mguid" because its target is CustomObject.
    EXPECT_EQ(WriteDefinitions(calculations), QByteArray::fromHex("716f4297af4d2440a89fce8bfdaecd08") + R"([
    {
        "cguid": "null",
        "code": "x = \"µ\"\n",
        "draw": "LINE",
        "e": "area",
        "guid": "g1",
        "mguid": "null",
        "mtype": 4,
        "rguid": "null"
    },
    {
        "cguid": "c",
        "code": "y",
        "draw": "MEAOBJ",
        "e": "real",
        "guid": "g2",
        "mguid": "t",
        "mtype": 0,
        "rguid": "null"
    }
])");
    // A type without label entries still gets its empty list, and an entry that is switched off is
    // written too.
    EXPECT_EQ(WriteDefinitions(std::vector<LabelDisplayList>{{"arc", {}}, {"rect", {{"k", false}}}}),
              QByteArray::fromHex("6f303c67473a814284523ee15c813235") + R"([
    {
        "label": [],
        "type": "arc"
    },
    {
        "label": [
            {
                "enable": false,
                "guid": "k"
            }
        ],
        "type": "rect"
    }
])");
    // In a preset, a column of the user is written with the number 128, although in memory and in
    // the file of calculations it has 0. Reading has to turn it back, or the comparison with the
    // presets below fails.
    const std::vector<ColumnPreset> presets{{u"P"_s, {{{0}, 50, true}, {{0, "c"}, 60, false}}}};
    const QByteArray file = WriteDefinitions(presets);
    EXPECT_EQ(file.count("\"mtype\": 128"), 1);
    EXPECT_EQ(ReadDefinitions<ColumnPreset>(file), presets);
}

TEST_F(Definitions, ReadWhatOtherProgramsLeftOut)
{
    // The tag belongs to the type of the list, so it is cut from a real file of object types.
    const QByteArray tag = WriteDefinitions(std::vector<CustomObjectType>{{"g", u"n"_s, {M::Line}}}).left(16);
    const auto read = [&](const char* json) { return ReadDefinitions<CustomObjectType>(tag + json); };
    EXPECT_TRUE(read("").empty());
    EXPECT_TRUE(read("[]").empty());
    // An unknown kind becomes None instead of being dropped, so the members behind it would keep
    // their places.
    const auto old = read(R"([{"guid":"g","name":"n","vec":["LINE","LATER"],"showsublabel":false}])");
    ASSERT_EQ(old.size(), 1u);
    EXPECT_EQ(old[0].members, (std::vector{M::Line, M::None}));
    EXPECT_TRUE(old[0].showSubLabel); // counts only behind a label
    // One bad entry refuses the whole text: broken or trailing JSON, another shape, a missing key,
    // a value of the wrong type, or bytes that aren't UTF-8.
    for (const char* damaged : {"[", "{}", "[1]", "[{}]", R"([{"guid":1,"name":"n","vec":[]}])", "[] x", "[\"\xFF\"]",
                                R"([{"guid":"g","name":"n","vec":"LINE"}])"})
        EXPECT_EQ(FailureKeyOf([&] { read(damaged); }), "ids_errordata") << damaged;
    // The JSON is fine here, but the tag is that of object types. The next line has fewer bytes
    // than a tag.
    EXPECT_EQ(FailureKeyOf([&] { ReadDefinitions<CustomRowType>(tag + "[]"); }), "ids_errordata");
    EXPECT_EQ(FailureKeyOf([&] { ReadDefinitions<CustomRowType>(tag.left(7)); }), "ids_errordata");
}

TEST_F(Definitions, SurviveADamagedFile)
{
    CustomDefinitions first(m_test.services);
    first.Set(Everything());
    const QByteArray scripts = Read(Path(".jlu")), columns = Read(Path(".jco"));
    // Sixty bytes keep the tag whole and end in the middle of the JSON, so the file is recognized
    // and then fails to parse.
    Write(Path(".jco"), columns.left(60));

    CustomDefinitions second(m_test.services);
    second.Load();
    // Loading goes on after the report, and the damaged bytes are kept beside the file under a
    // longer name.
    EXPECT_EQ(failures, QStringList{u"ids_ownfiledamaged"_s});
    EXPECT_EQ(Read(Path(".jco") + u".damaged"_s), columns.left(60));
    EXPECT_EQ(second.Get().calculations.size(), 1u); // the others have no column
    DefinitionSet set = second.Get();
    // The new row makes the next Set store something while two calculations are absent from the
    // set. They must not be lost from the script file by that.
    set.AddRow(u"Another"_s);
    second.Set(set);
    EXPECT_EQ(Read(Path(".jlu")), scripts); // they come back with the columns
}

TEST_F(Definitions, AreStoredTogetherOrNotAtAll)
{
    CustomDefinitions definitions(m_test.services);
    definitions.Set(Everything());
    const QByteArray types = Read(Path(".joj")), columns = Read(Path(".jco"));
    // A folder with something in it takes the place of the script file, so storing the scripts
    // fails while the files for types and columns could be written.
    ASSERT_TRUE(QFile::remove(Path(".jlu")) && QDir().mkpath(Path(".jlu") + u"/in the way"_s));
    EXPECT_EQ(FailureKeyOf([&] { definitions.Set(Everything()); }), "ids_savefilefail2"); // with other GUIDs
    // The second set has new GUIDs, so a type or column file written before the failure would
    // differ here.
    EXPECT_EQ(Read(Path(".joj")), types);
    EXPECT_EQ(Read(Path(".jco")), columns);
    // The failure went to the caller of Set and must not be reported a second time.
    EXPECT_TRUE(failures.isEmpty());
}

TEST_F(Definitions, TwoCopiesOfTheProgramKeepEachOthers)
{
    CustomDefinitions one(m_test.services), other(m_test.services);
    // Both start from the same definitions; from here on each holds its own view and doesn't know
    // what the other stores.
    one.Set(Everything());
    other.Load();
    // Edits a copy of what this instance last knew. Set then has to tell what was changed here
    // from what is merely out of date.
    const auto change = [](CustomDefinitions& definitions, const std::function<void(DefinitionSet&)>& edit) {
        DefinitionSet set = definitions.Get();
        edit(set);
        definitions.Set(set);
    };
    change(one, [](DefinitionSet& set) {
        set.AddColumn(u"Of one"_s);
        set.AddCalculation({{}, {}, "one", {0, set.columns.back().guid}, M::Arc});
        set.objectTypes[0].name = u"Renamed"_s;
        set.presets.clear();
    });
    // This view still has the old name and the old preset and lacks the column "Of one". Storing
    // it must not undo those changes. The new calculation takes the second column, because the
    // first one is erased after it and would take its calculations along.
    change(other, [](DefinitionSet& set) {
        set.AddCalculation({{}, {}, "other", {0, set.columns[1].guid}, M::Arc});
        set.presets.push_back({u"Of other"_s, set.layout});
        set.columns.erase(set.columns.begin());
    });
    // A last change makes the first instance store again and take in what the other one wrote, so
    // it equals a fresh load below.
    change(one, [](DefinitionSet& set) { set.AddRow(u"Of one"_s); });

    CustomDefinitions next(m_test.services);
    next.Load();
    const DefinitionSet& set = next.Get();
    EXPECT_EQ(set.objectTypes[0].name, u"Renamed"_s);
    EXPECT_TRUE(set.IsColumnNameTaken(u"Of one"_s) && set.IsRowNameTaken(u"Of one"_s));
    EXPECT_TRUE(std::ranges::count(set.presets, u"Of other"_s, &ColumnPreset::name));
    for (const QByteArray code : {"one", "other"})
        EXPECT_EQ(std::ranges::count(set.calculations, code, &LuaCodeObject::code), 1) << code.toStdString();
    EXPECT_EQ(one.Get(), set);
}

TEST_F(Definitions, LeaveTheSheetAsItWasWithoutTheirFolder)
{
    // The path of these services leads through "file", which the next line creates as a plain
    // file, so the folder for the definitions can't exist.
    const ProgramPaths nowhere(u"program"_s, {u"product"_s, u"file"_s}, m_test.folder.path());
    Write(m_test.folder.filePath(u"file"_s), "not a folder");
    // The profile is shared with the working services. Layout and statistics are found there even
    // when the folder isn't.
    Services services{m_test.edition, nowhere, m_test.profile, m_test.jobs};
    DefinitionSet set;
    // The layout has built-in columns alone, as an order that names a missing column of the user
    // would be refused.
    std::swap(set.layout[3], set.layout[9]);
    set.statistics[size_t(Statistic::Mean)] = true;
    CustomDefinitions(m_test.services).Set(set);

    CustomDefinitions definitions(services);
    definitions.Load();
    EXPECT_EQ(failures, QStringList{u"ids_errfolder"_s});
    EXPECT_EQ(definitions.Get().layout, set.layout);
    EXPECT_EQ(definitions.Get().statistics, set.statistics);
}

TEST_F(Definitions, GoWithWhatTheyReferTo)
{
    const DefinitionSet all = Everything();
    // "left" is how many of the three calculations remain after Normalize. Erasing the first
    // column takes two along, the other changes one each.
    const struct {
        const char* what;
        std::function<void(DefinitionSet&)> change;
        size_t left;
    } rows[] = {
        {"a column", [](DefinitionSet& set) { set.columns.erase(set.columns.begin()); }, 1},
        {"a kind of object", [](DefinitionSet& set) { set.objectTypes.clear(); }, 2},
        {"a row", [](DefinitionSet& set) { set.rows.clear(); }, 2},
        {"an unknown column", [](DefinitionSet& set) { set.calculations[0].column.number = 7; }, 2},
        {"a kind that can't be calculated", [](DefinitionSet& set) { set.calculations[0].target = M::ParallelAny; }, 2},
        {"no code", [](DefinitionSet& set) { set.calculations[0].code.clear(); }, 2},
    };
    for (const auto& row : rows) {
        // Each row starts from a full copy, so the changes don't add up.
        DefinitionSet set = all;
        row.change(set);
        set.Normalize();
        EXPECT_EQ(set.calculations.size(), row.left) << row.what;
    }
    // "Ratio" stood behind place 5, so taking it out leaves the width, the hidden column and
    // "Form" at places 3 to 5 untouched.
    DefinitionSet set = all;
    set.columns.erase(set.columns.begin());
    set.Normalize();
    ASSERT_EQ(set.layout.size(), ListColumn::BuiltInCount + 1u);
    EXPECT_EQ(set.layout[3].width, 200);
    EXPECT_FALSE(set.layout[4].visible);
    EXPECT_EQ(set.layout[5].column.guid, all.columns[1].guid);
    // The calculation for this type filled the erased column, so its label is left with the name.
    EXPECT_EQ(set.objectTypes[0].label, std::vector<CustomLabelEntry>{{"name"}});
}

TEST_F(Definitions, RefuseWhatIsThereAlready)
{
    DefinitionSet set = Everything();
    const QByteArray type = set.objectTypes[0].guid;
    EXPECT_TRUE(set.IsObjectTypeNameTaken(set.objectTypes[0].name));
    // "Area" is no row of the user, yet the name counts as taken.
    EXPECT_TRUE(set.IsRowNameTaken(u"Anteil"_s) && set.IsRowNameTaken(u"Area"_s));
    EXPECT_FALSE(set.IsRowNameTaken(u"Ratio"_s)) << "that is a column";
    // What may exist once is the pair of column and target, whatever the code says: column 4 for
    // lines is filled already. Arcs are free, and so is the object type, whose calculation is in
    // "Ratio".
    EXPECT_EQ(FailureKeyOf([&] { set.AddCalculation({{}, {}, "x", {4}, M::Line}); }), "ids_sameluaerr");
    EXPECT_EQ(FailureKeyOf([&] { set.AddCalculation({{}, {}, "x", {4}, M::Arc}); }), "nothing failed");
    EXPECT_EQ(FailureKeyOf([&] { set.AddCalculation({{}, {}, "x", {4}, M::CustomObject, type}); }), "nothing failed");
}

TEST_F(Definitions, ChooseWhatLabelsOfNewObjectsShow)
{
    DefinitionSet set;
    // Adding a calculation also enters it in the label list of its kind, switched on and in the
    // order of adding.
    set.AddCalculation({{}, {}, "x", {4}, M::Ellipse2});
    set.AddCalculation({{}, {}, "x", {5}, M::Ellipse2});
    const QByteArray first = set.calculations[0].guid, second = set.calculations[1].guid;
    EXPECT_EQ(set.GetLabelKeys(M::Ellipse2), (std::vector{first, second}));
    EXPECT_TRUE(set.GetLabelKeys(M::Ellipse3).empty());
    // Normalize must leave the entry switched off and not take it for a missing one that has to be
    // added again.
    std::ranges::find(set.labelLists, "ellipse", &LabelDisplayList::type)->label[0].enable = false;
    set.Normalize();
    EXPECT_EQ(set.GetLabelKeys(M::Ellipse2), std::vector{second});
}

TEST_F(Definitions, LayOutTheList)
{
    DefinitionSet set;
    for (int i = 0; i < 110; ++i) // more than there is room for
        set.AddColumn(u"Column %1"_s.arg(i));
    EXPECT_EQ(set.layout.size(), kMaxListColumns);
    // Columns that found no room don't make the stored order invalid, and the way there and back
    // changes nothing.
    EXPECT_EQ(ApplyMeasureListLayout(ToStoredLayout(set.layout, set.columns), set.columns), set.layout);

    const std::vector<CustomColumnType> columns{{"a", u"A"_s}, {"b", u"B"_s}};
    // In a stored order the top bit marks a column of the user and the other bits are its index,
    // so b is columns[1].
    constexpr uint32_t a = 0x80000000, b = a + 1;
    // Columns 0 and 1 have to come first, no column may come twice, and each column of the user
    // must be there. Missing built-in columns are added. As column 0 has the first place, a later
    // 0 means an unused place, and nothing may follow it. In the first row "third" is 0 because
    // that is the number of a column of the user.
    const struct {
        const char* what;
        std::vector<uint32_t> order;
        int third; // the column there; -1: refused
    } rows[] = {
        {"custom columns by their index", {0, 1, b, 4, a}, 0},
        {"a custom column is missing", {0, 1, b, 4}, -1},
        {"of an older program", {0, 1, 5, 4, 3, 2, a, b}, 5},
        {"the name isn't first", {0, 2, 1, a, b}, -1},
        {"twice", {0, 1, 5, 5, a, b}, -1},
        {"a gap", {0, 1, a, b, 0, 4}, -1},
        {"unknown", {0, 1, ListColumn::BuiltInCount, a, b}, -1},
        {"a custom column that isn't there", {0, 1, a, b, b + 1}, -1},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        StoredLayout stored;
        std::ranges::copy(row.order, stored.order.begin());
        // A width of 0 stands for none stored and gives 96. The numbers are unsigned, so -1 is a
        // huge width and ends at 512, not at 16.
        stored.width = {0, 4, 10000, uint32_t(-1)};
        const auto layout = ApplyMeasureListLayout(stored, columns);
        ASSERT_EQ(layout.has_value(), row.third >= 0);
        if (!layout) continue;
        EXPECT_EQ(layout->size(), ListColumn::BuiltInCount + 2u);
        EXPECT_EQ((*layout)[2].column.number, row.third);
        const int widths[] = {96, 16, 512, 512};
        for (size_t i = 0; i < std::size(widths); ++i)
            EXPECT_EQ((*layout)[i].width, widths[i]);
    }

    set = Everything();
    const MeasureListLayout saved = set.layout;
    set.layout = DefaultLayout(set.columns);
    // The preset was saved before this column existed. Applying it restores the saved order and
    // puts the new column behind it, hidden.
    set.AddColumn(u"New"_s);
    set.ApplyColumnPreset(set.presets[0]);
    EXPECT_TRUE(std::ranges::equal(saved, std::span(set.layout).first(saved.size())));
    EXPECT_FALSE(set.layout.back().visible); // the preset doesn't know it
    // The first has the leading columns swapped, the second lacks column 1, the third has column 5
    // twice.
    for (const MeasureListLayout& invalid : {MeasureListLayout{{{1}}, {{0}}}, {{{0}}}, {{{0}}, {{1}}, {{5}}, {{5}}}})
        EXPECT_EQ(FailureKeyOf([&] { set.ApplyColumnPreset({u"p"_s, invalid}); }), "ids_inputv");
}

TEST_F(Definitions, ReadTheShorterLayoutOfOlderVersions)
{
    // Thirteen numbers are fewer than there are columns now; those not named follow behind.
    const uint32_t order[13] = {0, 1, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2};
    m_test.profile.WriteProfileBinary(u"layerdll"_s, u"MeasureListOrder"_s,
                                      QByteArray(reinterpret_cast<const char*>(order), sizeof order));
    // Sixty bytes are 15 numbers and don't match the 13 of the order. The list has to be ignored,
    // or its zeros would hide the columns.
    m_test.profile.WriteProfileBinary(u"layerdll"_s, u"MeasureListVisible"_s, QByteArray(60, 0)); // never that size
    CustomDefinitions definitions(m_test.services);
    definitions.Load();
    EXPECT_EQ(definitions.Get().layout[2], ListColumnSetting{{12}});
    EXPECT_EQ(definitions.Get().layout[13], (ListColumnSetting{{13}, 96, false}));
}

TEST_F(Definitions, OnlyAShorterStoredOrderIsCompleted)
{
    // Stores an order of full length, filled up with zeros, and reads it with a new instance.
    const auto load = [this](StoredLayout::Numbers order) {
        m_test.profile.WriteProfileBinary(u"layerdll"_s, u"MeasureListOrder"_s,
                                          QByteArray(reinterpret_cast<const char*>(order.data()), sizeof order));
        CustomDefinitions definitions(m_test.services);
        definitions.Load();
        return definitions.Get().layout;
    };
    // The zeros behind 5 are unused places, so the order is completed. In the next case columns
    // follow a zero, and the default layout is used instead.
    EXPECT_EQ(load({0, 1, 5})[2].column, ListColumn{5});
    EXPECT_EQ(load({0, 1, 0, 4, 3}), DefaultLayout({})); // columns after a gap
}

TEST_F(Definitions, MoveToAnotherMachine)
{
    const QString path = m_test.folder.filePath(u"table.jmt"_s);
    const DefinitionSet all = Everything();
    ExportMeasureTable(all, path);
    EXPECT_EQ(ImportMeasureTable({}, path), all);

    DefinitionSet other;
    // Importing replaces and doesn't merge: after the import of an empty table the row "Mine" is
    // gone.
    other.AddRow(u"Mine"_s);
    ExportMeasureTable({}, path);
    EXPECT_EQ(ImportMeasureTable(other, path).rows.size(), 0u);

    // The empty table has overwritten the file, so the full one is written again as the base for
    // the damaged versions.
    ExportMeasureTable(all, path);
    const QByteArray bundle = Read(path);
    const auto replaced = [&](const char* before, const char* after) {
        QByteArray changed = bundle;
        return changed.replace(before, after);
    };
    // The bundle is JSON that holds each definition file as a list of byte values. The scripts
    // begin with 113, which is 0x71, the first byte of their tag. 1113 is no byte, and a changed
    // first byte of "rowtype" makes it the tag of another list.
    const struct {
        const char* what;
        QByteArray bytes;
    } rows[] = {
        {"empty", {}},
        {"another tag", "x" + bundle.mid(1)},
        {"cut off", bundle.left(bundle.size() / 2)},
        {"no order", replaced("\"order\"", "\"ordre\"")},
        {"one number too many", replaced("\"order\":[", "\"order\":[0,")},
        {"a list of another kind", replaced("\"rowtype\":[0,", "\"rowtype\":[1,")},
        {"no byte", replaced("\"luaobj\":[113", "\"luaobj\":[1113")},
        {"a text", replaced("\"luaobj\":[113", "\"luaobj\":[\"113\"")},
    };
    for (const auto& row : rows) {
        // If a replacement finds nothing to replace, the row would test the intact bundle; this
        // makes it fail by name.
        ASSERT_NE(row.bytes, bundle) << row.what;
        Write(path, row.bytes);
        EXPECT_EQ(FailureKeyOf([&] { ImportMeasureTable(other, path); }), "ids_errordata") << row.what;
    }
    // Exporting doesn't create a missing folder.
    EXPECT_EQ(FailureKeyOf([&] { ExportMeasureTable(all, m_test.folder.filePath(u"none/x.jmt"_s)); }),
              "ids_savefilefail2");
}
