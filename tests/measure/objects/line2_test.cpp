#include "measure/objects/labels.h"
#include "measure/objects/shapepainter.h"
#include "objecttest.h"

#include <numbers>
#include <random>

using std::numbers::pi;
using M = MeasureMode;

namespace {

const LabelItems kSegments = Bit(LabelItem::SegmentDistance);

QPointF WayOf(const Mobj& object, size_t line)
{
    return object.Points()[2 * line + 1] - object.Points()[2 * line];
}

// By how many pixels an end of one of its lines lies beside where it should, as seen from the longest line.
double SkewOf(const Mobj& object)
{
    const size_t lines = object.Points().size() / 2;
    size_t longest = 0;
    for (size_t i = 1; i < lines; ++i)
        if (PointDistance({}, WayOf(object, i)) > PointDistance({}, WayOf(object, longest))) longest = i;
    const QPointF along = WayOf(object, longest);
    double skew = 0;
    for (size_t i = 0; i < lines; ++i) {
        QPointF way = WayOf(object, i);
        if (object.GetMeasureMode() == M::Vertical4 && i != longest) way = {-way.y(), way.x()};
        skew = std::max(skew, PointLineDistance(way, {}, along));
    }
    return skew;
}

QStringList LineTextsOf(const Mobj& object)
{
    QStringList texts;
    for (const PlacedLabel& label : PlaceLabels(object, QFont(), 1, {}))
        texts << label.text;
    return texts;
}

} // namespace

TEST(Line2, MeasuresBetweenLines)
{
    Desk desk;
    const MeasuredValues parallel = desk.Draw(M::Parallel2, {{0, 0}, {100, 0}, {0, 30}, {100, 50}})->GetValues();
    EXPECT_EQ(parallel.distance, 30);
    EXPECT_EQ(parallel.length, 100);
    EXPECT_EQ(parallel.secondLength, 100);
    EXPECT_EQ(parallel.meanSegment, 100);
    EXPECT_FALSE(desk.Draw(M::Parallel2, {{0, 0}, {0, 0}, {0, 30}, {100, 30}})->GetValues().distance);

    const MeasuredValues square = desk.Draw(M::Vertical4, {{0, 0}, {10, 10}, {0, 10}, {5, 5}})->GetValues();
    EXPECT_DOUBLE_EQ(*square.angle, 0.75 * pi);
    EXPECT_DOUBLE_EQ(*square.secondAngle, 0.25 * pi);
    EXPECT_FALSE(square.distance);

    // Between the middles of its pairs, whichever way each line was drawn.
    const std::vector<QPoint> lines{{10, 10}, {90, 10}, {90, 20}, {10, 20}, {20, 60}, {80, 60}, {20, 80}, {80, 80}};
    const MeasuredValues pairs = desk.Draw(M::Parallel4, lines)->GetValues();
    EXPECT_EQ(pairs.distance, 55);
    EXPECT_EQ(pairs.points, (std::vector<QPointF>{{10, 15}, {90, 15}, {20, 70}, {80, 70}}));

    const auto degree = desk.Draw(M::ProfileDegree, {{0, 0}, {50, 0}, {0, 10}, {0, 50}});
    EXPECT_EQ(LineTextsOf(*degree), QStringList(QStringLiteral("20.00%")));
    const auto ratio = desk.Draw(M::FlatnessRatio, {{0, 0}, {50, 0}, {0, 10}, {0, 50}});
    EXPECT_EQ(LineTextsOf(*ratio), QStringList(QStringLiteral("1.25")));
}

