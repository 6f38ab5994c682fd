#pragma once

#include "base/jobs.h"

class CDb;
class QDeadlineTimer;

// Runs work that talks to a server, and waits for it behind a progress dialog. Throws what the work threw.
// Nothing can get a driver out of a call that the server doesn't answer. So the work has a thread of its own, not one
// of the jobs', and is left behind when it doesn't end in time after Cancel: it must own all that it uses.
// end: the program ends, and waits no longer than until then.
// db: the connection that it works on, which is given up then; null while there is none yet.
void WaitForServer(JobRunner& jobs, QWidget* parent, const QString& what, const std::shared_ptr<CDb>& db,
                   int cancelTimeoutMs, const QDeadlineTimer& end, std::function<void()> work);
