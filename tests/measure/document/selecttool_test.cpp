/*
 * Checks how the select tool turns clicks, bands, drags, keys and cursor positions into changes of
 * a small document. The tests send events in image coordinates and read the outcome from the
 * document: the selection, the points of the objects, label offsets or the modified count. Where a
 * test needs the state in the middle of a drag, it calls press, move and release itself, in that
 * order. The label tests compare the cursor with painted pixels or with the rectangles of the
 * label functions, so drawing and hit testing have to agree on zoom and offset.
 */
#include "documenttest.h"
#include "measure/document/grouplabel.h"
#include "measure/objects/shapepainter.h"

using M = MeasureMode;

namespace {

// Four lines below each other. B and C are a group.
struct Lines : TestSheet {
    Lines()
    {
        // A lies at y = 20, B at 40, C at 60 and D at 80, each from x = 20 to x = 60.
        for (int i = 0; i < 4; ++i) {
            Mobj& line = Line({20, 20 + 20 * i}, {60, 20 + 20 * i});
            line.name = QChar(u'A' + i);
            // Without label items a press can only meet a line or a handle. Tests about labels
            // switch on what they need.
            line.look.labelItems = 0;
        }
        // Both members have to be selected before they are combined. The selection is cleared
        // afterwards, so that a test starts with none.
        doc.Selection().Select(&Object(1));
        doc.Selection().Select(&Object(2), true);
        doc.CombineSelection(true);
        doc.Selection().Clear();
        Use(M::Select);
        // Comes last, because building the lines may count as changes. From here on the count
        // belongs to the test.
        modified = 0;
    }
    // Joins the names in the order in which the document lists its selection, so "DA" and "AD" are
    // different results.
    std::string Selected() const
    {
        QString names;
        for (const Mobj* object : doc.Selected())
            names += object->name;
        return names.toStdString();
    }
};

// The middle of each line, 20 pixels from the handles at its ends. The last point is 60 pixels to
// the right of the lines.
constexpr QPointF kA(40, 20), kB(40, 40), kC(40, 60), kD(40, 80), kNowhere(120, 50);

} // namespace

TEST(SelectTool, SelectsWithKeys)
{
    const struct {
        const char* what;
        std::vector<std::pair<QPointF, Qt::KeyboardModifiers>> clicks;
        const char* selected;
    } rows[] = {
        {"one", {{kA, {}}}, "A"},
        {"another", {{kA, {}}, {kD, {}}}, "D"},
        {"one more", {{kD, {}}, {kA, Qt::ShiftModifier}}, "DA"},
        {"a whole group", {{kC, {}}}, "BC"},
        {"one of a group", {{kC, Qt::ControlModifier}}, "C"},
        {"one of a group that is selected", {{kC, {}}, {kB, Qt::ControlModifier}}, "B"},
        {"one of several keeps them, to drag them", {{kA, {}}, {kD, Qt::ShiftModifier}, {kA, {}}}, "AD"},
        {"nothing", {{kA, {}}, {kNowhere, {}}}, ""},
        {"nothing more", {{kA, {}}, {kNowhere, Qt::ShiftModifier}}, "A"},
    };
    for (const auto& row : rows) {
        // A fresh sheet for each row, because a click depends on what the clicks before it have
        // selected.
        Lines lines;
        for (const auto& [at, keys] : row.clicks)
            lines.Click(at, keys);
        EXPECT_EQ(lines.Selected(), row.selected) << row.what;
        EXPECT_EQ(lines.modified, 0) << "a selection is nothing to save";
    }
}

TEST(SelectTool, SelectsInABand)
{
    Lines lines;
    // The band is pulled from right to left and covers y = 5 to 50. C at y = 60 is outside and
    // comes along only as a member of B's group.
    lines.Drag({{90, 5}, {10, 50}}); // A and B are inside
    EXPECT_EQ(lines.Selected(), "ABC");
    // Control takes B without its group, and the new band replaces the old selection. Shift in the
    // next one adds D to it.
    lines.Drag({{10, 5}, {90, 50}}, Qt::ControlModifier);
    EXPECT_EQ(lines.Selected(), "AB");
    lines.Drag({{10, 70}, {90, 90}}, Qt::ShiftModifier);
    EXPECT_EQ(lines.Selected(), "ABD");
}

