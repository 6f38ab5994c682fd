/*
 * Supplies what is needed to try a script while it is written. The objects to run it on come from
 * the document if that has them for every mode needed, and otherwise they are drawn as examples.
 * The names that a script can use are found by running small Lua scripts over the same objects, so
 * the list follows what the bridge really hands out. The result of a run is text, and an error is
 * told from a value by its form.
 */
#include "measure/panes/customscript.h"

#include "measure/custom/luabridge.h"
#include "measure/document/measuredoc.h"
#include "platform/glossan/glossan.h"

#include <QRegularExpression>
#include <numbers>

using namespace Qt::StringLiterals;

namespace {

std::vector<MeasureMode> ModesOf(const DefinitionSet& definitions, const LuaCodeObject& calculation)
{
    if (calculation.target != MeasureMode::CustomObject) return {calculation.target};
    const CustomObjectType* type = definitions.FindCustomObjectType(calculation.targetGuid);
    return type ? type->members : std::vector<MeasureMode>();
}

bool IsMeasured(const Mobj& object)
{
    return object.finished && object.IsComplete() && !IsAnnotation(object.GetShapeKind());
}

// Selected objects come first, so Find prefers them. The rest of the current layer follows without
// those that are selected, as they would be in the list twice.
std::vector<const Mobj*> MeasuredObjects(const CMeasureDoc& document)
{
    std::vector<const Mobj*> all(document.Selected().begin(), document.Selected().end());
    if (const CLayer* layer = document.CurrentLayer())
        for (const auto& object : layer->GetObjects())
            if (!object->selected) all.push_back(object.get());
    std::erase_if(all, [](const Mobj* object) { return !IsMeasured(*object); });
    return all;
}

// Any kind of object can be drawn through the corners of a pentagon.
std::unique_ptr<Mobj> MakeExample(const ObjectScene& scene, MeasureMode mode, int size)
{
    constexpr int kCorners = 5, kMostPoints = 20;
    // With size 100 around the centre (499, 499) of the scene, corner 0 is (599, 499). Corner 5 is
    // the same place again, so later points go round once more.
    const auto corner = [&](int point) {
        const double angle = 2 * std::numbers::pi * point / kCorners;
        return (QPointF(scene.image.center()) + QPointF(std::cos(angle), std::sin(angle)) * size).toPoint();
    };
    auto object = MakeMobj(scene, mode);
    object->Begin(corner(0));
    // A kind with a fixed number of points ends when AddPoint returns false. For the others, an
    // end is tried after each full round, at points 4, 9, 14 and 19, until the object reports that
    // it is finished.
    for (int point = 1; point < kMostPoints && object->AddPoint(corner(point), {}); ++point) {
        if (point % kCorners != kCorners - 1) continue;
        object->TrackPoint(corner(point + 1), {});
        if (object->RemoveLastPoint() == Mobj::DrawingEnd::Finished) break;
    }
    object->finished = true;
    return object;
}

} // namespace

ScriptObjects::ScriptObjects(const Measuring& measuring, const DefinitionSet& definitions,
                             const LuaCodeObject& calculation, const CMeasureDoc* document)
    : m_scene{measuring.Settings(), QRect(0, 0, 1000, 1000)}
{
    const bool isRow = calculation.target == MeasureMode::None; // of all objects
    std::vector<MeasureMode> modes = ModesOf(definitions, calculation);
    if (document && isRow)
        m_objects = MeasuredObjects(*document);
    else if (document)
        Find(*document, modes);
    // Real objects and examples are never mixed, which is what AreExamples relies on.
    if (!m_objects.empty()) return;

    // A row has no mode that could be drawn. Two polygons give its loop over the objects more than
    // one to go through.
    if (isRow) modes = {MeasureMode::Polygon, MeasureMode::Polygon};
    constexpr int kSmallest = 100;
    for (MeasureMode mode : modes) {
        // The examples get the sizes 100, 200, 300 and so on, and below the numbers 1, 2, 3, as
        // the count has gone up by then. The plain pointers stay valid while the vector grows,
        // because the objects themselves don't move.
        m_examples.push_back(MakeExample(m_scene, mode, kSmallest * int(m_examples.size() + 1)));
        m_examples.back()->number = int(m_examples.size()); // for its name
        m_objects.push_back(m_examples.back().get());
    }
}