TEST(Line2, MeasuresFromALineToPoints)
{
    Desk desk;
    desk.Calibrate(2);
    EXPECT_EQ(desk.Draw(M::Parallel3, {{10, 10}, {10, 50}, {40, 90}})->GetValues().distance, 15);

    const std::vector<QPoint> clicks{{10, 10}, {90, 10}, {30, 20}, {50, 50}, {120, 40}};
    const auto parallels = desk.Draw(M::ParallelAny, clicks);
    EXPECT_EQ(parallels->GetValues().segments, (std::vector<double>{5, 15, 5})); // each from the one before
    parallels->look.cumulative = true;
    EXPECT_EQ(parallels->GetValues().segments, (std::vector<double>{5, 20, 15}));
    EXPECT_EQ(parallels->GetValues().distance, 15);

    const auto squares = desk.Draw(M::VerticalAny, clicks);
    EXPECT_EQ(squares->GetValues().segments, (std::vector<double>{5, 20, 15}));
    EXPECT_EQ(squares->GetValues().distance, 40);
    EXPECT_EQ(squares->GetValues().length, 40);
    const auto one = desk.Draw(M::VerticalAny, {{10, 10}, {90, 10}, {30, 20}});
    one->look.labelItems |= Bit(LabelItem::MeanDistance);
    EXPECT_EQ(LineTextsOf(*one), (QStringList{QStringLiteral("Length: 40.00µm"), QStringLiteral("5.00µm")}));

    auto tooFew = MakeMobj(desk.scene, M::VerticalAny);
    tooFew->Begin({10, 10});
    tooFew->AddPoint({50, 10}, {});
    EXPECT_EQ(tooFew->RemoveLastPoint(), Mobj::DrawingEnd::TooFew);
}

TEST(Line2, KeepsParallelAndSquareThroughEveryChange)
{
    Desk desk;
    std::mt19937 random(7);
    const auto anywhere = [&] { return QPoint(int(random() % 201), int(random() % 101)); };
    const auto anyWay = [&] { return anywhere() - QPoint(100, 50); };
    const QTransform quarterTurn = QTransform::fromTranslate(100, 50).rotate(90).translate(-100, -50);
    const std::function<void(Mobj&, int)> changes[] = {
        [&](Mobj& object, int point) { object.DragHandle(point, anywhere(), {}); },
        [&](Mobj& object, int point) { object.DragHandle(point, anywhere(), Qt::ControlModifier); },
        [&](Mobj& object, int) { object.MoveBy(anyWay()); },
        [&](Mobj& object, int point) { object.MovePart(point / 2, anyWay()); },
        [&](Mobj& object, int point) { object.SetPointFromSheet(point, anywhere()); },
        [&](Mobj& object, int) { object.Transform(quarterTurn); },
    };
    for (M mode : {M::Parallel2, M::Vertical4, M::Parallel4})
        for (int round = 0; round < 300; ++round) {
            std::vector<QPoint> clicks(size_t(KindOf(mode).points));
            std::ranges::generate(clicks, anywhere);
            const auto object = desk.Draw(mode, clicks);
            ASSERT_LT(SkewOf(*object), 1.5) << "drawn " << int(mode) << " " << round;
            for (size_t i = 0; i < 2 * std::size(changes); ++i) {
                const int point = int(random() % clicks.size());
                object->StoreReferenceLine();
                for (int step = 0; step < 3; ++step)
                    changes[i % std::size(changes)](*object, point);
                ASSERT_LT(SkewOf(*object), 1.5) << "changed " << int(mode) << " " << round << " " << i;
            }
            const auto copy = FromRecord(RecordOf(*object), desk.scene);
            copy->DragHandle(0, anywhere(), {});
            ASSERT_LT(SkewOf(*copy), 3) << "read " << int(mode) << " " << round;
        }
}

