#include "measure/custom/customvalues.h"

#include "base/bytes.h"
#include "base/jobs.h"
#include "platform/glossan/glossan.h"

#include <QCryptographicHash>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* kObjectNameKey = "name";
constexpr std::chrono::milliseconds kTimeSlice(30); // for scripts
constexpr std::chrono::milliseconds kPause(10);     // for the window, between two slices
constexpr std::chrono::milliseconds kJobTime(300);  // until the next values are shown
constexpr size_t kMaxDeferred = 2000;
constexpr qsizetype kMaxValues = 100'000;
constexpr int kMaxWaits = 10;    // in a row for which the window itself stops
constexpr int kMaxTimeouts = 50; // of a script that has never ended. More would hold up the user for nothing

void Append(ByteWriter& key, const QByteArray& text)
{
    key.Write(int32_t(text.size()));
    key.Append({reinterpret_cast<const uint8_t*>(text.constData()), size_t(text.size())});
}

// The number of decimals, which the user often changes, is passed to all scripts, but hardly any uses it. So it is part
// of the key only for scripts that may read it: by name, or by iterating over all fields of a table, which ipairs
// doesn't.
bool MayReadDecimals(QByteArray code)
{
    code.replace("ipairs", "");
    constexpr const char* kWays[] = {"unitratio", "pairs", "next", "foreach"};
    return std::ranges::any_of(kWays, [&](const char* way) { return code.contains(way); });
}

CustomValue FormatCustomValue(const ScriptResult& result, CustomValueKind kind, const UnitTable& units)
{
    const double* number = std::get_if<double>(&result.value);
    if (number && std::isfinite(*number))
        return {kind == CustomValueKind::Angle ? *number * units.AngleFactor() : *number};
    if (const QString* text = std::get_if<QString>(&result.value)) return {{}, *text};
    if (const bool* yes = std::get_if<bool>(&result.value))
        return {{}, glossan_string(*yes ? "ids_true" : "ids_false")};
    return {{}, glossan_string("ids_typemis")};
}

QString UnitOf(CustomValueKind kind, const ObjectScene& scene)
{
    const UnitTable& units = scene.settings.units;
    switch (kind) {
    case CustomValueKind::Length:
        return units.AppendUnitLabel({}, scene.IsCalibrated());
    case CustomValueKind::Area:
        return units.AppendAreaUnitLabel({}, scene.IsCalibrated());
    case CustomValueKind::Angle:
        return units.AppendAngleUnitSymbol({});
    case CustomValueKind::Percent:
        return units.showUnit ? u"%"_s : QString();
    default:
        return {};
    }
}

} // namespace

std::vector<ScriptValue> RunScripts(const ScriptRuns& runs, Progress& progress,
                                    std::optional<std::chrono::milliseconds> limit)
{
    const auto start = std::chrono::steady_clock::now();
    const auto isOver = [&] { return limit && std::chrono::steady_clock::now() - start >= *limit; };
    std::vector<ScriptValue> values;
    LuaBridge bridge;
    for (auto run = runs.begin(); run != runs.end() && !isOver();) {
        const QByteArray& code = run->first.first;
        std::vector<QByteArray> keys, arguments;
        for (; run != runs.end() && run->first.first == code; ++run) {
            keys.push_back(run->first.second);
            arguments.push_back(run->second);
        }
        int timeouts = 0;
        bool hasEnded = false;
        bridge.RunMany(code, arguments, [&, key = keys.begin()](ScriptResult result) mutable {
            timeouts += result.timedOut;
            hasEnded |= !result.timedOut;
            values.push_back({code, *key++, std::move(result)});
            progress.Report(double(values.size()), double(runs.size()));
            return !progress.IsCancelled() && !isOver() && (hasEnded || timeouts < kMaxTimeouts);
        });
        progress.ThrowIfCancelled();
    }
    return values;
}

CustomValues::CustomValues(const CustomDefinitions& definitions, JobRunner& jobs)
    : m_definitions(definitions), m_jobs(jobs)
{
    connect(&definitions, &CustomDefinitions::Changed, this, [this] {
        for (Script& script : m_scripts)
            script.timeoutsInARow = 0;
    });
    m_sliceEnd.setSingleShot(true);
    m_sliceEnd.setInterval(kPause);
    connect(&m_sliceEnd, &QTimer::timeout, this, [this] {
        m_spent = {};
        if (!m_deferred.empty()) CalculateDeferred();
    });
}

void CustomValues::CalculateDeferred()
{
    m_isCalculating = true;
    const auto work = [runs = std::exchange(m_deferred, {})](Progress& progress) {
        return RunScripts(runs, progress, kJobTime);
    };
    m_jobs.Run(this, work, [this](JobResult<std::vector<ScriptValue>> values) {
        m_isCalculating = false;
        Keep(values.Take());
        emit Deferred();
    });
}

CustomValue CustomValues::Placeholder()
{
    return {{}, u"\u2026"_s, true};
}

CustomValues::Script& CustomValues::ScriptOf(const QByteArray& code) const
{
    const auto known = m_scripts.find(code);
    return known != m_scripts.end() ? *known : *m_scripts.insert(code, {int(m_scripts.size()), MayReadDecimals(code)});
}

// The key of a cached value: the script and all its arguments.
QByteArray CustomValues::KeyOf(const Script& script, const std::vector<const Mobj*>& objects)
{
    const ObjectScene& scene = objects.front()->Scene();
    const UnitTable& units = scene.settings.units;
    ByteWriter key;
    key.Write(int32_t(script.number));
    Append(key, units.Current().abbreviation.toUtf8());
    key.Write(units.Current().factor);
    key.Write(scene.scale);
    key.Write(uint8_t(script.mayReadDecimals ? units.decimals : 0));
    for (const Mobj* object : objects) {
        key.Write(object->Revision());
        key.Write(uint8_t(object->look.filled)); // decides the area of a ring
        key.Write(int32_t(object->listRow));
        Append(key, object->GetDisplayName().toUtf8());
    }
    constexpr size_t kMaxKeySize = 256;
    return key.Size() > kMaxKeySize ? QCryptographicHash::hash(key.Bytes(), QCryptographicHash::Sha256) : key.Bytes();
}

