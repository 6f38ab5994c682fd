#pragma once

#include "base/edition.h"

#include <QString>
#include <QStringList>
#include <QTemporaryDir>
#include <memory>

// Where the program finds and keeps its files. Made once at start-up and passed on.
class ProgramPaths {
public:
    // module: the path of the started program. data: the root of the user's data folders, empty for the system's own;
    // tests give one of their own.
    ProgramPaths(const QString& module, const EditionBranding& branding, const QString& data = {});

    // The per-user file named after the program, with the extension (".unit"); without one the folder itself. The
    // folder is made when missing. Throws a Failure when it can't be.
    QString GetUserDataFilePath(const QString& extension = {}) const;

    // The bare names of the files in the user's folder that match a pattern ("*.docx"), sorted.
    QStringList FindUserDataFiles(const QString& pattern) const;

    QString ProfileFile() const; // the settings
    QString LanguageFolder() const;

    // The folder of this run below the system's, which no other user can read. Throws a Failure when there is none.
    QString TemporaryFolder() const;
    QString CreateTempFileName() const; // a new name in it, without extension
    void DeleteTemporaryFolder() const;

private:
    QString m_module;
    EditionBranding m_branding;
    QString m_data;
    std::shared_ptr<QTemporaryDir> m_temporary;
};

// The file that belongs to the program itself: named after it, with the extension, in the folder above the program's
// folder or else beside the program. Empty when there is none.
QString FindModuleDataFile(const QString& module, const QString& extension);
