/*
 * Checks that objects survive being written as binary records and that damaged or old records are
 * handled. Objects come from a Desk, RecordOf turns them into bytes and FromRecord makes objects
 * of them again, with a version number for older layouts. One test pins the byte layout, others
 * build old records field by field with OldRecord. The last ones change bytes and accept two
 * outcomes: a Failure, or an object that can be drawn, hit, moved and saved.
 */
#include "measure/objects/labels.h"
#include "measure/objects/scalebar.h"
#include "measure/objects/shapepainter.h"
#include "measure/objects/text.h"
#include "objecttest.h"

#include <random>

namespace {

// The kinds that can be drawn, each with an object.
std::vector<std::unique_ptr<Mobj>> OneOfEach(Desk& desk)
{
    std::vector<std::unique_ptr<Mobj>> objects;
    for (const MobjKind& kind : MobjKinds()) {
        // Kinds without a class or a shape can't be drawn, so they are left out.
        if (kind.objectClass == ObjectClass::None || kind.shapeKind == ShapeKind::None) continue;
        std::vector<QPoint> clicks{{30, 20}, {70, 60}, {80, 30}, {52, 66}, {24, 38}, {52, 9}, {73, 17}, {32, 58}};
        // A kind with a fixed number of points gets just that many clicks, while one whose count
        // isn't positive keeps all eight.
        if (kind.points > 0) clicks.resize(size_t(kind.points));
        objects.push_back(desk.Draw(kind.mode, clicks, {}, {{40, 30}, {50, 30}, {45, 40}}));
    }
    return objects;
}

// Everything that a record holds is set to something unusual first.
void Dress(Mobj& object)
{
    object.look.pen = {2, 30, qRgb(1, 2, 3)};
    object.look.filled = true;
    object.look.fill = qRgb(4, 5, 6);
    // MaskOf depends on the shape kind, so each object gets label items that suit it.
    object.look.labelItems = MaskOf(object.GetShapeKind());
    object.look.labelPosition = 1;
    object.name = QStringLiteral("Zelle µ");
    object.labelColor = qRgb(7, 8, 9);
    object.labelOffsets[0] = {-3, 4};
    object.labelKeys = {"{1234}", "second"};
}

} // namespace

TEST(ObjectRecord, ComesBackAsItWas)
{
    Desk desk;
    for (const auto& object : OneOfEach(desk)) {
        SCOPED_TRACE(int(object->GetMeasureMode()));
        Dress(*object);
        const QByteArray record = RecordOf(*object);
        const auto copy = FromRecord(record, desk.scene);
        EXPECT_EQ(copy->GetMeasureMode(), object->GetMeasureMode());
        EXPECT_EQ(copy->Points(), object->Points());
        EXPECT_EQ(copy->name, object->name);
        EXPECT_EQ(copy->labelKeys, object->labelKeys);
        EXPECT_TRUE(copy->finished);
        // Comparing the bytes of both records also covers the fields that have no check of their
        // own above, such as the pen, the fill and the label offsets. Hex text makes a difference
        // readable.
        EXPECT_EQ(RecordOf(*copy).toHex(' '), record.toHex(' '));
    }
}

TEST(ObjectRecord, HasItsLayout)
{
    Desk desk;
    const auto point = desk.Draw(MeasureMode::Point, {{15, 25}});
    Dress(*point);
    ByteWriter blob;
    // The second argument is an origin that is taken off the coordinates: the point (15, 25) is
    // stored as (5, 20).
    point->SaveRecord(blob, {10, 5});
    ByteReader record(blob.Bytes());
    // The first number is the length of the whole record: 211 bytes of common fields, 7 for each
    // of the two label keys (six characters and one more byte) and 4 for the arms at the end.
    // Colours are stored with red in the lowest byte, so qRgb(1, 2, 3) reads as 0x030201.
    for (int expected : {211 + 7 + 7 + 4, 0, 5, 20, 5, 20, 0, 2, 30, 0, 0x030201, 1, 0, 0x060504, 0})
        EXPECT_EQ(record.Read<int32_t>(), expected);
    EXPECT_EQ(record.Read<uint8_t>(), 0);
    EXPECT_EQ(record.Read<int32_t>(), -3);
    EXPECT_EQ(record.Read<int32_t>(), 4);
    // The name takes a fixed 64 units of 16 bits, thus 128 bytes, however short it is. The fields
    // after it stand at fixed places because of this.
    EXPECT_EQ(record.TakeText16(64), point->name);
    EXPECT_EQ(record.Read<uint8_t>(), 1);
    EXPECT_EQ(record.Read<uint64_t>(), 0x802u); // name and coordinates
    // The number of label keys comes before the keys themselves, which are skipped here by their
    // known lengths.
    EXPECT_EQ(record.Read<uint8_t>(), 2);
    record.Skip(7 + 7);
    EXPECT_EQ(record.Read<uint32_t>(), 0x090807u);
    EXPECT_EQ(record.Read<int32_t>(), 8); // its arms
    // Nothing may be left over, so a field added at the end of the record fails this test too.
    EXPECT_EQ(record.Left(), 0u);
}

