/*
 * Builds the status text for measuring, made of the name of the tool and what the next click does.
 * The name decides first: without one no tool is in use, and the text speaks of the selection
 * instead. Otherwise the number of points already placed in the drawn object picks a step from
 * kPrompts. Parts of a custom object use the prompts of their own mode, under the name of the
 * custom type.
 */
#include "measure/panes/toolprompt.h"

#include "measure/objects/poly.h"
#include "measure/panes/measuring.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;
using M = MeasureMode;

namespace {

constexpr const char *kStart = "ids_promptstart", *kEnd = "ids_promptend", *kNext = "ids_promptnext",
                     *kCorner = "ids_promptcorner", *kCenter = "ids_promptcenter", *kRim = "ids_promptrim",
                     *kRim2 = "ids_promptrim2", *kRim3 = "ids_promptrim3", *kOtherRim = "ids_promptotherrim",
                     *kStart2 = "ids_promptstart2", *kFreehand = "ids_promptfreehand";

// A prompt for each click; the last one holds for all further clicks.
constexpr struct {
    // A mode is looked up from the top and the first row that has it counts, so it belongs in one
    // row only.
    std::initializer_list<M> modes;
    std::initializer_list<const char*> steps;
} kPrompts[] = {
    {{M::Point}, {"ids_promptpoint"}},
    {{M::Line, M::HorizontalLine, M::VerticalLine, M::Arrow}, {kStart, kEnd}},
    {{M::Line3, M::HorizontalLine3, M::VerticalLine3}, {kStart, kEnd, "ids_promptdimension"}},
    {{M::LineMulti, M::Curve2}, {kStart, kNext}},
    {{M::Curve1, M::Polygon2}, {kFreehand, "ids_promptfreehandend"}},
    {{M::Angle3}, {"ids_promptleg", "ids_promptvertex", "ids_promptleg2"}},
    {{M::Angle4, M::Parallel2, M::Vertical4, M::ProfileDegree, M::FlatnessRatio}, {kStart, kEnd, kStart2, kEnd}},
    {{M::Parallel4}, {kStart, kEnd, kStart2, kEnd, kStart2, kEnd, kStart2, kEnd}},
    {{M::Parallel3, M::Vertical3}, {kStart, kEnd, "ids_promptthrough"}},
    {{M::ParallelAny, M::VerticalAny}, {kStart, kEnd, "ids_promptthroughany"}},
    {{M::Rectangle2, M::Ellipse2, M::Text}, {kCorner, "ids_promptopposite"}},
    {{M::Rectangle3}, {kCorner, "ids_promptside", "ids_promptwidth"}},
    {{M::Ellipse3}, {"ids_promptaxis", "ids_promptaxis2", "ids_promptwidth"}},
    {{M::Ellipse5}, {kRim, kRim2, kRim3, "ids_promptrim4", "ids_promptrim5"}},
    {{M::Circle1}, {kCenter, kRim}},
    {{M::Circle2}, {kRim, "ids_promptdiameter"}},
    {{M::Circle3}, {kRim, kRim2, kRim3}},
    {{M::Arc}, {kStart, "ids_promptarc", kEnd}},
    {{M::Annulus}, {kCenter, kRim, kOtherRim}},
    {{M::Annulus3}, {kRim, kRim2, kRim3, kOtherRim}},
    {{M::TwoCircles1}, {kCenter, kRim, "ids_promptcenter2", kRim}},
    {{M::TwoCircles3, M::CircleHollowness}, {kRim, kRim2, kRim3, kOtherRim, kRim2, kRim3}},
    {{M::Polygon}, {kCorner, "ids_promptnextcorner"}},
    {{M::PolygonHollowness, M::Ncr1}, {kCorner, "ids_promptouter"}},
    {{M::Ncr2}, {kFreehand, "ids_promptfreehandouter"}},
};

// drawn: the unfinished object, if there is one. Its last point follows the mouse.
QString StepPrompt(MeasureMode mode, const Mobj* drawn)
{
    // An inner ring is asked for in the same words whatever the number of points, so this comes
    // before the steps are counted.
    if (const auto* poly = dynamic_cast<const Poly*>(drawn); poly && poly->HasInnerRing())
        return glossan_string(poly->IsFreehand() ? "ids_promptfreehandinner" : "ids_promptinner");
    // A line with two points has one fixed and one moving, so clicks is 1 and the prompt is kEnd.
    // A polygon with five points gives 4, which is limited to 1, the last of its two steps.
    const size_t clicks = drawn ? drawn->Points().size() - 1 : 0;
    for (const auto& row : kPrompts)
        if (std::ranges::find(row.modes, mode) != row.modes.end())
            return glossan_string(row.steps.begin()[std::min(clicks, row.steps.size() - 1)]);
    return {};
}

// Before the first click of each part of a custom object.
QString MemberPrompt(const CMeasureDoc& doc)
{
    const bool hasBegun = doc.CurrentLayer() && doc.CurrentLayer()->UnfinishedCustomObject();
    return glossan_string(hasBegun ? "ids_promptmember" : "ids_promptfirstmember");
}

// Empty if no look type fits the mode or the custom type is no longer defined. ToolPrompt treats
// both as having no tool.
QString ToolName(Measuring& measuring)
{
    const ToolMode& tool = measuring.Tool();
    if (tool.GetMeasureMode() == M::CustomObject) {
        const CustomObjectType* type = measuring.Definitions().Get().FindCustomObjectType(tool.CustomType());
        return type ? type->name : QString();
    }
    const LookTypeRow* type = FindLookType(tool.GetMeasureMode());
    return type ? glossan_string(type->nameKey) : QString();
}

} // namespace

QString ToolPrompt(Measuring& measuring, const CMeasureDoc& doc)
{
    const QString name = ToolName(measuring);
    if (name.isEmpty()) return glossan_string(doc.Selected().empty() ? "ids_promptselect" : "ids_promptselected");
    const Mobj* drawn = doc.DrawnObject();
    // The drawn object goes before the tool, as a part of a custom object has a mode of its own.
    // If the mode is still CustomObject, no part has been begun.
    const MeasureMode mode = drawn ? drawn->GetMeasureMode() : measuring.Tool().GetMeasureMode();
    // Both texts are filled in by one call, so a custom name that contains "%2" stays as it is.
    return u"%1: %2"_s.arg(name, mode == M::CustomObject ? MemberPrompt(doc) : StepPrompt(mode, drawn));
}