TEST(Line2, TurnsWithCtrlAndSlidesWithout)
{
    Desk desk;
    const std::vector<QPoint> lines{{20, 20}, {60, 20}, {30, 50}, {50, 50}};
    const auto parallel = desk.Draw(M::Parallel2, lines);
    EXPECT_TRUE(parallel->DragHandle(1, {90, 70}, {}));
    EXPECT_EQ(parallel->Points()[1], QPoint(90, 20));

    parallel->StoreReferenceLine();
    EXPECT_TRUE(parallel->DragHandle(1, {70, 70}, Qt::ControlModifier));
    EXPECT_TRUE(parallel->DragHandle(1, {20, 60}, Qt::ControlModifier)); // upright: nothing gets shorter on the way
    EXPECT_EQ(parallel->Points(), (std::vector<QPoint>{{20, 20}, {20, 60}, {30, 50}, {30, 70}}));

    const auto atEdge = desk.Draw(M::Parallel2, {{20, 20}, {60, 20}, {30, 50}, {130, 50}});
    atEdge->StoreReferenceLine();
    EXPECT_TRUE(atEdge->DragHandle(1, {20, 60}, Qt::ControlModifier));
    EXPECT_EQ(atEdge->Points().back(), QPoint(30, 100)); // no further than the image

    // Their first line is free; the keys keep it level or upright.
    const auto any = desk.Draw(M::VerticalAny, {{20, 20}, {60, 40}, {30, 50}}, {});
    EXPECT_TRUE(any->DragHandle(1, {80, 90}, Qt::ControlModifier));
    EXPECT_EQ(any->Points()[1], QPoint(80, 20));
    EXPECT_TRUE(any->DragHandle(0, {50, 90}, Qt::ShiftModifier));
    EXPECT_EQ(any->Points()[0], QPoint(80, 90));
}

TEST(Line2, HasItsFootOnTheLine)
{
    Desk desk;
    const struct {
        const char* what;
        std::vector<QPoint> clicks;
        QPointF foot;
    } rows[] = {
        {"cut, not rounded", {{0, 0}, {10, 3}, {4, 9}}, {6, 1}},
        {"exact on a level line", {{0, 10}, {49, 10}, {1, 50}}, {1, 10}},
        {"exact on an upright line", {{10, 0}, {10, 49}, {50, 1}}, {10, 1}},
        {"beyond its end", {{10, 10}, {40, 10}, {90, 30}}, {90, 10}},
    };
    for (const auto& row : rows) {
        const auto object = desk.Draw(M::Vertical3, row.clicks);
        EXPECT_EQ(object->GetHandles().back().place, row.foot) << row.what;
        EXPECT_EQ(object->GetValues().start, row.foot) << row.what;
    }

    const auto object = desk.Draw(M::Vertical3, {{10, 10}, {70, 40}, {20, 50}});
    const double length = *object->GetValues().length;
    EXPECT_TRUE(object->DragHandle(3, {66, 38}, {}));  // the perpendicular slides along
    EXPECT_FALSE(object->DragHandle(3, {10, 10}, {})); // but not off the image
    EXPECT_EQ(object->GetValues().length, length);
    EXPECT_EQ(object->GetHandles().back().place, QPointF(66, 38));
    const auto copy = FromRecord(RecordOf(*object), desk.scene);
    EXPECT_EQ(copy->GetValues().length, length);
    copy->Transform(QTransform().rotate(90));
    EXPECT_EQ(copy->GetValues().length, length);
    EXPECT_TRUE(object->MovePart(0, {0, 20}));
    EXPECT_LT(*object->GetValues().length, length);
}

TEST(Line2, MovesItsPartsAlone)
{
    Desk desk;
    const std::vector<QPoint> lines{{10, 10}, {90, 10}, {10, 20}, {90, 20}, {10, 60}, {90, 60}, {10, 80}, {90, 80}};
    const struct {
        QPointF at;
        std::vector<int> moving; // points
    } rows[] = {{{50, 20}, {2, 3}}, {{50, 15}, {0, 1, 2, 3}}, {{50, 70}, {4, 5, 6, 7}}, {{50, 40}, {}}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.at.y());
        const auto object = desk.Draw(M::Parallel4, lines);
        const int part = object->HitTestPart(row.at);
        EXPECT_EQ(object->HitTest(row.at), part >= 0);
        if (part >= 0) object->MovePart(part, {5, 3});
        std::vector<QPoint> expected = lines;
        for (int point : row.moving)
            expected[size_t(point)] += QPoint(5, 3);
        EXPECT_EQ(object->Points(), expected);
    }
}

