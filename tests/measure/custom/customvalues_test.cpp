#include "measure/custom/customvalues.h"

#include "measure/document/blob.h"
#include "measure/document/grouplabel.h"
#include "measure/objects/labels.h"
#include "measure/objects/objecttest.h"
#include "testservices.h"
#include "waituntil.h"

using namespace Qt::StringLiterals;

namespace {

using M = MeasureMode;
using Kind = CustomValueKind;

class Calculations : public testing::Test {
protected:
    Calculations() { desk.settings.custom = &values; }

    void Define(std::vector<LuaCodeObject> calculations)
    {
        DefinitionSet set = definitions.Get();
        set.calculations.clear();
        for (LuaCodeObject& each : calculations)
            set.AddCalculation(each);
        definitions.Set(set);
    }
    std::string TextOf(const Mobj& object) const
    {
        const CustomValue value = values.GetCustomValue(definitions.Get().calculations[0], {&object});
        return value.number ? desk.settings.units.FormatNumber(*value.number).toStdString() : value.text.toStdString();
    }

    TestServices m_test;
    Desk desk;
    CustomDefinitions definitions{m_test.services};
    CustomValues values{definitions, m_test.jobs};
};

} // namespace

TEST_F(Calculations, AreShownByTheirKind)
{
    const auto object = desk.Draw(M::Line, {{10, 10}, {40, 50}});
    const struct {
        Kind kind;
        const char* code;
        const char* text;
    } rows[] = {
        {Kind::Length, "return o[1].length", "50.00"},
        {Kind::Angle, "return math.pi / 2", "90.00"},
        {Kind::Real, "return math.pi / 2", "1.57"},
        {Kind::Bool, "return true", "Yes"},
        {Kind::String, "return 'round'", "round"},
        {Kind::Real, "return o", "No value"},
        {Kind::Real, "return 1 / 0", "No value"},
        {Kind::Real, "return io.open('x')", "script:1: attempt to index global 'io' (a nil value)"},
    };
    for (const auto& row : rows) {
        Define({{row.kind, {}, QByteArray("function main(o) ") + row.code + " end", {5}, M::Line}});
        EXPECT_EQ(TextOf(*object), row.text);
    }
    object->finished = false;
    EXPECT_EQ(TextOf(*object), "n/a");
}

TEST_F(Calculations, FollowWhatTheyDependOn)
{
    const auto object = desk.Draw(M::Line, {{10, 10}, {40, 50}});
    const char* const code = "function main(o, u) for key, value in pairs(o[1]) do if key == 'na' .. 'me' then "
                             "return o[1].length .. u.unitabbr .. value end end end";
    Define({{Kind::Length, {}, code, {5}, M::Line}});
    EXPECT_EQ(TextOf(*object), "50pxL0");
    object->SetPointFromSheet(1, {10, 50});
    EXPECT_EQ(TextOf(*object), "40pxL0");
    object->name = u"a"_s;
    EXPECT_EQ(TextOf(*object), "40pxa");
    desk.Calibrate(2);
    EXPECT_EQ(TextOf(*object), "20µma");
    Define({{Kind::Length, {}, "function main() return 'new' end", {5}, M::Line}});
    EXPECT_EQ(TextOf(*object), "new");
}

TEST_F(Calculations, GiveUpOnlyTheObjectThatTakesTooLong)
{
    Define({{Kind::Length, {}, "function main(o) while o[1].length > 20 do end return o[1].length end", {5}, M::Line}});
    const auto slow = desk.Draw(M::Line, {{0, 0}, {50, 0}}), quick = desk.Draw(M::Line, {{0, 0}, {10, 0}});
    EXPECT_EQ(TextOf(*slow), "The script takes too long");
    EXPECT_EQ(TextOf(*quick), "10.00");
}

TEST_F(Calculations, ManySlowObjectsSilenceNoOther)
{
    std::vector<std::unique_ptr<Mobj>> objects;
    for (int i = 0; i < 12; ++i)
        objects.push_back(desk.Draw(M::Line, {{0, i}, {50, i}}));
    objects.push_back(desk.Draw(M::Line, {{0, 0}, {10, 0}}));
    const auto lastText = [&] {
        std::string text;
        for (const auto& object : objects)
            text = TextOf(*object);
        return text;
    };
    const auto onScreen = [&] {
        const CustomValues::Deferring deferring(values);
        return lastText();
    };
    const QByteArray code = "function main(o) while o[1].length > 20 do end return o[1].length end";
    Define({{Kind::Length, {}, code, {5}, M::Line}});
    EXPECT_TRUE(WaitUntil([&] { return onScreen() == "10.00"; }));

    Define({{Kind::Length, {}, code + " -- another", {5}, M::Line}});
    Progress progress;
    values.Keep(RunScripts(values.FindMissing([&] { lastText(); }), progress)); // as an export does
    EXPECT_EQ(lastText(), "10.00");
}