TEST(SelectTool, DragsHandlesPartsAndWholeObjects)
{
    Lines lines;
    // Takes A between its handles, so both ends move by the same (10, 5).
    lines.Drag({kA, {50, 25}});
    EXPECT_EQ(lines.Object(0).Points(), (std::vector<QPoint>{{30, 25}, {70, 25}}));
    lines.Drag({{70, 25}, {90, 30}}); // it is selected now, with a handle there
    EXPECT_EQ(lines.Object(0).Points(), (std::vector<QPoint>{{30, 25}, {90, 30}}));
    EXPECT_FALSE(lines.Object(0).isBeingEdited);
    EXPECT_GT(lines.modified, 0);

    TestSheet circles;
    circles.Use(M::TwoCircles1);
    // Two circles of radius 10, with their centres in points 0 and 2.
    for (QPointF click : {QPointF(30, 50), QPointF(40, 50), QPointF(100, 50), QPointF(110, 50)})
        circles.Click(click);
    circles.Use(M::Select);
    // Takes the top of the second circle. With Control only this part moves by (5, 5), and its
    // centre goes from (100, 50) to (105, 55).
    circles.Drag({{100, 40}, {105, 45}}, Qt::ControlModifier);
    EXPECT_EQ(circles.Object(0).Points()[0], QPoint(30, 50));
    EXPECT_EQ(circles.Object(0).Points()[2], QPoint(105, 55));

    TestSheet parallels;
    parallels.Use(M::Parallel2);
    for (QPointF click : {QPointF(20, 20), QPointF(80, 20), QPointF(20, 60), QPointF(80, 60)})
        parallels.Click(click);
    parallels.Use(M::Select);
    // The mouse moves by (20, 5), but the label offset keeps only the 20 along the lines. The
    // measured points stay where they are.
    parallels.Drag({{50, 40}, {70, 45}}); // the dimension line between them
    EXPECT_EQ(parallels.Object(0).labelOffsets[1], QPoint(20, 0));
    EXPECT_EQ(parallels.Object(0).Points()[0], QPoint(20, 20));
}

TEST(SelectTool, KeepsTheArrangementAtTheEdge)
{
    Lines lines;
    lines.doc.Selection().SelectAll();
    lines.tool->OnLButtonDown({kA, {}});
    // The mouse moves by -100, and the lines stop after -20.
    lines.tool->OnMouseMove({{-60, 20}, {}}, true); // 20 pixels are free on the left
    EXPECT_EQ(lines.Object(0).Points()[0], QPoint(0, 20));
    // The shift is counted from the press, not from the last move: 20 - 40 = -20 still leaves x at
    // 0, while y follows to 10.
    lines.tool->OnMouseMove({{20, 10}, {}}, true);
    EXPECT_EQ(lines.Object(0).Points()[0], QPoint(0, 10)) << "the mouse isn't back where it took the line";
    // The mouse is now (5, 30) from the press. D can go down only from 80 to 100, so all lines get
    // 20 instead of 30 and keep their distances.
    lines.tool->OnMouseMove({{45, 50}, {}}, true);
    lines.tool->OnLButtonUp({{45, 50}, {}});
    EXPECT_EQ(lines.Object(0).Points()[0], QPoint(25, 40));
    EXPECT_EQ(lines.Object(3).Points()[0], QPoint(25, 100));
}

