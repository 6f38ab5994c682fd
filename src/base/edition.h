#pragma once

#include <QByteArray>
#include <QString>

// The switches of the edition file. The astronomy edition has no accounts and no measuring.
struct EditionFeatures {
    bool astronomy = false;
    bool account = false;
    bool showAccount = false; // the user's name in the window title
    bool severalInstances = false;
};

struct EditionBranding {
    QString app; // product name: settings, data folders and the title bar bear it
    QString company;
    QString version; // may be empty
};

struct PasswordPolicy {
    int minLength = 1;
    bool upper = false, lower = false, digit = false, special = false;
};

struct Edition {
    EditionFeatures features;
    EditionBranding branding;
    PasswordPolicy passwords;
};

// Reads the edition file at the path after checking its signature, which lies beside it with ".sig" appended, against
// an Ed25519 public key. Throws a Failure that says whether the file is missing, damaged or wrongly signed.
Edition LoadEdition(const QString& path, const QByteArray& publicKey);

// The key that this build was configured with.
QByteArray EditionPublicKey();

// The program's own version, four numbers.
extern const char* const ProgramVersionText;
