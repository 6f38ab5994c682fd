/*
 * Builds the paths of the program's own files. User data and settings lie in company and
 * application folders below the system's locations, or below one given root; shipped files are
 * looked up around the module. The folder for temporary files is created with the object and
 * shared by its copies, and a failure to create it shows only when TemporaryFolder is called.
 */
#include "base/paths.h"

#include "base/files.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QUuid>

namespace {
// Something that lies in the folder above the program's folder or else beside the program. Empty when there is none.
QString FindBesideProgram(const QString& module, const QString& name)
{
    // For /opt/x/bin/prog and the name lang, this tries /opt/x/lang, then /opt/x/bin/lang.
    const QDir folder = QFileInfo(module).absoluteDir();
    for (const QString& path : {folder.filePath(QStringLiteral("../") + name), folder.filePath(name)})
        if (QFileInfo::exists(path)) return QDir::cleanPath(path);
    return {};
}
} // namespace

ProgramPaths::ProgramPaths(const QString& module, const EditionBranding& branding, const QString& data)
    : m_module(module), m_branding(branding), m_data(data),
      m_temporary(std::make_shared<QTemporaryDir>(QDir::tempPath() + u'/' + branding.app + QStringLiteral("-XXXXXX")))
{
}

QString ProgramPaths::GetUserDataFilePath(const QString& extension) const
{
    const QString root =
        m_data.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) : m_data;
    const QDir folder(root + u'/' + m_branding.company + u'/' + m_branding.app);
    MakeFolder(folder.path());
    // The extension is appended, not exchanged: prog.bin and .unit give prog.bin.unit.
    return extension.isEmpty() ? folder.path() : folder.filePath(QFileInfo(m_module).fileName() + extension);
}

QStringList ProgramPaths::FindUserDataFiles(const QString& pattern) const
{
    return QDir(GetUserDataFilePath()).entryList({pattern}, QDir::Files, QDir::Name | QDir::IgnoreCase);
}

QString ProgramPaths::ProfileFile() const
{
    // The settings have another system location than the data, but a given root serves both. The
    // folder isn't made here.
    const QString root =
        m_data.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) : m_data;
    return root + u'/' + m_branding.company + u'/' + m_branding.app + QStringLiteral(".conf");
}

QString ProgramPaths::LanguageFolder() const
{
    return FindBesideProgram(m_module, QStringLiteral("lang"));
}

QString ProgramPaths::TemporaryFolder() const
{
    if (!m_temporary->isValid()) throw Failure("ids_errfolder", {QDir::tempPath()}, m_temporary->errorString());
    return m_temporary->path();
}

QString ProgramPaths::CreateTempFileName() const
{
    // Gives only a name: no file is created.
    return TemporaryFolder() + u'/' + QUuid::createUuid().toString(QUuid::WithoutBraces);
}

void ProgramPaths::DeleteTemporaryFolder() const
{
    // Takes the folder from all copies of this object, since they share it.
    m_temporary->remove();
}

QString FindModuleDataFile(const QString& module, const QString& extension)
{
    return FindBesideProgram(module, QFileInfo(module).fileName() + extension);
}
