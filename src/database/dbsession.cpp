#include "database/dbsession.h"

#include "database/core/schema.h"
#include "database/odbc/database.h"
#include "database/odbc/dbexception.h"
#include "database/odbcsource.h"
#include "database/password.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using namespace std::string_view_literals;

namespace {
// The SQLSTATE of ODBC, and that of PostgreSQL and DB2.
bool IsUnknownColumn(const CDBException::Diagnostic& diagnostic)
{
    return diagnostic.state == "42S22"_L1 || diagnostic.state == "42703"_L1;
}

// MySQL names the character that a column doesn't hold by its bytes, such as \xF0\xA0\xAE\xB7. Empty without one.
QString RefusedCharacter(const QString& message)
{
    static const QRegularExpression bytes(uR"(\\xF[0-4](?:\\x[89AB][0-9A-F]){3})"_s);
    return QString::fromUtf8(QByteArray::fromHex(bytes.match(message).captured().remove(u"\\x"_s).toLatin1()));
}

// Replaces errors that the user can do something about by messages in plain words.
void ExplainRefusal(const CDb& db, const Failure& failure)
{
    if (failure.Key() != "ids_dberror"sv) return;
    if (!db.IsOpen()) throw Failure("ids_dblost");
    const QString message = failure.Arguments().value(0);
    const auto* refusal = dynamic_cast<const CDBException*>(&failure);
    if (refusal && std::ranges::any_of(refusal->Diagnostics(), IsUnknownColumn))
        throw Failure("ids_dbcolumngone", {}, message);
    if (const QString character = RefusedCharacter(message); !character.isEmpty())
        throw Failure("ids_dbcharacter", {character}, message);
}

void RunExplained(CDb& db, const std::function<void(CDb&)>& work)
{
    try {
        work(db);
    } catch (const Failure& failure) {
        ExplainRefusal(db, failure);
        throw;
    }
}

std::shared_ptr<CDb> RenewConnection(const CDb& db)
{
    try {
        std::shared_ptr<CDb> renewed = ConnectDb(db.Settings());
        renewed->SetColumns(db.Columns()); // as the window shows them
        return renewed;
    } catch (const CDBException& failure) {
        throw Failure("ids_dblost", {}, failure.Arguments().value(0));
    }
}

bool IsImageDatabase(CDb& db)
{
    try {
        db.LoadSchema();
        return true;
    } catch (const Failure&) {
        return false;
    }
}
} // namespace

DbSession::DbSession(Services& services, const QString& userId)
    : m_services(services), m_profile(services.profile, userId), m_queue(services.jobs)
{
    if (!userId.isEmpty()) SaveDbPassword(services.profile, {}, this); // all users had the same one once
}

void DbSession::StartOnDb(QObject* receiver, std::function<void(CDb&)> work, Done done)
{
    if (!m_db) return done(std::make_exception_ptr(Failure("ids_dbnotconnected")));
    const auto isLost = std::make_shared<bool>(false);
    const auto tryWork = [db = m_db, isLost, work] { db->Answers() ? RunExplained(*db, work) : void(*isLost = true); };
    const auto goOn = [=, this, receiver = QPointer(receiver)](const std::exception_ptr& error) {
        if (error || !*isLost || !receiver) return done(error);
        StartOnRenewed(receiver, work, done);
    };
    m_queue.Start({"ids_dbwaiting", m_db, tryWork, goOn, receiver});
}

// A server ends its connections when it restarts, and a router those that haven't been used for hours. What the user
// has typed since then is not to be lost with it, so a new one takes its place. In two steps: one that nobody waits for
// any more is to write nothing.
void DbSession::StartOnRenewed(QObject* receiver, std::function<void(CDb&)> work, Done done)
{
    const auto renewed = std::make_shared<std::shared_ptr<CDb>>();
    const auto renew = [db = m_db, renewed] { *renewed = RenewConnection(*db); };
    const auto goOn = [=, this, receiver = QPointer(receiver)](const std::exception_ptr& error) {
        if (error || !receiver) return done(error);
        m_db = *renewed;
        m_queue.Start({"ids_dbwaiting", m_db, [db = m_db, work] { RunExplained(*db, work); }, done, receiver});
    };
    m_queue.Start({"ids_dbconnecting", nullptr, renew, goOn, receiver});
}

void DbSession::RunOnDb(QWidget* parent, std::function<void(CDb&)> work)
{
    m_queue.Run(parent, [&](const Done& done) { StartOnDb(this, std::move(work), done); });
}

void DbSession::RunCall(QWidget* parent, const char* what, const std::shared_ptr<CDb>& db, std::function<void()> work)
{
    m_queue.Run(parent, [&](const Done& done) { m_queue.Start({what, db, std::move(work), done, this}); });
}

