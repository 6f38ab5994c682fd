#pragma once

#include "measure/custom/customdefinitions.h"
#include "measure/custom/luabridge.h"
#include "measure/objects/customlabelsource.h"
#include "measure/objects/mobj.h"

#include <QCache>
#include <QSet>
#include <QTimer>
#include <chrono>

// What a custom calculation gives: a number in the current units, or a text in its place, which may say what went
// wrong.
struct CustomValue {
    std::optional<double> number{};
    QString text{};
};

// The values of custom calculations. Each is calculated once and kept until one of its objects, the units or the
// definitions change. A script that timed out isn't run again before the definitions change. One for the whole program;
// belongs to the window's thread.
class CustomValues : public QObject, public CustomLabelSource {
    Q_OBJECT
public:
    explicit CustomValues(const CustomDefinitions& definitions);

    // Whoever asks for values to show them on the screen holds one of these meanwhile. Scripts then run only for a
    // slice of time; beyond it a placeholder stands for their value, and Deferred tells when to ask again. Everybody
    // else, such as an export, waits for the value.
    class Deferring {
    public:
        explicit Deferring(const CustomValues& values) : m_values(values) { ++values.m_deferring; }
        Deferring(const Deferring&) = delete;
        ~Deferring() { --m_values.m_deferring; }

    private:
        const CustomValues& m_values;
    };
    uint64_t DeferredCount() const { return m_deferredCount; } // what was derived while it grew must not be kept
    static CustomValue Placeholder();

    // objects: the one, the members of a group in their order, or all of a layer; see LuaCodeObject::target.
    CustomValue GetCustomValue(const LuaCodeObject& calculation, const std::vector<const Mobj*>& objects) const;
    QString GetCustomValueText(const LuaCodeObject& calculation,
                               const std::vector<const Mobj*>& objects) const; // as labels show it

    std::vector<Line> GetLabel(const std::vector<const Mobj*>& members, const QByteArray& type,
                               const std::vector<QByteArray>& keys) const override;
    void AddCustomMeasureKeys(Mobj& object) const override;
    void DropUnknownCustomKeys(std::vector<QByteArray>& keys) const override;
    void RemoveUnknownLabelKeys(std::vector<QByteArray>& keys, const QByteArray& type) const override;
    QString TypeName(const QByteArray& type) const override;

signals:
    void Deferred();

private:
    static constexpr int kMaxValues = 100000;
    const DefinitionSet& Definitions() const { return m_definitions.Get(); }

    const CustomDefinitions& m_definitions;
    mutable QCache<QByteArray, ScriptResult> m_results{kMaxValues}; // by all that a script can see
    mutable QSet<QByteArray> m_timedOut;                            // calculations, by their GUIDs
    mutable LuaBridge m_bridge;

    mutable int m_deferring = 0;
    mutable uint64_t m_deferredCount = 0, m_deferredBeforeSlice = 0;
    mutable std::chrono::steady_clock::duration m_spent{}; // in scripts, of the current slice
    mutable QTimer m_sliceEnd;
};
