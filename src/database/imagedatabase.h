#pragma once

#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "database/dbtoolbar.h"

#include <QPointer>
#include <optional>

class CommandTable;
class QMenu;
class Shell;

// The image database in the program: the connection, its commands and its window.
class ImageDatabase : public QObject {
    Q_OBJECT
public:
    // Adds its rows. userId: as DbSession has it.
    ImageDatabase(Services& services, CommandTable& table, const QString& userId = {});
    void Attach(Shell& shell); // the window follows the connection from then on
    void End(Shell& shell);    // the program is being terminated: stores what was entered, as far as there is time
    DbSession& Session() { return m_session; }

private:
    void RegisterDatabaseMenu();
    void RegisterWindowRows();
    void ShowWindow(Shell& shell);
    void OnDbNew(Shell& shell);
    void OnDbOptions(Shell& shell);

    DbSession m_session;
    CommandTable& m_table;
    std::optional<DbPeriod> m_savedTimeRange; // of the window that was closed last

    // By database, as WhereIs names it: what could not be stored. The next window on that one shows it.
    std::map<QStringList, std::vector<DbEntry>> m_unsent;
    QPointer<QMenu> m_contextMenu; // stays until the next: deleted on closing, it would go while its command runs
};
