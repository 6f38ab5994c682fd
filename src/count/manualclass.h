#pragma once

#include "count/presetrecords.h"
#include "view/zoom.h"

#include <QFont>

class QPainter;

// What the user counts by hand: classes of marks, how they are drawn, and their presets.

enum class ManualMarkShape : uint8_t { Square, Circle, Triangle0, Triangle1, Triangle2, Triangle3, Diamond };

// A mark outside the cropped image. It isn't counted, and comes back when the crop is undone.
struct CroppedMark {
    size_t index; // among all marks of its class
    QPointF mark;
    bool operator==(const CroppedMark&) const = default;
};

struct CountManualClass {
    QString name;
    QRgb color = 0;
    uint8_t size = 3; // 1 to 7
    ManualMarkShape shape = ManualMarkShape::Square;
    // In the order of their numbers: the centres of the pixels that were clicked. They aren't rounded when the image is
    // resized, so that undoing it brings each one back.
    std::vector<QPointF> marks{};
    std::vector<CroppedMark> cropped{};
    bool operator==(const CountManualClass&) const = default;
};
using CountManualClasses = std::vector<CountManualClass>;

QColor DefaultClassColor(size_t index);
QString ShownName(const CountManualClass& markClass);
size_t TotalMarks(const CountManualClasses& classes);
void MoveMarks(CountManualClass& markClass, const QTransform& moved, QSize image); // image: its size afterwards
void ClearMarks(CountManualClass& markClass);

struct MarkStyle {
    bool showSequence = false;
    QFont::Weight weight = QFont::Normal;
    int percent = 100; // of the sizes
};
QPoint MarkCentre(QPointF mark, const ViewMap& map);
void DrawShape(QPainter& painter, ManualMarkShape shape, QPoint centre, int radius, const QColor& color);
void DrawMarks(QPainter& painter, const CountManualClasses& classes, const ViewMap& map, const MarkStyle& style);

// The data of a preset: classes without their marks.
struct CountManualSaveV2 {
    CountManualClasses classes;
    QByteArray ToBytes() const;
    static CountManualSaveV2 FromBytes(const QByteArray& bytes);
};
extern const CountPresetKind kManualPresets;