TEST(ObjectRecord, ReadsAllVersions)
{
    Desk desk;
    const LabelItems area = Bit(LabelItem::Area), perimeter = Bit(LabelItem::Perimeter);
    // Fields came and went between versions, so the record is put together by the same conditions
    // that a reader has to follow. A version 3 record has the extra pair {1, 2}, one of version 10
    // the block of four numbers, and one of version 16 the cross.
    for (int version = 1; version <= 20; ++version) {
        SCOPED_TRACE(version);
        OldRecord old(version, 3, {70, 60}, {30, 20});
        old.Add({0}); // a rectangle
        if (version < 4) old.Add({1, 2});
        old.Add({0, 0}); // arrows
        if (version >= 4 && version < 15) old.Add({1, 2, 3, 4});
        if (version > 15) old.Add({4}); // a cross
        const auto rect = FromRecord(old.Finish(), desk.scene, version);
        EXPECT_EQ(rect->GetMeasureMode(), MeasureMode::Rectangle2);
        // The corners come back in the order in which they were given, not sorted into top left
        // and bottom right.
        EXPECT_EQ(rect->Points(), (std::vector<QPoint>{{70, 60}, {30, 20}}));
        EXPECT_EQ(rect->look.pen, (ObjectPen{0, 3, qRgb(0x11, 0x22, 0x33)}));
        // The default record holds different label items before and after version 15, and what a
        // version can't hold falls back: no name before 4, no label keys before 20.
        EXPECT_EQ(rect->look.labelItems, version < 15 ? area : perimeter);
        EXPECT_EQ(rect->name, version < 4 ? u"" : u"Cell");
        EXPECT_EQ(rect->look.labelPosition, version >= 11);
        EXPECT_EQ(rect->look.cross, version > 15);
        EXPECT_EQ(rect->labelKeys.size(), size_t(version >= 20));
        // The label colour comes from the settings of the desk in each of these versions.
        EXPECT_EQ(rect->labelColor, desk.settings.defaults.labelColor);
    }
}

TEST(ObjectRecord, ReadsOldTexts)
{
    Desk desk;
    OldRecord old(2, 7, {10, 10}, {90, 40});
    // The font height is negative here and is read as size 12, and the weight 700 is read as bold.
    old.Add({-12, 0, 0, 0, 700});
    old.bytes.AppendZeros(8);
    old.bytes.AppendText8(QStringLiteral("Arial"), 32);
    old.Add({0x0000FF, 2, 4});
    // Four bytes, as announced by the last number above, with the closing zero counted. Byte 0x80
    // has to be decoded by the old Windows code page, since in Latin-1 it would be a control
    // character.
    for (int byte : {0x35, 0x20, 0x80, 0}) // the euro sign of those days
        old.bytes.Write(uint8_t(byte));
    const auto object = FromRecord(old.Finish(), desk.scene, 2);
    const Text& text = dynamic_cast<Text&>(*object);
    EXPECT_EQ(text.GetText(), u"5 €");
    EXPECT_EQ(text.textLook, (TextLook{QStringLiteral("Arial"), 12, true, false, qRgb(255, 0, 0), 2}));
}

TEST(ObjectRecord, TurnsOldScaleBarSizesIntoPercent)
{
    Desk desk;
    // Set before the record is read, so the expected size of 100 percent and width of 30 belong to
    // an image of 2000 by 1280.
    desk.scene.image = QRect(0, 0, 2000, 1280);
    OldRecord old(7, 15, {500, 500}, {500, 500});
    old.Add({20, 0xFF, 0xFFFFFF});
    old.bytes.Write(1e-4);
    old.Add({0, 0x29, 3});
    const auto object = FromRecord(old.Finish(), desk.scene, 7);
    const Scalebar& bar = dynamic_cast<Scalebar&>(*object);
    EXPECT_EQ(bar.bar.sizePercent, 100);
    EXPECT_EQ(bar.look.pen.width, 30);
    EXPECT_EQ(bar.bar.rotation, 3);
    EXPECT_EQ(bar.bar.weight, 2);
    EXPECT_EQ(bar.bar.ticks, 2);
    EXPECT_TRUE(bar.bar.transparent);
}

