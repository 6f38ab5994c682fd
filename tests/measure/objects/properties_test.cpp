/*
 * Checks properties and measured results by sending them through real objects. A property is
 * changed in an Appearance, handed to the object with SetAppearance and read back with
 * AppearanceOf. The result tests draw objects on a Desk from given clicks, let FillSheet work out
 * the rows and compare their text with expected values.
 */
#include "measure/objects/properties.h"

#include "measure/objects/objectsheet.h"
#include "objecttest.h"

#include <QFont>

using namespace Qt::StringLiterals;
using M = MeasureMode;

TEST(Properties, ChangeTheObjectsThatHaveThem)
{
    Desk desk;
    // Picks the value to try: a flag is turned over, and a number becomes its max, or its min if
    // it stands at max already, so the test really changes something. Colours, labels and fonts
    // get fixed values.
    const auto other = [](const SheetProperty& property, const QVariant& value) -> QVariant {
        switch (property.editor) {
        case PropertyEditor::Boolean:
            return !value.toBool();
        case PropertyEditor::Color:
            return qRgb(1, 2, 3);
        case PropertyEditor::Labels:
            return QVariant::fromValue(Bit(LabelItem::Name));
        case PropertyEditor::Font:
            return QFont(u"Serif"_s, 31, QFont::Bold, true);
        default:
            return value == property.max ? property.min : property.max;
        }
    };
    for (const MobjKind& kind : MobjKinds()) {
        if (kind.objectClass == ObjectClass::None) continue;
        const auto object = MakeMobj(desk.scene, kind.mode);
        for (const SheetProperty& property : SheetProperties()) {
            if (!property.IsOf(kind.look)) continue;
            SCOPED_TRACE(qPrintable(u"%1 of %2"_s.arg(property.GetPropertyItemName()).arg(int(kind.mode))));
            Appearance appearance = AppearanceOf(*object);
            const QVariant wanted = other(property, property.Get(appearance));
            property.Set(appearance, wanted);
            // The change goes into the object and is read from a fresh Appearance, so a property
            // that the object drops shows up here.
            SetAppearance(*object, appearance);
            EXPECT_EQ(property.Get(AppearanceOf(*object)), wanted);
            EXPECT_FALSE(property.GetPropertyItemName().isEmpty());
        }
    }
}

TEST(Properties, ShowWhatIsMeasured)
{
    Desk desk;
    // The numbers can be checked by hand. The three clicks of the first hollow circle give radius
    // 10 and those of the second radius 20, so the hollowness is 314.16 / 1256.64, or 25 percent.
    const struct {
        M mode;
        std::vector<QPoint> clicks;
        const char16_t* text;
    } rows[] = {
        {M::Point, {{7, 8}}, u"Position=(7, 8)"},
        {M::Rectangle2, {{10, 10}, {30, 20}}, u"Width=20|Height=10|Perimeter=60.00|Area=200.00"},
        {M::Line,
         {{10, 10}, {10, 30}},
         u"First point=(10, 10)|Second point=(10, 30)|Length=20.00|Slope=n/a|Angle=90.00"},
        {M::Vertical4,
         {{10, 10}, {20, 20}, {10, 20}, {15, 15}},
         u"Length=14.14, 7.07|Foot=(15.00, 15.00)|Angle=135.00, 45.00|Slope=-1.00, 1.00"},
        {M::CircleHollowness,
         {{0, 10}, {10, 0}, {20, 10}, {50, 20}, {70, 0}, {90, 20}},
         u"Diameter.1=20.00|Diameter.2=40.00|Radius.1=10.00|Radius.2=20.00|Area.1=314.16|Area.2=1256.64|"
         u"Hollowness=25.00"},
        {M::Polygon,
         {{0, 0}, {10, 0}, {10, 10}, {0, 10}},
         u"Corners=4|Perimeter=40.00|Area=100.00|Mean edge length=10.00|Standard deviation=0.00|"
         u"Edge lengths=10.00;10.00;10.00;10.00|Mean angle=90.00|Standard deviation=0.00|"
         u"Angle=90.00;90.00;90.00;90.00"},
        {M::Arrow, {{0, 0}, {10, 0}}, u""},
    };
    for (const auto& row : rows) {
        QStringList lines;
        // Rows with several numbers keep them in parts, joined here with semicolons, while single
        // values stand in text.
        for (const SheetResultRow& line : FillSheet(*desk.Draw(row.mode, row.clicks)).results)
            lines << line.name + u'=' + line.text + QStringList(line.parts.begin(), line.parts.end()).join(u';');
        EXPECT_EQ(lines.join(u'|'), row.text);
    }
}

TEST(Properties, ShowAnglesInAllUnitsForThoseWhoWantIt)
{
    Desk desk;
    // The right angle then takes three rows: 1.57 in radians, 90.00 in degrees and 0.50 as a
    // multiple of pi.
    desk.settings.defaults.showsAllAngles = true;
    const auto lines = FillSheet(*desk.Draw(M::Angle3, {{10, 0}, {0, 0}, {0, 10}})).results;
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[0].text, u"1.57");
    EXPECT_EQ(lines[1].text, u"90.00");
    EXPECT_EQ(lines[2].text, u"0.50");
}
