/*
 * Turns plain numbers about the live camera into the short texts of the status bar. Nothing is
 * stored between calls, so a caller passes in all values each time. Times go through one clock
 * formatter, while sizes, counts and labels are joined from "label, sign, value" parts with "; "
 * between them. One function differs: it shows the error that ended a recording instead of
 * returning a text.
 */
#include "capture/live/livestatus.h"

#include "base/text.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;

namespace {

constexpr double kMega = 1 << 20, kGiga = 1 << 30;

// How many of hours, minutes and seconds a time needs.
int PartsOf(int seconds)
{
    // The limits belong to the larger unit: 59 needs one part, 60 two, 3599 still two and 3600
    // three.
    return seconds >= 3600 ? 3 : seconds >= 60 ? 2 : 1;
}

// The leading number isn't reduced, so too few parts lose no time: 3725 seconds give "01:02:05"
// with three parts and "62:05" with two. Two digits are only the minimum width.
QString Clock(int seconds, int parts)
{
    const auto two = [](int number) { return u"%1"_s.arg(number, 2, 10, '0'_L1); };
    QStringList numbers{two(parts > 1 ? seconds % 60 : seconds)};
    if (parts > 1) numbers.prepend(two(parts > 2 ? seconds / 60 % 60 : seconds / 60));
    if (parts > 2) numbers.prepend(two(seconds / 3600));
    return numbers.join(u':');
}

QString Part(const char* label, const QString& value, QLatin1StringView sign = "="_L1)
{
    return glossan_string(label) + sign + value;
}

// File size and free disk space, in bytes. Unknown (negative) values are left out.
QString FileSizeText(int64_t file, int64_t free, QLatin1StringView sign = "="_L1)
{
    QStringList parts;
    if (file >= 0) parts << Part("ids_file", NumberToText(double(file) / kMega, 1) + u'M', sign);
    if (free >= 0) parts << Part("ids_free", NumberToText(double(free) / kGiga, 1) + u'G', sign);
    return parts.join("; "_L1);
}

// "Recording: " or, in a series, "Batch recording: 2/10; ".
QString Heading(const BatchPosition& batch)
{
    if (batch.number == 0) return glossan_string("ids_record") + ": "_L1;
    return glossan_string("ids_batchrecord") + u": %1/%2; "_s.arg(batch.recording).arg(batch.number);
}

} // namespace

QString RateText(double framesPerSecond, uint32_t frame)
{
    const QString rate = glossan_string("ids_framerate") + ": "_L1 + NumberToText(framesPerSecond, 1);
    return frame == 0 ? rate : rate + "; "_L1 + glossan_string("ids_frame") + ": "_L1 + QString::number(frame);
}

QString TemperatureText(int tenths, bool celsius)
{
    // For 256 tenths this is 25.6, or 25.6 * 1.8 + 32 = 78.08 in Fahrenheit.
    const double degrees = tenths / 10.0;
    return NumberToText(celsius ? degrees : degrees * 1.8 + 32, 1) +
           glossan_string(celsius ? "ids_ucelsius" : "ids_ufahrenheit");
}

QString TimeText(int seconds, int limit)
{
    // At least minutes and seconds without a limit, so that 5 seconds read "00:05" and not a bare
    // "05".
    if (limit <= 0) return Clock(seconds, std::max(2, PartsOf(seconds)));
    // Both times get the parts of the longer one, so they line up: 65 seconds of 3600 read
    // "00:01:05/01:00:00".
    const int parts = std::max(PartsOf(seconds), PartsOf(limit));
    return Clock(seconds, parts) + u'/' + Clock(limit, parts);
}

QString RecordingText(const RecordStatus& status, const RecordTarget& goal, int64_t free, const BatchPosition& batch)
{
    if (status.saving) return glossan_string("ids_recordsaving");
    QStringList parts{Part("ids_time", TimeText(int(status.seconds), goal.seconds))};
    // Without a goal the bare count is shown. It is left out only while no frame is taken in a
    // single recording that has no time limit either.
    if (goal.frames > 0)
        parts << Part("ids_frame", u"%1/%2"_s.arg(status.taken).arg(goal.frames));
    else if (status.taken > 0 || goal.seconds > 0 || batch.number > 0)
        parts << Part("ids_frame", QString::number(status.taken));
    if (status.dropped > 0) parts << Part("ids_discard", QString::number(status.dropped));
    parts << FileSizeText(status.bytes, free);
    return Heading(batch) + parts.join("; "_L1);
}

QString PauseText(const BatchPosition& done, int seconds, int pause, int64_t free)
{
    // The parts depend on the pause alone, so the text keeps its form while the time runs. Hours
    // are never split off: a pause of 3600 seconds reads "60:00".
    const int parts = std::min(2, PartsOf(pause));
    const QString text =
        Heading(done) + Part("ids_time", Clock(std::min(seconds, pause), parts) + u'/' + Clock(pause, parts));
    // The -1 leaves out the file size, as no file is being written. Testing the free space here
    // avoids a "; " with nothing after it.
    return free < 0 ? text : text + "; "_L1 + FileSizeText(-1, free);
}

// By its limits it ends without a reason.
void ReportRecordEnd(const RecordStatus& status)
{
    if (status.error.isEmpty()) return;
    // Whether any frame was counted decides between a recording that was cut short and one that
    // never came about.
    ReportFailure(Failure(status.frames > 0 ? "ids_recordstopped" : "ids_recordmissing", {status.path}, status.error));
}

QString TimeLapseText(int taken, int shots, int missed)
{
    const QString count = shots > 0 ? u"%1/%2"_s.arg(taken).arg(shots) : QString::number(taken);
    return Part("ids_autocapture", count, ": "_L1) + "; "_L1 + Part("ids_discard", QString::number(missed), ": "_L1);
}

QString TimeLapseVideoText(int64_t bytes, int64_t free)
{
    return FileSizeText(bytes, free, ": "_L1);
}

QString BackgroundSavesText(int waiting)
{
    return waiting > 0 ? Part("ids_bgfile", QString::number(waiting), ": "_L1) : QString();
}
