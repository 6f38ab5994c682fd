#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

class QWidget;

// Files that the user has chosen. They may lie on a network drive that is slow, or doesn't answer at all. So they are
// read and written on a thread of their own; what takes longer than a moment shows a progress dialog. Throw a Failure
// or Cancelled.

void WorkOnFile(QWidget* parent, const QString& path, std::function<void()> work); // must own all that it uses
void SaveChosenFile(QWidget* parent, const QString& path, const QByteArray& bytes);
QByteArray ReadChosenFile(QWidget* parent, const QString& path, int64_t maxBytes = int64_t(1) << 31);
