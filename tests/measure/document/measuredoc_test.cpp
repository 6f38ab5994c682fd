#include "documenttest.h"

using Move = CMeasureDoc::Move;

namespace {

// Lines that are named by letters, from the bottom to the top; those in brackets are a group.
struct Stack : Sheet {
    explicit Stack(const char* names)
    {
        std::vector<Mobj*> members;
        bool inGroup = false;
        for (const char* name = names; *name; ++name) {
            if (*name == '(' || *name == ')') {
                inGroup = *name == '(';
                continue;
            }
            Mobj& line = Line({10, 10}, {50, 10});
            line.name = QLatin1Char(*name);
            if (inGroup) members.push_back(&line);
        }
        for (Mobj* member : members)
            doc.Select(member, true);
        doc.CombineSelection(true);
        doc.Select(nullptr);
    }
    Mobj* Find(char name) const
    {
        for (const auto& object : doc.CurrentLayer()->GetObjects())
            if (object->name == QLatin1Char(name)) return object.get();
        return nullptr;
    }
};

} // namespace

TEST(MeasureDoc, MovesObjectsInTheirOrder)
{
    const struct {
        const char* before;
        char selected;
        Move move;
        const char* after;
    } rows[] = {
        {"ABCD", 'C', Move::Up, "ABDC"},       {"ABCD", 'C', Move::Down, "ACBD"},
        {"ABCD", 'C', Move::Top, "ABDC"},      {"ABCD", 'C', Move::Bottom, "CABD"},
        {"ABCD", 'D', Move::Up, "ABCD"},       {"ABCD", 'A', Move::Down, "ABCD"},
        {"AB(GH)D", 'B', Move::Up, "AGHBD"},   {"AB(GH)D", 'D', Move::Down, "ABDGH"},
        {"A(GH)B", 'G', Move::Up, "ABGH"},     {"A(GH)B", 'H', Move::Down, "GHAB"},
        {"(GH)AB", 'G', Move::Top, "ABGH"},    {"AB(GH)", 'H', Move::Bottom, "GHAB"},
        {"(G)AB(H)C", 'A', Move::Up, "GBAHC"}, {"(G)AB(H)C", 'B', Move::Up, "GAHBC"},
        {"(G)AB(H)C", 'G', Move::Up, "ABCGH"}, {"(G)AB(H)C", 'A', Move::Down, "AGBHC"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << row.before << ", " << row.selected << " " << int(row.move));
        Stack stack(row.before);
        stack.doc.Select(stack.Find(row.selected), false, CMeasureDoc::Scope::Alone);
        stack.doc.ReorderSelection(row.move);
        EXPECT_EQ(stack.Order(), row.after);
    }
}

TEST(MeasureDoc, CombinesAndTakesApart)
{
    Stack stack("ABCDE");
    stack.doc.Select(stack.Find('D'));
    EXPECT_FALSE(stack.doc.CanCombine());
    stack.doc.Select(stack.Find('B'), true);
    stack.doc.Select(stack.Find('A'), true);
    stack.modified = 0;
    stack.doc.CombineSelection(true);
    EXPECT_EQ(stack.modified, 1);
    EXPECT_FALSE(stack.doc.CanCombine());
    EXPECT_FALSE(stack.doc.CanReorderSelection());
    EXPECT_TRUE(stack.doc.CanUncombineSelection());

    stack.doc.Select(stack.Find('C'), true);
    EXPECT_FALSE(stack.doc.CanUncombineSelection()) << "there is more than the group";
    stack.doc.Select(stack.Find('A'));
    EXPECT_EQ(stack.doc.Selected().size(), 3u);
    stack.doc.CombineSelection(false);
    stack.doc.Select(stack.Find('A'));
    EXPECT_EQ(stack.doc.Selected().size(), 1u);

    stack.doc.Select(stack.Find('B'), true);
    stack.doc.CombineSelection(true);
    stack.doc.DeleteObjects({stack.Find('A')});
    EXPECT_EQ(stack.doc.CurrentLayer()->Groups().size(), 0u);
    EXPECT_EQ(stack.Order(), "BCDE");
}

TEST(MeasureDoc, NumbersObjectsByTheirOrder)
{
    Sheet sheet;
    for (int i = 0; i < 3; ++i)
        sheet.Line({10, 10}, {50, 10});
    auto circle = MakeMobj(sheet.doc.Scene(), MeasureMode::Rectangle2);
    circle->Begin({10, 10});
    circle->AddPoint({20, 20}, {});
    sheet.doc.AddObjectToCurrentLayer(std::move(circle));
    const auto numbers = [&] {
        std::vector<int> numbers;
        for (const auto& object : sheet.doc.CurrentLayer()->GetObjects())
            numbers.push_back(object->number);
        return numbers;
    };
    EXPECT_EQ(numbers(), (std::vector{1, 2, 3, 1}));
    sheet.doc.DeleteObjects({&sheet.Object(0)});
    EXPECT_EQ(numbers(), (std::vector{1, 2, 1}));
    sheet.Line({10, 10}, {50, 10});
    EXPECT_EQ(numbers(), (std::vector{1, 2, 1, 3}));

    auto& prefixes = sheet.settings.defaults.namePrefixes;
    prefixes[size_t(sheet.Object(2).Kind().prefix)] = prefixes[size_t(sheet.Object(0).Kind().prefix)];
    sheet.doc.OnSettingsChanged();
    EXPECT_EQ(numbers(), (std::vector{1, 2, 3, 4})) << "no two have the same name";
}

TEST(MeasureDoc, KeepsTheCurrentLayer)
{
    Sheet sheet;
    for (int i = 0; i < 4; ++i)
        sheet.doc.AddLayer(QString(80, u'x'));
    EXPECT_EQ(sheet.doc.CurrentLayer()->Name().size(), CLayer::kMaxNameLength);
    const CLayer* current = sheet.doc.CurrentLayer();
    EXPECT_EQ(FailureKeyOf([&] { sheet.doc.RemoveLayer(3); }), "ids_removecurrent");
    sheet.doc.RemoveLayer(2);
    EXPECT_EQ(sheet.doc.CurrentIndex(), 2);
    EXPECT_EQ(sheet.doc.CurrentLayer(), current);

    sheet.doc.ToggleLayerVisible(2);
    EXPECT_TRUE(current->IsVisible()) << "the current one can't be hidden";
    sheet.doc.ToggleLayerVisible(0);
    sheet.doc.SetCurrentLayer(0);
    EXPECT_TRUE(sheet.doc.CurrentLayer()->IsVisible());
    sheet.doc.SetCurrentLayer(7);
    EXPECT_EQ(sheet.doc.CurrentLayer(), nullptr);
    sheet.Line({10, 10}, {50, 10});
    EXPECT_EQ(sheet.doc.CurrentIndex(), 0) << "a new object needs one";
}
