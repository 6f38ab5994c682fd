#pragma once

#include <QDateTime>

// A time as CaptureInfo keeps it, which tells the moment wherever it is read: "2026-02-03T13:05:06.789+09:00", the
// local time and its offset to UTC. Where a file tells only UTC, a "Z" stands behind it; without either it is the local
// time of this machine.
QString CaptureTimeOf(const QDateTime& time);
