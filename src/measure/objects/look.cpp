/*
 * Holds the factory look of each type of object and carries looks and options between memory and
 * the settings. The constructor fills the looks from kTypes; LoadMeasureSettings then lays the
 * stored values over them, and SaveMeasureSettings writes them back. Both walk the same pairs of
 * type and property through ForEachSetting, so the names they use agree. On the way a value passes
 * through ToSetting or FromSetting, which also turn colours round, since settings keep red in the
 * lowest byte.
 */
#include "measure/objects/look.h"

#include "base/profile.h"
#include "measure/objects/properties.h"
#include "platform/glossan/glossan.h"

#include <QFont>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

// The same section that the constants below name for themselves. It serves the keys that are put
// together at run time.
constexpr auto kSection = "layerdll"_L1;

// Red is in the lowest byte here, as in settings, so these need FromColorRef before they go into a
// look.
constexpr uint32_t kGray = 0xC0C0C0, kDefaultRed = 0xFF, kWhite = 0xFFFFFF;
constexpr int kDotted = 2;

using enum LabelItem;

// Rows are found by their type, so their order is free to be that of the lists. A colour such as
// 0xFF3E00 reads as blue 255, green 62, red 0. The second column begins the names of stored
// settings: changing it would lose what users have set.
constexpr LookTypeRow kTypes[] = {
    {LookType::Point, "POINT", "point", "ids_point", "", 0xFF3E00, Bit(Coordinates)},
    {LookType::Line, "LINE", "line", "ids_line", "", kDefaultRed, Bit(Length)},
    {LookType::Line3, "LINE3P", "line3p", "ids_line3p", "", kDefaultRed, Bit(Length)},
    {LookType::LineMulti, "LINEMULTI", "linemulti", "ids_line", "ids_multicon", 0x508000, Bit(SegmentLength)},
    {LookType::Parallel3, "PARALLEL3", "parallel3", "ids_line3", "", 0x8000FF, Bit(Distance)},
    {LookType::Parallel, "PARALLEL", "parallel2", "ids_line2", "", 0xC000FF, Bit(Distance)},
    {LookType::Parallel4, "PARALLEL4", "parallel4", "ids_line4", "", 0x800080, Bit(Distance)},
    {LookType::ParallelAny, "PARALLELANY", "parallelany", "ids_linea", "", 0x800080,
     Bit(SegmentDistance) | Bit(TotalDistance)},
    {LookType::Vertical, "VERTICAL", "vertical", "ids_vertical", "", 0x8000, Bit(Length)},
    {LookType::VerticalAny, "VERTICALANY", "verticalany", "ids_verany", "", 0x8000,
     Bit(Length) | Bit(SegmentDistance) | Bit(TotalDistance)},
    {LookType::Angle, "ANGLE", "angle3p", "ids_angle3p", "", 0xFFFF, Bit(Angle)},
    {LookType::Angle4, "ANGLE4P", "angle4p", "ids_angle4p", "", 0xFFFF, Bit(Angle)},
    {LookType::Rectangle, "RECTANGLE", "rect", "ids_rect", "", 0x805000, Bit(Area)},
    {LookType::Circle, "CIRCLE", "circle", "ids_circle", "", 0xC0C0, Bit(Diameter)},
    {LookType::Arc, "ARC", "arc", "ids_arc", "", 0xFFD2, Bit(Length)},
    {LookType::Annulus, "ANNULUS", "annulus", "ids_annulus", "", 0xC0C0, Bit(Diameter)},
    {LookType::TwoCircles, "TWOCIRCLE", "twocircle", "ids_twocircles", "", 0xC026, Bit(Distance)},
    {LookType::Ellipse, "ELLIPSE", "ellipse", "ids_ellipse", "", 0x42FF, Bit(Axes)},
    {LookType::Polygon, "POLY", "poly1", "ids_polygon", "ids_multicon", 0x508000, Bit(Area)},
    {LookType::Polygon2, "POLY2", "poly2", "ids_polygon", "ids_randomcon", 0x508000, Bit(Area)},
    {LookType::Curve1, "CURVE1", "curve1", "ids_curve", "ids_randomcon", 0x508000, Bit(Length)},
    {LookType::Curve2, "CURVE2", "curve2", "ids_curve", "ids_multicon", 0x508000, Bit(TotalLength)},
    {LookType::ScaleBar, "SCALEBAR", "", "ids_scalebar", "", kDefaultRed, 0},
    {LookType::Text, "TEXT", "", "ids_text", "", 0x800000, 0},
    {LookType::Arrow, "ARROW", "", "ids_arrow", "", kDefaultRed, Bit(Name)},
    {LookType::ProfileDegree, "PROFILEDEGREE", "profiledegree", "ids_pdegree", "", 0x605078, Bit(ProfileDegree)},
    {LookType::FlatnessRatio, "FLATNESSRATIO", "flatnessratio", "ids_fratio", "", 0x60C060, Bit(FlatnessRatio)},
    {LookType::Ncr, "NCR", "ncr", "ids_ncr", "", 0xFFFF80, Bit(Ncr)},
    {LookType::CircleHollowness, "CIRCLEHOLLOWNESS", "circlehollowness", "ids_chollowness", "", 0x6078FF,
     Bit(Hollowness)},
    {LookType::PolygonHollowness, "POLYHOLLOWNESS", "polyhollowness", "ids_phollowness", "", 0x5050C0, Bit(Hollowness)},
};