// One for each mode, or none at all.
void ScriptObjects::Find(const CMeasureDoc& document, const std::vector<MeasureMode>& modes)
{
    std::vector<const Mobj*> all = MeasuredObjects(document);
    for (MeasureMode mode : modes) {
        const auto found = std::ranges::find(all, mode, &Mobj::GetMeasureMode);
        // One missing mode gives up all: for two polygons with only one in the image, both become
        // examples.
        if (found == all.end()) return m_objects.clear();
        m_objects.push_back(*found);
        // Each object serves once, so two equal modes need two objects.
        all.erase(found);
    }
}

// Asked from a script, they are always those that scripts see.
std::vector<ScriptName> NamesIn(const QString& table, const std::vector<const Mobj*>& objects)
{
    // Goes down into nested tables and writes each value with its path. Of an array only the first
    // two elements are listed, so 50 points give [1] and [2]. The names are sorted because pairs
    // has no fixed order, and come back as one text with a name on each line.
    static const QString kNames = uR"(
        function main(objects, units)
            local names = {}
            local function add(name, value)
                if type(value) ~= 'table' then names[#names + 1] = name return end
                for i = 1, math.min(#value, 2) do add(name .. '[' .. i .. ']', value[i]) end
                for key, each in pairs(value) do
                    if type(key) == 'string' then add(name .. '.' .. key, each) end
                end
            end
            for key, value in pairs(%1) do add(key, value) end
            table.sort(names)
            return table.concat(names, '\n')
        end)"_s;
    const auto run = [&](const QString& script) { return RunLuaMeasureScript(objects, script.toUtf8()).value; };
    const std::variant list = run(kNames.arg(table));
    std::vector<ScriptName> names;
    if (!std::holds_alternative<QString>(list)) return names;
    for (const QString& name : std::get<QString>(list).split(u'\n', Qt::SkipEmptyParts)) {
        // One run for each name: the table "objects[1]" and the name "area" give "return
        // objects[1].area".
        const std::variant value = run(u"function main(objects, units) return %1.%2 end"_s.arg(table, name));
        const double* number = std::get_if<double>(&value);
        const QString* text = std::get_if<QString>(&value);
        const UnitTable& units = objects.front()->Scene().settings.units;
        names.push_back({name, number ? units.FormatNumber(*number) : text ? *text : QString()});
    }
    return names;
}

// The marked text has to occur in the code, where CScriptEdit::Start looks for it. UseSettings
// compares scripts with this code to see whether the user has changed them. In the sum, an object
// without an area counts as 0.
ScriptStart StartOfScript(MeasureMode target)
{
    if (target == MeasureMode::None)
        return {"function main(objects, units)\n"
                "    local sum = 0\n"
                "    for i = 1, #objects do\n"
                "        sum = sum + (objects[i].area or 0)\n"
                "    end\n"
                "    return sum\n"
                "end\n",
                "area"};
    return {"function main(objects, units)\n    return 0\nend\n", "0"};
}

std::optional<ScriptError> FindScriptError(const QString& result)
{
    static const QRegularExpression kPlace(u"^script:(\\d+): (.*)$"_s, QRegularExpression::DotMatchesEverythingOption);
    const QRegularExpressionMatch match = kPlace.match(result);
    if (match.hasMatch()) return ScriptError{match.captured(2), match.captured(1).toInt()};
    // Comes without a place when main itself is missing. A call of something undefined within the
    // script has its line in front and was matched above.
    if (result.startsWith("attempt to call a nil value"_L1)) return ScriptError{glossan_string("ids_nomain")};
    return std::nullopt;
}
