#pragma once

#include "measure/custom/luaprotocol.h"

#include <QString>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <variant>
#include <vector>

class Mobj;
class QProcess;

struct ScriptResult {
    std::variant<std::monostate, bool, double, QString> value; // a text may be the error that ended it
    bool timedOut = false;
};

// What a script is given, ready to be sent. Nothing when scripts can't use one of the objects.
std::optional<QByteArray> ScriptArguments(const std::vector<const Mobj*>& objects);

// Runs the Lua scripts of custom calculations. A script defines main(objects, units); what that returns is the value.
// It runs in a sandbox in another process, the script runner, which starts at the first use. No run sees anything of
// another, and none can crash the program or block it for more than a moment. Any thread may have a bridge of its own.
class LuaBridge {
public:
    LuaBridge();
    ~LuaBridge();

    // Nothing when the script doesn't load, or when scripts can't use one of the objects.
    ScriptResult RunLuaMeasureScript(const std::vector<const Mobj*>& objects, const QByteArray& code);

    // One run for each of the arguments: many at once cost far less than one by one. take gets the results in their
    // order, and ends it with false.
    using TakeResult = std::function<bool(ScriptResult result)>;
    void RunMany(const QByteArray& code, std::span<const QByteArray> arguments, const TakeResult& take);

private:
    friend void CheckScript(const QByteArray& code);
    void Send(const QByteArray& code, std::span<const QByteArray> arguments);
    LuaReply Receive(); // closes the runner when it has failed

    std::unique_ptr<QProcess> m_runner;
};

QByteArray ReadScriptFile(const QString& path); // as UTF-8
void CheckScript(const QByteArray& code);       // throws a Failure that says what is wrong with it
