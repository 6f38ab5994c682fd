#pragma once

#include "measure/objects/look.h"

#include <QStringList>
#include <QVariant>
#include <initializer_list>
#include <span>

class Mobj;

// What a user can set about the look of objects. The one table of it makes the pane of the selected objects, the page
// of the looks that new ones get, and the settings in which those are kept. A new property is a row.

// All that properties are of.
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
    None, // only to read
    Number,
    Switch,
    Color,
    LineStyle,
    Arrow,
    Head, // an arrow that always has one
    Choice,
    Labels,
    Font,
    OneLine, // of text
    Dialog,  // opened by a click
};

using LookTypes = uint32_t; // a bit for each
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

struct Property {
    const char* key;      // "ids_" key of its name
    const char* addition; // behind the name
    const char* setting;  // behind that of the type; null: types have none
    LookTypes types;      // that have it
    PropertyEditor editor;

    struct Access {
        QVariant (*get)(const Appearance& from);
        void (*set)(Appearance& to, const QVariant& value);
    } access;

    int min = 0, max = 0;                                  // of numbers, and of what is chosen from a list
    enum { Nearest, Standard, Zero } impossible = Nearest; // what a setting beyond them becomes
    std::initializer_list<const char*> choices{};          // "ids_" keys

    bool IsOf(LookType type) const { return types & Types({type}); }
    QString Name() const;
    QVariant Get(const Appearance& from) const { return access.get(from); }
    void Set(Appearance& to, const QVariant& value) const { access.set(to, value); }
};
std::span<const Property> Properties(); // in the order in which they are shown
