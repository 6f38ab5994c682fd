#pragma once

#include <QDateTime>

// Formats a time for CaptureInfo: the local time with its offset to UTC, "2026-02-03T13:05:06.789+09:00". Times that
// were read from files may also be in UTC, with a "Z" at the end, in another time scale, with its name, as in
// "2026-02-03T04:05:43 TAI", or in the local time of this machine, without any of them.
QString CaptureTimeOf(const QDateTime& time);
