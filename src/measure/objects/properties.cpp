/*
 * Describes each editable property of the sheet as a row of one table and moves values between
 * objects, defaults and the sheet. An Appearance is the common form: AppearanceOf() collects one
 * from an object or from the defaults, a row's accessors read or change a member of it, and
 * SetAppearance() stores it again. Rows therefore never touch an object directly, and the same
 * table serves existing objects and defaults for new ones. A scale bar needs care, as its width
 * lives in the pen of its look but is edited as part of the bar.
 */
#include "measure/objects/properties.h"

#include "measure/objects/scalebar.h"
#include "measure/objects/text.h"
#include "platform/glossan/glossan.h"

#include <QFont>

using T = LookType;
using enum PropertyEditor;

namespace {

// Follows member pointers one step at a time: with look, pen and width it returns
// whole.look.pen.width. The result is a reference, const if the whole is, so one function serves
// reading and writing.
template <auto First, auto... Rest> auto& Member(auto& whole)
{
    if constexpr (sizeof...(Rest) == 0)
        return whole.*First;
    else
        return Member<Rest...>(whole.*First);
}

// A member of an appearance, or of one of its parts.
template <auto... Path>
constexpr SheetProperty::Access kAt{[](const Appearance& from) { return QVariant::fromValue(Member<Path...>(from)); },
                                    [](Appearance& to, const QVariant& value) {
                                        auto& member = Member<Path...>(to);
                                        // The variant is converted to the member's own type; if Qt
                                        // can't convert it, the member gets that type's default
                                        // value.
                                        member = value.value<std::remove_reference_t<decltype(member)>>();
                                    }};

// These shorten the paths in the table by supplying their first steps: kPen with width means look,
// pen, width.
template <auto... Path> constexpr SheetProperty::Access kLook = kAt<&Appearance::look, Path...>;
template <auto Part> constexpr SheetProperty::Access kPen = kLook<&ObjectLook::pen, Part>;
template <auto Part> constexpr SheetProperty::Access kAuxiliaryPen = kLook<&ObjectLook::auxiliaryPen, Part>;
template <auto Part> constexpr SheetProperty::Access kBar = kAt<&Appearance::bar, Part>;

constexpr SheetProperty::Access kFont{[](const Appearance& from) {
                                          QFont font;
                                          // An empty face stands for the application's font, which
                                          // a new QFont already has.
                                          if (!from.text.face.isEmpty()) font.setFamily(from.text.face);
                                          font.setPointSize(from.text.size);
                                          font.setBold(from.text.bold);
                                          font.setItalic(from.text.italic);
                                          return QVariant(font);
                                      },
                                      [](Appearance& to, const QVariant& value) {
                                          const auto font = value.value<QFont>();
                                          // The application's own family is stored as empty again,
                                          // so the text keeps following that font instead of being
                                          // tied to its present name.
                                          const bool isOwn = font.family() == QFont().family();
                                          to.text.face = isOwn ? QString() : font.family();
                                          to.text.size =
                                              std::clamp(font.pointSize(), TextLook::kMinSize, TextLook::kMaxSize);
                                          // Family, size, bold and italic are all that is kept;
                                          // other attributes of the chosen font, such as
                                          // underline, are lost.
                                          to.text.bold = font.bold();
                                          to.text.italic = font.italic();
                                      }};

// One setting for both ends.
constexpr SheetProperty::Access kBothArrows{
    [](const Appearance& from) { return QVariant(from.look.arrow2); },
    [](Appearance& to, const QVariant& value) { to.look.arrow1 = to.look.arrow2 = value.toInt(); }};

// These sets are formed by exclusion, so a look type added later gets their properties unless it
// is taken out here.
constexpr LookTypes kAll = ~Types({T::None});
constexpr LookTypes kLabelled = kAll & ~Types({T::Arrow, T::ScaleBar, T::Text});
constexpr LookTypes kStyled = kAll & ~Types({T::Point, T::Arrow, T::ScaleBar});
constexpr LookTypes kWide = kStyled | Types({T::Arrow});

// A row joins a text key and suffix, a name, the types that have the property, an editor, the
// accessors and, where needed, a range. Rows may share a name if their types differ: "color" leads
// to the text's colour for Text and to the bar's for ScaleBar. A Line has an arrow row for each
// end, while Line3 and Angle4 set both ends through one. For a Choice, the upper limit is the last
// index, so a list of texts needs one more entry than that number.
constexpr SheetProperty kProperties[] = {
    {"ids_labeltype", "", "labelMix", kLabelled, Labels, kLook<&ObjectLook::labelItems>},
    {"ids_llcolor", "", nullptr, kLabelled, Color, kAt<&Appearance::labelColor>},
    {"ids_labelpos",
     "",
     "labelpos",
     Types({T::Line, T::Circle, T::Curve2, T::LineMulti}),
     Choice,
     kLook<&ObjectLook::labelPosition>,
     0,
     1,
     SheetProperty::Zero,
     {"ids_default", "ids_sheet7"}},

    {"ids_lframe", "", "bPen", Types({T::Text}), Boolean, kLook<&ObjectLook::frame>},
    {"ids_lsize", "", "len", Types({T::Point}), Number, kLook<&ObjectLook::size>, 2, 16},
    {"ids_linewidth", "", "logpen.lopnWidth.x", kWide, Number, kPen<&ObjectPen::width>, 0, 8, SheetProperty::Zero},
    {"ids_linewidth", "(%)", "logpen.lopnWidth.x.Percent", Types({T::ScaleBar}), Number,
     kBar<&ScaleBarLook::widthPercent>, 25, 400, SheetProperty::Default},
    {"ids_linecolor", "", "logpen.lopnColor", kAll, Color, kPen<&ObjectPen::color>},
    {"ids_linestyle", "", "logpen.lopnStyle", kStyled, LineStyle, kPen<&ObjectPen::style>, 0, 4,
     SheetProperty::Default},
    {"ids_fill", "", "bBrush", kFillable, Boolean, kLook<&ObjectLook::filled>},
    {"ids_fillcolor", "", "logbrush.lbColor", kFillable, Color, kLook<&ObjectLook::fill>},

    {"ids_arrow", "1", "arrow1", Types({T::Line}), Arrow, kLook<&ObjectLook::arrow1>, 0, 5},
    {"ids_arrow", "2", "arrow2", Types({T::Line}), Arrow, kLook<&ObjectLook::arrow2>, 0, 5},
    {"ids_arrow", "", "arrow", Types({T::Line3, T::Angle4}), Arrow, kBothArrows, 0, 2},
    {"ids_arrow", "", "arrow", Types({T::Arrow}), ArrowHead, kLook<&ObjectLook::arrow2>, 0, 1},
    {"ids_showmp", "", "midpoint", Types({T::Line}), Boolean, kLook<&ObjectLook::midpoint>},
    {"ids_mline", "", "auxiliary", Types({T::Line}), Boolean, kLook<&ObjectLook::guides>},
    {"ids_mline", "", "blogpenx", kWithAuxiliaryLines, Boolean, kLook<&ObjectLook::auxiliaryLines>},
    {"ids_mlinewidth", "", "logpenx.lopnWidth.x", kWithAuxiliaryLines, Number, kAuxiliaryPen<&ObjectPen::width>, 0, 8,
     SheetProperty::Zero},
    {"ids_mlinecolor", "", "logpenx.lopnColor", kWithAuxiliaryLines, Color, kAuxiliaryPen<&ObjectPen::color>},
    {"ids_mlinestyle", "", "logpenx.lopnStyle", kWithAuxiliaryLines, LineStyle, kAuxiliaryPen<&ObjectPen::style>, 0, 4,
     SheetProperty::Default},
    {"ids_acum", "", "cumulative", Types({T::ParallelAny}), Boolean, kLook<&ObjectLook::cumulative>},
    {"ids_amarker", "", "Marker", Types({T::Angle, T::Angle4}), Boolean, kLook<&ObjectLook::marker>},
    {"ids_circled", "", "bDiameter", Types({T::Circle}), Boolean, kLook<&ObjectLook::diameter>},
    {"ids_circlec", "", "bCross", Types({T::Circle}), Boolean, kLook<&ObjectLook::cross>},
    {"ids_markercross", "", "bCross", Types({T::Rectangle, T::Ellipse}), Boolean, kLook<&ObjectLook::cross>},
    {"ids_showcp", "", "bConnectionPoint", Types({T::Polygon, T::Curve1, T::Curve2}), Boolean,
     kLook<&ObjectLook::connectionPoints>},

    {"ids_font", "", "logfont", Types({T::Text}), Font, kFont},
    {"ids_fontsize", "(%)", "fontsizePercent", Types({T::ScaleBar}), Number, kBar<&ScaleBarLook::sizePercent>, 25, 400,
     SheetProperty::Maximum},
    {"ids_fontweight",
     "",
     "fnWeight",
     Types({T::ScaleBar}),
     Choice,
     kBar<&ScaleBarLook::weight>,
     0,
     2,
     SheetProperty::Maximum,
     {"ids_fontweightnormal", "ids_fontweightbold", "ids_fontweightheavy"}},
    {"ids_textcolor", "", "color", Types({T::Text}), Color, kAt<&Appearance::text, &TextLook::color>},
    {"ids_textcolor", "", "color", Types({T::ScaleBar}), Color, kBar<&ScaleBarLook::textColor>},
    {"ids_textalign",
     "",
     "format",
     Types({T::Text}),
     Choice,
     kAt<&Appearance::text, &TextLook::alignment>,
     0,
     2,
     SheetProperty::Default,
     {"ids_textleft", "ids_toolbarcenter", "ids_textright"}},
    {"ids_ltrans", "", "bkmode", Types({T::ScaleBar}), Boolean, kBar<&ScaleBarLook::transparent>},
    {"ids_lbkclr", "", "bkcolor", Types({T::ScaleBar}), Color, kBar<&ScaleBarLook::background>},
    {"ids_mf", "", "mag", Types({T::ScaleBar}), Boolean, kBar<&ScaleBarLook::showsCalibration>},
    {"ids_rotate", "", "rotate", Types({T::ScaleBar}), Choice, kBar<&ScaleBarLook::rotation>, 0, 3},
    {"ids_hsty",
     "",
     "hstyle",
     Types({T::ScaleBar}),
     Choice,
     kBar<&ScaleBarLook::ticks>,
     0,
     2,
     SheetProperty::Clamp,
     {"ids_no", "ids_yes", "ids_half"}},
};

} // namespace