// ---- Settings of the whole program

constexpr IntSetting kFreehandSpacing{"layerdll", "POLY_Random_Connection", 4, 3, 10};
// The default of 0 is replaced on loading by the size that the constructor took from the menu
// font.
constexpr IntSetting kLabelSize{"layerdll", "Label_FontSize", 0, 4, 144};
constexpr IntSetting kLabelColor{"layerdll", "Label_Color", kDefaultRed};
constexpr BoolSetting kAutoName{"layerdll", "Auto_Name", true};
constexpr BoolSetting kHideMoving{"layerdll", "HideMoving", false};
constexpr IntSetting kCursor{"layerdll", "Cursor", 0, 0, 3};

constexpr BoolSetting kAllAngles{"layerdll", "ShowAllAngle", false};
constexpr BoolSetting kBarNoTicks{"layerdll", "SCALEBAR_nohstyle", false};  // older, in place of another
constexpr IntSetting kBarPenStyle{"layerdll", "SCALEBAR_logpen.lopnStyle"}; // never read: a bar is always solid

constexpr TextSetting kTextFace{"layerdll", "TEXT_logfont.lfFaceName"};
// The sign is dropped on reading, so 12 and -12 both mean 12 points.
constexpr IntSetting kTextHeight{"layerdll", "TEXT_logfont.lfHeight"}; // points, as a rule below 0
constexpr IntSetting kTextWeight{"layerdll", "TEXT_logfont.lfWeight", 400};
constexpr BoolSetting kTextItalic{"layerdll", "TEXT_logfont.lfItalic", false};
constexpr int kBold = 700;

// The place in this list is the slot, to which MobjKind::prefix refers. Loading and saving number
// their settings by it, so a new prefix belongs at the end; slot 0 stays empty and is never
// stored.
constexpr const char* kPrefixes[] = {"",   "Pt", "A",  "L",  "R",  "E",  "Py", "P",  "V", "C",
                                     "Ar", "An", "Tc", "Cv", "Pd", "Ch", "Ph", "Fr", "L", "P",
                                     "P",  "A",  "Cv", "Py", "L",  "P",  "V",  "Nc", "Nc"};
// The constructor copies the whole list into namePrefixes without looking at its length, so the
// two must be equally long.
static_assert(std::size(kPrefixes) == std::tuple_size_v<decltype(MeasureDefaults::namePrefixes)>);

// The factory sizes of labels and texts follow the font of the menus.
int MenuFontPoints()
{
    constexpr int kFallback = 9;
    // Without an application object there is no font to ask, and a font that is set in pixels
    // reports -1 points. Both end in the fallback.
    const int points = qGuiApp ? QGuiApplication::font().pointSize() : 0;
    return points > 0 ? points : kFallback;
}

// Works on a copy, so the constant keeps its own default. It is for defaults that are known only
// at run time.
IntSetting WithDefault(IntSetting setting, int defaultValue)
{
    setting.defaultValue = defaultValue;
    return setting;
}

// Two items were once stored by another number.
LabelItems ConvertLegacyMask(LookType type, LabelItems items)
{
    // The whole mask is compared, not single bits: a 4 stored for ParallelAny becomes
    // TotalDistance, while a 4 among other bits, or with another type, stays as it is.
    const bool isLengths = type == LookType::Curve2 || type == LookType::LineMulti;
    const bool isDistances = type == LookType::ParallelAny || type == LookType::VerticalAny;
    if (isLengths && items == 2) return Bit(TotalLength);
    if (isDistances && items == 4) return Bit(TotalDistance);
    return items;
}

// The present size goes in as the default, negated like a stored one, so a missing setting leaves
// it alone. A stored -12 gives 12 points, and -200 is held at 144.
void LoadFont(const Profile& profile, TextLook& text)
{
    text.face = profile.Get(kTextFace);
    text.size =
        std::clamp(std::abs(profile.Get(WithDefault(kTextHeight, -text.size))), TextLook::kMinSize, TextLook::kMaxSize);
    // Just this one weight reads as bold; any other, heavier ones included, gives normal text.
    text.bold = profile.Get(kTextWeight) == kBold;
    text.italic = profile.Get(kTextItalic);
}

