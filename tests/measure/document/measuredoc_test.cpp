/*
 * Checks what the document does with its objects as a whole: their order, groups, numbers, labels
 * and layers, and what becomes of them when the image is cropped, scaled or turned. Objects lie in
 * a layer from bottom to top, and Stack lets a test write that order and one group as a string, to
 * compare it with Order afterwards. The members of a group are normally selected and moved as one,
 * and OffsetObjects takes objects and labels along with the image.
 */
#include "documenttest.h"
#include "measure/document/blob.h"

using Move = CMeasureDoc::Move;

namespace {

// Lines that are named by letters, from the bottom to the top; those in brackets are a group.
struct Stack : TestSheet {
    explicit Stack(const char* names)
    {
        // All letters in brackets end up in one group, even from two pairs: (G)AB(H)C groups G and
        // H.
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
            doc.Selection().Select(member, true);
        doc.CombineSelection(true);
        doc.Selection().Clear();
    }
    // Looks in the current layer only and gives null for a letter that isn't there, so callers ask
    // for those they know to be present.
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
    // A single object passes a group as a block: B in AB(GH)D goes above both, to AGHBD. A group
    // whose members lie apart is gathered when it moves: G up in (G)AB(H)C brings G and H together
    // and past C, which gives ABCGH, while single objects pass its scattered members one at a
    // time.
    const struct {
        const char* before;
        char selected;
        Move move;
        const char* after;
    } rows[] = {
        {"ABCD", 'C', Move::MoveSelectedUp, "ABDC"},       {"ABCD", 'C', Move::MoveSelectedDown, "ACBD"},
        {"ABCD", 'C', Move::BringSelectedToTop, "ABDC"},   {"ABCD", 'C', Move::SendSelectedToBottom, "CABD"},
        {"ABCD", 'D', Move::MoveSelectedUp, "ABCD"},       {"ABCD", 'A', Move::MoveSelectedDown, "ABCD"},
        {"AB(GH)D", 'B', Move::MoveSelectedUp, "AGHBD"},   {"AB(GH)D", 'D', Move::MoveSelectedDown, "ABDGH"},
        {"A(GH)B", 'G', Move::MoveSelectedUp, "ABGH"},     {"A(GH)B", 'H', Move::MoveSelectedDown, "GHAB"},
        {"(GH)AB", 'G', Move::BringSelectedToTop, "ABGH"}, {"AB(GH)", 'H', Move::SendSelectedToBottom, "GHAB"},
        {"(G)AB(H)C", 'A', Move::MoveSelectedUp, "GBAHC"}, {"(G)AB(H)C", 'B', Move::MoveSelectedUp, "GAHBC"},
        {"(G)AB(H)C", 'G', Move::MoveSelectedUp, "ABCGH"}, {"(G)AB(H)C", 'A', Move::MoveSelectedDown, "AGBHC"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << row.before << ", " << row.selected << " " << int(row.move));
        Stack stack(row.before);
        // Alone picks just the named member, but the rows show its whole group moving.
        stack.doc.Selection().Select(stack.Find(row.selected), false, CMeasureSelection::Scope::Alone);
        stack.modified = 0;
        stack.doc.ReorderSelection(row.move);
        EXPECT_EQ(stack.Order(), row.after);
        // One change is reported even if the object is at the end already and nothing moves.
        EXPECT_EQ(stack.modified, 1);
    }
}

TEST(MeasureDoc, CombinesAndTakesApart)
{
    Stack stack("ABCDE");
    stack.doc.Selection().Select(stack.Find('D'));
    EXPECT_FALSE(stack.doc.CanCombine());
    stack.doc.Selection().Select(stack.Find('B'), true);
    stack.doc.Selection().Select(stack.Find('A'), true);
    stack.modified = 0;
    stack.doc.CombineSelection(true);
    EXPECT_EQ(stack.modified, 1);
    EXPECT_FALSE(stack.doc.CanCombine());
    EXPECT_FALSE(stack.doc.CanReorderSelection());
    EXPECT_TRUE(stack.doc.CanUncombineSelection());

    stack.doc.Selection().Select(stack.Find('C'), true);
    EXPECT_FALSE(stack.doc.CanUncombineSelection()) << "there is more than the group";
    // Without Alone this takes the whole group of A, B and D; once that is dissolved, A comes by
    // itself.
    stack.doc.Selection().Select(stack.Find('A'));
    EXPECT_EQ(stack.doc.Selected().size(), 3u);
    stack.doc.CombineSelection(false);
    stack.doc.Selection().Select(stack.Find('A'));
    EXPECT_EQ(stack.doc.Selected().size(), 1u);

    stack.doc.Selection().Select(stack.Find('B'), true);
    stack.doc.CombineSelection(true);
    // Leaves B as the only member, which is too few, so the group goes as well.
    stack.doc.DeleteObjects({stack.Find('A')});
    EXPECT_EQ(stack.doc.CurrentLayer()->Groups().size(), 0u);
    EXPECT_EQ(stack.Order(), "BCDE");
}

TEST(MeasureDoc, NumbersObjectsByTheirOrder)
{
    TestSheet sheet;
    for (int i = 0; i < 3; ++i)
        sheet.Line({10, 10}, {50, 10});
    // A Rectangle2 has another name prefix than a line, so its numbers start at 1 again.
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
    // Numbers follow the place among objects of one prefix, so the lines that were 2 and 3 become
    // 1 and 2.
    sheet.doc.DeleteObjects({&sheet.Object(0)});
    EXPECT_EQ(numbers(), (std::vector{1, 2, 1}));
    sheet.Line({10, 10}, {50, 10});
    EXPECT_EQ(numbers(), (std::vector{1, 2, 1, 3}));

    auto& prefixes = sheet.settings.defaults.namePrefixes;
    // The rectangle now shares the prefix of the lines and counts with them. The settings are
    // changed directly, so the document has to be told.
    prefixes[size_t(sheet.Object(2).Kind().prefix)] = prefixes[size_t(sheet.Object(0).Kind().prefix)];
    sheet.doc.OnSettingsChanged();
    EXPECT_EQ(numbers(), (std::vector{1, 2, 3, 4})) << "no two have the same name";
}

TEST(MeasureDoc, MovesLabelsWithTheImage)
{
    Stack stack("(AB)C");
    MeasureGroup& group = *stack.doc.CurrentLayer()->Groups()[0];
    Mobj& line = *stack.Find('C');
    stack.doc.SetImageRect({-200, -200, 600, 600}); // all stay in the picture
    // Each row starts from the result of the one before. A shift leaves the offsets alone, a
    // quarter turn makes (x, y) into (-y, x), and a tenth of (33, 10) is (3, 1). Undoing that
    // gives 33 and not 30, so the rounding must not lose the exact value.
    const struct {
        const char* what;
        QTransform moved;
        QPoint label, groupLabel;
    } rows[] = {
        {"a crop", QTransform::fromTranslate(-5, -5), {33, 10}, {-47, 21}},
        {"a tenth of the size", QTransform::fromScale(0.1, 0.1), {3, 1}, {-5, 2}},
        {"that is undone", QTransform::fromScale(10, 10), {33, 10}, {-47, 21}},
        {"a quarter turn", QTransform().rotate(90), {-10, 33}, {-21, -47}},
    };
    line.labelOffsets[0] = rows[0].label;
    group.labelOffset = rows[0].groupLabel;
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        stack.doc.OffsetObjects(row.moved);
        EXPECT_EQ(line.labelOffsets[0], row.label);
        EXPECT_EQ(group.labelOffset, row.groupLabel);
    }
}