std::span<const SheetProperty> SheetProperties()
{
    // The table is static, so the span stays valid for the whole run.
    return kProperties;
}

QString SheetProperty::GetPropertyItemName() const
{
    // The suffix is added untranslated, which tells rows with the same text apart, such as the two
    // arrow ends of a line.
    return glossan_string(key) + QLatin1String(suffix);
}

QStringList SheetProperty::Options() const
{
    QStringList options;
    // The editor is tested in the loop condition, so anything but a Choice returns an empty list.
    for (int i = 0; editor == Choice && i <= max; ++i)
        options << (std::empty(choices) ? QString::number(90 * i) + glossan_string("ids_anglesym1")
                                        : glossan_string(std::data(choices)[i]));
    return options;
}

Appearance AppearanceOf(const Mobj& object)
{
    Appearance appearance{.look = object.look, .labelColor = object.labelColor};
    // For objects that are neither text nor scale bar, these parts keep their default values and
    // are ignored when stored again.
    if (const auto* text = dynamic_cast<const Text*>(&object)) appearance.text = text->textLook;
    if (const auto* bar = dynamic_cast<const Scalebar*>(&object)) {
        appearance.bar = bar->bar;
        // The pen width of a scale bar is a percentage, and the copy in the bar is the one that
        // the sheet's row edits.
        appearance.bar.widthPercent = bar->look.pen.width;
    }
    return appearance;
}

