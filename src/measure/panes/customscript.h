#pragma once

#include "measure/panes/measuring.h"

class CMeasureDoc;

// What a script is tried on while the user writes it: objects of the image, the selected ones first, or examples where
// it has none of that kind.
class ScriptObjects {
public:
    ScriptObjects(const Measuring& measuring, const DefinitionSet& definitions, const LuaCodeObject& calculation,
                  const CMeasureDoc* document);
    ScriptObjects(const ScriptObjects&) = delete;

    const std::vector<const Mobj*>& Get() const { return m_objects; }
    bool AreExamples() const { return !m_examples.empty(); }

private:
    void Find(const CMeasureDoc& document, const std::vector<MeasureMode>& modes);
    ObjectScene m_scene; // of the examples
    std::vector<std::unique_ptr<Mobj>> m_examples;
    std::vector<const Mobj*> m_objects;
};

// The names by which scripts reach what a table holds, such as "objects[1]" or "units", and what stands there now.
struct ScriptName {
    QString name; // without that of the table
    QString value;
};
std::vector<ScriptName> NamesIn(const QString& table, const std::vector<const Mobj*>& objects);

// With which a new own measure begins. The user replaces the part that is marked.
struct ScriptStart {
    QByteArray code;
    QByteArray marked;
};
ScriptStart StartOfScript(MeasureMode target);

// What went wrong, in the user's words, and the line where; 0: none is known. Nothing for a text that is a value.
struct ScriptError {
    QString text;
    int line = 0;
};
std::optional<ScriptError> FindScriptError(const QString& result);
