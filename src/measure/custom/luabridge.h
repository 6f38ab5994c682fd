#pragma once

#include "measure/custom/luaprotocol.h"

#include <QString>
#include <memory>
#include <variant>
#include <vector>

class Mobj;
class QProcess;

struct ScriptResult {
    std::variant<std::monostate, bool, double, QString> value; // a text may be the error that ended it
    bool timedOut = false;
};

// Runs the Lua scripts of custom calculations. A script defines main(objects, units); what that returns is the value.
// It runs in a sandbox in another process, the script runner, which starts at the first use. No run sees anything of
// another, and none can crash the program or block it for more than a moment.
class LuaBridge {
public:
    LuaBridge();
    ~LuaBridge();

    // Nothing when the script doesn't load, or when scripts can't use one of the objects.
    ScriptResult RunLuaMeasureScript(const std::vector<const Mobj*>& objects, const QByteArray& code);

private:
    friend void CheckScript(const QByteArray& code);
    LuaReply Run(const QByteArray& code, const QByteArray& arguments);

    std::unique_ptr<QProcess> m_runner;
};

QByteArray ReadScriptFile(const QString& path); // as UTF-8
void CheckScript(const QByteArray& code);       // throws a Failure that says what is wrong with it
