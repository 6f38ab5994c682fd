/*
 * Supplies the choices for naming automatic files and makes the folders that they go to. The lists
 * are tied to stored settings by position, so entries can't be reordered or inserted without
 * changing what a setting means. MakeOutputFolder turns typed text into a usable folder and has
 * MakeFolderInJob create it.
 */
#include "view/save/outputnames.h"

#include "base/files.h"
#include "base/text.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/progressdlg.h"

#include <QDir>
#include <QFileInfo>

QStringList NameFormats()
{
    // The numbered format has to stay at index 6, which is kNumberedNames.
    return {QStringLiteral("yymmddHHMMSS"),      QStringLiteral("yyyymmddHHMMSS"),
            QStringLiteral("yy-mm-dd-HH-MM-SS"), QStringLiteral("yyyy-mm-dd-HH-MM-SS"),
            QStringLiteral("yyyymmddHHMMSSsss"), QStringLiteral("yyyy-mm-dd-HH-MM-SS-sss"),
            glossan_string("ids_nameformatnnnn")};
}

QStringList Subfolders(bool targets)
{
    const QString none = glossan_string("ids_none");
    const QString date = glossan_string("ids_date") + QLatin1String("(YYYYMMDD)");
    const QString nested = glossan_string("ids_year") + QLatin1String("(YYYY)/") + glossan_string("ids_month") +
                           QLatin1String("(MM)/") + glossan_string("ids_day") + QLatin1String("(DD)");
    // In this short list the positions are no longer the modes: date is mode 2 and nested is mode
    // 3. OutputRows makes up for that when it fills its box.
    if (!targets) return {none, date, nested};
    const QString target = glossan_string("ids_target");
    const QString slash = QStringLiteral("/");
    return {none,
            target,
            date,
            nested,
            target + slash + date,
            target + slash + nested,
            date + slash + target,
            nested + slash + target};
}

QString SampleName(int nameFormat, int number)
{
    if (nameFormat != kNumberedNames) return FormatTimestamp(nameFormat);
    // Padded to at least four digits: 1 becomes 0001, while 12345 keeps all five.
    return QStringLiteral("%1").arg(number, 4, 10, QLatin1Char('0'));
}

void MakeFolderInJob(Shell& shell, const QString& path, const char* failureKey)
{
    // Holds its own copy of the path. Of the key only the pointer is copied, so it should be a
    // string that lives on, such as a literal.
    const auto make = [path, failureKey](Progress&) {
        MakeFolder(path, failureKey);
        return true;
    };
    RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string("ids_diskwaits", {path}), Leavable(make));
}

QString MakeOutputFolder(Shell& shell, const QString& typed)
{
    QString folder = QDir::cleanPath(typed.trimmed());
    // Text of nothing but spaces is refused here; as a relative path it would silently mean the
    // automatic folder itself.
    if (folder.isEmpty()) throw Failure("ids_invaliddir");
    if (QDir::isRelativePath(folder)) {
        const Naming& naming = shell.GetNaming();
        // Cleaned a second time, because a typed "../x" can only be resolved once the base stands
        // before it.
        folder = QDir::cleanPath(naming.GetSaveFolder(naming.AutomaticSection(), false) + QLatin1Char('/') + folder);
    }
    MakeFolderInJob(shell, folder, "ids_writabledir");
    // Tested after the folder is made, as a missing one would never count as writable.
    if (!QFileInfo(folder).isWritable()) throw Failure("ids_writabledir", {folder});
    return folder;
}
