#pragma once

#include "base/profile.h"
#include "database/core/dialect.h"

constexpr BoolSetting kDbAutoConnect{"Db", "AutoConnect"};
constexpr BoolSetting kDbSqlSearch{"Db", "Search"}; // a find text is a LIKE pattern
constexpr IntSetting kDbDateFormat{"Db", "DateFormat", 0, 0, 8};
constexpr IntSetting kDbDecimals{"Db", "Decimal", 2, 0, 6};

// Where a database is, and who logs in.
struct DbSettings {
    QString driver;
    QString server; // host, or host:port
    QString user;   // empty: the family's administrator
    QString password;
    QString database;

    DbmsFamily Family() const { return GetDbmsFamily(driver); }
    bool IsComplete() const { return !driver.isEmpty() && !server.isEmpty() && !database.isEmpty(); }
};