TEST(SelectTool, UsesKeys)
{
    Lines lines;
    EXPECT_FALSE(lines.tool->OnKeyDown(Qt::Key_Left, {}, 1)) << "scrolls when nothing is selected";
    EXPECT_FALSE(lines.tool->OnKeyDown(Qt::Key_A, {}, 1));
    lines.Click(kA);
    // The last argument is the repeat count: three steps of one pixel take y from 20 to 23.
    EXPECT_TRUE(lines.tool->OnKeyDown(Qt::Key_Down, {}, 3));
    EXPECT_EQ(lines.Object(0).Points()[0], QPoint(20, 23));

    // The question is answered with no, so the first Delete removes nothing. With Shift the line
    // goes without a question, and the count of questions stays at 1.
    lines.answer = false;
    lines.tool->OnKeyDown(Qt::Key_Delete, {}, 1);
    EXPECT_EQ(lines.Order(), "ABCD");
    lines.tool->OnKeyDown(Qt::Key_Delete, Qt::ShiftModifier, 1);
    EXPECT_EQ(lines.Order(), "BCD");
    EXPECT_EQ(lines.questions, 1);
    lines.tool->OnKeyDown(Qt::Key_A, Qt::ControlModifier, 1);
    EXPECT_EQ(lines.Selected(), "BCD");
}

TEST(SelectTool, BearsChangesDuringADrag)
{
    const std::function<void(Lines&)> changes[] = {
        [](Lines& lines) { lines.tool->OnKeyDown(Qt::Key_Delete, {}, 1); },
        [](Lines& lines) { lines.doc.AddLayer(); },
        [](Lines& lines) { lines.doc.ClearLayers(); },
        [](Lines& lines) { lines.doc.CombineSelection(false); },
        [](Lines& lines) { lines.doc.Selection().Clear(); },
        [](Lines& lines) { lines.Use(M::Select); },
    };
    for (const auto& change : changes)
        for (QPointF start : {kC, QPointF(20, 40), QPointF(24, 54)}) { // a line, its handle, the label of the group
            Lines lines;
            // Used only before the change runs, since a change may remove the layer that holds the
            // group.
            MeasureGroup& group = *lines.doc.CurrentLayer()->Groups()[0];
            group.label = QStringLiteral("Cells");
            group.labelKeys = {"name"};
            lines.Click(kB);
            lines.tool->OnLButtonDown({start, {}});
            lines.tool->OnMouseMove({start + QPointF(5, 5), {}}, true);
            change(lines);
            // The tool still believes in its drag here. Moving, asking for a cursor and releasing
            // must each cope with objects, groups or layers that are gone.
            lines.tool->OnMouseMove({start + QPointF(10, 10), {}}, true);
            lines.tool->Cursor({start, {}});
            lines.tool->OnLButtonUp({start, {}});
            // Whatever is left in the document must not stay marked as being edited.
            for (const auto& layer : lines.doc.Layers())
                for (const auto& object : layer->GetObjects())
                    EXPECT_FALSE(object->isBeingEdited);
        }
}

// What is painted of a label can be taken with the mouse, and nothing else.
TEST(SelectTool, TakesLabelsWhereTheyAreDrawn)
{
    constexpr QRgb kLabel = qRgb(255, 0, 0);
    for (double zoom : {0.5, 1.0, 2.5})
        for (QPointF origin : {QPointF(0, 0), QPointF(13, -7)}) {
            SCOPED_TRACE(zoom);
            TestSheet sheet;
            sheet.doc.SetView(zoom, sheet.doc.LabelFont());
            sheet.Use(M::Select);
            Mobj& line = sheet.Line({20, 50}, {30, 50});
            // A green line keeps its own pixels out of the search for red ones.
            line.look.pen.color = qRgb(0, 255, 0);
            line.labelColor = kLabel;
            line.labelOffsets[0] = {10, 8};

            QImage canvas(500, 300, QImage::Format_RGB32);
            canvas.fill(Qt::white);
            QPainter painter(&canvas);
            ShapePainter shapes(painter, zoom, origin, false);
            sheet.doc.Draw(shapes, {0, 0, 200, 100});
            int painted = 0;
            for (int y = 0; y < canvas.height(); ++y)
                for (int x = 0; x < canvas.width(); ++x) {
                    if (canvas.pixel(x, y) != kLabel) continue;
                    ++painted;
                    // Goes from the middle of a canvas pixel back to the image. With zoom 2.5 and
                    // origin (13, -7), pixel (87, 142) becomes (29.8, 59.8).
                    const QPointF image = (QPointF(x + 0.5, y + 0.5) - origin) / zoom;
                    ASSERT_EQ(sheet.tool->Cursor({image, {}})->shape(), Qt::OpenHandCursor) << x << ", " << y;
                }
            // Without this the loop would also pass if no label was painted at all.
            EXPECT_GT(painted, 10);
            EXPECT_EQ(sheet.tool->Cursor({{100, 95}, {}})->shape(), Qt::ArrowCursor);
        }
}

