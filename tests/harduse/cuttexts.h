#pragma once

#include <QStringList>

class QWidget;

// The texts in a window that are wider or higher than the place they have, each with what shows it; and the window
// itself where the screen is too small for it.
QStringList CutTexts(const QWidget& window);
