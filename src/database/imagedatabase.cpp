#include "database/imagedatabase.h"

#include "database/columncommands.h"
#include "database/dbframe.h"
#include "database/dboptiondlg.h"
#include "database/dbsheet.h"
#include "database/recordcommands.h"
#include "database/storedimages.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QMenu>

namespace {
constexpr const char *kDatabaseMenu = "view.database", *kDatabaseSetupMenu = "view.database.setup";

// The one of an image window, or those that are selected in the strip.
QList<CScopeView*> ViewsToInsert(const Target& target)
{
    if (target.view) return {target.view};
    QList<CScopeView*> views;
    for (const ChosenImage& image : target.window->SelectedImages())
        if (image.view && image.view->Still()) views << image.view;
    return views;
}

CDbFrame& DatabaseWindow(const Target& target)
{
    return static_cast<CDbFrame&>(*target.window);
}

QStringList WhereIs(const CDb& db)
{
    return {db.Settings().driver, db.Settings().server, db.Settings().database};
}
} // namespace

ImageDatabase::ImageDatabase(Services& services, CommandTable& table, const QString& userId)
    : m_session(services, userId), m_table(table)
{
    RegisterDatabaseMenu();
    RegisterWindowRows();
    RegisterRecordMenus(table);
    RegisterColumnMenu(table);
}

void ImageDatabase::RegisterDatabaseMenu()
{
    const auto hasDb = [this](const Target&) { return m_session.CurrentDb() != nullptr; };
    m_table.Add(MenuRow{kDatabaseMenu, "ids_menudatabase", 750, "view"});
    m_table.Add(MenuRow{kDatabaseSetupMenu, "ids_menudbsetup", 10, kDatabaseMenu});
    m_table.Add(Command{.id = {CommandOwner::App, 31634},
                        .text = "ids_menudbnew",
                        .menu = kDatabaseSetupMenu,
                        .order = 10,
                        .run = [this](const Target& target) { OnDbNew(target.shell); }});
    m_table.Add(Command{.id = {CommandOwner::App, 31636},
                        .text = "ids_menudbdrop",
                        .menu = kDatabaseSetupMenu,
                        .order = 20,
                        .run = [this](const Target& target) { m_session.OnDbDrop(target.shell.Window()); },
                        .enabled = hasDb});
    m_table.Add(Command{.id = {CommandOwner::App, 31627},
                        .text = "ids_menudbconnect",
                        .menu = kDatabaseMenu,
                        .order = 100,
                        .run = [this](const Target& target) { m_session.OnDbConnect(target.shell.Window()); },
                        .icon = "network-connect"});
    m_table.Add(Command{.id = {CommandOwner::App, 31637},
                        .text = "ids_menudbdisconnect",
                        .menu = kDatabaseMenu,
                        .order = 110,
                        .run =
                            [this](const Target& target) {
                                CDbFrame* frame = CurrentDbFrame(target.shell);
                                if (!frame || target.shell.CloseWindow(frame)) m_session.OnDbDisconnect();
                            },
                        .enabled = hasDb,
                        .icon = "network-disconnect"});
    m_table.Add(Command{.id = {CommandOwner::App, 31653},
                        .text = "ids_menudboptions",
                        .menu = kDatabaseMenu,
                        .order = 300,
                        .run = [this](const Target& target) { OnDbOptions(target.shell); },
                        .icon = "configure"});
    m_table.Add(
        Command{.id = {CommandOwner::View, 31648},
                .text = "ids_menudbinsert",
                .menu = kDatabaseMenu,
                .order = 200,
                .windows = {WindowKind::Image, WindowKind::Ser, WindowKind::Strip},
                .run =
                    [this](const Target& target) {
                        target.view ? OnInsertIntoDatabase(target.shell, m_session, *target.view)
                                    : InsertViewsIntoDatabase(target.shell, m_session, ViewsToInsert(target));
                    },
                .enabled = [=](const Target& target) { return hasDb(target) && !ViewsToInsert(target).isEmpty(); },
                .icon = "server-database",
                .alsoIn = {{"strip", 800}}});
}

