#pragma once

#include "users/connection.h"

class ProgramPaths;

// The file with the tables User and Log. Each thread that works on it opens a connection of its own, and other copies
// of the program may have it open too.

// In the shared folder, or else in the user's own. Makes the folder.
QString UserDbPath(const ProgramPaths& paths, const QString& product, const QString& sharedFolder);

// Makes the file and its tables where they are missing.
SqliteConnection OpenUserDb(const SqliteFile& file);

// Throws a Failure when the path is that of the database or of one of its journals.
void RefuseUserDbFile(const SqliteFile& file, const QString& path);