TEST(SelectTool, KeepsDraggedLabelsOnTheImage)
{
    for (double zoom : {0.5, 1.0, 2.0}) {
        SCOPED_TRACE(zoom);
        TestSheet sheet;
        sheet.doc.SetView(zoom, sheet.doc.LabelFont());
        sheet.Use(M::Select);
        Mobj& line = sheet.Line({20, 50}, {30, 50});
        // Places the label anew on each call, since a drag changes its offset. The rectangle is in
        // zoomed pixels and has to be divided by the zoom.
        const auto label = [&] { return PlaceLabels(line, sheet.doc.LabelFont(), zoom, {})[0].rect; };
        const QPointF at = label().center() / zoom;
        sheet.Drag({at, at + QPointF(40, 20)});
        EXPECT_EQ(line.labelOffsets[0], QPoint(40, 20));
        EXPECT_EQ(line.Points()[0], QPoint(20, 50));
        // Takes the label where the first drag left it and pulls it far past the upper right
        // corner. It has to stop at the edges, x = 200 and y = 0.
        sheet.Drag({at + QPointF(40, 20), {1000, -1000}});
        EXPECT_NEAR(label().right() / zoom, 200, 1);
        EXPECT_NEAR(label().top() / zoom, 0, 1);
    }
}

TEST(SelectTool, FindsNoLabelsOfMembersThatTheirGroupHides)
{
    Lines lines;
    Mobj& member = lines.Object(1);
    member.look.labelItems = Bit(LabelItem::Length);
    // Taken from the member itself, so the place is known even when the group hides the label.
    const QPointF at = PlaceLabels(member, lines.doc.LabelFont(), 1, {})[0].rect.center();
    const auto drawn = [&lines] {
        QImage canvas(200, 100, QImage::Format_RGB32);
        canvas.fill(Qt::white);
        QPainter painter(&canvas);
        ShapePainter shapes(painter, 1, {}, false);
        lines.doc.Draw(shapes, canvas.rect());
        return canvas;
    };
    const QImage before = drawn();
    EXPECT_EQ(lines.tool->Cursor({at, {}})->shape(), Qt::OpenHandCursor);
    lines.doc.CurrentLayer()->Groups()[0]->showsMemberLabels = false;
    // Shows that the label had really been painted, so the arrow below isn't explained by an empty
    // spot.
    EXPECT_NE(drawn(), before);
    EXPECT_EQ(lines.tool->Cursor({at, {}})->shape(), Qt::ArrowCursor);
}

TEST(SelectTool, TakesTheLabelOfAGroup)
{
    Lines lines;
    MeasureGroup& group = *lines.doc.CurrentLayer()->Groups()[0];
    group.label = QStringLiteral("Cells");
    group.labelKeys = {"name"};
    group.labelOffset = {60, 0};
    const QPointF at = GroupLabelRect(group, lines.doc.LabelFont(), 1, {}).center();
    // The label is taken in its middle. Its offset grows from (60, 0) by (30, 5), the group gets
    // selected and its lines stay.
    lines.Drag({at, at + QPointF(30, 5)});
    EXPECT_EQ(lines.Selected(), "BC");
    EXPECT_EQ(group.labelOffset, QPoint(90, 5));
    EXPECT_EQ(lines.Object(1).Points()[0], QPoint(20, 40));
}
