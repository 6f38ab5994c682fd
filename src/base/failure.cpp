#include "base/failure.h"

#include "base/debuglog.h"
#include "base/text.h"

#include <QDebug>
#include <mutex>

Failure::Failure(const char* key, QStringList arguments, QString detail)
    : m_key(key), m_arguments(std::move(arguments)), m_detail(std::move(detail))
{
    m_what = m_key;
    for (const QString& part : m_arguments + QStringList(m_detail))
        if (!part.isEmpty()) m_what += ": " + part.toUtf8();
}

Failure SystemFailure(int errorNumber, const QString& path)
{
    const QString text = qt_error_string(errorNumber);
    return Failure("ids_systemerror", {path, text, QStringLiteral("0x%1").arg(errorNumber, 8, 16, QLatin1Char('0'))});
}

namespace {
std::mutex reporterMutex;
FailureReporter reporter;
} // namespace

void SetFailureReporter(FailureReporter newReporter)
{
    std::lock_guard lock(reporterMutex);
    reporter = std::move(newReporter);
}

void ReportFailure(const Failure& failure)
{
    DebugPrint(1, "failure: %s", failure.what());
    FailureReporter report;
    {
        std::lock_guard lock(reporterMutex);
        report = reporter;
    }
    if (report)
        report(failure);
    else
        qWarning("%s", failure.what());
}

bool Guarded(const std::function<void()>& action)
{
    try {
        action();
        return true;
    } catch (const Cancelled&) {
    } catch (const Failure& failure) {
        ReportFailure(failure);
    } catch (const std::bad_alloc&) {
        ReportFailure(Failure("ids_memory"));
    } catch (const std::exception& error) {
        ReportFailure(Failure("ids_errgeneric", {}, QString::fromUtf8(error.what())));
    }
    return false;
}
