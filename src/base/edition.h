#pragma once

#include <QByteArray>
#include <QStringList>

// The switches of the edition file. The astronomy edition has no accounts and no measuring.
struct EditionFeatures {
    bool astronomy = false;
    bool account = false;
    bool showAccount = false; // the user's name in the window title
    bool severalInstances = false;

    // From the machine-wide settings.
    bool serviceMode = false; // the trigger mode is kept from one start of a camera to the next
    bool triggerRetry = true; // a software trigger that brought no frame is sent again
};

struct EditionBranding {
    QString app; // product name, in the paths of settings and data and in the title bar
    QString company;
    QString version; // may be empty
};

struct PasswordPolicy {
    int minLength = 1;
    bool upper = false, lower = false, digit = false, special = false;
};

// The defaults of the camera pane.
struct EditionCameraPane {
    QString sidebar;          // names the default device type
    QStringList hiddenGroups; // by their key names
    int quickSaveButton = 0;  // the button that saves at once: 0 none, 1 Record, 2 Snap
};

struct Edition {
    EditionFeatures features;
    EditionBranding branding;
    PasswordPolicy passwords;
    EditionCameraPane cameraPane;
};

// Reads the edition file at the path after checking its signature, which lies beside it with ".sig" appended, against
// an Ed25519 public key. Throws a Failure that says whether the file is missing, damaged or wrongly signed.
Edition LoadEdition(const QString& path, const QByteArray& publicKey);

// The key that this build was configured with.
QByteArray EditionPublicKey();

// The program's own version, four numbers.
extern const char* const ProgramVersionText;
