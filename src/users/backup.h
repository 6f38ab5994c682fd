#pragma once

#include "users/connection.h"

// Both run on a worker, while the log goes on. After a failure or Cancel, their target is as it was.

void BackupUserDb(const SqliteFile& file, const QString& path, Progress& progress);

// Takes users and log from a backup that is whole and has an administrator who can log in. What they replace is kept
// as a backup beside the database, and the log says who did it.
void RestoreUserDb(const SqliteFile& file, const QString& path, const QString& user, Progress& progress);
