#include "database/odbc/dbexception.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

CDBException::CDBException(int returnCode, QList<Diagnostic> diagnostics)
    : Failure("ids_dberror", {FormatDbException(returnCode, diagnostics)}), m_diagnostics(std::move(diagnostics))
{
}

QString FormatDbException(int returnCode, const QList<CDBException::Diagnostic>& diagnostics)
{
    static const QRegularExpression origins(uR"(^(\[[^\]]*\])*)"_s);
    QStringList messages, states;
    for (const CDBException::Diagnostic& diagnostic : diagnostics) {
        const QString origin = origins.match(diagnostic.message).captured();
        const QString message = diagnostic.message.mid(origin.size()).remove(u'\t');
        const bool ended = message.endsWith(u'.') || message.endsWith(u'\n');
        if (!message.isEmpty()) messages << (ended ? message.trimmed() : message + u'.');
        states << u"State:%1,Native:%2,Origin:%3"_s.arg(diagnostic.state, QString::number(diagnostic.native), origin);
    }
    return states.isEmpty() ? u"ODBC: %1"_s.arg(returnCode) : (messages + states).join(u'\n');
}
