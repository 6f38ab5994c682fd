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

LuaReply LuaBridge::Run(const QByteArray& code, const QByteArray& arguments)
{
    if (m_runner->state() == QProcess::NotRunning) m_runner->start();
    if (!m_runner->waitForStarted(kReplyTimeout)) return {LuaReply::Crashed};
    const LuaRequest request{uint32_t(code.size()), uint32_t(arguments.size())};
    m_runner->write(QByteArray(reinterpret_cast<const char*>(&request), sizeof request) + code + arguments);

    LuaReply reply;
    while (m_runner->bytesAvailable() < qint64(sizeof reply))
        if (!m_runner->waitForReadyRead(kReplyTimeout)) {
            m_runner->close();
            return {LuaReply::Crashed};
        }
    m_runner->read(reinterpret_cast<char*>(&reply), sizeof reply);
    return reply;
}

ScriptResult LuaBridge::RunLuaMeasureScript(const std::vector<const Mobj*>& objects, const QByteArray& code)
{
    if (objects.empty()) return {};
    LuaStack arguments;
    arguments.PushTable();
    for (int index = 0; const Mobj* object : objects) {
        if (!PushLua(arguments, *object)) return {};
        arguments.SetIndex(++index);
    }
    PushUnits(arguments, objects.front()->Scene());

    switch (const LuaReply reply = Run(code, arguments.Bytes()); reply.kind) {
    case LuaReply::LoadFailed:
    case LuaReply::Nothing:
        return {};
    case LuaReply::Boolean:
        return {reply.number != 0};
    case LuaReply::Number:
        return {reply.number};
    default:
        return {TextOf(reply), reply.kind == LuaReply::TimedOut};
    }
}

QByteArray ReadScriptFile(const QString& path)
{
    constexpr int64_t kMaxSize = 1 << 20;
    QByteArray code = ReadWholeFile(path, kMaxSize);
    if (const qsizetype end = code.indexOf('\0'); end >= 0) code.truncate(end);
    if (code.trimmed().isEmpty()) throw Failure("ids_errfileformat", {path});
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(code);
    if (!utf8.hasError()) return text.toUtf8();
    return FromWindows1252({reinterpret_cast<const uint8_t*>(code.constData()), size_t(code.size())}).toUtf8();
}

void CheckScript(const QByteArray& code)
{
    const LuaReply reply = LuaBridge().Run(code, {});
    if (reply.kind != LuaReply::Nothing) throw Failure("ids_scripterror", {TextOf(reply)});
}
