/*
 * Keeps the connection settings in a profile, picks the ODBC drivers that can be used and turns
 * settings into a connection string. Driver, host and database are stored in common, the user
 * under the profile's own key; a second, own copy of driver and host lets IsSavedServer tell
 * whether the common ones are still those this profile saved.
 */
#include "database/core/settings.h"

#include "database/odbc/handle.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {
constexpr TextSetting kDbSource{"Db", "Source"};
constexpr TextSetting kDbHost{"Db", "Host", "localhost"};
constexpr TextSetting kDbUser{"Db", "User"};
constexpr TextSetting kDbName{"Db", "Db"};

QString InBraces(QString value)
{
    // A closing brace within the value is doubled, or it would end the value early: "a}b" becomes
    // "{a}}b}".
    return u'{' + value.replace(u'}', "}}"_L1) + u'}';
}

// In braces when the value could be taken for more attributes, or be trimmed or decoded by a driver.
QString ConnectionAttribute(const char* name, const QString& value)
{
    static const QRegularExpression special(uR"([;{}=+%\s])"_s);
    // An empty value leaves the whole attribute out, so callers needn't check for one.
    if (value.isEmpty()) return {};
    return u';' + QLatin1String(name) + u'=' + (value.contains(special) ? InBraces(value) : value);
}
} // namespace

QStringList UsableDrivers(QStringList drivers)
{
    // The first driver for SQL Server knows no DATE, and those for ANSI no other scripts.
    drivers.removeIf([](const QString& driver) {
        // "SQL Server" must match in full, so longer driver names that contain it aren't removed
        // by this test.
        return GetDbmsFamily(driver) == FamilyUnknown || driver == "SQL Server"_L1 ||
               driver.contains(" ANSI"_L1, Qt::CaseInsensitive);
    });
    return drivers;
}

QStringList EnumOdbcDrivers()
{
    return UsableDrivers(InstalledOdbcDrivers());
}

DbSettings LoadDbSettings(const DbProfile& profile)
{
    const Profile& common = profile.common;
    // The password isn't stored, so it comes back empty.
    return {common.Get(kDbSource), common.Get(kDbHost), common.Get(profile.Own(kDbUser)), {}, common.Get(kDbName)};
}

void SaveDbSettings(const DbProfile& profile, const DbSettings& settings)
{
    Profile& common = profile.common;
    common.Set(kDbSource, settings.driver);
    common.Set(kDbHost, settings.server);
    common.Set(kDbName, settings.database);
    common.Set(profile.Own(kDbUser), settings.user);
    common.Set(profile.Own(kDbSource), settings.driver);
    common.Set(profile.Own(kDbHost), settings.server);
}

bool IsSavedServer(const DbProfile& profile)
{
    const auto isCommon = [&](const TextSetting& setting) {
        // False once another profile has saved a different driver or host, since that changes the
        // common value but not this profile's own.
        return profile.common.Get(profile.Own(setting)) == profile.common.Get(setting);
    };
    return isCommon(kDbSource) && isCommon(kDbHost);
}

QString BuildConnectionString(const DbSettings& settings, WithDatabase withDatabase)
{
    const DbmsFamily family = settings.Family();
    const QString user = settings.user.isEmpty() ? QLatin1String(DialectOf(family).defaultUser) : settings.user;
    const QString login = ConnectionAttribute("UID", user) + ConnectionAttribute("PWD", settings.password);
    QString text = "DRIVER="_L1 + InBraces(settings.driver);
    // Here server and database form one value, so withDatabase makes no difference.
    if (family == FamilyOracle)
        return text + ConnectionAttribute("Dbq", settings.server + u'/' + settings.database) + login + ";FWC=T"_L1;

    const QStringList address = settings.server.split(u':');
    // "db1:3307" gives a host and a port. "::1" has more than two parts and "db1:" an empty one,
    // so both are passed on whole.
    if (address.size() == 2 && !address.contains(QString()))
        text += ConnectionAttribute("SERVER", address[0]) + ConnectionAttribute("PORT", address[1]);
    else
        text += ConnectionAttribute("SERVER", settings.server);
    text += login;
    if (family == FamilyMySql) text += ";DYNAMIC_CURSOR=1"_L1;
    // Debian sets the driver up to write every statement into a file in /tmp.
    if (family == FamilyPostgreSql) text += ";BoolsAsChar=0;CommLog=0"_L1;

    if (withDatabase == WithDatabase::Yes) return text + ConnectionAttribute("DATABASE", settings.database);
    // The database "postgres" usually exists on such a server, so it can be used to connect before
    // the wanted one is made.
    return family == FamilyPostgreSql ? text + ";DATABASE=postgres"_L1 : text; // it has no connection without one
}
