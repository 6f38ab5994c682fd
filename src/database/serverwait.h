#pragma once

#include "base/jobs.h"

class CDb;
class QDeadlineTimer;

// Runs work that talks to a server, and waits for it behind a progress dialog. Throws what the work threw. A driver's
// call can't be interrupted when the server doesn't answer. So the work has a thread of its own, not one of the jobs',
// and is abandoned when it doesn't end in time after Cancel: it must own all that it uses.
// end: the program is ending, and waits no longer than until then.
// db: the connection in use, which is then closed; null while there is none yet.
// isInUse: the user has a window of the database, and may be typing there.
void WaitForServer(JobRunner& jobs, QWidget* parent, const QString& what, const std::shared_ptr<CDb>& db, bool isInUse,
                   int cancelTimeoutMs, const QDeadlineTimer& end, std::function<void()> work);
