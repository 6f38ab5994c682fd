#pragma once

#include "base/edition.h"

// As the table User holds it: the MD5 of the UTF-8 bytes in small hexadecimal digits. An empty password has none.
QString PasswordDigest(const QString& password);
bool IsPasswordDigest(const QString& text); // one that some password can match

// Throws a Failure that lists all rules of the policy when the password breaks one.
void CheckPasswordPolicy(const PasswordPolicy& policy, const QString& password);
