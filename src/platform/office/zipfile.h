#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

struct ZipEntry {
    QString name;
    QByteArray bytes;
};

// Both throw a Failure. An archive is outside input: one that unpacks to more than maxBytes is refused.
std::vector<ZipEntry> ReadZip(const QByteArray& archive, int64_t maxBytes = int64_t(256) << 20);
QByteArray WriteZip(const std::vector<ZipEntry>& entries);
