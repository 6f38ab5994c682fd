#pragma once

#include "base/imageinfo.h"
#include "base/services.h"

#include <QString>
#include <QStringList>
#include <functional>
#include <optional>

// How captured images and recordings find their folder and their name.

struct AutoNamingSettings {
    QString imageExtension; // of processed images
    QString rawExtension;   // of raw captures
    QString title;          // before the time stamp or number
    int nameFormat = 0;     // 0..5 a pattern of FormatTimestamp, 6 a number of four digits
    unsigned counter = 0;   // last number given out in this run
    int dateFolderMode = 0; // 0 none, 1 compact date, 2 nested date
};

struct RecordSettings { // astronomy edition
    QString title;
    int ext = 0; // 0 ser, 1 avi, 2 mp4
    int format = 4;
    bool limitTimeOn = false;
    bool limitFrameOn = false;
    int limitTime = 60;
    int limitFrame = 1000;
    int subfolderMode = 6;
    unsigned counter = 0;
};

struct AutoastroSettings { // astronomy edition
    QString folder;        // empty until first needed
    bool captureAll = false;
    bool limitCountOn = true;
    int count = 100;
    int interval = 6; // seconds
    int subfolderMode = 6;
};

// The naming state of the program: made and filled at start-up, changed by dialogs, kept on the window's thread.
// Workers get finished paths.
struct Naming {
    explicit Naming(Services& services); // reads the settings
    void Store();                        // what is only written at exit

    // The base folder of an output section ("Auto", "Autoastro", "QuickSave", "Record"): the user's choice, else the
    // product's folder in Documents. Throws a Failure when it is to be made and can't be.
    QString GetSaveFolder(const QString& section, bool create);
    QString AppendDateFolder(const QString& path, int mode) const;
    QString AppendOutputSubfolder(const QString& path, int mode) const;
    QString GetRecordFolder();
    QString GetImageFolder();

    struct RecordPath {
        QString path;
        int limitTime = 0; // 0: none
        int limitFrame = 0;
    };
    // The next free record file. rename shows the proposed name and gives the user's, or nothing for Cancel; it is
    // asked only when the user wants it.
    std::optional<RecordPath> MakeRecordFilePath(const std::function<std::optional<QString>(QString)>& rename);

    // The name of an automatic still: in the folder, or the automatic one when it is empty. number: in place of the
    // running one.
    struct StillName {
        QString folder;
        std::optional<QString> title;
        bool raw = false;
        bool astroFolder = false; // the astronomy edition's automatic capture
        std::optional<unsigned> number;
    };
    QString BuildAutoSavePath(const StillName& name);

    AutoNamingSettings automatic;
    RecordSettings record;
    AutoastroSettings autoastro;
    QString currentTarget; // "NA": none
    QString recordFolder;  // empty until first needed
    bool renameQuickSave = false;
    bool renameRecord = false;

private:
    QString OwnFolder(const QString& section);
    Services& m_services;
};

bool IsValidFileName(const QString& text); // none of < > : " / \ | ? *
QString RemoveInvalidFileNameChars(QString text);

// A path that doesn't exist yet: the given one, or with (1), (2) ... before the extension.
QString FreePath(const QString& path);
