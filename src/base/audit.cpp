#include "base/audit.h"

#include <mutex>

namespace {
std::mutex writerMutex;
AuditWriter writer;
} // namespace

void SetAuditWriter(AuditWriter newWriter)
{
    std::lock_guard lock(writerMutex);
    writer = std::move(newWriter);
}

void WriteAuditLog(const char* key, const QString& parameter)
{
    std::lock_guard lock(writerMutex);
    if (writer) writer(key, parameter, false);
}

void WriteFileAuditLog(const char* key, const QString& path)
{
    std::lock_guard lock(writerMutex);
    if (writer) writer(key, path, true);
}
