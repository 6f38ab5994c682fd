#pragma once

#include <QSize>
#include <QString>

// A text of numbers that keep their order where the windows are turned round: there, (95, 163) would be seen as
// (163, 95).
QString LeftToRight(const QString& text);

QString SizeText(QSize pixels); // as in "640 × 480"