void SetAppearance(Mobj& object, const Appearance& appearance)
{
    object.look = appearance.look;
    object.labelColor = appearance.labelColor;
    if (auto* text = dynamic_cast<Text*>(&object)) text->textLook = appearance.text;
    if (auto* bar = dynamic_cast<Scalebar*>(&object)) {
        bar->bar = appearance.bar;
        // Must follow the assignment of the look, which has just brought in the pen width from
        // before the edit; otherwise a new percentage would be lost.
        bar->look.pen.width = appearance.bar.widthPercent;
    }
}

void ApplySheetProperty(Mobj& object, const SheetProperty& property, const QVariant& value)
{
    // Changing a full copy leaves the other properties as they were. A property of a part that the
    // object lacks, such as the font of a line, changes just the copy and has no effect.
    Appearance appearance = AppearanceOf(object);
    // The value isn't held to the row's range here; the accessor stores what it is given, apart
    // from the font size, which it clamps.
    property.Set(appearance, value);
    SetAppearance(object, appearance);
}

Appearance AppearanceOf(const MeasureDefaults& defaults, LookType type)
{
    // Only the look is kept per type. Text, scale bar and label colour are the same whichever type
    // is asked for.
    return {defaults.Of(type), defaults.text, defaults.scaleBar, defaults.labelColor};
}

void SetAppearance(MeasureDefaults& defaults, LookType type, const Appearance& appearance)
{
    // Changes the look of this one type, whereas the text and bar settings below are shared by all
    // types.
    defaults.Of(type) = appearance.look;
    defaults.text = appearance.text;
    defaults.scaleBar = appearance.bar;
}
