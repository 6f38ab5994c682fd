#pragma once

#include "base/bytes.h"
#include "measure/objects/look.h"

#include <QPoint>

// The fields of which records of objects are made.

QPoint ReadPoint(ByteReader& record); // throws a Failure for a place beyond Mobj::kMaxCoordinate
std::vector<QPoint> ReadPoints(ByteReader& record, size_t count);
void WritePoint(ByteWriter& record, QPoint point, QPoint origin = {});

ObjectPen ReadPen(ByteReader& record); // what can't be drawn becomes the nearest that can
void WritePen(ByteWriter& record, const ObjectPen& pen);

constexpr uint32_t kPolyMark = 0x594C4F50; // "POLY" at the end of a rectangle with three corners

[[noreturn]] void FailBlobRead();
