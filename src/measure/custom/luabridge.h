#pragma once

#include "measure/objects/mobj.h"

#include <variant>

// Own measures are Lua scripts. A script defines main(objects, units); what that returns is the value. Scripts come
// with files from other people: they get the functions for numbers, texts and tables and nothing else, and they can
// neither run for long nor take much memory. Every run is on its own.

struct ScriptResult {
    std::variant<std::monostate, bool, double, QString> value; // a text may be the error that ended it
    bool wasTooSlow = false;
};

// Nothing when one of the objects can't be used by scripts.
ScriptResult RunLuaMeasureScript(const std::vector<const Mobj*>& objects, const QByteArray& code);

QByteArray ReadScriptFile(const QString& path); // as UTF-8
void CheckScript(const QByteArray& code);       // throws a Failure that says what is wrong with it