void DbSession::AskAboutLoss(QWidget* parent, const DbLoss& loss)
{
    if (!AskYesNo(parent, FailureText(loss), DefaultAnswer::No)) throw LossDeclined();
}

std::shared_ptr<CDb> DbSession::Open(QWidget* parent, std::function<std::shared_ptr<CDb>()> open)
{
    const auto opened = std::make_shared<std::shared_ptr<CDb>>();
    RunCall(parent, "ids_dbconnecting", nullptr, [opened, open = std::move(open)] { *opened = open(); });
    return *opened;
}

// The old connection stays until the new one is there.
void DbSession::MakeCurrent(std::shared_ptr<CDb> db)
{
    OnDbDisconnect();
    m_db = std::move(db);
}

void DbSession::Connect(QWidget* parent, const DbSettings& settings)
{
    MakeCurrent(Open(parent, [settings] { return ConnectDb(settings); }));
}

// There may be no database yet, and servers don't say in one way that it is missing.
void DbSession::ConnectFirst(QWidget* parent, const DbSettings& settings)
{
    try {
        Connect(parent, settings);
    } catch (const CDBException& failure) {
        throw Failure("ids_dbnotopened", {settings.database}, failure.Arguments().value(0));
    }
}

// What was typed stays until it leads to a connection.
bool DbSession::ConnectByDialog(QWidget* parent)
{
    CDbConnectDlg dialog(parent, m_profile);
    const auto connect = [&] {
        const DbSettings settings = dialog.ReadControls();
        SaveSettings(settings);
        ConnectFirst(parent, settings);
    };
    while (dialog.exec() == QDialog::Accepted)
        if (Guarded(connect)) return true;
    return false;
}

void DbSession::SaveSettings(const DbSettings& settings)
{
    SaveDbSettings(m_profile, settings);
    SaveDbPassword(m_profile, settings.password, this);
}

void DbSession::OnDbConnect(QWidget* parent)
{
    if (IsOpen() || ConnectByDialog(parent)) emit WindowWanted();
}

void DbSession::OnDbNew(QWidget* parent, const DbSettings& settings, const ColumnList& columns)
{
    SaveSettings(settings);
    // In two steps, since only work on an open connection can be cancelled.
    const std::shared_ptr<CDb> db = Open(parent, [settings] { return OpenNewDb(settings); });
    RunCall(parent, "ids_dbcreating", db, [db, columns] {
        try {
            CreateDbTables(*db, columns);
        } catch (const CDBException&) {
            if (IsImageDatabase(*db)) throw Failure("ids_dbexists", {db->Settings().database});
            throw;
        }
        db->LoadSchema();
    });
    MakeCurrent(db);
    emit WindowWanted();
}

void DbSession::OnDbDrop(QWidget* parent)
{
    if (!m_db || !AskYesNo(parent, glossan_string("ids_dbdrop", {m_db->Settings().database}), DefaultAnswer::No))
        return;
    Run(parent, [](CDb&) {}); // with a connection that holds
    const std::shared_ptr<CDb> db = m_db;
    OnDbDisconnect();
    RunCall(parent, "ids_dbwaiting", db, [db] { DropDb(*db); });
}

void DbSession::OnDbDisconnect()
{
    if (!m_db) return;
    if (m_queue.IsHeld()) throw Failure("ids_dbbusy"); // its window would stay
    emit Disconnecting();
    m_db.reset();
}

// Opens no window, unless the user had to answer the dialog: he would wait for it.
void DbSession::OnDbConnectMessage(QWidget* parent)
{
    const DbSettings settings = LoadDbSettings(m_profile);
    if (!m_services.profile.Get(m_profile.Own(kDbAutoConnect)) || !settings.IsComplete()) return;
    LoadDbPassword(m_profile, parent, [this, parent, settings](const std::optional<QString>& password) {
        if (m_db || m_queue.IsHeld()) return; // the user was quicker than the keyring
        try {
            if (password)
                return ConnectFirst(parent,
                                    {settings.driver, settings.server, settings.user, *password, settings.database});
        } catch (const Failure& failure) {
            ReportFailure(failure);
        }
        if (ConnectByDialog(parent)) emit WindowWanted();
    });
}

void DbSession::ReconnectDb(QWidget* parent)
{
    if (!m_db) return;
    const DbSettings settings = m_db->Settings(); // those of the profile may be of an attempt that has failed
    OnDbDisconnect();
    Connect(parent, settings);
    emit WindowWanted();
}

// The old connection stays until then, since it has the password.
void DbSession::Reconnect(QWidget* parent)
{
    const DbSettings settings = m_db->Settings();
    Connect(parent, settings);
    emit WindowWanted();
}