void ImageDatabase::RegisterWindowRows()
{
    m_table.Add(Command{.id = {CommandOwner::App, 31257},
                        .text = "ids_menurefresh",
                        .menu = kDatabaseMenu,
                        .order = 210,
                        .windows = {WindowKind::Database},
                        .run = [](const Target& target) { DatabaseWindow(target).OnRefresh(); },
                        .icon = "view-refresh",
                        .keys = {Qt::Key_F5}});
    m_table.Add(StatusField{566, {WindowKind::Database}, "Page: 88888/88888", [](const Target& target) {
                                return DatabaseWindow(target).PageText();
                            }});
    m_table.Add(StatusField{563, {WindowKind::Database}, "Total: 888888/888888", [](const Target& target) {
                                return DatabaseWindow(target).TotalText();
                            }});
}

void ImageDatabase::Attach(Shell& shell)
{
    // The window is the context of each: it may end before this object does.
    connect(&m_session, &DbSession::WindowWanted, shell.Window(), [this, &shell] { ShowWindow(shell); });
    connect(&m_session.Queue(), &ServerQueue::Idle, shell.Window(), [&shell] { shell.UpdateCommandUi(); });
    connect(&m_session, &DbSession::Disconnecting, shell.Window(), [this, &shell] {
        CDbFrame* frame = CurrentDbFrame(shell);
        if (!frame) return;
        frame->OnDisconnecting();
        shell.CloseWindow(frame);
    });
    connect(&shell.Events(), &ShellEvents::WindowClosed, this, [this](ChildWindow* window) {
        auto* frame = qobject_cast<CDbFrame*>(window);
        if (!frame) return;
        m_savedTimeRange = frame->ToolBar().TimeRange();
        std::vector<DbEntry>& unsent = m_unsent[WhereIs(*m_session.CurrentDb())];
        unsent.clear(); // what the user has given up
        if (frame->IsDisconnecting()) unsent = frame->List().Entries();
        frame->OnDestroy();
    });
}

void ImageDatabase::End(Shell& shell)
{
    if (CDbFrame* frame = CurrentDbFrame(shell)) frame->OnEnding();
    m_session.Queue().End();
}

void ImageDatabase::ShowWindow(Shell& shell)
{
    if (CDbFrame* open = CurrentDbFrame(shell)) return shell.Activate(open);
    auto* frame = new CDbFrame(shell, m_session, m_savedTimeRange.value_or(DbPeriod::Today()));
    frame->List().TakeEntries(m_unsent[WhereIs(*m_session.CurrentDb())]);
    // Options and menus may replace the window, so neither runs inside one of its events.
    connect(
        &frame->ToolBar(), &CDbToolBar::OptionsWanted, shell.Window(),
        [this, &shell] { Guarded([&] { OnDbOptions(shell); }); }, Qt::QueuedConnection);
    connect(frame, &CDbFrame::MenuRequested, frame, [this, &shell, frame](const char* name, QPoint global) {
        delete m_contextMenu;
        m_contextMenu = new QMenu(shell.Window());
        FillMenu(*m_contextMenu, m_table, name, {shell, frame});
        m_contextMenu->popup(global);
    });
    shell.CreateChildFrame(frame);
}

void ImageDatabase::OnDbNew(Shell& shell)
{
    CDbSheet sheet(shell.Window(), m_session.GetProfile());
    const auto create = [&] { m_session.OnDbNew(shell.Window(), sheet.Settings(), sheet.Columns()); };
    while (sheet.exec() == QDialog::Accepted && !Guarded(create))
        sheet.restart(); // a mistyped password doesn't cost the columns
}

void ImageDatabase::OnDbOptions(Shell& shell)
{
    Profile& profile = shell.GetServices().profile;
    const int dateFormat = profile.Get(kDbDateFormat);
    if (CDbOptionDlg(shell.Window(), profile).exec() != QDialog::Accepted || !CurrentDbFrame(shell)) return;
    // Another date format comes with a new window. Without a connection, the old one stays, with what isn't stored yet.
    if (profile.Get(kDbDateFormat) != dateFormat) {
        if (Guarded([&] { m_session.Reconnect(shell.Window()); })) return;
        profile.Set(kDbDateFormat, dateFormat);
    }
    if (CDbFrame* frame = CurrentDbFrame(shell)) frame->OnOptionsChanged();
}