TEST(Line2, LabelsStandWhereItMeasures)
{
    Desk desk;
    const auto square = desk.Draw(M::Vertical4, {{20, 20}, {80, 20}, {90, 10}, {90, 60}});
    square->number = 1;
    square->look.labelItems |= Bit(LabelItem::Name);
    square->labelOffsets[1] = {7, 5};
    const auto labels = PlaceLabels(*square, QFont(), 2, {});
    ASSERT_EQ(labels.size(), 2u);
    EXPECT_EQ(labels[0].text, u"V1=60.00px");
    EXPECT_EQ(labels[0].rect.bottomLeft(), QPointF(40, 40));
    EXPECT_EQ(labels[1].text, u"50.00px");
    EXPECT_EQ(labels[1].rect.bottomLeft(), QPointF(194, 30));
    square->look.labelItems = Bit(LabelItem::Name);
    EXPECT_EQ(LineTextsOf(*square), QStringList(QStringLiteral("V1")));

    const auto any = desk.Draw(M::ParallelAny, {{10, 10}, {90, 10}, {30, 20}, {50, 50}});
    any->look.labelItems = kSegments;
    EXPECT_EQ(PlaceLabels(*any, QFont(), 1, {})[1].rect.left(), 50);
    EXPECT_EQ(LineTextsOf(*any), (QStringList{QStringLiteral("10.00px"), QStringLiteral("30.00px")}));
}

TEST(Line2, DimensionLineMovesAlongItsSide)
{
    Desk desk;
    const std::vector<QPoint> lines{{20, 20}, {80, 20}, {20, 60}, {80, 60}};
    const auto parallel = desk.Draw(M::Parallel2, lines);
    const int part = parallel->HitTestPart({50, 40});
    EXPECT_TRUE(parallel->MovesAlone(part));
    EXPECT_TRUE(parallel->MovePart(part, {30, 25}));
    EXPECT_FALSE(parallel->MovePart(part, {200, 0})); // off the image
    EXPECT_EQ(parallel->labelOffsets[1], QPoint(30, 0));
    EXPECT_FALSE(parallel->HitTest({50, 40}));
    EXPECT_TRUE(parallel->HitTest({80, 40}));
    EXPECT_EQ(PlaceLabels(*parallel, QFont(), 1, {})[0].rect.left(), 80);
    EXPECT_EQ(parallel->Points(), lines);
    parallel->look.auxiliaryLines = false; // what isn't shown can't be caught
    EXPECT_FALSE(parallel->HitTest({80, 40}));
}

