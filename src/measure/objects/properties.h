#pragma once

#include "measure/objects/look.h"

#include <QStringList>
#include <QVariant>
#include <initializer_list>
#include <span>

class Mobj;

// What a user can set about the look of objects. The one table of it makes the property pane, the page
// of the looks that new ones get, and the settings in which those are kept. A new property is a row.

// Everything that properties are read from and written to.
struct Appearance {
    ObjectLook look;
    TextLook text;    // of a text
    ScaleBarLook bar; // of a scale bar
    QRgb labelColor = 0;
    bool operator==(const Appearance&) const = default;
};

Appearance AppearanceOf(const Mobj& object);
void SetAppearance(Mobj& object, const Appearance& appearance);
Appearance AppearanceOf(const MeasureDefaults& defaults, LookType type);
void SetAppearance(MeasureDefaults& defaults, LookType type, const Appearance& appearance);

enum class PropertyEditor {
    None, // read-only
    Number,
    Boolean,
    Color,
    LineStyle,
    Arrow,
    ArrowHead, // of an arrow that always has one
    Choice,
    Labels,
    Font,
    TextLine,
    Dialog, // opened by a click
};

using LookTypes = uint64_t; // a bit for each
constexpr LookTypes Types(std::initializer_list<LookType> types)
{
    LookTypes bits = 0;
    for (LookType type : types)
        bits |= LookTypes(1) << int(type);
    return bits;
}
constexpr LookTypes kFillable = Types({LookType::Annulus, LookType::TwoCircles, LookType::Rectangle, LookType::Ellipse,
                                       LookType::Circle, LookType::Polygon, LookType::Text});
constexpr LookTypes kWithAuxiliaryLines =
    Types({LookType::Parallel, LookType::Parallel4, LookType::ParallelAny, LookType::Vertical, LookType::VerticalAny});

struct SheetProperty {
    const char* key;     // "ids_" key of its name
    const char* suffix;  // of the name
    const char* setting; // its name after the type's prefix; null: types have no default for it
    LookTypes types;     // that have it
    PropertyEditor editor;

    struct Access {
        QVariant (*get)(const Appearance& from);
        void (*set)(Appearance& to, const QVariant& value);
    } access;

    int min = 0, max = 0; // of numbers, and of what is chosen from a list
    // What a stored value outside the range becomes: the nearest bound, the default, 0, or the maximum also when
    // negative.
    enum { Clamp, Default, Zero, Maximum } outOfRange = Clamp;
    std::initializer_list<const char*> choices{}; // "ids_" keys; none: quarter turns

    bool IsOf(LookType type) const { return types & Types({type}); }
    QString GetPropertyItemName() const;
    QStringList Options() const; // of a choice
    QVariant Get(const Appearance& from) const { return access.get(from); }
    void Set(Appearance& to, const QVariant& value) const { access.set(to, value); }
};
std::span<const SheetProperty> SheetProperties(); // in the order in which they are shown

void ApplySheetProperty(Mobj& object, const SheetProperty& property, const QVariant& value);
