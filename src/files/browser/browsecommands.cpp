#include "files/browser/register.h"

#include "files/browser/browseview.h"
#include "files/browser/folderspane.h"
#include "files/browser/listwindows.h"
#include "files/browser/settings.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/fileproperties.h"
#include "widgets/progressdlg.h"

namespace {
constexpr WindowKinds kBrowser{WindowKind::Browser};

// Joins the one pane and the one window.
struct Browser {
    const CommandTable& table;
    const char* menu;
    CFoldersPane* pane = nullptr; // lives as long as the main window

    QWidget* MakePane(Shell& shell)
    {
        pane = new CFoldersPane(shell);
        QObject::connect(pane, &CFoldersPane::BrowseRequested,
                         [this, &shell] { Guarded([&] { ActivateBrowseFrame(shell); }); });
        return pane;
    }

    void ActivateBrowseFrame(Shell& shell) const
    {
        if (ActivateWindowOfKind(shell, WindowKind::Browser)) return;
        auto* frame = new CBrowseFrame(shell);
        AttachContextMenu(frame->Cells(), table, menu, {shell, frame});
        QObject::connect(pane, &CFoldersPane::FolderChanged, frame,
                         [frame](const QString& folder) { Guarded([&] { frame->ShowFolder(folder); }); });
        shell.CreateChildFrame(frame);
        frame->ShowFolder(pane->GetCurrentFolder());
    }
};

CBrowseFrame& BrowserOf(const Target& target)
{
    return *static_cast<CBrowseFrame*>(target.window);
}

bool ShowsLargeIcons(const Target& target)
{
    return target.shell.GetServices().profile.Get(BrowseSettings::kLargeIcons);
}

void ClearThumbnailCache(const Target& target)
{
    const Services& services = target.shell.GetServices();
    RunWithProgress(
        services.jobs, target.shell.Window(), glossan_string("ids_browseclearing"),
        [cache = ThumbnailCache::Of(services)](Progress& progress) { cache.ClearThumbnailCache(progress); });
}

Command BrowserCommand(int number, const char* text, const char* menu, int order, const char* icon,
                       std::function<void(const Target&)> run, std::function<bool(const Target&)> enabled = {})
{
    return {.id = {CommandOwner::Browser, number},
            .text = text,
            .windows = kBrowser,
            .run = std::move(run),
            .enabled = std::move(enabled),
            .icon = icon,
            .alsoIn = menu ? std::vector<MenuPlace>{{menu, order}} : std::vector<MenuPlace>()};
}

void AddBrowseFileCommands(CommandTable& table, const char* menu)
{
    table.Add(BrowserCommand(
        31440, "ids_browseopen", menu, 100, "document-open", [](auto& target) { BrowserOf(target).OpenSelection(); },
        [](auto& target) { return !BrowserOf(target).Model().Selected().empty(); }));
    const struct {
        int number;
        const char* text;
        int order;
        const char* icon;
        EditAction action;
    } edits[] = {{57635, "ids_menucut", 200, "edit-cut", EditAction::Cut},
                 {57634, "ids_menucopy", 210, "edit-copy", EditAction::Copy},
                 {57637, "ids_menupaste", 220, "edit-paste", EditAction::Paste},
                 {30231, "ids_menudelete", 240, "edit-delete", EditAction::Delete}};
    for (const auto& [number, text, order, icon, action] : edits)
        table.Add(BrowserCommand(number, text, menu, order, icon, EditCommand(action), EditEnabled(action)));
    table.Add(BrowserCommand(
        57638, "ids_browsepastelink", menu, 230, "edit-link",
        [](auto& target) { BrowserOf(target).PasteShortcutFromClipboard(); },
        [](auto& target) { return BrowserOf(target).CanPasteShortcut(); }));
    table.Add(BrowserCommand(
        31243, "ids_browseproperties", menu, 400, "document-properties",
        [](auto& target) { ShowFileProperties(target.window, BrowserOf(target).Cells().SelectedPaths().first()); },
        [](auto& target) { return BrowserOf(target).Model().Selected().size() == 1; }));
}

// One of several ways to sort, of which the setting holds the chosen one.
void AddSortChoice(CommandTable& table, int number, const char* text, int order, const IntSetting& setting, int value)
{
    Command row = BrowserCommand(
        number, text, "browser.sort", order, nullptr,
        [&setting, value](const Target& target) {
            target.shell.GetServices().profile.Set(setting, value);
            BrowserOf(target).Model().Sort();
        },
        [](auto& target) { return BrowserOf(target).Model().ThumbnailsComplete(); });
    row.checked = [&setting, value](const Target& target) {
        return target.shell.GetServices().profile.Get(setting) == value;
    };
    table.Add(row);
}

void AddBrowseViewCommands(CommandTable& table, const char* menu, std::function<void(const Target&)> refresh)
{
    table.Add(MenuRow{"browser.sort", "ids_browsesort", 300, menu});
    for (int key = 0; const char* text : {"ids_browsebyname", "ids_browsebytype", "ids_browsebysize",
                                          "ids_browsebywidth", "ids_browsebyheight"}) {
        AddSortChoice(table, 31248 + key, text, 100 + key, BrowseSettings::kSortBy, key);
        ++key;
    }
    AddSortChoice(table, 31253, "ids_browseascending", 200, BrowseSettings::kSortMode, int(BrowseSortMode::Ascending));
    AddSortChoice(table, 31254, "ids_browsedescending", 201, BrowseSettings::kSortMode,
                  int(BrowseSortMode::Descending));

    table.Add(MenuRow{"browser.icons", "ids_browseicons", 310, menu});
    for (const bool large : {true, false}) {
        Command row = BrowserCommand(large ? 31255 : 31256, large ? "ids_browselarge" : "ids_browsesmall",
                                     "browser.icons", 100, nullptr, [large](const Target& target) {
                                         target.shell.GetServices().profile.Set(BrowseSettings::kLargeIcons, large);
                                         BrowserOf(target).Cells().ShowLargeIcons(large);
                                     });
        row.checked = [large](const Target& target) { return ShowsLargeIcons(target) == large; };
        table.Add(row);
    }

    Command row = BrowserCommand(31257, "ids_menurefresh", menu, 320, "view-refresh", std::move(refresh));
    row.keys = {QKeySequence(Qt::Key_F5)};
    table.Add(row);
    Command clear = BrowserCommand(31258, "ids_browseclearcache", nullptr, 0, nullptr, ClearThumbnailCache);
    clear.keys = {QKeySequence(Qt::CTRL | Qt::SHIFT | Qt::ALT | Qt::Key_C)};
    table.Add(clear);
}

void AddBrowseStatusFields(CommandTable& table)
{
    table.Add(StatusField{.id = 141,
                          .windows = kBrowser,
                          .sampleText = "",
                          .text = [](const Target& target) { return BrowserOf(target).GetBrowseSelectionText(); },
                          .isPrompt = true});
    table.Add(
        StatusField{142, kBrowser, "10000/10000", [](auto& target) { return BrowserOf(target).BrowseCountText(); }});
    table.Add(
        StatusField{144, kBrowser, "10000 x 10000", [](auto& target) { return BrowserOf(target).BrowseSizeText(); }});
}
} // namespace