void StoreFont(Profile& profile, const TextLook& text)
{
    profile.Set(kTextFace, text.face);
    profile.Set(kTextHeight, -text.size);
    profile.Set(kTextWeight, text.bold ? kBold : kTextWeight.defaultValue);
    profile.Set(kTextItalic, text.italic);
}

// All but fonts are numbers in settings.
int ToSetting(const SheetProperty& property, const QVariant& value)
{
    // A colour loses its alpha here, and FromSetting gives it back as opaque. A boolean becomes 0
    // or 1.
    return property.editor == PropertyEditor::Color ? int(ToColorRef(value.toUInt())) : value.toInt();
}

QVariant FromSetting(const SheetProperty& property, const LookTypeRow& type, int stored, int defaultValue)
{
    switch (property.editor) {
    case PropertyEditor::Color:
        return FromColorRef(uint32_t(stored));
    case PropertyEditor::Boolean:
        return stored != 0;
    case PropertyEditor::Labels:
        // Old numbers are converted before the mask is cut down to what the kind offers, because
        // the cut goes by today's numbers.
        return QVariant::fromValue(
            MaskPropertyFlagsForKind(ConvertLegacyMask(type.type, uint32_t(stored)), type.Kind().shapeKind));
    default:
        // With a range of 0 to 3, a stored 7 becomes 3 under both Clamp and Maximum, but -1
        // becomes 0 under Clamp and 3 under Maximum. Default goes back to the value held before
        // loading, and what has no such rule becomes 0.
        if (stored >= property.min && stored <= property.max) return stored;
        if (property.outOfRange == SheetProperty::Clamp) return std::clamp(stored, property.min, property.max);
        if (property.outOfRange == SheetProperty::Maximum)
            return stored < 0 ? property.max : std::clamp(stored, property.min, property.max);
        return property.outOfRange == SheetProperty::Default ? defaultValue : 0;
    }
}

// What is kept of each type in settings of its own.
void ForEachSetting(const std::function<void(const LookTypeRow&, const SheetProperty&, const QString& name)>& visit)
{
    // A name is the row's prefix, an underscore and the property's own part, so those of LINE
    // begin with "LINE_". Properties without a setting name are passed over and therefore neither
    // loaded nor saved.
    for (const LookTypeRow& type : kTypes)
        for (const SheetProperty& property : SheetProperties())
            if (property.IsOf(type.type) && property.setting)
                visit(type, property, QLatin1String(type.setting) + u'_' + QLatin1String(property.setting));
}

} // namespace

// Orange, with red 255, green 128 and blue 0, becomes 0x0080FF. Alpha is dropped.
uint32_t ToColorRef(QRgb color)
{
    return uint32_t(qRed(color)) | uint32_t(qGreen(color)) << 8 | uint32_t(qBlue(color)) << 16;
}

// The way back from ToColorRef. The result is always opaque, so an opaque colour survives the
// round trip unchanged.
QRgb FromColorRef(uint32_t color)
{
    return qRgb(int(color & 0xFF), int(color >> 8 & 0xFF), int(color >> 16 & 0xFF));
}

std::span<const LookTypeRow> LookTypeRows()
{
    return kTypes;
}

const LookTypeRow* FindLookType(MeasureMode mode)
{
    // Several modes may share one look, so the search goes from the mode to its kind and from
    // there to the row.
    const auto type = std::ranges::find(kTypes, KindOf(mode).look, &LookTypeRow::type);
    return type == std::end(kTypes) ? nullptr : type;
}

QString LookTypeRow::Name() const
{
    const QString name = glossan_string(nameKey);
    // Only the first character is tested, so a row without a variant needs an empty string here,
    // not null.
    return *variantKey ? u"%1 (%2)"_s.arg(name, glossan_string(variantKey)) : name;
}

const MobjKind& LookTypeRow::Kind() const
{
    // The result isn't compared with the end, so each row of kTypes needs at least one kind that
    // has its look.
    return *std::ranges::find(MobjKinds(), type, &MobjKind::look);
}

