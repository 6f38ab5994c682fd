#include "database/password.h"

#include "base/failure.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <qt6keychain/keychain.h>

namespace {
enum PasswordPlace { NoPassword, PasswordNotKept, PasswordInKeyring };
constexpr IntSetting kDbPasswordPlace{"Db", "PasswordPlace", NoPassword, NoPassword, PasswordInKeyring};

// Every keyring is reached through the desktop's bus.
bool HasDesktopBus()
{
    return QDBusConnection::sessionBus().isConnected();
}

// It starts from the event loop, and deletes itself.
template <class Job> Job* StartKeyringJob()
{
    auto* job = new Job(QCoreApplication::applicationName());
    job->setKey(QStringLiteral("Db/Password"));
    job->start();
    return job;
}
} // namespace

void SaveDbPassword(Profile& profile, const QString& password, QObject* receiver)
{
    const bool wasInKeyring = profile.Get(kDbPasswordPlace) == PasswordInKeyring;
    // Until the keyring has the new one, its old one must not be sent to what may be another server.
    profile.Set(kDbPasswordPlace, password.isEmpty() ? NoPassword : PasswordNotKept);
    if (password.isEmpty()) {
        if (wasInKeyring && HasDesktopBus()) StartKeyringJob<QKeychain::DeletePasswordJob>();
    } else if (HasDesktopBus()) {
        auto* job = StartKeyringJob<QKeychain::WritePasswordJob>();
        job->setTextData(password);
        QObject::connect(job, &QKeychain::Job::finished, receiver, [job, &profile] {
            if (profile.Get(kDbPasswordPlace) != NoPassword)
                profile.Set(kDbPasswordPlace, job->error() == QKeychain::NoError ? PasswordInKeyring : PasswordNotKept);
        });
    }
}

void LoadDbPassword(const Profile& profile, QObject* receiver, std::function<void(std::optional<QString>)> done)
{
    const int place = profile.Get(kDbPasswordPlace);
    if (place == NoPassword) return done(QString());
    if (place == PasswordNotKept || !HasDesktopBus()) return done(std::nullopt);
    auto* job = StartKeyringJob<QKeychain::ReadPasswordJob>();
    QObject::connect(job, &QKeychain::Job::finished, receiver, [job, receiver, done = std::move(done)] {
        const auto password = job->error() == QKeychain::NoError ? std::optional(job->textData()) : std::nullopt;
        // Later: the keyring takes no other job while a dialog stands inside this signal.
        QMetaObject::invokeMethod(
            receiver, [done, password] { Guarded([&] { done(password); }); }, Qt::QueuedConnection);
    });
}
