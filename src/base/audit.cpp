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
    AuditWriter write;
    {
        std::lock_guard lock(writerMutex);
        write = writer;
    }
    if (write) write(key, parameter);
}
