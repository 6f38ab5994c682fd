/*
 * Runs scripts in a separate runner process and turns its fixed-size replies into results.
 * ScriptArguments records the objects and then the units as bytes, Send writes one request that
 * may carry several such arguments, and Receive reads one reply at a time, in the order of the
 * arguments. After a Send, as many replies must be read as arguments were sent, or the runner must
 * be closed: a leftover reply would pass for the result of the next script.
 */
#include "measure/custom/luabridge.h"

#include "base/files.h"
#include "base/text.h"
#include "measure/custom/luaobjects.h"
#include "measure/objects/mobj.h"
#include "platform/glossan/glossan.h"

#include <QCoreApplication>
#include <QProcess>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace {

constexpr int kReplyTimeout = 20'000; // ms; the runner limits each script itself, so this only catches a stopped runner

void PushUnits(LuaStack& stack, const ObjectScene& scene)
{
    const UnitTable& units = scene.settings.units;
    stack.PushTable();
    stack.PushString(units.Current().abbreviation.toUtf8());
    stack.SetField("unitabbr");
    stack.PushNumber(scene.scale);
    stack.SetField("resolution");
    stack.PushNumber(units.decimals); // its name says something else, but scripts rely on it
    stack.SetField("unitratio");
    stack.PushNumber(units.Current().factor);
    stack.SetField("unitfactor");
}

// The reply comes from where a script has run: nothing in it is trusted.
QString TextOf(const LuaReply& reply)
{
    if (reply.kind == LuaReply::TimedOut) return glossan_string("ids_scripttooslow");
    if (reply.kind == LuaReply::Crashed) return glossan_string("ids_scriptfailed");
    return QString::fromUtf8(reply.text, qsizetype(std::min(size_t(reply.textSize), sizeof reply.text)));
}

ScriptResult ResultOf(const LuaReply& reply)
{
    switch (reply.kind) {
    case LuaReply::LoadFailed:
    case LuaReply::Nothing:
        return {};
    case LuaReply::Boolean:
        // The comparison yields a bool and so selects that alternative of the variant, not the
        // double.
        return {reply.number != 0};
    case LuaReply::Number:
        return {reply.number};
    default:
        return {TextOf(reply), reply.kind == LuaReply::TimedOut};
    }
}

template <class Value> QByteArray BytesOf(const Value& value)
{
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

} // namespace

LuaBridge::LuaBridge() : m_runner(std::make_unique<QProcess>())
{
    m_runner->setProgram(QCoreApplication::applicationDirPath() + u"/orvalen-lua"_s);
    m_runner->setStandardErrorFile(QProcess::nullDevice());
}

LuaBridge::~LuaBridge()
{
    m_runner->close();
}

void LuaBridge::Send(const QByteArray& code, std::span<const QByteArray> arguments)
{
    if (m_runner->state() == QProcess::NotRunning) m_runner->start();
    // Without a runner nothing is written, and the Receive that follows reports a crash.
    if (!m_runner->waitForStarted(kReplyTimeout)) return;
    // Sizes go ahead of the data: a script of 10 bytes with arguments of 3 and 5 bytes is sent as
    // the header, 10 bytes, 4 + 3 and 4 + 5.
    QByteArray request = BytesOf(LuaRequest{uint32_t(code.size()), uint32_t(arguments.size())}) + code;
    for (const QByteArray& each : arguments)
        request += BytesOf(uint32_t(each.size())) + each;
    m_runner->write(request);
}

LuaReply LuaBridge::Receive()
{
    LuaReply reply;
    // A reply may come in pieces. The time limit holds for one wait, not for the sum of them.
    while (m_runner->bytesAvailable() < qint64(sizeof reply))
        if (!m_runner->waitForReadyRead(kReplyTimeout)) {
            m_runner->kill(); // close alone would wait until it has read everything
            m_runner->close();
            return {LuaReply::Crashed};
        }
    m_runner->read(reinterpret_cast<char*>(&reply), sizeof reply);
    return reply;
}

void LuaBridge::RunMany(const QByteArray& code, std::span<const QByteArray> arguments, const TakeResult& take)
{
    // Goes round again after a crash, with a new runner. The argument that failed is already gone:
    // if the third of five fails, take gets two results and a crash, then a request for the last
    // two follows.
    while (!arguments.empty()) {
        Send(code, arguments);
        do {
            const LuaReply reply = Receive();
            arguments = arguments.subspan(1);
            if (!take(ResultOf(reply))) return m_runner->close(); // with what it still had to do
        } while (!arguments.empty() && m_runner->isOpen());
    }
}

std::optional<QByteArray> ScriptArguments(const std::vector<const Mobj*>& objects)
{
    LuaStack arguments;
    arguments.PushTable();
    for (int index = 0; const Mobj* object : objects) {
        if (!PushLua(arguments, *object)) return std::nullopt;
        arguments.SetIndex(++index);
    }
    PushUnits(arguments, objects.front()->Scene());
    return arguments.Bytes();
}

ScriptResult LuaBridge::RunLuaMeasureScript(const std::vector<const Mobj*>& objects, const QByteArray& code)
{
    // An empty list must stop here, since ScriptArguments reads the units from the first object.
    const std::optional<QByteArray> arguments = objects.empty() ? std::nullopt : ScriptArguments(objects);
    if (!arguments) return {};
    Send(code, {&*arguments, 1});
    return ResultOf(Receive());
}

QByteArray ReadScriptFile(const QString& path)
{
    constexpr int64_t kMaxSize = 1 << 20;
    QByteArray code = ReadWholeFile(path, kMaxSize);
    if (const qsizetype end = code.indexOf('\0'); end >= 0) code.truncate(end);
    if (code.trimmed().isEmpty()) throw Failure("ids_errfileformat", {path});
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(code);
    // Strict decoding tells the encodings apart: a lone byte E9 is an error in UTF-8, so the file
    // is read as Windows-1252, where it is é.
    if (!utf8.hasError()) return text.toUtf8();
    return FromWindows1252({reinterpret_cast<const uint8_t*>(code.constData()), size_t(code.size())}).toUtf8();
}

void CheckScript(const QByteArray& code)
{
    LuaBridge bridge;
    const QByteArray noArguments;
    bridge.Send(code, {&noArguments, 1});
    const LuaReply reply = bridge.Receive();
    // Whatever else comes back, a value as well as a timeout or a crash, ends in a Failure.
    if (reply.kind != LuaReply::Nothing) throw Failure("ids_scripterror", {TextOf(reply)});
}
