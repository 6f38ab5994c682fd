#pragma once

#include <QString>
#include <QStringList>
#include <exception>
#include <functional>

// Thrown by every operation that fails. It carries the key and the arguments of the text to show, so that code without
// windows or language can fail clearly.
class Failure : public std::exception {
public:
    explicit Failure(const char* key, QStringList arguments = {}, QString detail = {});

    const char* Key() const { return m_key.constData(); }
    const QStringList& Arguments() const { return m_arguments; }
    const QString& Detail() const { return m_detail; } // a library's or the system's own words, may be empty
    const char* what() const noexcept override { return m_what.constData(); }

private:
    QByteArray m_key;
    QStringList m_arguments;
    QString m_detail;
    QByteArray m_what;
};

// Thrown to end work that the user has cancelled. Nothing is shown for it.
struct Cancelled {};

// The Failure for an operating-system error number: its text, then "0x%08x".
Failure SystemFailure(int errorNumber, const QString& path = {});

// Who shows failures to the user: installed once by the program, replaced by tests. Called on any thread.
using FailureReporter = std::function<void(const Failure&)>;
void SetFailureReporter(FailureReporter reporter);
void ReportFailure(const Failure& failure);

// Runs an action from which no exception may escape: a command, a slot, an event handler, a finished job. Shows a
// Failure, and lack of memory or a library's exception as one. Returns false when the action threw.
bool Guarded(const std::function<void()>& action);
