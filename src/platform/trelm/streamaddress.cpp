/*
 * Turns a text into the URL of a stream, and a URL into a text from which the user info and the
 * values of credential parameters are gone. StreamAddress splits off the credentials with its own
 * pattern before QUrl sees the rest.
 */
#include "platform/trelm/streamaddress.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QUrl StreamAddress(const QString& text)
{
    // Passwords are written as they are, also with an @: only the last one leads to the server.
    static const QRegularExpression parts(
        u"^\\s*((?:rtsp|http)s?://)(?:([^/?#:]*)(?::([^/?#]*))?@)?([^/?#@]+.*?)\\s*$"_s,
        QRegularExpression::CaseInsensitiveOption);
    const auto match = parts.match(text);
    if (!match.hasMatch()) return {};
    QUrl address(match.captured(1).toLower() + match.captured(4));
    if (!address.isValid() || address.host().isEmpty()) return {};
    const auto decoded = [](const QString& part) { return QUrl::fromPercentEncoding(part.toUtf8()); };
    // Escapes are undone first and the result is set as decoded, so %40 and a plain @ give the
    // same name.
    if (match.hasCaptured(2)) address.setUserName(decoded(match.captured(2)), QUrl::DecodedMode);
    if (match.hasCaptured(3)) address.setPassword(decoded(match.captured(3)), QUrl::DecodedMode);
    return address;
}

QString PublicAddress(QUrl address)
{
    // The parameter's name stays: ?user=me&x=1 becomes ?user=&x=1.
    static const QRegularExpression secret(
        u"(?<=[?&;/_])([a-z]*(?:user|usr|login|pas|pwd|token|auth)[a-z]*=).*?(?=[?&;/#]|_[a-z]+=|$)"_s,
        QRegularExpression::CaseInsensitiveOption);
    address.setUserInfo({});
    return address.toDisplayString().replace(secret, u"\\1"_s);
}
