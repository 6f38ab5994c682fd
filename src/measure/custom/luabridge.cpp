#include "measure/custom/luabridge.h"

#include "base/files.h"
#include "base/text.h"
#include "measure/custom/luaobjects.h"
#include "measure/custom/luapatterns.h"
#include "measure/custom/scriptlimits.h"
#include "platform/glossan/glossan.h"

#include <QStringDecoder>
#include <lua.hpp>

namespace {

// What Lua's own versions do where nothing can interrupt them is done here where it can.
constexpr char kPrelude[] = R"(
local pcall, sort, insert, select, error = pcall, table.sort, table.insert, select, error
local function handle(handler, done, ...)
    if done then return done, ... end
    return done, handler((...))
end
function xpcall(action, handler, ...) return handle(handler, pcall(action, ...)) end
function table.sort(list, before)
    return sort(list, before and function(a, b) return before(a, b) end or function(a, b) return a < b end)
end
function table.insert(list, ...)
    if select('#', ...) > 1 and (...) < 1 then error('position out of bounds') end
    return insert(list, ...)
end
function print() end
)";

// They read files, load what can't be checked, or work while nothing can stop them.
constexpr const char* kForbidden[] = {"dofile", "loadfile", "load", "loadstring", "newproxy"};

constexpr lua_CFunction kLibraries[] = {luaopen_base, luaopen_math, luaopen_string, luaopen_table};

// One run. What needs memory of ours is there before Lua begins, since its errors leave functions without clearing up.
struct Run {
    const QByteArray& code;
    const std::vector<LuaObject>& objects;
    const ObjectScene* scene; // null: the script is only checked
    QByteArray unit{};
    ScriptLimits limits{};
    ScriptResult result{};
};

void OpenLibraries(lua_State* state)
{
    for (lua_CFunction library : kLibraries) {
        lua_pushcfunction(state, library);
        lua_call(state, 0, 0);
    }
    for (const char* name : kForbidden) {
        lua_pushnil(state);
        lua_setglobal(state, name);
    }
    OpenPatterns(state);
    if (luaL_loadbufferx(state, kPrelude, sizeof kPrelude - 1, "=prelude", "t") != 0) lua_error(state);
    lua_call(state, 0, 0);
}

void PushUnits(lua_State* state, const Run& run)
{
    const UnitTable& units = run.scene->settings.units;
    lua_createtable(state, 0, 4);
    lua_pushlstring(state, run.unit.constData(), size_t(run.unit.size()));
    lua_setfield(state, -2, "unitabbr");
    lua_pushnumber(state, run.scene->scale);
    lua_setfield(state, -2, "resolution");
    lua_pushinteger(state, units.decimals); // its name says something else, but scripts rely on it
    lua_setfield(state, -2, "unitratio");
    lua_pushnumber(state, units.Current().factor);
    lua_setfield(state, -2, "unitfactor");
}

QString TextOf(lua_State* state)
{
    constexpr size_t kLongest = 511;
    size_t size = 0;
    const char* text = lua_tolstring(state, -1, &size);
    return text ? QString::fromUtf8(text, qsizetype(std::min(size, kLongest))) : QString();
}

void TakeResult(lua_State* state, ScriptResult& result)
{
    if (lua_type(state, -1) == LUA_TBOOLEAN)
        result.value = lua_toboolean(state, -1) != 0;
    else if (lua_isnumber(state, -1))
        result.value = double(lua_tonumber(state, -1));
    else if (lua_isstring(state, -1))
        result.value = TextOf(state);
}

int Work(lua_State* state)
{
    Run& run = *static_cast<Run*>(lua_touserdata(state, 1));
    OpenLibraries(state);
    run.limits.Start(state);
    if (luaL_loadbufferx(state, run.code.constData(), size_t(run.code.size()), "=script", "t") != 0) lua_error(state);
    lua_call(state, 0, 0);
    if (!run.scene) return 0;
    lua_getglobal(state, "main");
    lua_createtable(state, int(run.objects.size()), 0);
    for (int i = 0; const LuaObject& object : run.objects) {
        object.PushLua(state);
        lua_rawseti(state, -2, ++i);
    }
    PushUnits(state, run);
    lua_call(state, 2, 1);
    TakeResult(state, run.result);
    return 0;
}

// The error that ended it; empty: none did.
QString Execute(Run& run)
{
    const std::unique_ptr<lua_State, decltype(&lua_close)> state(run.limits.NewState(), lua_close);
    const bool isDone = lua_cpcall(state.get(), Work, &run) == 0;
    run.result.wasTooSlow = run.limits.IsOver();
    if (run.result.wasTooSlow) return glossan_string("ids_scripttooslow");
    if (isDone) return {};
    const QString error = TextOf(state.get());
    return error.isEmpty() ? glossan_string("ids_scriptfailed") : error;
}

} // namespace

ScriptResult RunLuaMeasureScript(const std::vector<const Mobj*>& objects, const QByteArray& code)
{
    std::vector<LuaObject> tables;
    for (const Mobj* object : objects) {
        auto table = LuaObject::From(*object);
        if (!table) return {};
        tables.push_back(std::move(*table));
    }
    if (tables.empty()) return {};
    const ObjectScene& scene = objects.front()->Scene();
    Run run{code, tables, &scene, scene.settings.units.Current().abbreviation.toUtf8()};
    if (const QString error = Execute(run); !error.isEmpty()) run.result.value = error;
    return run.result;
}

QByteArray ReadScriptFile(const QString& path)
{
    constexpr int64_t kLargest = 1 << 20;
    QByteArray code = ReadWholeFile(path, kLargest);
    if (const qsizetype end = code.indexOf('\0'); end >= 0) code.truncate(end);
    if (code.trimmed().isEmpty()) throw Failure("ids_errfileformat", {path});
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(code);
    if (!utf8.hasError()) return text.toUtf8();
    return FromWindows1252({reinterpret_cast<const uint8_t*>(code.constData()), size_t(code.size())}).toUtf8();
}

void CheckScript(const QByteArray& code)
{
    Run run{code, {}, nullptr};
    if (const QString error = Execute(run); !error.isEmpty()) throw Failure("ids_scripterror", {error});
}
