#include "app/shellcommands.h"

#include "app/aboutdlg.h"
#include "app/filefmtpage.h"
#include "app/gridpage.h"
#include "app/mainframe.h"
#include "app/miscpage.h"
#include "app/openfiles.h"
#include "platform/glossan/glossan.h"
#include "view/preferencessheet.h"

#include <QFileInfo>
#include <QMenu>

using namespace Qt::StringLiterals;

namespace {
CMainFrame& FrameOf(const Target& target)
{
    return static_cast<CMainFrame&>(target.shell);
}

// File names with an & of their own don't make a letter of it.
QString MenuText(QString name)
{
    return name.replace(u'&', u"&&"_s);
}

void FillRecentFiles(QMenu& menu, const Target& target)
{
    CMainFrame& frame = FrameOf(target);
    for (const QString& path : frame.Recent().All()) {
        QAction* action = menu.addAction(MenuText(QFileInfo(path).fileName()), &frame,
                                         [&frame, path] { Guarded([&] { frame.OpenPath(path); }); });
        action->setToolTip(path);
    }
    menu.setToolTipsVisible(true);
    menu.addSeparator();
    menu.addAction(glossan_string("ids_clearrecent"), &frame.Recent(), &RecentFiles::Clear);
}

void FillPanes(QMenu& menu, const Target& target)
{
    const std::unique_ptr<QMenu> shown(FrameOf(target).createPopupMenu());
    // Qt lists the panes as they are stacked, which changes whenever one comes forward. The toolbars follow them.
    QList<QAction*> actions = shown->actions();
    std::ranges::sort(actions.begin(), std::ranges::find_if(actions, &QAction::isSeparator), {}, &QAction::text);
    menu.addActions(actions);
}

void FillWindows(QMenu& menu, const Target& target)
{
    CMainFrame& frame = FrameOf(target);
    for (ChildWindow* window : frame.Windows()) {
        QAction* action = menu.addAction(MenuText(window->windowTitle().remove("[*]"_L1)), window,
                                         [&frame, window] { frame.Activate(window); });
        action->setCheckable(true);
        action->setChecked(window == frame.ActiveWindow());
    }
}

void CloseOthers(const Target& target)
{
    QList<ChildWindow*> others = target.shell.Windows();
    others.removeOne(target.window);
    FrameOf(target).CloseWindows(others);
}

void ShowPreferences(const Target& target)
{
    CPreferencesSheet(target.shell, FrameOf(target).Commands(), target.shell.Window()).exec();
}

bool HasWindow(const Target& target)
{
    return target.window;
}

bool HasSeveral(const Target& target)
{
    return target.shell.Windows().size() > 1;
}

CommandId Id(int number)
{
    return {CommandOwner::MainFrame, number};
}

void AddFileCommands(CommandTable& table)
{
    table.Add(Command{.id = kOpenImageCommand,
                      .text = "ids_menuopen",
                      .menu = "file",
                      .order = 100,
                      .run = [](const Target& target) { OpenFiles(target.shell); },
                      .icon = "document-open",
                      .keys = {QKeySequence::Open},
                      .toolbar = 100});
    table.Add(Command{.id = Id(57605),
                      .text = "ids_openurl",
                      .menu = "file",
                      .order = 110,
                      .run = [](const Target& target) { OpenUrl(target.shell); },
                      .icon = "document-open-remote",
                      .keys = {QKeySequence(u"Ctrl+U"_s)}});
    table.Add(Command{.id = Id(57616),
                      .text = "ids_openrecent",
                      .menu = "file",
                      .order = 120,
                      .enabled = [](const Target& target) { return !FrameOf(target).Recent().All().isEmpty(); },
                      .icon = "document-open-recent",
                      .fill = FillRecentFiles});
    table.Add(Command{.id = Id(57665),
                      .text = "ids_exit",
                      .menu = "file",
                      .order = 900,
                      .run = [](const Target& target) { FrameOf(target).close(); },
                      .icon = "application-exit",
                      .keys = {QKeySequence(u"Ctrl+Q"_s)}});
}

void AddWindowCommands(CommandTable& table)
{
    table.Add(Command{.id = Id(59392), .text = "ids_panes", .menu = "view", .order = 800, .fill = FillPanes});
    table.Add(Command{.id = Id(57621),
                      .text = "ids_defaultlayout",
                      .menu = "view",
                      .order = 805,
                      .run = [](const Target& target) { FrameOf(target).RestoreDefaultLayout(); },
                      .enabled = [](const Target& target) { return !FrameOf(target).isFullScreen(); }});
    table.Add(
        Command{.id = Id(57617),
                .text = "ids_fullscreen",
                .menu = "view",
                .order = 810,
                .run = [](const Target& target) { FrameOf(target).SetFullScreen(!FrameOf(target).isFullScreen()); },
                .checked = [](const Target& target) { return FrameOf(target).isFullScreen(); },
                .icon = "view-fullscreen",
                .keys = {QKeySequence(u"F11"_s)}});

    table.Add(Command{.id = Id(31101),
                      .text = "ids_close",
                      .menu = "window",
                      .order = 100,
                      .run = [](const Target& target) { target.shell.CloseWindow(target.window); },
                      .enabled = HasWindow,
                      .icon = "document-close",
                      .keys = {QKeySequence(u"Ctrl+W"_s)},
                      .alsoIn = {{"tab", 100}}});
    table.Add(Command{.id = Id(31097),
                      .text = "ids_closeothers",
                      .menu = "window",
                      .order = 110,
                      .run = CloseOthers,
                      .enabled = HasSeveral,
                      .alsoIn = {{"tab", 110}}});
    table.Add(Command{.id = Id(57618),
                      .text = "ids_nextwindow",
                      .menu = "window",
                      .order = 200,
                      .run = [](const Target& target) { FrameOf(target).ActivateNext(1); },
                      .enabled = HasSeveral,
                      .keys = {QKeySequence(u"Ctrl+Tab"_s)}});
    table.Add(Command{.id = Id(57619),
                      .text = "ids_previouswindow",
                      .menu = "window",
                      .order = 210,
                      .run = [](const Target& target) { FrameOf(target).ActivateNext(-1); },
                      .enabled = HasSeveral,
                      .keys = {QKeySequence(u"Ctrl+Shift+Tab"_s)}});
    table.Add(Command{.id = Id(57620),
                      .text = "ids_windowlist",
                      .menu = "window",
                      .order = 220,
                      .enabled = HasSeveral,
                      .fill = FillWindows});
    table.Add(Command{.id = Id(57622),
                      .text = "ids_nextpane",
                      .menu = "window",
                      .order = 300,
                      .run = [](const Target& target) { FrameOf(target).FocusNextPane(1); },
                      .keys = {QKeySequence(u"F6"_s)}});
    table.Add(Command{.id = Id(57623),
                      .text = "ids_previouspane",
                      .menu = "window",
                      .order = 310,
                      .run = [](const Target& target) { FrameOf(target).FocusNextPane(-1); },
                      .keys = {QKeySequence(u"Shift+F6"_s)}});
}

void AddPreferences(CommandTable& table, Measuring* measuring)
{
    table.Add(Command{.id = Id(57606),
                      .text = "ids_menupreferences",
                      .menu = "options",
                      .order = 900,
                      .run = ShowPreferences,
                      .icon = "configure",
                      .keys = {QKeySequence(u"Ctrl+,"_s)}});
    table.Add(PreferenceRow{"ids_pagegrid", 500, [](Shell& shell) { return new CGridPage(shell); }});
    table.Add(PreferenceRow{"ids_pagefilefmt", 600, [](Shell& shell) { return new CFilefmtPage(shell); }});
    table.Add(PreferenceRow{"ids_pagemisc", 900, [=](Shell& shell) { return new CMiscPage(shell, measuring); }});
}
} // namespace

void RegisterShellCommands(CommandTable& table, Measuring* measuring)
{
    AddFileCommands(table);
    AddWindowCommands(table);
    AddPreferences(table, measuring);
    table.Add(Command{
        .id = Id(57664),
        .text = "ids_about",
        .menu = "help",
        .order = 900,
        .run =
            [](const Target& target) { CAboutDlg(target.shell.GetServices().edition, target.shell.Window()).exec(); },
        .icon = "help-about"});
}
