#pragma once

#include <QString>
#include <functional>

// Notes what a user did, where accounts are on: the key of the text and what it is about. Any thread may call them;
// they do nothing until the writer is installed.
void WriteAuditLog(const char* key, const QString& parameter = {});
void WriteFileAuditLog(const char* key, const QString& path); // the log's window offers to open that file

// Is called by one thread at a time and must not wait. Once it is replaced, it runs no more.
using AuditWriter = std::function<void(const char* key, const QString& parameter, bool isFile)>;
void SetAuditWriter(AuditWriter writer);
