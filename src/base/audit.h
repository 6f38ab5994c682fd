#pragma once

#include <QString>
#include <functional>

// Writes an action of the user to the audit log: the key of the log's text and its argument. Any thread may call them.
// Without accounts there is no writer, and they do nothing.
void WriteAuditLog(const char* key, const QString& parameter = {});
void WriteFileAuditLog(const char* key, const QString& path); // the log's window can open that file

// Called by one thread at a time; it must not block. Once SetAuditWriter returns, the previous writer no longer runs.
using AuditWriter = std::function<void(const char* key, const QString& parameter, bool isFile)>;
void SetAuditWriter(AuditWriter writer);
