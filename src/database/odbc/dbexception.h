#pragma once

#include "base/failure.h"

// What a driver or a server has refused. A Failure like any other: Guarded shows it.
class CDBException : public Failure {
public:
    struct Diagnostic {
        QString state; // the five characters of SQLSTATE
        int native = 0;
        QString message; // with the names of those who passed it on in front, each in brackets
    };

    CDBException(int returnCode, QList<Diagnostic> diagnostics);

    const QList<Diagnostic>& Diagnostics() const { return m_diagnostics; }

private:
    QList<Diagnostic> m_diagnostics;
};

// The messages, then a line "State:...,Native:...,Origin:..." for each.
QString FormatDbException(int returnCode, const QList<CDBException::Diagnostic>& diagnostics);