// One script that never ends must not stop the window once for each object.
TEST_F(Calculations, DontWaitAgainAndAgainForASlowScript)
{
    Define({{Kind::Length, {}, "function main() while true do end end", {5}, M::Line},
            {Kind::Length, {}, "function main() return 1 end", {4}, M::Line}});
    std::vector<std::unique_ptr<Mobj>> objects;
    for (int i = 0; i < 200; ++i)
        objects.push_back(desk.Draw(M::Line, {{10, i}, {40, 50}}));
    for (const auto& object : objects)
        EXPECT_EQ(TextOf(*object), "The script takes too long");
    const ScriptRuns missing = values.FindMissing([&] {
        for (const auto& object : objects)
            TextOf(*object);
    });
    EXPECT_GT(missing.size(), objects.size() / 2) << "most objects haven't waited for it";
    EXPECT_EQ(values.GetCustomValue(definitions.Get().calculations[1], {objects[0].get()}).number, 1);
}

TEST_F(Calculations, StandInLabels)
{
    Define({{Kind::Area, {}, "function main(o) return o[1].length * 2 end", {4}, M::Line},
            {Kind::Percent, {}, "function main(o) return 7 end", {17}, M::Line}});
    const auto text = [](const Mobj& object) { return PlaceLabels(object, QFont(), 1, {})[0].text.toStdString(); };
    const auto object = desk.Draw(M::Line, {{10, 10}, {40, 50}});
    object->number = 1;
    object->look.labelItems = Bit(LabelItem::Name) | Bit(LabelItem::Length);
    EXPECT_EQ(text(*object), "L1\nLength: 50.00px\nArea: 100.00px²\nHollowness: 7.00%");
    object->labelKeys.pop_back();
    object->look.labelItems = 0;
    EXPECT_EQ(text(*object), "100.00px²");

    // Objects forget keys of measures that are gone, also in files.
    const QByteArray record = RecordOf(*object);
    EXPECT_EQ(FromRecord(record, desk.scene)->labelKeys, object->labelKeys);
    Define({});
    EXPECT_TRUE(FromRecord(record, desk.scene)->labelKeys.empty());
}

TEST_F(Calculations, BelongToOwnKindsOfObjects)
{
    DefinitionSet set;
    set.AddObjectType(u"Cell"_s, {M::Line, M::Line});
    const QByteArray type = set.objectTypes[0].guid;
    set.AddCalculation(
        {Kind::Real, {}, "function main(o) return o[1].length / o[2].length end", {5}, M::CustomObject, type});
    definitions.Set(set);
    const auto first = desk.Draw(M::Line, {{10, 10}, {40, 50}}), second = desk.Draw(M::Line, {{10, 10}, {10, 30}});
    MeasureGroup group{.type = type, .members = {first.get(), second.get()}, .number = 3};
    group.labelKeys = {"name", set.calculations[0].guid};
    EXPECT_EQ(BuildGroupLabelText(group), u"Cell3=2.50");
    group.label = u"A"_s;
    EXPECT_EQ(BuildGroupLabelText(group), u"A=2.50");
}

TEST_F(Calculations, GoWithTheirKindOfObject)
{
    DefinitionSet set;
    set.AddObjectType(u"Cell"_s, {M::Line, M::Line});
    definitions.Set(set);
    CMeasureDoc doc(desk.settings), copy(desk.settings);
    for (int x : {10, 20}) {
        auto line = desk.Draw(M::Line, {{x, 10}, {x, 50}});
        doc.AddObjectToCurrentLayer(std::move(line));
    }
    doc.Selection().SelectAll();
    doc.CombineSelection(true);
    const auto& groups = doc.CurrentLayer()->Groups();
    groups[0]->type = set.objectTypes[0].guid;
    const QByteArray file = WriteBlob(doc);
    ParseBlob(copy, file);
    EXPECT_EQ(copy.Layers()[0]->Groups()[0]->type, set.objectTypes[0].guid);

    definitions.Set({});
    doc.OnSettingsChanged();
    EXPECT_TRUE(groups.empty());
    ParseBlob(copy, file); // of a machine that knows it
    EXPECT_TRUE(copy.Layers()[0]->Groups()[0]->type.isEmpty());
}