TEST(MeasureDoc, RedoingAResizeGivesTheSameMeasurements)
{
    TestSheet sheet;
    for (int x = 0; x < 100; x += 10)
        sheet.Line({x, x}, {200 - x, 50}).labelOffsets[0] = {x, -x};
    const auto half = QTransform::fromScale(0.5, 0.5), smaller = QTransform::fromScale(0.95, 0.95);
    sheet.doc.OffsetObjects(half);
    // For instance 20 * 0.5 * 0.95 = 9.5, which a tiny error from the inverse could tip to the
    // other pixel.
    sheet.doc.OffsetObjects(smaller); // many points are halfway between two pixels now
    const QByteArray before = WriteBlob(sheet.doc);
    sheet.doc.OffsetObjects(smaller.inverted());
    sheet.doc.OffsetObjects(smaller);
    EXPECT_TRUE(WriteBlob(sheet.doc) == before);
}

TEST(MeasureDoc, WhatACropLeavesOutsideComesBackWithTheUndo)
{
    Stack stack("A(BC)D");
    stack.doc.SetView(0.1, stack.doc.LabelFont());
    const auto move = [&](char name, int dx, int dy) {
        stack.Find(name)->Transform(QTransform::fromTranslate(dx, dy));
    };
    const auto crop = [&](QSize size, int dx) {
        stack.doc.SetImageRect(QRect(QPoint(), size));
        stack.doc.OffsetObjects(QTransform::fromTranslate(dx, 0));
    };
    // The lines start as (10, 10) to (50, 10), so A now lies at x 110 to 150, B at 130 to 170 and
    // D at 45 to 85.
    move('A', 100, 50);
    move('B', 120, 0);
    move('D', 35, 40); // half of it
    for (const char name : {'A', 'D'})
        stack.doc.Selection().Select(stack.Find(name), true);

    // A and B are outside 60 x 60, but C is still inside and keeps B. D begins at x 44 and reaches
    // in.
    crop({60, 60}, -1);
    EXPECT_EQ(stack.Order(), "BCD") << "a group stays together";
    EXPECT_EQ(stack.doc.Selected(), std::vector{stack.Find('D')});
    move('C', 120, 0);
    // C has been moved out as well, so now the whole group goes.
    crop({59, 60}, -1);
    EXPECT_EQ(stack.Order(), "D");

    // The shifts -1, -1 and 2 add up to 0, so A must be back at (110, 60): it was shifted along
    // while it was outside.
    crop({200, 100}, 2);
    EXPECT_EQ(stack.Order(), "ABCD");
    EXPECT_EQ(stack.Find('A')->Points()[0], QPoint(110, 60));
    EXPECT_EQ(stack.doc.CurrentLayer()->FindGroupOf(stack.Find('B'))->members.size(), 2u);
}

