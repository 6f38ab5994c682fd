#pragma once

#include <QString>
#include <functional>

// Reads a file that the program keeps for the user, if it is there. A damaged one is renamed and reported, so that the
// next write doesn't destroy it. False: it could neither be read nor renamed, and must not be written.
bool ReadOwnFile(const QString& path, const std::function<void(const QByteArray&)>& read);
