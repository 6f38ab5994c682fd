/*
 * Gives the user tests a fresh database inside a fake shell. The constructor creates the
 * administrator, adds bob and then logs in, so the log starts with one login row unless kNobody is
 * passed. Reading by Text flushes the log queue first.
 */
#pragma once

#include "../view/fakeshell.h"
#include "base/audit.h"
#include "base/files.h"
#include "testprogram.h"
#include "users/accounts.h"
#include "users/userdb.h"

using namespace Qt::StringLiterals;

inline const QString kNobody; // is logged in

// A database with "admin" and the operator "bob", whose passwords are their names.
struct Lab : FakeShell {
    // The file name holds characters that have a meaning in SQL strings and in file URIs.
    explicit Lab(const QString& user = u"admin"_s, int timeout = 30000)
        : file{Path("it's 100%?.db"), std::chrono::milliseconds(timeout)}
    {
        accounts.emplace(file, PasswordPolicy());
        accounts->CreateAdministrator(u"admin"_s, {});
        Db().Execute("INSERT INTO User VALUES('bob', 'O', '9F9D51BC70EF21CA5C14F307980A29D8');");
        if (!user.isEmpty()) accounts->Login(user, user);
    }
    ~Lab() override
    {
        // Windows and jobs may use the accounts, which are destroyed before the base class, so
        // both must end here.
        DeleteWindows();
        GetServices().jobs.Stop();
    }

    QString Path(const char* name) const { return Folder() + u'/' + QString::fromUtf8(name); }
    SqliteConnection& Db() { return accounts->Db(); }
    std::string Text(const char* sql) // the first column of all rows, once the log is written
    {
        accounts->Queue().Flush();
        QStringList texts;
        for (auto query = Db().Query(sql); query.Next();)
            texts << query.Text(0);
        return texts.join(u'|').toStdString();
    }
    std::string Tags() { return Text("SELECT Para FROM Log;"); }
    std::string Roles() { return Text("SELECT Name || '=' || Role FROM User ORDER BY Name;"); }

    SqliteFile file;
    std::optional<Accounts> accounts;
};
