#pragma once

#include <QByteArray>
#include <QString>

// Whole files. Both throw a Failure that names the path and says why.
QByteArray ReadWholeFile(const QString& path, int64_t largest = int64_t(1) << 31);

// Writes beside the old file and takes its place only when everything is on disk, so a failure leaves the old one.
void ReplaceFile(const QString& path, const QByteArray& bytes);

// The same file, however its path is written. Paths that don't exist are compared as text.
bool SameFile(const QString& a, const QString& b);
