#pragma once

#include <QWidget>

// What a user does in a window without wanting anything in particular.
void PressKeysInLists(QWidget& window);  // also in tables and trees: with nothing chosen, and in the first row
void PointAtEverything(QWidget& window); // until its tip appears
