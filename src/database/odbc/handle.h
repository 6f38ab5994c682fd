#pragma once

#include "database/odbc/dbexception.h"

// A handle of the driver manager. Only this folder includes ODBC's headers, whose macros have very common names.
class OdbcHandle {
public:
    enum class Kind { Environment = 1, Connection, Statement }; // as ODBC numbers them

    OdbcHandle(); // an environment
    OdbcHandle(Kind kind, const OdbcHandle& parent);
    OdbcHandle(const OdbcHandle&) = delete;
    ~OdbcHandle();

    operator void*() const { return m_handle; }
    QList<CDBException::Diagnostic> Diagnostics() const; // of the last call

private:
    Kind m_kind;
    void* m_handle = nullptr;
};

// ODBC's wide characters are those of QString.
inline unsigned short* OdbcText(const QString& text)
{
    return const_cast<unsigned short*>(text.utf16());
}

// The names of all installed drivers.
QStringList InstalledOdbcDrivers();
