#pragma once

#include <QStringList>

// The first ten of a list, and how many more there are: a message has to fit on the screen.
QStringList ShortList(const QStringList& list);
