#pragma once

#include "users/connection.h"

// Both run on a worker, while the log goes on. After a failure or Cancel, their target is as it was.

void BackupUserDb(const SqliteFile& file, const QString& path, Progress& progress);

// Replaces users and log by those of a backup, which must be intact and have an administrator who can log in. The
// replaced database is kept as a backup beside the new one, and the log says who did it.
void RestoreUserDb(const SqliteFile& file, const QString& path, const QString& user, Progress& progress);