TEST(MeasureDoc, KeepsTheCurrentLayer)
{
    TestSheet sheet;
    // A new document has no layer at all, and this is refused too.
    EXPECT_EQ(FailureKeyOf([&] { sheet.doc.RemoveLayer(0); }), "ids_only1layer");
    for (int i = 0; i < 4; ++i)
        sheet.doc.AddLayer(QString(80, u'x'));
    EXPECT_EQ(sheet.doc.CurrentLayer()->Name().size(), CLayer::kMaxNameLength);
    const CLayer* current = sheet.doc.CurrentLayer();
    EXPECT_EQ(FailureKeyOf([&] { sheet.doc.RemoveLayer(3); }), "ids_removecurrent");
    // The current layer goes from index 3 to 2 but stays the same object.
    sheet.doc.RemoveLayer(2);
    EXPECT_EQ(sheet.doc.CurrentIndex(), 2);
    EXPECT_EQ(sheet.doc.CurrentLayer(), current);

    sheet.doc.ToggleLayerVisible(2);
    EXPECT_TRUE(current->IsVisible()) << "the current one can't be hidden";
    sheet.doc.ToggleLayerVisible(0);
    sheet.doc.SetCurrentLayer(0);
    EXPECT_TRUE(sheet.doc.CurrentLayer()->IsVisible());
    // Three layers are left, so 7 names none: there is no current layer then, and no failure.
    sheet.doc.SetCurrentLayer(7);
    EXPECT_EQ(sheet.doc.CurrentLayer(), nullptr);
    sheet.Line({10, 10}, {50, 10});
    EXPECT_EQ(sheet.doc.CurrentIndex(), 0) << "a new object needs one";
}

TEST(MeasureDoc, GivesTheShapeOfTheSelection)
{
    using M = MeasureMode;
    using Points = std::vector<QPoint>;
    // Vertical3 adds a fourth point, the foot (30, 10) of the perpendicular from (30, 40) to the
    // line. A circle gives no points but its radius, here 60 - 50 = 10.
    const struct {
        M mode;
        Points clicks;
        ShapeKind shapeKind;
        Points points;
        double radius = 0;
    } rows[] = {
        {M::Line, {{40, 50}, {10, 10}}, ShapeKind::Line, {{40, 50}, {10, 10}}},
        {M::Vertical3, {{10, 10}, {50, 10}, {30, 40}}, ShapeKind::Vertical, {{10, 10}, {50, 10}, {30, 40}, {30, 10}}},
        {M::Circle1, {{50, 50}, {60, 50}}, ShapeKind::Circle, {}, 10},
        {M::Parallel3, {{10, 10}, {50, 10}, {30, 40}}, ShapeKind::None, {}},
        {M::Angle3, {{10, 10}}, ShapeKind::None, {}}, // unfinished
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.mode));
        TestSheet sheet;
        EXPECT_EQ(sheet.doc.GetSelectedShape().shapeKind, ShapeKind::None);
        sheet.Use(row.mode);
        for (QPoint click : row.clicks)
            sheet.Click(click);
        const ShapeInfo shape = sheet.doc.GetSelectedShape();
        EXPECT_EQ(shape.shapeKind, row.shapeKind);
        EXPECT_EQ(shape.points, row.points);
        EXPECT_EQ(shape.radius, row.radius);
    }
}
