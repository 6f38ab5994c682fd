#pragma once

#include "measure/objects/mobj.h"

// What objects share that two opposite corners define: a handle at every corner and in the middle of every side. They
// keep the corners as they were drawn, in any order.
std::vector<ObjectHandle> BoxHandles(QPointF first, QPointF second);
