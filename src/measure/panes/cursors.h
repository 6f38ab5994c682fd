#pragma once

#include <QCursor>

// The cursor of the drawing tools, as the user has chosen it: 0 a cross, 1 a thin one with an open middle, 2 a dot,
// 3 none, so that nothing covers the image.
const QCursor& MeasureCursor(int choice);
