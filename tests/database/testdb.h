#pragma once

#include "database/core/records.h"
#include "database/core/schema.h"
#include "database/odbc/recordset.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"

#include <QFile>
#include <QUuid>

// Databases on the servers of tools/db-servers. ctest starts those; to run a test program by hand, start them first.

constexpr DbmsFamily kTestFamilies[] = {FamilyPostgreSql, FamilyMySql};
constexpr auto TestFamilyName = [](const auto& test) { return test.param == FamilyMySql ? "MariaDB" : "PostgreSQL"; };

// A name that no other test uses. CreateDb makes the database; it goes with the server.
class TestDb {
public:
    explicit TestDb(DbmsFamily family)
    {
        qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");    // keeps the tests out of the developer's keyring
        qputenv("ODBCSYSINI", OfServers("folder").toUtf8()); // drivers that leave no logs
        const bool postgres = family == FamilyPostgreSql;
        m_settings = {QLatin1String(postgres ? "PostgreSQL Unicode" : "MariaDB Unicode"),
                      OfServers(postgres ? "postgresql" : "mariadb"),
                      {},
                      OfServers("password"),
                      QStringLiteral("T0") + QUuid::createUuid().toString(QUuid::Id128).left(15)}; // never a word
    }

    const DbSettings& Settings() const { return m_settings; }

private:
    static QString OfServers(const QByteArray& name)
    {
        QFile file(qEnvironmentVariable("ORVALEN_DB_SERVERS", SourcePath("build/db-servers")));
        if (file.open(QIODevice::ReadOnly))
            for (const QByteArray& line : file.readAll().split('\n'))
                if (line.startsWith(name + '=')) return QString::fromUtf8(line.mid(name.size() + 1));
        throw std::runtime_error("The database servers don't run: tools/db-servers start");
    }

    DbSettings m_settings;
};

inline std::shared_ptr<CDb> CreateDb(const DbSettings& settings, const ColumnList& columns)
{
    const std::shared_ptr<CDb> db = OpenNewDb(settings);
    CreateDbTables(*db, columns);
    db->LoadSchema();
    return db;
}

// The fixed columns, and one of every kind.
enum EveryKind {
    ColText = kFixedColumns,
    ColSmall,
    ColInt,
    ColBig,
    ColFloat,
    ColDecimal,
    ColFile,
    ColTime,
    ColDate,
    ColBool
};
inline ColumnList ColumnsOfEveryKind()
{
    const char* const ids[] = {"Note", "Small", "Order", "Big", "Weight", "Price", "Doc", "Taken", "Day", "Good"};
    glossan_init(SourcePath("lang"), QStringLiteral("en")); // for the captions of the fixed ones
    ColumnList columns;
    AddFixedColumns(columns);
    for (int i = 0; const ColumnKind kind : kColumnKinds) {
        const QString id = QLatin1String(ids[i++]);
        columns.push_back({.kind = kind, .id = id, .caption = id, .decimals = kind == KindDecimal ? 3 : 0});
    }
    return columns;
}

inline int CountRows(CDb& db, const char* table)
{
    return DbQueryInt(db.Connection(), {QStringLiteral("SELECT COUNT(*) FROM ") + QLatin1String(table)});
}
