/*
 * Makes the texts about frame rate and recording for the status bar. Times are cut into as many
 * parts as the longer of time and limit needs, so that both sides of the slash look alike.
 */
#include "capture/livestatus.h"

#include "base/text.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;

namespace {

// How many of hours, minutes and seconds a time needs.
int PartsOf(int seconds)
{
    // 59 seconds need one part, 60 need two and 3600 need three.
    return seconds >= 3600 ? 3 : seconds >= 60 ? 2 : 1;
}

QString Clock(int seconds, int parts)
{
    const auto two = [](int number) { return u"%1"_s.arg(number, 2, 10, '0'_L1); };
    // Built from the right: 3725 seconds in three parts give "05", then "02" and "01" before it,
    // so "01:02:05". The leading part isn't wrapped at 60, which is why too few parts would still
    // keep the full time.
    QStringList numbers{two(parts > 1 ? seconds % 60 : seconds)};
    if (parts > 1) numbers.prepend(two(parts > 2 ? seconds / 60 % 60 : seconds / 60));
    if (parts > 2) numbers.prepend(two(seconds / 3600));
    return numbers.join(u':');
}

} // namespace

QString RateText(double framesPerSecond)
{
    return glossan_string("ids_framerate") + ": "_L1 + NumberToText(framesPerSecond, 1);
}

QString TimeText(int seconds, int limit)
{
    // Without a limit there are at least minutes and seconds, so 5 seconds read "00:05". With a
    // limit of 30 they read "05/30", and with one of 600 "00:05/10:00".
    if (limit <= 0) return Clock(seconds, std::max(2, PartsOf(seconds)));
    const int parts = std::max(PartsOf(seconds), PartsOf(limit));
    return Clock(seconds, parts) + u'/' + Clock(limit, parts);
}

QString RecordingText(const RecordStatus& status, const RecordGoal& goal, int64_t freeBytes)
{
    constexpr double kMega = 1 << 20, kGiga = 1 << 30;
    QStringList parts;
    const auto add = [&parts](const char* label, const QString& value) {
        parts << glossan_string(label) + u'=' + value;
    };
    // Fractions of a second are cut off, so 59.9 still shows as 59.
    add("ids_time", TimeText(int(status.seconds), goal.seconds));
    if (goal.frames > 0)
        add("ids_frame", u"%1/%2"_s.arg(status.frames).arg(goal.frames));
    else if (status.frames > 0 || goal.seconds > 0)
        add("ids_frame", QString::number(status.frames));
    if (status.dropped > 0) add("ids_discard", QString::number(status.dropped));
    // Sizes count in powers of two: 1572864 bytes are 1.5 M.
    add("ids_file", NumberToText(double(status.bytes) / kMega, 1) + u'M');
    if (freeBytes >= 0) add("ids_free", NumberToText(double(freeBytes) / kGiga, 1) + u'G');
    return glossan_string("ids_record") + ": "_L1 + parts.join("; "_L1);
}