TEST(Line2, ContinuesLinesToWhereItMeasures)
{
    Desk desk;
    const struct {
        const char* what;
        M mode;
        std::vector<QPoint> clicks;
        QPoint at;
        bool isDrawn;
    } rows[] = {
        {"to a crossing beyond both", M::Vertical4, {{20, 20}, {60, 20}, {90, 40}, {90, 80}}, {75, 20}, true},
        {"and from the other line", M::Vertical4, {{20, 20}, {60, 20}, {90, 40}, {90, 80}}, {90, 30}, true},
        {"not inside both", M::Vertical4, {{20, 20}, {60, 20}, {40, 10}, {40, 80}}, {75, 20}, false},
        {"to a foot", M::Vertical3, {{20, 20}, {60, 20}, {90, 40}}, {75, 20}, true},
        {"a parallel through the point", M::Vertical3, {{20, 20}, {60, 20}, {90, 40}}, {75, 40}, true},
        {"to a lone parallel's distance", M::Parallel3, {{20, 20}, {60, 20}, {90, 40}}, {75, 20}, true},
        {"to the end of a distance", M::Parallel2, {{20, 20}, {60, 20}, {80, 60}, {120, 60}}, {60, 60}, true},
        {"from the parallel before", M::ParallelAny, {{20, 20}, {60, 20}, {40, 40}, {90, 60}}, {75, 40}, true},
        {"from the first line", M::VerticalAny, {{20, 20}, {60, 20}, {40, 40}, {90, 60}}, {75, 20}, true},
    };
    for (const auto& row : rows) {
        const auto object = desk.Draw(row.mode, row.clicks);
        object->look.auxiliaryPen.style = 0;
        QImage image(200, 100, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter canvas(&image);
        ShapePainter painter(canvas, 1, {}, false);
        object->Draw(painter);
        int ink = 0; // of a dotted line, some of the pixels around
        for (int i = -3; i <= 3; ++i)
            ink += image.pixelColor(row.at + QPoint(i, 0)) != Qt::white;
        EXPECT_EQ(ink > 0, row.isDrawn) << row.what;
        EXPECT_TRUE(Contains(object->Extent(), row.at) || !row.isDrawn) << row.what;
    }
}

TEST(Line2, ReadsOldRecords)
{
    Desk desk;
    const ObjectPen pen{1, 2, qRgb(3, 4, 5)};
    for (int version : {1, 2, 3, 4, 17, 18}) {
        SCOPED_TRACE(version);
        OldRecord old(version, 9, {}, {});
        old.Add({1, 4, 20, 20, 80, 20, 90, 10, 90, 60}); // two lines at a right angle
        if (version >= 2) old.Add({0, 0, 0, 0, 0, 0, 0, 0, 0, pen.style, pen.width, 0, 0x050403});
        if (version >= 4) old.Add({7, 8});
        if (version >= 18) old.Add({0});
        const auto object = FromRecord(old.Finish(), desk.scene, version);
        EXPECT_EQ(object->GetMeasureMode(), M::Vertical4);
        EXPECT_EQ(object->GetValues().secondLength, 50);
        EXPECT_EQ(object->look.auxiliaryLines, version < 2);
        EXPECT_EQ(object->look.auxiliaryPen,
                  version < 2 ? desk.settings.defaults.Of(LookType::Parallel).auxiliaryPen : pen);
        EXPECT_EQ(object->labelOffsets[1], version < 4 ? QPoint() : QPoint(7, 8));
    }
}

TEST(Line2, HasItsRecordLayout)
{
    Desk desk;
    const auto object = desk.Draw(M::ParallelAny, {{10, 11}, {12, 13}, {14, 15}});
    object->look.auxiliaryPen = {2, 3, qRgb(4, 5, 6)};
    object->labelOffsets[1] = {7, 8};
    object->look.cumulative = true;
    ByteWriter blob;
    object->SaveRecord(blob, {1, 1});
    ByteReader record(blob.Bytes());
    EXPECT_EQ(record.Read<int32_t>(), 211 + 108 + 24);
    EXPECT_EQ(record.Read<int32_t>(), 25);
    record.Seek(211);
    EXPECT_EQ(record.Read<int32_t>(), 6);
    EXPECT_EQ(record.Read<int32_t>(), 0);
    record.Skip(64);
    for (int expected : {1, 2, 3, 0, 0x060504, 7, 8, 3, 9, 10, 11, 12, 13, 14, 1})
        EXPECT_EQ(record.Read<int32_t>(), expected);
    EXPECT_EQ(record.Left(), 0u);

    const QByteArray foot = RecordOf(*desk.Draw(M::Vertical3, {{0, 0}, {10, 3}, {4, 9}}));
    ByteReader vertical(foot);
    vertical.Seek(211 + 4);
    for (int expected : {4, 0, 0, 10, 3, 4, 9, 6, 1})
        EXPECT_EQ(vertical.Read<int32_t>(), expected);
}
