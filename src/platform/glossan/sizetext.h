#pragma once

#include <QSize>
#include <QString>

QString SizeText(QSize pixels); // as in "640 × 480"
