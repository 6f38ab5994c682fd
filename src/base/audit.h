#pragma once

#include <QString>
#include <functional>

// Notes what a user did, where accounts are on: the key of the text and what it is about. Any thread may call it; it
// does nothing until the writer is installed.
void WriteAuditLog(const char* key, const QString& parameter = {});

using AuditWriter = std::function<void(const char* key, const QString& parameter)>;
void SetAuditWriter(AuditWriter writer);