MeasureDefaults::MeasureDefaults()
{
    // A type without a row keeps the plain ObjectLook.
    for (const LookTypeRow& type : kTypes) {
        ObjectLook& look = Of(type.type);
        look.pen.color = FromColorRef(type.color);
        look.labelItems = type.items;
        if (kWithAuxiliaryLines & Types({type.type})) {
            look.auxiliaryLines = true;
            look.auxiliaryPen = {kDotted, 0, look.pen.color};
        }
        // Sets the colour only: filled stays off, and gray is what appears once the user turns it
        // on.
        if (kFillable & Types({type.type})) look.fill = FromColorRef(kGray);
    }
    Of(LookType::Point).size = 8;
    Of(LookType::Circle).diameter = true;
    Of(LookType::Curve1).connectionPoints = Of(LookType::Curve2).connectionPoints = true;
    // Multiplied before it is divided, since 125 / 100 alone would be 1 in whole numbers: a menu
    // font of 9 points gives 1125 / 100, that is 11.
    labelSize = MenuFontPoints() * 125 / 100;
    // A menu font of 9 points is 12 pixels high at 96 to the inch, which makes a text of 24
    // points.
    text.size = 2 * qRound(MenuFontPoints() * 96.0 / 72); // as many points as twice its pixels
    text.color = scaleBar.textColor = labelColor = FromColorRef(kDefaultRed);
    scaleBar.background = FromColorRef(kWhite);
    std::ranges::transform(kPrefixes, namePrefixes.begin(), [](const char* prefix) { return QLatin1String(prefix); });
}

void MeasureDefaults::LoadMeasureSettings(const Profile& profile)
{
    // Has to come before the loop, whose properties take what the looks hold at that moment as
    // their defaults.
    if (profile.Get(kBarNoTicks)) scaleBar.ticks = 0;
    ForEachSetting([&](const LookTypeRow& type, const SheetProperty& property, const QString& name) {
        // Fetched anew for each property and put back after it, so every property builds on what
        // those before it have set.
        Appearance appearance = AppearanceOf(*this, type.type);
        if (property.editor == PropertyEditor::Font) {
            LoadFont(profile, appearance.text);
        } else {
            // The default is brought into the form of a setting first, so that a missing value
            // goes through FromSetting just like a stored one.
            const int defaultValue = ToSetting(property, property.Get(appearance));
            const int stored = profile.GetProfileInt(kSection, name, defaultValue);
            property.Set(appearance, FromSetting(property, type, stored, defaultValue));
        }
        SetAppearance(*this, type.type, appearance);
    });
    freehandSpacing = profile.Get(kFreehandSpacing);
    // Relies on labelSize still holding its default, which is then the fallback for a missing
    // setting.
    labelSize = profile.Get(WithDefault(kLabelSize, labelSize));
    labelColor = FromColorRef(uint32_t(profile.Get(kLabelColor)));
    autoName = profile.Get(kAutoName);
    showsAllAngles = profile.Get(kAllAngles);
    hideMoving = profile.Get(kHideMoving);
    cursor = profile.Get(kCursor);
    LoadObjectNamePrefixes(profile);
}

void MeasureDefaults::LoadObjectNamePrefixes(const Profile& profile)
{
    for (size_t i = 1; i < namePrefixes.size(); ++i) {
        const QString prefix = profile.GetProfileString(kSection, u"NamePrefix%1"_s.arg(i));
        // An empty or missing prefix, or one of more than 8 characters, leaves the one that is
        // already there.
        if (!prefix.isEmpty() && prefix.size() <= kMaxNamePrefixLength) namePrefixes[i] = prefix;
    }
}

void MeasureDefaults::SaveMeasureSettings(Profile& profile) const
{
    ForEachSetting([&](const LookTypeRow& type, const SheetProperty& property, const QString& name) {
        const Appearance appearance = AppearanceOf(*this, type.type);
        if (property.editor == PropertyEditor::Font)
            StoreFont(profile, appearance.text);
        else
            profile.WriteProfileInt(kSection, name, ToSetting(property, property.Get(appearance)));
    });
    profile.Set(kBarPenStyle, Of(LookType::ScaleBar).pen.style);
    profile.Set(kFreehandSpacing, freehandSpacing);
    profile.Set(kLabelSize, labelSize);
    profile.Set(kLabelColor, int(ToColorRef(labelColor)));
    profile.Set(kAutoName, autoName);
    profile.Set(kAllAngles, showsAllAngles);
    profile.Set(kHideMoving, hideMoving);
    profile.Set(kCursor, cursor);
    for (size_t i = 1; i < namePrefixes.size(); ++i) {
        const QString name = u"NamePrefix%1"_s.arg(i);
        // A factory prefix isn't stored, and an older entry for it is removed, so that the next
        // loading keeps what the constructor sets.
        if (namePrefixes[i] == QLatin1String(kPrefixes[i]))
            profile.Remove(kSection, name);
        else
            profile.WriteProfileString(kSection, name, namePrefixes[i]);
    }
}
