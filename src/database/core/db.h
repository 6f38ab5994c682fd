#pragma once

#include "base/failure.h"
#include "database/core/settings.h"

#include <memory>
#include <mutex>

class CDatabase;

// Thrown instead of making a change that would destroy more than the user knows of, such as what another client has
// stored since the user read the record. Its text asks the user whether to go on. After Yes, the change is called
// again, with Found() as the known value.
class DbLoss : public Failure {
public:
    DbLoss(const char* question, QStringList arguments, QVariant found)
        : Failure(question, std::move(arguments)), m_found(std::move(found))
    {
    }
    const QVariant& Found() const { return m_found; }

private:
    QVariant m_found;
};

// An open image database. Its tables:
//   TBMAINZY  the records: CID, CTIME, CIMAGE (ids of files, with ";" between them) and the user's columns
//   TBCFGPZ   a row for each of those columns, and the version
//   TBIMGTX   the stored files: images, with their save marks, and the files of file columns
// The functions of this folder that take a CDb wait for the server, so they belong on a worker, one at a time. They
// throw a Failure and have then changed nothing. Settings, Family, IsOpen and Columns may be asked on any thread.
class CDb {
public:
    CDb(DbSettings settings, std::unique_ptr<CDatabase> connection);
    ~CDb();

    const DbSettings& Settings() const { return m_settings; }
    DbmsFamily Family() const { return m_settings.Family(); }
    CDatabase& Connection() { return *m_connection; }
    bool IsOpen() const; // false once a statement has found the server gone
    bool Answers();      // asks the server whether the connection still holds

    ColumnList Columns() const; // in the table's order
    void SetColumns(ColumnList columns);

    void LoadSchema(); // throws "ids_dbver" for a database that isn't ours
    void LoadColumns();
    bool IndexExists(const QString& columnId);
    bool HoldsAllCharacters(const char* table, const QString& columnId); // see Dialect::allCharacters

private:
    void CheckSchemaVersion();

    const DbSettings m_settings;
    const std::unique_ptr<CDatabase> m_connection;
    mutable std::mutex m_mutex; // of the columns
    ColumnList m_columns;
};

std::unique_ptr<CDatabase> OpenDbConnection(const DbSettings& settings, WithDatabase withDatabase);
// Opens a database and loads its schema.
std::shared_ptr<CDb> ConnectDb(const DbSettings& settings);
