#pragma once

#include "base/profile.h"
#include "database/core/dialect.h"

constexpr BoolSetting kDbAutoConnect{"Db", "AutoConnect"};
constexpr BoolSetting kDbSqlSearch{"Db", "Search"}; // a find text is a LIKE pattern
constexpr IntSetting kDbDateFormat{"Db", "DateFormat", 0, 0, 8};
constexpr IntSetting kDbDecimals{"Db", "Decimal", 2, 0, 6};

// The settings with the stored connection. Driver, server and database are common to all; the login there belongs to
// the program's user, if it has accounts.
struct DbProfile {
    DbProfile(Profile& profile, const QString& userId = {})
        : common(profile), ownSection(userId.isEmpty() ? "Db" : "Db-" + userId.toLatin1())
    {
    }
    // The user's own value of a setting: valid as long as this object.
    template <class Setting> Setting Own(Setting setting) const
    {
        setting.section = ownSection.constData();
        return setting;
    }

    Profile& common;
    QByteArray ownSection;
};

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

// The installed drivers that can be used, of these or of this machine.
QStringList UsableDrivers(QStringList drivers);
QStringList EnumOdbcDrivers();

// The profile never holds the password. Without a stored database, its name is empty.
DbSettings LoadDbSettings(const DbProfile& profile);
void SaveDbSettings(const DbProfile& profile, const DbSettings& settings);
bool IsSavedServer(const DbProfile& profile); // another user may have saved another one since the user's own login

// Holds the password: never to be shown or logged. Without the database it is for making that.
enum class WithDatabase { No, Yes };
QString BuildConnectionString(const DbSettings& settings, WithDatabase withDatabase);
