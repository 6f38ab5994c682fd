#include "app/openfiles.h"

#include "app/commandline.h"
#include "app/settings.h"
#include "files/formats/savetypes.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"

#include <QClipboard>
#include <QFileDialog>
#include <QGuiApplication>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {
// All the user wants opened in one line, then format by format.
QString OpenFilter(const Services& services)
{
    QStringList all, videos;
    QMap<int, QStringList> formats;
    for (const QString& extension : OpenableExtensions(services.Astronomy())) {
        if (!GetExtensionFlag(services.profile, extension, services.Astronomy())) continue;
        all += extension;
        if (VideoExtensions().contains(extension))
            videos += extension;
        else
            formats[GetFileTypeCode(extension, services.Astronomy())] += extension;
    }
    QStringList filters;
    if (!all.isEmpty()) filters += FileFilter(glossan_string("ids_allimages"), all);
    if (!videos.isEmpty()) filters += FileFilter(glossan_string("ids_videos"), videos);
    for (const auto& [format, extensions] : formats.asKeyValueRange())
        if (const FormatInfo* info = GetFormatInfo(format))
            filters += FileFilter(glossan_dlgtext("IDD_FILETYPES", QLatin1String(info->description)), extensions);
    filters += AllFiles();
    return filters.join(";;"_L1);
}

QStringList AskImages(QWidget* parent, const Services& services)
{
    const QStringList folders{services.profile.Get(ShellSettings::kOpenFolder), PicturesFolder()};
    QFileDialog dialog = MakeFileDialog(parent, glossan_string("ids_opentitle"), folders, OpenFilter(services));
    dialog.setFileMode(QFileDialog::ExistingFiles);
    return ChooseOpenPaths(dialog);
}
} // namespace

void OpenFiles(Shell& shell)
{
    Services& services = shell.GetServices();
    const QStringList files = AskImages(shell.Window(), services);
    if (files.isEmpty()) return;
    services.profile.Set(ShellSettings::kOpenFolder, QFileInfo(files.first()).path());
    for (const QString& file : files)
        shell.OpenPath(file);
}

void OpenUrl(Shell& shell)
{
    const auto isAddress = [](const QString& text) { return IsWebAddress(text) || QUrl(text).isLocalFile(); };
    const QString copied = QGuiApplication::clipboard()->text().trimmed();
    const auto address = AskName(shell.Window(), {.title = glossan_string("ids_openurltitle"),
                                                  .label = glossan_string("ids_openurllabel"),
                                                  .text = isAddress(copied) ? copied : QString(),
                                                  .maxLength = 4096,
                                                  .valid = isAddress});
    if (address) shell.OpenPath(*address);
}
