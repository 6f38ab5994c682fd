#include "files/browser/register.h"

#include "files/browser/listwindows.h"
#include "files/browser/thumbnailview.h"
#include "view/save/save.h"
#include "view/shell.h"
#include "widgets/fileproperties.h"

#include <QApplication>
#include <QClipboard>
#include <QFileInfo>

namespace {
CThumbnailFrame& StripOf(const Target& target)
{
    return *static_cast<CThumbnailFrame*>(target.window);
}

template <bool selected> bool HasCells(const Target& target)
{
    return !StripOf(target).WindowsOfCells(selected).isEmpty();
}

// The file of the one selected image; empty when there is none.
QString SelectedFile(const Target& target)
{
    const QList<ChosenImage> selected = target.window->SelectedImages();
    return selected.size() == 1 ? selected.front().path : QString();
}

bool HasSelectedFile(const Target& target)
{
    return !SelectedFile(target).isEmpty();
}

// A picture without a file gives its title.
QString SelectedPathName(const Target& target)
{
    const QList<ChosenImage> selected = target.window->SelectedImages();
    if (selected.size() != 1 || !selected.front().load) return {};
    return selected.front().path.isEmpty() ? selected.front().title : selected.front().path;
}

QString SelectedFolder(const Target& target)
{
    return QFileInfo(SelectedFile(target)).path();
}

QString StripCountText(const Target& target)
{
    const qsizetype selected = StripOf(target).WindowsOfCells(true).size();
    return QStringLiteral("%1/%2").arg(selected).arg(selected + StripOf(target).WindowsOfCells(false).size());
}

void ActivateThumbnailFrame(Shell& shell, const CommandTable& table, const char* menu)
{
    if (ActivateWindowOfKind(shell, WindowKind::Strip)) return;
    auto* frame = new CThumbnailFrame(shell);
    AttachContextMenu(frame->Cells(), table, menu, {shell, frame});
    shell.CreateChildFrame(frame);
}
} // namespace

void RegisterThumbnailStrip(CommandTable& table, bool astronomy, BrowseFolder browse)
{
    const char* menu = astronomy ? "strip.astronomy" : "strip";
    table.Add(
        Command{.id = {CommandOwner::MainFrame, 31476},
                .text = "ids_menuthumbnail",
                .menu = "view",
                .order = 720,
                .run = [&table, menu](const Target& target) { ActivateThumbnailFrame(target.shell, table, menu); },
                .icon = "view-preview",
                .keys = {QKeySequence(Qt::CTRL | Qt::Key_T)}});
    const struct {
        int number;
        const char* text;
        int order;
        const char* icon;
        std::function<void(const Target&)> run;
        std::function<bool(const Target&)> enabled;
    } rows[] = {
        {31512, "ids_close", 200, "document-close", [](auto& target) { StripOf(target).CloseWindows(true); },
         HasCells<true>},
        {31513, "ids_stripcloseothers", 210, nullptr, [](auto& target) { StripOf(target).CloseWindows(false); },
         HasCells<false>},
        {30231, "ids_menudelete", 220, "edit-delete", EditCommand(EditAction::Delete), HasCells<true>},
        {31190, "ids_stripproperties", 300, "document-properties",
         [](auto& target) { ShowFileProperties(target.window, SelectedFile(target)); }, HasSelectedFile},
        {31098, "ids_stripcopypath", 310, "edit-copy-path",
         [](auto& target) { QApplication::clipboard()->setText(SelectedPathName(target)); },
         [](auto& target) { return !SelectedPathName(target).isEmpty(); }},
        {31099, "ids_stripbrowsefolder", 320, "view-list-icons",
         [browse](auto& target) { browse(target.shell, SelectedFolder(target)); }, HasSelectedFile},
        {31100, "ids_stripopenfolder", 330, "folder-open", [](auto& target) { OpenFolder(SelectedFolder(target)); },
         HasSelectedFile},
    };
    for (const auto& row : rows)
        table.Add(Command{.id = {CommandOwner::Strip, row.number},
                          .text = row.text,
                          .windows = {WindowKind::Strip},
                          .run = row.run,
                          .enabled = row.enabled,
                          .icon = row.icon,
                          .alsoIn = {{menu, row.order}}});
    table.Add(StatusField{169, {WindowKind::Strip}, "1000/1000", StripCountText});
}
