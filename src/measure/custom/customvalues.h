#pragma once

#include "measure/custom/customdefinitions.h"
#include "measure/custom/luabridge.h"
#include "measure/objects/customlabelsource.h"
#include "measure/objects/mobj.h"

#include <QCache>
#include <QTimer>
#include <chrono>
#include <map>

// What a custom calculation gives: a number in the current units, or a text in its place, which may say what went
// wrong.
struct CustomValue {
    std::optional<double> number{};
    QString text{};
};

// What scripts have to calculate: their arguments, by the script and the key of the value. Needs none of the objects.
using ScriptRuns = std::map<std::pair<QByteArray, QByteArray>, QByteArray>;
struct ScriptValue {
    QByteArray code, key;
    ScriptResult result;
};
// On any thread. With a time limit it may leave some for later, and it leaves a script that comes to no end for any
// object.
std::vector<ScriptValue> RunScripts(const ScriptRuns& runs, Progress& progress,
                                    std::optional<std::chrono::milliseconds> limit = std::nullopt);

// The values of custom calculations. Each is calculated once, and again when what its script is given has changed. One
// for the whole program; belongs to the window's thread.
class CustomValues : public QObject, public CustomLabelSource {
    Q_OBJECT
public:
    CustomValues(const CustomDefinitions& definitions, JobRunner& jobs);

    // Whoever asks for values to show them on the screen holds one of these meanwhile. Scripts then run only for a
    // slice of time; beyond it a placeholder stands for their value, a job calculates it, and Deferred tells when to
    // ask again. Everybody else, such as an export, waits for the value.
    class Deferring {
    public:
        explicit Deferring(const CustomValues& values) : m_values(values) { ++values.m_deferring; }
        Deferring(const Deferring&) = delete;
        ~Deferring() { --m_values.m_deferring; }

    private:
        const CustomValues& m_values;
    };
    uint64_t DeferredCount() const { return m_deferredCount; } // what was derived while it grew must not be kept
    bool DefersMore() const;                                   // false: what is deferred now has to be asked for again
    static CustomValue Placeholder();

    // Many values at once: what RunScripts has to calculate for all that read asks for, and what it came to. After that
    // read finds its values without running a script.
    ScriptRuns FindMissing(const std::function<void()>& read) const;
    void Keep(const std::vector<ScriptValue>& values) const;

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
    struct Script {
        int number; // stands for its code in the keys
        bool mayReadDecimals;
        int timeoutsInARow = 0;
        bool hasEnded = false; // in time, for some object
    };
    const DefinitionSet& Definitions() const { return m_definitions.Get(); }
    Script& ScriptOf(const QByteArray& code) const;
    static QByteArray KeyOf(const Script& script, const std::vector<const Mobj*>& objects);
    void Defer(const QByteArray& code, const QByteArray& key, const std::vector<const Mobj*>& objects) const;
    void CalculateDeferred();

    const CustomDefinitions& m_definitions;
    JobRunner& m_jobs;
    mutable QHash<QByteArray, Script> m_scripts; // by their code
    mutable QCache<QByteArray, ScriptResult> m_results;
    mutable LuaBridge m_bridge;

    mutable int m_deferring = 0;
    mutable uint64_t m_deferredCount = 0;
    mutable std::chrono::steady_clock::duration m_spent{}; // in scripts, of the current slice
    mutable QTimer m_sliceEnd;
    mutable ScriptRuns m_deferred;
    bool m_isCalculating = false;
    mutable ScriptRuns* m_missing = nullptr; // while they are being found
};
