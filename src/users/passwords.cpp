/*
 * Turns passwords into the text that is stored for them, and holds new ones against the edition's
 * policy. One table of character rules serves both the test and the message, so the two can't
 * drift apart. Nothing is kept between calls.
 */
#include "users/passwords.h"

#include "base/failure.h"
#include "base/md5.h"
#include "platform/glossan/glossan.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {
// In the order of the message.
constexpr struct CharacterRule {
    bool PasswordPolicy::*isRequired;
    const char* text;
    // One matching character is enough. Whatever is no digit, small or capital letter counts as
    // special, even a blank or a letter of a script without case.
    bool (*matches)(QChar);
} kCharacterRules[] = {
    {&PasswordPolicy::digit, "ids_digit", [](QChar c) { return c.isDigit(); }},
    {&PasswordPolicy::lower, "ids_lochr", [](QChar c) { return c.isLower(); }},
    {&PasswordPolicy::upper, "ids_upchr", [](QChar c) { return c.isUpper(); }},
    {&PasswordPolicy::special, "ids_spchr", [](QChar c) { return !c.isDigit() && !c.isLower() && !c.isUpper(); }},
};
} // namespace

QString PasswordDigest(const QString& password)
{
    // Otherwise an empty password would get the MD5 of no bytes, which looks like any other
    // digest.
    if (password.isEmpty()) return {};
    const QByteArray bytes = password.toUtf8();
    Md5Context context;
    md5_init(context);
    md5_update(context, bytes.constData(), size_t(bytes.size()));
    const Md5Digest digest = md5_final(context);
    return QString::fromLatin1(QByteArrayView(digest).toByteArray().toHex());
}

bool IsPasswordDigest(const QString& text)
{
    // Capital digits pass too. \z also refuses a line break at the end, which $ would let through.
    return QRegularExpression(uR"(\A[0-9a-fA-F]{32}\z)"_s).match(text).hasMatch();
}

void CheckPasswordPolicy(const PasswordPolicy& policy, const QString& password)
{
    // The checks go on after the first broken rule, since the message lists them all. With a
    // minimum of 8 and a digit required, "abcdefg1" passes, while "abcdefgh" fails and both rules
    // are named. A minimum of 0 isn't mentioned.
    bool passes = password.size() >= policy.minLength;
    QString rules;
    if (policy.minLength != 0) rules += "\n - "_L1 + glossan_string("ids_pwdlen", {QString::number(policy.minLength)});
    for (const CharacterRule& rule : kCharacterRules) {
        if (!(policy.*rule.isRequired)) continue;
        rules += "\n - "_L1 + glossan_string(rule.text);
        passes = passes && std::ranges::any_of(password, rule.matches);
    }
    if (!passes) throw Failure("ids_pwdreq", {rules});
}
