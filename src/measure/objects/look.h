#pragma once

#include "measure/objects/kinds.h"
#include "measure/objects/labelitems.h"

#include <QColor>
#include <array>

class Profile;

// How objects look. New ones get the look that the user has set for their type.

struct ObjectPen {
    int style = 0; // 0 solid, 1 dash, 2 dot, 3 dash-dot, 4 dash-dot-dot
    int width = 0; // image pixels; 0 and 1: the thinnest line
    QRgb color = 0;
    bool operator==(const ObjectPen&) const = default;
};

// Colours in files and settings have red in the lowest byte.
uint32_t ToColorRef(QRgb color);
QRgb FromColorRef(uint32_t color);

// Everything about an object that isn't its shape. Each kind uses what it has.
struct ObjectLook {
    ObjectPen pen;
    bool auxiliaryLines = false; // extensions, centre and dimension lines, with a pen of their own
    ObjectPen auxiliaryPen;
    bool filled = false;
    QRgb fill = 0;
    bool frame = false; // around a text
    LabelItems labelItems = 0;
    int labelPosition = 0; // 1: at the first point, where there is a choice
    int arrow1 = 0;        // at the first point: 0 none, 1 open, 2 filled, 3 bar, 4 and 5 with a bar
    int arrow2 = 0;
    int size = 0;                  // of a point's cross
    bool marker = false;           // of an angle
    bool cross = false;            // in the middle
    bool diameter = false;         // of a circle
    bool midpoint = false;         // of a line
    bool guides = false;           // lines at the ends of a line, while it is drawn
    bool connectionPoints = false; // marks every point
    bool cumulative = false;       // distances count from the first line
    bool operator==(const ObjectLook&) const = default;
};

struct TextLook {
    static constexpr int kMinSize = 4, kMaxSize = 144;
    QString face; // empty: the program's own
    int size = 0; // points
    bool bold = false;
    bool italic = false;
    QRgb color = 0;
    int alignment = 1; // 0 left, 1 centre, 2 right
    bool operator==(const TextLook&) const = default;
};

struct ScaleBarLook {
    int widthPercent = 100; // of the default width, which follows the height of the image
    int sizePercent = 100;  // of the text, likewise
    QRgb textColor = 0;
    QRgb background = 0;
    bool transparent = true;
    bool showsCalibration = false; // its name, below the bar
    int ticks = 1;                 // 0 none, 1 full, 2 half
    int weight = 0;                // 0 normal, 1 bold, 2 heavy
    int rotation = 0;              // quarter turns clockwise
    bool operator==(const ScaleBarLook&) const = default;
};

// A type of object that has a look of its own, with its factory defaults.
struct LookTypeRow {
    LookType type;
    const char* setting;    // prefix of its settings' names
    const char* labelList;  // names the calculations in its labels, in definition files; empty: they show none
    const char* nameKey;    // "ids_" key
    const char* variantKey; // stands in brackets behind it; empty: none
    uint32_t color;
    LabelItems items;

    QString Name() const;
    const MobjKind& Kind() const; // the first of those with this look; they share label items and prefix
};
std::span<const LookTypeRow> LookTypeRows();       // in the order in which they are listed
const LookTypeRow* FindLookType(MeasureMode mode); // null: it draws nothing by itself

// The looks and options that the user has set. A plain value: dialogs work on a copy.
struct MeasureDefaults {
    static constexpr int kMaxNamePrefixLength = 8;
    MeasureDefaults(); // the factory defaults

    void LoadMeasureSettings(const Profile& profile); // a missing value keeps its default
    void LoadObjectNamePrefixes(const Profile& profile);
    void SaveMeasureSettings(Profile& profile) const;

    ObjectLook& Of(LookType type) { return looks[size_t(type)]; }
    const ObjectLook& Of(LookType type) const { return looks[size_t(type)]; }

    const QString& GetObjectNamePrefix(int slot) const { return namePrefixes[size_t(slot)]; }

    std::array<ObjectLook, size_t(LookType::Count)> looks;
    TextLook text;
    ScaleBarLook scaleBar;
    int freehandSpacing = 4; // image pixels between the points of a freehand line
    int labelSize = 0;       // points
    QRgb labelColor = 0;
    bool autoName = true;                 // objects without a name get one from a prefix and a number
    bool showsAllAngles = false;          // in every unit, where there is room for it
    bool hideMoving = false;              // hides the labels of what is being moved
    int cursor = 0;                       // of the drawing tools: 0 cross, 1 thin cross, 2 dot, 3 none
    std::array<QString, 29> namePrefixes; // by MobjKind::prefix
};
