/*
 * Runs Lua scripts over measured objects and compares what comes back, turned into text by TextOf
 * so that one table can hold numbers, strings, errors and missing results. Run() hands the line of
 * the fixture to the bridge; the larger tests call the bridge themselves with other objects or
 * with arguments prepared in advance. One bridge serves all runs of a test, so the tests also show
 * that endless loops, exhausted memory and interpreter failures don't reach the next run. The last
 * test covers what happens before a run: checking a script and reading it from a file.
 */
#include "measure/custom/luabridge.h"

#include "measure/objects/objecttest.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

using M = MeasureMode;

// Error messages are strings too and look like returned text. Numbers have five significant
// digits, so a million reads "1e+06". A text "12" and the number 12 can't be told apart here.
std::string TextOf(const ScriptResult& result)
{
    if (const double* number = std::get_if<double>(&result.value))
        return QString::number(*number, 'g', 5).toStdString();
    if (const bool* yes = std::get_if<bool>(&result.value)) return *yes ? "yes" : "no";
    if (const QString* text = std::get_if<QString>(&result.value)) return text->toStdString();
    return "nothing";
}

class LuaScripts : public testing::Test {
protected:
    std::string Run(const QByteArray& code) { return TextOf(bridge.RunLuaMeasureScript({line.get()}, code)); }

    LuaBridge bridge;
    Desk desk;
    // Stands behind the desk because its initializer draws on it. The ends are 30 and 40 pixels
    // apart, so the length is 50.
    std::unique_ptr<Mobj> line = desk.Draw(M::Line, {{10, 10}, {40, 50}});
};

} // namespace

