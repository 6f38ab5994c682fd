#pragma once

#include <QDateTime>

// A time as CaptureInfo keeps it, which tells the moment wherever it is read: "2026-02-03T13:05:06.789+09:00", the
// local time and its offset to UTC. Where a file tells only UTC, a "Z" stands behind it, and for another time scale its
// name, as in "2026-02-03T04:05:43 TAI". Without any of them it is the local time of this machine.
QString CaptureTimeOf(const QDateTime& time);
