#pragma once

#include "base/imageinfo.h"
#include "base/services.h"

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <atomic>
#include <functional>
#include <memory>
#include <optional>

// How captured images and recordings find their folder and their name.

// The observed object; "NA": none. Naming keeps it.
inline constexpr TextSetting kCurrentTarget{"Settings", "Target", "NA"};

struct AutoNamingSettings {
    QString imageExtension; // of processed images
    QString rawExtension;   // of raw captures
    QString title;          // before the time stamp or number
    int nameFormat = 0;     // 0..5 a pattern of FormatTimestamp, 6 a number of four digits
    int subfolderMode = 0;  // as that of recordings; the microscope edition has no targets
    // The last number given out in this run. Copies share it, so that a series in the background takes no number twice.
    std::shared_ptr<std::atomic<unsigned>> counter = std::make_shared<std::atomic<unsigned>>(0);
};

struct RecordSettings {
    QString title;
    int ext = 0; // 0 ser, 1 avi, 2 mp4; the microscope edition begins with mp4
    int format = 4;
    bool limitTimeOn = false;
    bool limitFrameOn = false;
    int limitTime = 60;
    int limitFrame = 1000;
    int subfolderMode = 6; // 0 none, 1 target, 2 compact date, 3 nested date, 4 and 5 target/date, 6 and 7 date/target
    unsigned counter = 0;
};

// How long a recording may be: seconds and frames.
inline constexpr IntSetting kRecordTimeLimit{"Record", "LimitTime", 60, 1, 36000};
inline constexpr IntSetting kRecordFrameLimit{"Record", "LimitFrame", 1000, 1, 1000000};

// The naming state of the program: made and filled at start-up, changed by dialogs, kept on the window's thread.
// Workers get finished paths.
struct Naming {
    explicit Naming(Services& services); // reads the settings
    void Store();                        // all but the settings of recordings; also at exit
    void SetTarget(const QString& name); // empty: none

    // Missing folders are made, unless create is false. A Failure says when one can't be.

    // The base folder of an output section ("Auto", "Autoastro", "QuickSave", "Record"): the user's choice, else the
    // product's folder in Documents.
    QString GetSaveFolder(const QString& section, bool create) const;
    QString AutomaticSection() const;                            // that of the edition: "Auto" or "Autoastro"
    QString AppendOutputSubfolder(const QString& path, int mode, // by subfolderMode
                                  QDate date = QDate::currentDate()) const;
    QString GetRecordFolder(bool create = true);
    QString GetImageFolder(bool create = true); // of the images that the user captures

    struct RecordPath {
        QString path;
        int limitTime = 0; // 0: none
        int limitFrame = 0;
    };
    // The next free record file. rename shows the proposed name and gives the user's, or nothing for Cancel; it is
    // asked only when the user wants it.
    std::optional<RecordPath> MakeRecordFilePath(const std::function<std::optional<QString>(QString)>& rename);

    // The user's choices for the images to come; stored at once. The folder is that of an output section.
    void SetAutomatic(const AutoNamingSettings& settings, const QString& section, const QString& folder);
    // The same for recordings. Without a folder, it stays as it is.
    void SetRecord(const RecordSettings& settings, const QString& folder = {});

    // The name of an automatic still: in the folder, or the automatic one when it is empty, and there in the sub-folder
    // that the user wants. Made anew at each call, so that files can be written later and on other threads.
    struct StillName {
        QString folder;
        std::optional<QString> title;
        bool raw = false;
        std::optional<unsigned> number; // in place of the running one
        std::optional<QDateTime> taken; // now, without it
        QString extension{};            // in place of the chosen one
    };
    QString BuildAutoSavePath(const StillName& name);

    AutoNamingSettings automatic;
    RecordSettings record;
    QString currentTarget; // "NA": none
    QString recordFolder;  // empty until first needed
    bool renameQuickSave = false;
    bool renameRecord = false;

private:
    QString NewPath(const QString& path, QString (*text)(int number));
    Services& m_services;
    QString m_lastPath; // given out, without its number
    int m_lastNumber = 0;
};

bool IsValidFileName(const QString& text); // none of < > : " / \ | ? *
QString RemoveInvalidFileNameChars(QString text);

// Disks take names of 255 bytes, which are 85 Chinese characters. ReplaceFile adds 7 of them while it writes. After a
// title come the time or a number, another number when that name is taken, and the type.
inline constexpr qsizetype kMaxNameBytes = 248, kMaxTitleBytes = 200;
bool IsNameTooLong(const QString& name, qsizetype maxBytes = kMaxNameBytes);
QString ShortenedName(const QString& name, qsizetype maxBytes); // its beginning, when it is too long

// Why a name that the user has typed can't be taken: the key of the text that says so, or null. For all of a file's
// name but its type.
const char* FileNameProblem(const QString& text, qsizetype maxBytes = kMaxNameBytes - 16);

// A path that doesn't exist yet: the given one, or with (1), (2) ... before the extension. A long name loses its end.
QString FreePath(const QString& path);

// Reserves a name for a file that is written later, by creating an empty file. False when the file exists already.
bool ReserveFile(const QString& path);
void DropReservedFile(const QString& path); // when nothing was written

// Writes a new file under the path, or under the next free one when another program has just taken that name. Gives the
// path. For jobs, as the two above: creating a file takes time on a slow disk.
QString WriteNewFile(QString path, const std::function<void(const QString& path)>& write);
