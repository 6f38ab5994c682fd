#pragma once

#include "base/services.h"
#include "database/core/db.h"
#include "database/serverqueue.h"

struct LossDeclined : Cancelled {}; // the user keeps what is stored

// The program's one connection to an image database, and the way to work on it. Belongs to the window's thread.
class DbSession : public QObject {
    Q_OBJECT
public:
    explicit DbSession(Services& services, const QString& userId = {}); // empty: the program has no accounts

    Services& GetServices() const { return m_services; }
    const DbProfile& GetProfile() const { return m_profile; }
    const std::shared_ptr<CDb>& CurrentDb() const { return m_db; } // null: not connected
    bool IsOpen() const { return m_db && m_db->IsOpen(); }         // false also after the server has gone
    ServerQueue& Queue() { return m_queue; }

    // Runs work(CDb&) on a worker while the user goes on. Then calls done(result) from the event loop. When the
    // receiver goes, so does the work. Belongs in a step of the queue.
    template <class Work, class Done> void Start(QObject* receiver, Work work, Done done)
    {
        using Value = decltype(work(*m_db));
        const auto value = std::make_shared<std::optional<Value>>();
        const auto finish = [=, receiver = QPointer(receiver)](const std::exception_ptr& error) {
            if (receiver) done(error ? JobResult<Value>(error) : JobResult<Value>(std::move(**value)));
        };
        StartOnDb(
            receiver, [value, work = std::move(work)](CDb& db) mutable { value->emplace(work(db)); }, finish);
    }
    // For a command: runs work(CDb&) on a worker and waits for it behind a progress dialog, which appears when it takes
    // a while. Gives its value or throws what it threw; "ids_dbnotconnected" without a connection. Events are delivered
    // meanwhile, but neither mouse nor keys. Work for which the server no longer answers is left behind after Cancel,
    // so it must capture by value.
    template <class Work> auto Run(QWidget* parent, Work work)
    {
        using Value = decltype(work(*m_db));
        if constexpr (std::is_void_v<Value>) {
            RunOnDb(parent, std::move(work));
        } else {
            const auto value = std::make_shared<std::optional<Value>>();
            RunOnDb(parent, [value, work = std::move(work)](CDb& db) mutable { value->emplace(work(db)); });
            return std::move(**value);
        }
    }
    // For a change that replaces what the user knows: work(db, known). Where that would destroy more, he is asked, with
    // No as default. Throws LossDeclined for No.
    template <class Work> auto RunAsking(QWidget* parent, QVariant known, Work work)
    {
        for (;;) {
            try {
                return Run(parent, [work, known](CDb& db) { return work(db, known); });
            } catch (const DbLoss& loss) {
                AskAboutLoss(parent, loss);
                known = loss.Found();
            }
        }
    }

    void OnDbConnect(QWidget* parent);
    void OnDbNew(QWidget* parent, const DbSettings& settings, const ColumnList& columns); // after the wizard
    void OnDbDrop(QWidget* parent);
    void OnDbDisconnect();
    void OnDbConnectMessage(QWidget* parent); // at start-up, if the user wants it
    void ReconnectDb(QWidget* parent);        // to the same database, with a new window
    // The same, but the old connection and window stay until there are new ones: when the server can't be reached, it
    // can be called again.
    void Reconnect(QWidget* parent);

signals:
    void WindowWanted();  // open the database's window, or bring it to the front
    void Disconnecting(); // close it

private:
    using Done = ServerQueue::Done;
    static void AskAboutLoss(QWidget* parent, const DbLoss& loss);
    void StartOnDb(QObject* receiver, std::function<void(CDb&)> work, Done done);
    void StartOnRenewed(QObject* receiver, std::function<void(CDb&)> work, Done done);
    void RunOnDb(QWidget* parent, std::function<void(CDb&)> work);
    void RunCall(QWidget* parent, const char* what, const std::shared_ptr<CDb>& db, std::function<void()> work);
    std::shared_ptr<CDb> Open(QWidget* parent, std::function<std::shared_ptr<CDb>()> open);
    void MakeCurrent(std::shared_ptr<CDb> db);
    void Connect(QWidget* parent, const DbSettings& settings);
    void ConnectFirst(QWidget* parent, const DbSettings& settings);
    bool ConnectByDialog(QWidget* parent);
    void SaveSettings(const DbSettings& settings);

    Services& m_services;
    const DbProfile m_profile;
    ServerQueue m_queue;
    std::shared_ptr<CDb> m_db;
};
