#pragma once

#include "measure/custom/customdefinitions.h"
#include "measure/custom/luabridge.h"
#include "measure/objects/mobj.h"
#include "measure/objects/customlabelsource.h"

#include <QCache>
#include <QSet>

// What a custom calculation gives: a number in the current units, or a text in its place, which may say what went wrong.
struct CustomValue {
    std::optional<double> number{};
    QString text{};
};

// The values of custom calculations. Each is calculated once and kept until one of its objects, the units or the definitions
// change. A script that takes too long isn't run again before the definitions change, so that the window stays alive.
// One for the whole program; belongs to the window's thread.
class CustomValues : public QObject, public CustomLabelSource {
    Q_OBJECT
public:
    explicit CustomValues(const CustomDefinitions& definitions);

    // objects: the one, the members of a group in their order, or all of a layer; see LuaCodeObject::target.
    CustomValue GetCustomValue(const LuaCodeObject& calculation, const std::vector<const Mobj*>& objects) const;
    QString GetCustomValueText(const LuaCodeObject& calculation, const std::vector<const Mobj*>& objects) const; // as labels show it

    std::vector<Line> GetLabel(const std::vector<const Mobj*>& members, const QByteArray& type,
                               const std::vector<QByteArray>& keys) const override;
    std::vector<QByteArray> GetCustomMeasureKeys(MeasureMode mode) const override;
    bool IsKnown(const QByteArray& key) const override;
    bool IsKnown(const QByteArray& key, const QByteArray& type) const override;
    QString TypeName(const QByteArray& type) const override;

private:
    static constexpr int kMaxValues = 100000;
    const DefinitionSet& Definitions() const { return m_definitions.Get(); }

    const CustomDefinitions& m_definitions;
    mutable QCache<QByteArray, ScriptResult> m_results{kMaxValues}; // by all that a script can see
    mutable QSet<QByteArray> m_tooSlow;                              // calculations, by their GUIDs
};
