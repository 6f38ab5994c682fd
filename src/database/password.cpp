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
template <class Job> Job* StartKeyringJob(const DbProfile& profile)
{
    auto* job = new Job(QCoreApplication::applicationName());
    job->setKey(QString::fromLatin1(profile.ownSection + "/Password"));
    job->start();
    return job;
}
} // namespace

void SaveDbPassword(const DbProfile& profile, const QString& password, QObject* receiver)
{
    const bool wasInKeyring = profile.common.Get(profile.Own(kDbPasswordPlace)) == PasswordInKeyring;
    // Until the keyring has the new one, its old one must not be sent to what may be another server.
    profile.common.Set(profile.Own(kDbPasswordPlace), password.isEmpty() ? NoPassword : PasswordNotKept);
    if (password.isEmpty()) {
        if (wasInKeyring && HasDesktopBus()) StartKeyringJob<QKeychain::DeletePasswordJob>(profile);
    } else if (HasDesktopBus()) {
        auto* job = StartKeyringJob<QKeychain::WritePasswordJob>(profile);
        job->setTextData(password);
        QObject::connect(job, &QKeychain::Job::finished, receiver, [job, profile] {
            const IntSetting place = profile.Own(kDbPasswordPlace);
            if (profile.common.Get(place) != NoPassword)
                profile.common.Set(place, job->error() == QKeychain::NoError ? PasswordInKeyring : PasswordNotKept);
        });
    }
}

void LoadDbPassword(const DbProfile& profile, QObject* receiver, std::function<void(std::optional<QString>)> done)
{
    const int place = profile.common.Get(profile.Own(kDbPasswordPlace));
    if (place == NoPassword) return done(QString());
    if (place == PasswordNotKept || !IsSavedServer(profile) || !HasDesktopBus()) return done(std::nullopt);
    auto* job = StartKeyringJob<QKeychain::ReadPasswordJob>(profile);
    QObject::connect(job, &QKeychain::Job::finished, receiver, [job, receiver, done = std::move(done)] {
        const auto password = job->error() == QKeychain::NoError ? std::optional(job->textData()) : std::nullopt;
        // Later: the keyring takes no other job while a dialog stands inside this signal.
        QMetaObject::invokeMethod(
            receiver, [done, password] { Guarded([&] { done(password); }); }, Qt::QueuedConnection);
    });
}