BrowseFolder RegisterBrowser(CommandTable& table, bool astronomy)
{
    const auto browser = std::make_shared<Browser>(Browser{table, astronomy ? "browser.astronomy" : "browser"});
    table.Add(PaneRow{CFoldersPane::kId, "ids_folderspane", "folder", Qt::LeftDockWidgetArea, false,
                      [browser](Shell& shell) { return browser->MakePane(shell); }});
    table.Add(Command{.id = {CommandOwner::FoldersPane, 30207},
                      .text = "ids_menubrowse",
                      .menu = "view",
                      .order = 710,
                      .run =
                          [browser](const Target& target) {
                              if (target.shell.GetServices().profile.Get(BrowseSettings::kAutoFoldersPane))
                                  target.shell.ShowPane(CFoldersPane::kId);
                              browser->ActivateBrowseFrame(target.shell);
                          },
                      .icon = "view-list-icons",
                      .keys = {QKeySequence(Qt::CTRL | Qt::Key_B)},
                      .toolbar = 105});
    AddBrowseFileCommands(table, browser->menu);
    AddBrowseViewCommands(table, browser->menu, [browser](const Target& target) {
        BrowserOf(target).Model().Refresh();
        browser->pane->Refresh();
    });
    AddBrowseStatusFields(table);
    return [browser](Shell& shell, const QString& folder) {
        browser->pane->SelectFolder(folder);
        shell.ShowPane(CFoldersPane::kId);
        browser->ActivateBrowseFrame(shell);
    };
}
