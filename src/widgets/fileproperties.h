#pragma once

#include <QString>

class QWidget;

// A dialog with what the file system knows about a file. Throws a Failure when it is gone.
void ShowFileProperties(QWidget* parent, const QString& path);
