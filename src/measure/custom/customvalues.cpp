#include "measure/custom/customvalues.h"

#include "base/bytes.h"
#include "platform/glossan/glossan.h"

#include <QCryptographicHash>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* kObjectNameKey = "name";
constexpr std::chrono::milliseconds kTimeSlice(30); // for scripts
constexpr std::chrono::milliseconds kPause(10);     // for the window, between two slices

void Append(ByteWriter& key, const QByteArray& text)
{
    key.Write(int32_t(text.size()));
    key.Append({reinterpret_cast<const uint8_t*>(text.constData()), size_t(text.size())});
}

// Everything that the value depends on. Names and rows change often, and most scripts don't ask for them.
QByteArray KeyOf(const LuaCodeObject& calculation, const std::vector<const Mobj*>& objects)
{
    const bool asksName = calculation.code.contains("name"), asksRow = calculation.code.contains("group");
    const ObjectScene& scene = objects.front()->Scene();
    const UnitTable& units = scene.settings.units;
    ByteWriter key;
    Append(key, calculation.guid);
    Append(key, units.Current().abbreviation.toUtf8());
    key.Write(units.Current().factor);
    key.Write(scene.scale);
    key.Write(uint8_t(units.decimals));
    for (const Mobj* object : objects) {
        key.Write(object->Revision());
        key.Write(uint8_t(object->look.filled)); // decides the area of a ring
        if (asksName) Append(key, object->GetDisplayName().toUtf8());
        if (asksRow) key.Write(int32_t(object->listRow));
    }
    constexpr size_t kMaxKeySize = 256;
    return key.Size() > kMaxKeySize ? QCryptographicHash::hash(key.Bytes(), QCryptographicHash::Sha256) : key.Bytes();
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

CustomValues::CustomValues(const CustomDefinitions& definitions) : m_definitions(definitions)
{
    connect(&definitions, &CustomDefinitions::Changed, this, [this] {
        m_results.clear();
        m_timedOut.clear();
    });
    m_sliceEnd.setSingleShot(true);
    m_sliceEnd.setInterval(kPause);
    connect(&m_sliceEnd, &QTimer::timeout, this, [this] {
        m_spent = {};
        if (std::exchange(m_deferredBeforeSlice, m_deferredCount) != m_deferredCount) emit Deferred();
    });
}

CustomValue CustomValues::Placeholder()
{
    return {{}, u"\u2026"_s};
}

CustomValue CustomValues::GetCustomValue(const LuaCodeObject& calculation,
                                         const std::vector<const Mobj*>& objects) const
{
    if (objects.empty() || !std::ranges::all_of(objects, &Mobj::finished)) return {{}, glossan_string("ids_na")};
    const QByteArray key = KeyOf(calculation, objects);
    const UnitTable& units = objects.front()->Scene().settings.units;
    if (const ScriptResult* known = m_results.object(key)) return FormatCustomValue(*known, calculation.kind, units);
    if (m_timedOut.contains(calculation.guid)) return {{}, glossan_string("ids_scripttooslow")};
    if (m_deferring > 0 && m_spent >= kTimeSlice) {
        ++m_deferredCount;
        return Placeholder();
    }
    const auto start = std::chrono::steady_clock::now();
    const ScriptResult result = m_bridge.RunLuaMeasureScript(objects, calculation.code);
    m_spent += std::chrono::steady_clock::now() - start;
    m_sliceEnd.start();
    if (result.timedOut) m_timedOut.insert(calculation.guid);
    m_results.insert(key, new ScriptResult(result));
    return FormatCustomValue(result, calculation.kind, units);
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
