/*
 * Manages the report templates as files in the user's data folder, which are copied from a stock
 * folder. A template is known by its file name with extension, and the folder is read anew on each
 * call, so there is no list to keep in step. InstallReportTemplates() does the copying for
 * InstallIfNone(), PathForReport() and Reset(), and leaves existing files alone.
 */
#include "files/reports/templates.h"

#include "base/files.h"
#include "files/reports/report.h"
#include "widgets/desktop.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace {

const QStringList kTemplatePatterns{u"*.docx"_s, u"*.xlsx"_s};

// Installers don't carry every script in their file names, so a name may be written as "@" and its UTF-16 bytes in
// hexadecimal. Empty when that is malformed.
QString InstalledName(const QFileInfo& stock)
{
    static const QRegularExpression kEncoded(u"^@((?:[0-9A-Fa-f]{2})+)$"_s);
    if (!stock.fileName().startsWith(u'@')) return stock.fileName();
    // Without a match the capture is empty, and so is the name. "@41004200.docx" decodes to "AB"
    // and becomes "AB.docx" below; a decoded name with its own suffix keeps that.
    const QByteArray bytes = QByteArray::fromHex(kEncoded.match(stock.completeBaseName()).captured(1).toLatin1());
    // Ends the name at the first null character.
    const QString name = QString(QStringDecoder(QStringDecoder::Utf16LE)(bytes)).section(QChar(0), 0, 0);
    // The name is appended to a folder's path, so a slash would make it point to another folder.
    if (name.isEmpty() || name.contains(u'/')) return {};
    return QFileInfo(name).suffix().isEmpty() ? name + u'.' + stock.suffix() : name;
}

} // namespace

ReportTemplates::ReportTemplates(Services& services, const QString& stockFolder)
    : m_services(services),
      m_stockFolder(stockFolder.isEmpty() ? QCoreApplication::applicationDirPath() + u"/../mso"_s : stockFolder)
{
}

QStringList ReportTemplates::Names() const
{
    QStringList names;
    for (const QString& pattern : kTemplatePatterns)
        names += m_services.paths.FindUserDataFiles(pattern);
    return names;
}

QString ReportTemplates::PathOf(const QString& name) const
{
    return m_services.paths.GetUserDataFilePath() + u'/' + name;
}

QString ReportTemplates::Current() const
{
    const QString name = m_services.profile.Get(kCurrent);
    if (!name.isEmpty()) return WithTemplateExtension(name, IsExcelTemplate(name));

    // Editions share the stock templates, so there may be none that is named after this one.
    const QString own = WithTemplateExtension(m_services.edition.branding.app, false);
    QStringList stockNames;
    for (const QFileInfo& stock : QDir(m_stockFolder).entryInfoList({u"*.docx"_s}, QDir::Files))
        stockNames << InstalledName(stock);
    // The product's own name wins when it is installed or in stock, then the first stock template,
    // and without any stock the own name again.
    return QFileInfo::exists(PathOf(own)) || stockNames.contains(own) ? own : stockNames.value(0, own);
}

void ReportTemplates::InstallReportTemplates() const
{
    for (const QFileInfo& stock : QDir(m_stockFolder).entryInfoList(kTemplatePatterns, QDir::Files)) {
        const QString name = InstalledName(stock);
        // QFile::copy doesn't overwrite, which is what keeps an edited template. A file that can't
        // be copied is passed over.
        if (name.isEmpty() || !QFile::copy(stock.filePath(), PathOf(name))) continue;
        // The copy takes over the stock file's permissions, which may be read-only.
        QFile::setPermissions(PathOf(name), stock.permissions() | QFile::WriteOwner); // it is there to be edited
    }
}

void ReportTemplates::InstallIfNone() const
{
    if (Names().isEmpty()) InstallReportTemplates();
}

QString ReportTemplates::PathForReport(const QString& name) const
{
    const QString path = PathOf(name);
    if (!QFileInfo::exists(path)) InstallReportTemplates();
    // Still missing after the installation, so it isn't a stock template or couldn't be copied.
    if (!QFileInfo::exists(path)) throw SystemFailure(ENOENT, path);
    if (!QFileInfo(path).isReadable()) throw Failure("ids_reportdenied", {path});
    return path;
}

void ReportTemplates::Delete(const QString& name) const
{
    QFile file(PathOf(name));
    // A file that is gone already counts as deleted.
    if (file.exists() && !file.remove()) throw Failure("ids_reportnotdeleted", {file.fileName()}, file.errorString());
}

void ReportTemplates::Reset() const
{
    // Deleting goes first, since installing wouldn't replace existing files. The first failure
    // ends the reset before anything is installed.
    for (const QString& name : Names())
        Delete(name);
    InstallReportTemplates();
}

QString WithTemplateExtension(const QString& name, bool isExcel)
{
    const QString extension = isExcel ? u".xlsx"_s : u".docx"_s;
    if (name.endsWith(extension, Qt::CaseInsensitive)) return name;
    // One final dot is dropped: "Report." gives "Report.docx", while "Report.v2" gives
    // "Report.v2.docx".
    return (name.endsWith(u'.') ? name.chopped(1) : name) + extension;
}

void OpenInOffice(const QString& path)
{
    OpenWithDesktop(path, IsExcelTemplate(path) ? "ids_noexcel" : "ids_noword");
}