TEST_F(LuaScripts, GivesWhatMainReturns)
{
    // The order matters for "x": one script sets it as a global and the next must not find it.
    // Without a main the call itself fails and gives a message, while a script that doesn't parse
    // gives nothing. The level 0 in error() keeps the position out of the message. The square root
    // in the second row is that of 50.
    const struct {
        const char* code;
        const char* result;
    } rows[] = {
        {"function main(o) return #o end", "1"},
        {"local s = math.sqrt function main(o) return s(o[1].length) end", "7.0711"},
        {"function main(o, u) return u.unitabbr .. u.unitratio .. ' ' .. u.unitfactor end", "px2 -1"},
        {"function main() return '12' end", "12"},
        {"function main() return 1 > 2 end", "no"},
        {"function main() return 'µm' end", "µm"},
        {"function main() return {} end", "nothing"},
        {"function main() end", "nothing"},
        {"function main() print('looking') error('no cell', 0) end", "no cell"},
        {"x = 1", "attempt to call a nil value"},
        {"function main() return x end", "nothing"}, // of no run before
        {"function main(", "nothing"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(Run(row.code), row.result) << row.code;
}

// What the users' scripts are written against.
TEST_F(LuaScripts, ShowsObjectsToScripts)
{
    // Writes a table as one line of text. Lua gives keys in no fixed order, so they are sorted;
    // they sort as text, which suits lists of up to nine items, as 10 would come before 2. Keys
    // that are numbers are left out, so a list shows as {5 10} and a point with named fields as
    // {x=7 y=8}. The name is removed first because it isn't part of what is compared.
    constexpr const char* kDump = R"(
local function text(value)
    if type(value) == 'number' then return string.format('%.4g', value) end
    if type(value) ~= 'table' then return tostring(value) end
    local parts, keys = {}, {}
    for key in pairs(value) do keys[#keys + 1] = key end
    table.sort(keys, function(a, b) return tostring(a) < tostring(b) end)
    for _, key in ipairs(keys) do
        parts[#parts + 1] = (type(key) == 'string' and key .. '=' or '') .. text(value[key])
    end
    return '{' .. table.concat(parts, ' ') .. '}'
end
function main(objects) objects[1].name = nil return text(objects[1]) end
)";
    const std::vector<QPoint> square{{10, 10}, {30, 10}, {30, 30}, {10, 30}}, inner{{15, 15}, {25, 15}, {25, 25}};
    // "pt" keeps the clicked pixels, while lengths, areas and most centres are calibrated. At two
    // pixels to the unit, the rectangle of 30 by 40 pixels becomes 15 by 20, with area 300 and
    // length 70. The foci of the ellipse stay in pixels as well: half axes of 30 and 20 put them
    // 22.36 from the centre at y=40. Angles are in radians and don't change. "nothing" is expected
    // for objects that have no values to give.
    const struct {
        M mode;
        std::vector<QPoint> clicks;
        const char* fields;
        std::vector<QPoint> inner{};
    } rows[] = {
        {M::Point, {{7, 8}}, "{pt={{x=7 y=8}} type=point}"},
        {M::Line, {{40, 50}, {10, 10}}, "{length=25 pt={{x=40 y=50} {x=10 y=10}} type=line}"},
        {M::Rectangle2,
         {{40, 50}, {10, 10}},
         "{area=300 height=20 length=70 pt={{x=40 y=50} {x=10 y=10}} type=rect width=15}"},
        {M::Angle3,
         {{20, 10}, {10, 10}, {10, 20}},
         "{angle=1.571 pt={{x=20 y=10} {x=10 y=10} {x=10 y=20}} type=angle}"},
        {M::Circle1,
         {{50, 50}, {60, 50}},
         "{area=78.54 center={25 25} length=31.42 pt={{x=50 y=50} {x=60 y=50}} radius=5 type=circle}"},
        {M::Annulus, // its centre stays in pixels
         {{50, 50}, {60, 50}, {70, 50}},
         "{area=78.54 center={50 50} length={31.42 62.83} pt={{x=50 y=50} {x=60 y=50} {x=70 y=50}} radius={5 10} "
         "type=annulus}"},
        {M::TwoCircles1,
         {{20, 20}, {30, 20}, {20, 60}, {40, 60}},
         "{area={78.54 314.2} center={{10 10} {10 30}} distance=20 length={31.42 62.83} pt={{x=20 y=20} {x=30 y=20} "
         "{x=20 y=60} {x=40 y=60}} radius={5 10} type=twocircle}"},
        {M::Ellipse5,
         {{30, 40}, {70, 40}, {50, 10}, {50, 70}, {62, 16}},
         "{angle=1.571 area=471.2 center={25 20} eccentricity=0.7454 f={{50 62.36} {50 17.64}} length=79.33 pt={{x=30 "
         "y=40} {x=70 y=40} {x=50 y=10} {x=50 y=70} {x=62 y=16}} radius={15 10} type=ellipse5p}"},
        {M::Polygon, square,
         "{angledeviation=0 area=100 center={10 10} length=40 lengthdeviation=0 pt={{x=10 y=10} {x=30 y=10} {x=30 "
         "y=30} {x=10 y=30}} segmentangle={1.571 1.571 1.571 1.571} segmentlength={10 10 10 10} type=poly}"},
        {M::Polygon2, square,
         "{area=100 center={10 10} length=30 pt={{x=10 y=10} {x=30 y=10} {x=30 y=30} {x=10 y=30}} type=poly}"},
        {M::Rectangle3,
         {{10, 10}, {40, 50}, {0, 80}},
         "{area=625 center={2.5 22.5} length=100 pt={{x=10 y=10} {x=40 y=50} {x=0 y=80} {x=-30 y=40}} type=poly}"},
        {M::PolygonHollowness, square,
         "{area={100 12.5} hollowness=12.5 pt={{{x=10 y=10} {x=30 y=10} {x=30 y=30} {x=10 y=30}} {{x=15 y=15} {x=25 "
         "y=15} {x=25 y=25}}} type=polyhollowness}",
         inner},
        {M::Vertical3,
         {{10, 10}, {50, 10}, {30, 40}},
         "{foot={30 10} length=15 pt={{x=10 y=10} {x=50 y=10} {x=30 y=40}} type=vertical}"},
        {M::FlatnessRatio,
         {{10, 10}, {50, 10}, {10, 20}, {30, 20}},
         "{flatnessratio=2 length={20 10} pt={{x=10 y=10} {x=50 y=10} {x=10 y=20} {x=30 y=20}} type=flatnessratio}"},
        {M::Arrow, {{10, 10}, {40, 50}}, "nothing"},
        {M::Circle3, {{10, 10}, {20, 10}, {30, 10}}, "nothing"}, // no circle runs through them
    };
    // Has to come before the drawing and the runs, as the expected values are in units of two
    // pixels.
    desk.Calibrate(2);
    for (const auto& row : rows) {
        const auto object = desk.Draw(row.mode, row.clicks, {}, row.inner);
        EXPECT_EQ(TextOf(bridge.RunLuaMeasureScript({object.get()}, kDump)), row.fields) << int(row.mode);
    }
    line->name = u"Zelle µ"_s;
    // The list row reaches scripts as "group".
    line->listRow = 4;
    EXPECT_EQ(Run("function main(o) return o[1].name .. o[1].group end"), "Zelle µ4");
}

TEST_F(LuaScripts, StopsWhatWouldNeverEnd)
{
    // The first script hangs while it is loaded, before main is called. The others hide the loop
    // where a stop by an ordinary Lua error isn't enough: pcall and xpcall catch it, a coroutine
    // has hooks of its own, and library functions call back. The last four spend their time inside
    // library functions, where no Lua instruction is counted: twenty wildcards over 300 letters
    // without a "b" try an astronomic number of splits.
    const char* const codes[] = {
        "while true do end",
        "function main() while true do end end",
        "function main() while true do pcall(function() while true do end end) end end",
        "function main() xpcall(function() while true do end end, function() while true do end end) end",
        "function main() xpcall(error, function() while true do end end) end",
        "function main() coroutine.wrap(function() while true do end end)() end",
        "function main() return (('x'):gsub('x', function() while true do end end)) end",
        "function main() table.sort({3, 2, 1}, function() while true do end end) end",
        "function main() return setmetatable({}, {__index = function() while true do end end}).x end",
        // In functions that are not written in Lua.
        "function main() return ('a'):rep(300):find(('.-'):rep(20) .. 'b') end",
        "function main() return ('a'):rep(300):match(('a*'):rep(20) .. 'b') end",
        "function main() return ('('):rep(1e6):gsub('%b()', '') end",
        "function main() table.move({}, 1, 1e15, 2) end",
    };
    for (const char* code : codes) {
        SCOPED_TRACE(code);
        const ScriptResult result = bridge.RunLuaMeasureScript({line.get()}, code);
        // The flag tells a stopped run from a script that returns the same text.
        EXPECT_TRUE(result.timedOut);
        EXPECT_EQ(TextOf(result), "The script takes too long");
    }
}

// Many runs share a process. None may see another, take its time or its memory, or end it.
TEST_F(LuaScripts, RunApartForManyObjects)
{
    // Counts in a global, in the string library and in the metatable of strings. In a fresh state
    // these are 1 each, so a sum other than 3 shows that something of an earlier run is left.
    // Lengths 20, 70 and 120 loop for ever, and 21, 71 and 121 ask for a gigabyte.
    constexpr const char* kCode = R"(
function main(objects)
    local length = objects[1].length
    count = (count or 0) + 1
    string.count = (string.count or 0) + 1
    getmetatable('').count = (getmetatable('').count or 0) + 1
    if count + string.count + getmetatable('').count ~= 3 then return 'not alone' end
    if length % 50 == 20 then while true do end end
    if length % 50 == 21 then return #('x'):rep(1e9) end
    return length
end)";
    // The arguments are complete copies of the values, so the line can be replaced in each round.
    std::vector<QByteArray> arguments;
    for (int length = 1; length <= 150; ++length) {
        line = desk.Draw(M::Line, {{0, 0}, {length, 0}});
        arguments.push_back(*ScriptArguments({line.get()}));
    }
    int length = 0;
    // Results come one at a time in the order of the arguments, which lets the counter stand for
    // the length. Returning false ends the series: 140 is the last one delivered, although 150
    // were given.
    bridge.RunMany(kCode, arguments, [&](const ScriptResult& result) {
        const int rest = ++length % 50;
        const std::string expected = rest == 20   ? "The script takes too long"
                                     : rest == 21 ? "not enough memory"
                                                  : std::to_string(length);
        EXPECT_EQ(TextOf(result), expected) << length;
        return length < 140;
    });
    EXPECT_EQ(length, 140);
    // Ending a series early must leave the bridge ready for a new script.
    EXPECT_EQ(Run("function main() return 'the next' end"), "the next");
}

TEST_F(LuaScripts, OutliveWhatBreaksTheInterpreter)
{
    // Recursion through metamethods that are library functions, huge pattern sets, and a position
    // that isn't a number. The third does about 10^12 replacements that add nothing to the result,
    // so the memory limit can't end it.
    const char* const codes[] = {
        "local t={} setmetatable(t,{__call=pcall}) return t()",
        "return tostring(setmetatable({}, {__tostring=tostring}))",
        "return ('a'):rep(1e6):gsub('', ('%0'):rep(1e6))",
        "return ('a'):rep(1e6):find('%f['..('b'):rep(1e6)..']')",
        "return ('a'):rep(1e6):find('['..('b'):rep(1e7)..']')",
        "table.insert({}, 0/0, 1)",
    };
    for (const char* code : codes) {
        // Which limit is met first isn't fixed, so several outcomes count, even a plain yes or no.
        // What matters is the next run.
        EXPECT_THAT(Run(QByteArray("function main() ") + code + " end"),
                    testing::ContainsRegex("too long|failed|stack overflow|^yes$|^no$"))
            << code;
        EXPECT_EQ(Run("function main(o) return o[1].length end"), "50") << "after " << code;
    }
}

TEST_F(LuaScripts, GivesScriptsNeitherFilesNorMemory)
{
    // The first ten reach for functions that scripts don't have, and calling them fails with a nil
    // value. The others use up memory or the stack, or insert far outside a table.
    const char* const codes[] = {
        "return io.open('/etc/passwd')",
        "return os.execute('true')",
        "return require('ffi')",
        "return package.loadlib('libc.so.6', 'system')",
        "return debug.getregistry()",
        "return dofile('/etc/passwd')",
        "return loadfile('/etc/passwd')",
        "return loadstring('return 1')()",
        "return load(function() end)",
        "return newproxy(true)",
        "return #('x'):rep(1e9)",
        "local t = {} for i = 1, 1e9 do t[i] = ('x'):rep(1e6) .. i end",
        "local s = 'x' while true do s = s .. s end",
        "table.insert({}, -2^31, 1)",
        "return ('x'):rep(3e7):gsub('x', 'xxxxxxxx')",
        "local function f() return (('x'):gsub('x', f)) end return f()",
    };
    for (const char* code : codes) {
        SCOPED_TRACE(code);
        const ScriptResult result =
            bridge.RunLuaMeasureScript({line.get()}, QByteArray("function main() ") + code + " end");
        // The expression may match anywhere in the message, as the text around it differs.
        EXPECT_THAT(TextOf(result),
                    testing::ContainsRegex("nil value|not enough memory|stack overflow|bounds|too long|failed"));
    }
    // Compiled code is refused when it is added; a script has to be source text.
    EXPECT_EQ(FailureKeyOf([] { CheckScript("\x1bLJ\x02\x02\x0b"); }), "ids_scripterror") << "no bytecode";
    // The limit leaves room for ordinary work: a million characters fit, a thousand million above
    // don't.
    EXPECT_EQ(Run("function main() return #('x'):rep(1e6) end"), "1e+06");
}

TEST_F(LuaScripts, ChecksScriptsWhenTheyAreAdded)
{
    // The first line calls a library at the top level, so the check needs the same functions as a
    // real run.
    EXPECT_EQ(FailureKeyOf([] { CheckScript("local s = math.sqrt function main() return s(2) end"); }),
              "nothing failed");
    EXPECT_EQ(FailureKeyOf([] { CheckScript("function main("); }), "ids_scripterror");
    // The text parses without error. It fails because checking also runs the top level, and that
    // doesn't end.
    EXPECT_EQ(FailureKeyOf([] { CheckScript("while true do end"); }), "ids_scripterror");

    QTemporaryDir folder;
    // The code is handed on as UTF-8 whatever the file holds. A lone 0xB5 isn't valid UTF-8 and is
    // read as the single-byte "µ". The third row gives its length of 7, or the byte array would
    // itself end at the zero and test nothing.
    const struct {
        const char* what;
        QByteArray bytes;
        const char16_t* code;
    } rows[] = {
        {"as it is", "return 'µ'", u"return 'µ'"},
        {"from an old system", "return '\xB5'", u"return 'µ'"},
        {"up to a zero", QByteArray("x = 1\0y", 7), u"x = 1"},
        {"with a mark", "\xEF\xBB\xBFx = 1", u"x = 1"},
    };
    for (const auto& row : rows) {
        const QString path = folder.filePath(u"a.lua"_s);
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(row.bytes) == row.bytes.size());
        // The bytes may still be in the buffer of the file; closing writes them out before the
        // script is read.
        file.close();
        EXPECT_EQ(QString::fromUtf8(ReadScriptFile(path)), row.code) << row.what;
    }
    // Creates the file without content; the temporary object closes it at the end of the
    // statement.
    QFile(folder.filePath(u"empty.lua"_s)).open(QIODevice::WriteOnly);
    EXPECT_EQ(FailureKeyOf([&] { ReadScriptFile(folder.filePath(u"empty.lua"_s)); }), "ids_errfileformat");
}
