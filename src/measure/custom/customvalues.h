#pragma once

#include "measure/custom/customdefinitions.h"
#include "measure/custom/luabridge.h"
#include "measure/objects/customlabelsource.h"
#include "measure/objects/mobj.h"

#include <QCache>
#include <QTimer>
#include <chrono>
#include <map>

// The result of a custom calculation: a number in the current units, or a text instead, which may be an error message.
struct CustomValue {
    std::optional<double> number{};
    QString text{};
    bool isPending = false; // its script is still to run: a placeholder, which nobody caches
};

// The pending runs of scripts: their arguments, by the script's code and the key of the value. They hold no reference
// to the objects.
using ScriptRuns = std::map<std::pair<QByteArray, QByteArray>, QByteArray>;
struct ScriptValue {
    QByteArray code, key;
    ScriptResult result;
};
// Runs the scripts, on any thread. With a time limit, some values may be left out. A script that keeps timing out is
// given up.
std::vector<ScriptValue> RunScripts(const ScriptRuns& runs, Progress& progress,
                                    std::optional<std::chrono::milliseconds> limit = std::nullopt);

// The cached values of custom calculations. A value is calculated again only when the arguments of its script have
// changed. One for the whole program; belongs to the window's thread.
class CustomValues : public QObject, public CustomLabelSource {
    Q_OBJECT
public:
    CustomValues(const CustomDefinitions& definitions, JobRunner& jobs);

    // Hold one of these while asking for values to show them on the screen. Scripts then run only for a slice of time;
    // after that, values are placeholders, a job calculates them, and Deferred is emitted when it is worth asking
    // again. Without it, as in an export, the caller waits for each value.
    class Deferring {
    public:
        explicit Deferring(const CustomValues& values) : m_values(values) { ++values.m_deferring; }
        Deferring(const Deferring&) = delete;
        ~Deferring() { --m_values.m_deferring; }

    private:
        const CustomValues& m_values;
    };
    bool DefersMore() const; // deferred values have to be asked for again
    static CustomValue Placeholder();

    // For many values at once: FindMissing gives the runs for all values that read asks for, RunScripts runs them, and
    // Keep stores the results. Then read finds its values without running a script.
    ScriptRuns FindMissing(const std::function<void()>& read) const;
    void Keep(const std::vector<ScriptValue>& values) const;

    // objects: a single object, the members of a group in their order, or all objects of a layer; see
    // LuaCodeObject::target.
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
        bool hasEnded = false; // it has terminated in time for at least one object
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
    mutable std::chrono::steady_clock::duration m_spent{}; // time that scripts took of the current slice
    mutable QTimer m_sliceEnd;
    mutable ScriptRuns m_deferred;
    bool m_isCalculating = false;
    mutable ScriptRuns* m_missing = nullptr; // set while FindMissing runs
};