CustomValue CustomValues::GetCustomValue(const LuaCodeObject& calculation,
                                         const std::vector<const Mobj*>& objects) const
{
    if (objects.empty() || !std::ranges::all_of(objects, &Mobj::finished)) return {{}, glossan_string("ids_na")};
    const Script& script = ScriptOf(calculation.code);
    const QByteArray key = KeyOf(script, objects);
    const UnitTable& units = objects.front()->Scene().settings.units;
    if (const ScriptResult* known = m_results.object(key)) return FormatCustomValue(*known, calculation.kind, units);
    const bool hasNoEnd = !script.hasEnded && script.timeoutsInARow >= kMaxTimeouts;
    const bool isGivenUp = hasNoEnd || (m_deferring == 0 && script.timeoutsInARow >= kMaxWaits);
    if (isGivenUp && !m_missing) return {{}, glossan_string("ids_scripttooslow")};
    const bool isTooSlowToPaint = m_spent >= kTimeSlice || script.timeoutsInARow > 0;
    if (m_missing || (m_deferring > 0 && isTooSlowToPaint)) {
        Defer(calculation.code, key, objects);
        return Placeholder();
    }
    const auto start = std::chrono::steady_clock::now();
    const ScriptResult result = m_bridge.RunLuaMeasureScript(objects, calculation.code);
    m_spent += std::chrono::steady_clock::now() - start;
    m_sliceEnd.start();
    Keep({{calculation.code, key, result}});
    return FormatCustomValue(result, calculation.kind, units);
}

bool CustomValues::DefersMore() const
{
    return m_missing || (!m_isCalculating && m_deferred.size() < kMaxDeferred);
}

void CustomValues::Defer(const QByteArray& code, const QByteArray& key, const std::vector<const Mobj*>& objects) const
{
    ScriptRuns& runs = m_missing ? *m_missing : m_deferred;
    // Without arguments main isn't called, and gives nothing: as it should be for objects that scripts can't use.
    if (DefersMore() && !runs.contains({code, key}))
        runs.emplace(std::pair(code, key), ScriptArguments(objects).value_or(QByteArray()));
    if (!m_missing && !m_sliceEnd.isActive()) m_sliceEnd.start();
}

ScriptRuns CustomValues::FindMissing(const std::function<void()>& read) const
{
    ScriptRuns missing;
    const QScopedValueRollback finding(m_missing, &missing);
    if (!Definitions().calculations.empty()) read();
    return missing;
}

void CustomValues::Keep(const std::vector<ScriptValue>& values) const
{
    m_results.setMaxCost(kMaxValues + qsizetype(values.size())); // whoever needs them all must find them all
    for (const auto& [code, key, result] : values) {
        Script& script = ScriptOf(code);
        script.timeoutsInARow = result.timedOut ? script.timeoutsInARow + 1 : 0;
        script.hasEnded |= !result.timedOut;
        m_results.insert(key, new ScriptResult(result));
    }
}

QString CustomValues::GetCustomValueText(const LuaCodeObject& calculation,
                                         const std::vector<const Mobj*>& objects) const
{
    const CustomValue value = GetCustomValue(calculation, objects);
    if (!value.number) return value.text;
    const ObjectScene& scene = objects.front()->Scene();
    return scene.settings.units.FormatNumber(*value.number) + UnitOf(calculation.kind, scene);
}

// ---- Labels

std::vector<CustomLabelSource::Line> CustomValues::GetLabel(const std::vector<const Mobj*>& members,
                                                            const QByteArray& type,
                                                            const std::vector<QByteArray>& keys) const
{
    const MeasureMode target = type.isEmpty() ? members.front()->GetMeasureMode() : MeasureMode::CustomObject;
    std::vector<Line> lines;
    if (!std::ranges::all_of(members, &Mobj::finished)) return lines;
    for (const LuaCodeObject& each : Definitions().calculations) {
        const bool isShown =
            each.target == target && each.targetGuid == type && std::ranges::find(keys, each.guid) != keys.end();
        if (!isShown) continue;
        lines.push_back({Definitions().Caption(each.column), GetCustomValueText(each, members)});
    }
    return lines;
}

void CustomValues::AddCustomMeasureKeys(Mobj& object) const
{
    std::ranges::copy(Definitions().GetLabelKeys(object.GetMeasureMode()), std::back_inserter(object.labelKeys));
}

void CustomValues::DropUnknownCustomKeys(std::vector<QByteArray>& keys) const
{
    std::erase_if(keys, [this](const QByteArray& key) {
        return std::ranges::count(Definitions().calculations, key, &LuaCodeObject::guid) == 0;
    });
}

void CustomValues::RemoveUnknownLabelKeys(std::vector<QByteArray>& keys, const QByteArray& type) const
{
    std::erase_if(keys, [&](const QByteArray& key) {
        return key != kObjectNameKey &&
               std::ranges::none_of(Definitions().calculations, [&](const LuaCodeObject& each) {
                   return each.guid == key && each.target == MeasureMode::CustomObject && each.targetGuid == type;
               });
    });
}

QString CustomValues::TypeName(const QByteArray& type) const
{
    const CustomObjectType* known = Definitions().FindCustomObjectType(type);
    return known ? known->name : QString();
}
