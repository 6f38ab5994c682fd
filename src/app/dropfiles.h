#pragma once

#include <QStringList>

class QMimeData;

// The files and web addresses in what is dragged over the program that it can open.
QStringList DroppedFiles(const QMimeData& data);