TEST(ObjectRecord, RefusesWhatIsOdd)
{
    Desk desk;
    const QByteArray whole = RecordOf(*desk.Draw(MeasureMode::Line3, {{10, 10}, {50, 10}, {30, 40}}));
    // Makes a copy of the good record with one 32-bit number replaced at a byte offset. Offset 0
    // holds the length, 4 the kind and 8 the first coordinate.
    const auto with = [&](size_t place, int32_t number) {
        ByteWriter record;
        record.Append({reinterpret_cast<const uint8_t*>(whole.constData()), size_t(whole.size())});
        record.Patch(place, number);
        return record.Bytes();
    };
    // The common fields take 211 bytes when there are no label keys, as in HasItsLayout, so the
    // subtype is the first field after them.
    constexpr size_t kSubtype = 211;
    const struct {
        const char* what;
        QByteArray record;
    } rows[] = {
        {"cut off", whole.chopped(1)},
        {"longer than the file", with(0, int32_t(whole.size()) + 1)},
        {"shorter than its frame", with(0, 3)},
        {"longer than its fields", with(0, int32_t(whole.size()) - 1)},
        {"no such kind", with(4, 24)},
        {"an arrow is no kind of its own", with(4, 18)},
        {"a negative kind", with(4, -1)},
        {"no such subtype", with(kSubtype, 10)},
        {"a place beyond any image", with(8, INT32_MIN)},
    };
    for (const auto& row : rows)
        EXPECT_EQ(FailureKeyOf([&] { FromRecord(row.record, desk.scene); }), "ids_errordata") << row.what;
    // The untouched record still loads, which shows that the refusals above come from the one
    // changed number.
    EXPECT_EQ(FromRecord(whole, desk.scene)->Points().size(), 3u);

    auto text = desk.Draw<Text>(MeasureMode::Text, {{10, 10}, {90, 40}});
    // SetText gets more than a text may hold, and what comes back has exactly the greatest length
    // allowed.
    text->SetText(QString(9000, u'x'));
    const auto copy = FromRecord(RecordOf(*text), desk.scene); // what can be entered can be read
    EXPECT_EQ(dynamic_cast<Text&>(*copy).GetText().size(), Text::kMaxTextLength);
}

// Whatever stands in a record, it is refused or makes an object that can be used.
TEST(ObjectRecord, BearsAnyBytes)
{
    Desk desk;
    desk.Calibrate(1);
    QImage canvas(200, 100, QImage::Format_RGB32);
    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(1);
    int read = 0;
    for (const auto& object : OneOfEach(desk)) {
        const QByteArray record = RecordOf(*object);
        for (int round = 0; round < 400; ++round) {
            QByteArray damaged = record;
            for (int i = 0; i < 3; ++i)
                damaged[qsizetype(random() % size_t(damaged.size()))] = char(random());
            try {
                // Versions from 1 to 22 are tried on the same bytes, so fields are also read at
                // places where another layout puts them.
                const auto copy = FromRecord(damaged, desk.scene, 1 + int(random() % 22));
                ++read;
                // An object that loads is put to use at once. A Failure ends the round quietly,
                // but any other exception leaves the loop and fails the test.
                QPainter painter(&canvas);
                ShapePainter shapes(painter, 2, {}, false);
                copy->Draw(shapes);
                DrawLabels(shapes, *copy, QFont(), true);
                copy->HitTest({50, 50});
                copy->MoveBy({5, 5});
                RecordOf(*copy);
            } catch (const Failure&) {
            }
        }
    }
    // Without this the test would also pass if almost every record were refused and hardly an
    // object had been drawn or moved.
    EXPECT_GT(read, 500);
}

// Whatever count a file gives, an object that loads has the points that its kind works with.
TEST(ObjectRecord, RefusesCountsThatItsKindCannotHave)
{
    using M = MeasureMode;
    const std::vector<QPoint> clicks{{10, 10}, {60, 20}, {50, 70}, {20, 60}, {15, 30}, {90, 40}, {95, 80}, {70, 90}};
    Desk desk;
    // The count is the number of points that the record is expected to hold. The polygon has no
    // fixed number and gets five clicks.
    for (const auto& [mode, count] : {std::pair(M::Parallel2, 4),
                                      {M::Parallel4, 8},
                                      {M::Vertical4, 4},
                                      {M::TwoCircles3, 6},
                                      {M::Polygon, 5},
                                      {M::Ellipse5, 5}}) {
        SCOPED_TRACE(int(mode));
        const QByteArray record = RecordOf(*desk.Draw(mode, {clicks.begin(), clicks.begin() + count}));
        const auto bytesOf = [](int32_t number) { return QByteArray(reinterpret_cast<char*>(&number), 4); };
        int refused = 0;
        // The test doesn't know where the count is stored, so it tries each place where its four
        // bytes occur. Some of these can be other fields with the same value, which is why an
        // object that loads is accepted too, as long as it has enough points.
        for (qsizetype at = 0; (at = record.indexOf(bytesOf(count), at)) >= 0; ++at)
            for (int wrong : {0, 1, count - 1}) {
                try {
                    const auto object = FromRecord(QByteArray(record).replace(at, 4, bytesOf(wrong)), desk.scene);
                    // Kinds without a fixed count may state zero or less, so at least one point is
                    // asked for in any case.
                    EXPECT_GE(int(object->Points().size()), std::max(1, object->Kind().points)) << wrong;
                } catch (const Failure&) {
                    ++refused;
                }
            }
        // At least one place must have been the real count and led to a refusal.
        EXPECT_GT(refused, 0);
    }
}
