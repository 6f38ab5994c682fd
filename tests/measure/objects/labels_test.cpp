#include "measure/objects/labels.h"

#include "objecttest.h"

namespace {

QString TextsOf(const Mobj& object)
{
    QStringList texts;
    for (const PlacedLabel& label : PlaceLabels(object, QFont(), 1, {}))
        texts << label.text;
    return texts.join(u'|');
}

} // namespace

TEST(Labels, SayWhatTheUserHasChosen)
{
    Desk desk;
    const LabelItems name = Bit(LabelItem::Name), area = Bit(LabelItem::Area), length = Bit(LabelItem::Length);
    const struct {
        const char* what;
        MeasureMode mode;
        LabelItems items;
        const char16_t* text;
    } rows[] = {
        {"a value alone", MeasureMode::Line, length, u"50.00px"},
        {"with a name", MeasureMode::Line, name | length, u"L1=50.00px"},
        {"a name alone", MeasureMode::Line, name, u"L1"},
        {"nothing", MeasureMode::Line, 0, u""},
        {"several have captions", MeasureMode::Rectangle2, name | area | Bit(LabelItem::Perimeter),
         u"R1\nArea: 1200.00px²\nPerimeter: 140.00px"},
        {"two values in one item", MeasureMode::Rectangle2, Bit(LabelItem::WidthHeight),
         u"Width: 30.00px\nHeight: 40.00px"},
        {"half axes count twice", MeasureMode::Ellipse2, Bit(LabelItem::Axes), u"30.00, 40.00px"},
        {"not of this kind", MeasureMode::Line, area, u""},
        {"an arrow has no name of its own accord", MeasureMode::Arrow, name, u""},
        {"nor has a text", MeasureMode::Text, name, u""},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto object = desk.Draw(row.mode, {{10, 10}, {40, 50}});
        object->look.labelItems = row.items;
        object->number = 1;
        EXPECT_EQ(TextsOf(*object), row.text);
    }
    const auto point = desk.Draw(MeasureMode::Point, {{10, 20}});
    EXPECT_EQ(TextsOf(*point), u"(10.00, 20.00)px");
    desk.Calibrate(2);
    EXPECT_EQ(TextsOf(*point), u"(5.00, 10.00)µm");
}

TEST(Labels, HideWithTheirObject)
{
    Desk desk;
    const auto line = desk.Draw(MeasureMode::Line, {{10, 10}, {40, 50}});
    EXPECT_TRUE(IsLabelShown(*line));
    line->isBeingEdited = true;
    EXPECT_TRUE(IsLabelShown(*line));
    desk.settings.defaults.hideMoving = true;
    EXPECT_FALSE(IsLabelShown(*line));
}

TEST(Labels, StandBesideTheirAnchorAtEveryZoom)
{
    Desk desk;
    const auto box = desk.Draw(MeasureMode::Rectangle2, {{40, 50}, {10, 20}});
    box->labelOffsets[0] = {5, -5};
    const PlacedLabel above = PlaceLabels(*box, QFont(), 3, {100, 200})[0];
    EXPECT_EQ(above.rect.bottomLeft(), QPointF(145, 245));
    box->look.labelItems = Bit(LabelItem::WidthHeight);
    EXPECT_EQ(PlaceLabels(*box, QFont(), 3, {})[0].rect.height(), 2 * above.rect.height()); // two lines
    const auto line = desk.Draw(MeasureMode::Line, {{10, 20}, {40, 50}});
    const PlacedLabel beside = PlaceLabels(*line, QFont(), 2, {})[0];
    EXPECT_EQ(beside.rect.left(), 58);
    EXPECT_DOUBLE_EQ(beside.rect.center().y(), 70);
}

TEST(Labels, StandAboveAHorizontalLineAndBesideOthers)
{
    Desk desk;
    const LabelSpot flat = desk.Draw(MeasureMode::HorizontalLine, {{10, 50}, {90, 50}})->GetLabels().at(0);
    EXPECT_EQ(flat.place, LabelSpot::Above);
    EXPECT_EQ(desk.Draw(MeasureMode::Line, {{10, 50}, {90, 55}})->GetLabels().at(0).place, LabelSpot::Beside);
}
