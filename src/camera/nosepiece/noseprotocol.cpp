#include "camera/nosepiece/noseprotocol.h"

#include <QRegularExpression>
#include <numeric>
#include <optional>

using namespace Qt::StringLiterals;
using Codes = NoseProtocol::Codes;

namespace {

std::optional<QByteArray> TakeLine(QByteArray& received, QByteArrayView end)
{
    const qsizetype length = received.indexOf(end);
    if (length < 0) return std::nullopt;
    const QByteArray line = received.left(length);
    received.remove(0, length + end.size());
    return line;
}

void AddDigit(NoseReplies& replies, char digit)
{
    if (digit >= '1' && digit <= '9') replies.positions.push_back(digit - '1');
}

// Binary frames, with a sum of what follows their first two bytes.

QByteArray Frame(char command, int value)
{
    const QByteArray body = "\x06"_ba + command + "\x10\x03\x01\x00"_ba + char(value);
    return "\x5A\xA5"_ba + body + char(std::accumulate(body.begin(), body.end(), 0));
}

void ParseFrames(QByteArray& received, Codes, NoseReplies& replies)
{
    const QByteArray report = "\x5A\xA5\x03\x82\x4F\x4B"_ba;
    for (qsizetype at; (at = received.indexOf(report)) >= 0 && at + report.size() < received.size();) {
        replies.positions.push_back(uint8_t(received[at + report.size()]) - 1);
        received.remove(0, at + report.size() + 1);
    }
    received = received.right(report.size()); // may begin the next one
}

NoseProtocol BinaryProtocol()
{
    return {.query = Frame('\x84', 0),
            .move = [](int position, Codes) { return Frame('\x83', position + 1); },
            .parse = ParseFrames};
}

// Groups of four letters.

void ParseGroups(QByteArray& received, Codes, NoseReplies& replies)
{
    constexpr int kGroup = 4;
    for (; received.size() >= kGroup; received.remove(0, kGroup))
        AddDigit(replies, received[0]);
}

NoseProtocol GroupProtocol()
{
    return {.baudRate = 9600,
            .hasDelimiters = false,
            .greeting = "OOOO",
            .query = "QQQQ",
            .farewell = "CCCC",
            .parse = ParseGroups};
}

// "WJTN": a digit for the position, "R" when there is something to ask for.

void ParseDigits(QByteArray& received, Codes, NoseReplies& replies)
{
    while (const auto line = TakeLine(received, "\r")) {
        const auto first = std::ranges::find_if(*line, [](uint8_t c) { return c > ' ' && c < 0x7F; });
        if (first == line->end()) continue;
        AddDigit(replies, *first);
        replies.wantsQuery |= *first == 'R';
    }
}

NoseProtocol DigitProtocol()
{
    return {.clearsBreak = false,
            .isPolled = true,
            .query = "WJTN\r",
            .move = [](int position, Codes) { return QByteArray("WJTN " + QByteArray::number(position + 1) + '\r'); },
            .parse = ParseDigits};
}

// "STATE": a line with all about the microscope.

void ParseStates(QByteArray& received, Codes, NoseReplies& replies)
{
    static const QRegularExpression state(
        u"STATE SLP:%1,WJ:(%1),YG:%1,BRT:%1,TEMP:%1,SEL:%1,MIN:%1,MAX:%1"_s.arg(uR"(\s*[-+]?\d+)"_s));
    while (const auto line = TakeLine(received, "\r\n"))
        if (const int position = state.match(QString::fromLatin1(*line)).captured(1).toInt(); position > 0)
            replies.positions.push_back(position - 1);
}

NoseProtocol StateProtocol()
{
    return {.clearsBreak = false, .isPolled = true, .query = "STATE\r\n", .parse = ParseStates};
}

// "X": the motor goes to codes, and reports its place in another measure.

QByteArray MoveToCode(int position, Codes codes)
{
    return size_t(position) < codes.size() ? QString::asprintf("XG%6X\r", codes[size_t(position)]).toLatin1() : "";
}

void ParseCodes(QByteArray& received, Codes codes, NoseReplies& replies)
{
    constexpr int kZero = 500, kTolerance = 10;
    static const QRegularExpression reply(uR"(X.\s*([0-9A-Fa-f]{1,5}))"_s);
    while (const auto line = TakeLine(received, "\r")) {
        const int place = reply.match(QString::fromLatin1(*line)).captured(1).toInt(nullptr, 16);
        if (place < kZero) continue;
        const int64_t code = (place - kZero) * 13 / 10;
        const auto found = std::ranges::find_if(codes, [&](int each) { return std::abs(each - code) <= kTolerance; });
        if (found != codes.end()) replies.positions.push_back(int(found - codes.begin()));
    }
}

NoseProtocol CodeProtocol()
{
    return {.baudRate = 9600,
            .isPolled = true,
            .greeting = "XH\r",
            .query = "XN\r",
            .move = MoveToCode,
            .parse = ParseCodes};
}

} // namespace

NoseProtocol NoseProtocolOf(const QString& key, bool electric)
{
    NoseProtocol protocol;
    if (key == u"sunnyoptical") protocol = BinaryProtocol();
    if (key == u"sunny2") protocol = electric ? BinaryProtocol() : GroupProtocol();
    if (key == u"yongxin") protocol = electric ? DigitProtocol() : StateProtocol();
    if (key == u"kirvel") protocol = CodeProtocol();
    if (!electric) protocol.move = nullptr;
    return protocol;
}
