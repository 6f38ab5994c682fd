#include "database/columncommands.h"

#include "database/core/schema.h"
#include "database/dbcolumndlg.h"
#include "database/dbframe.h"
#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "database/dbshowdlg.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/messages.h"

namespace {

// A change of the table itself ends with a new connection and a new window: the frame is gone then.
enum class Outcome { Done, Failed, NewWindow };

// Shows the columns as they are afterwards, also when only a part of the change has succeeded.
Outcome ChangeColumns(CDbFrame& frame, const std::function<void(CDb&, const QVariant& known)>& change)
{
    DbSession& session = frame.Session();
    const bool done = Guarded([&] { session.RunAsking(&frame, {}, change); });
    if (!IsSameTable(frame.List().Columns(), session.CurrentDb()->Columns())) {
        session.ReconnectDb(frame.GetShell().Window());
        return Outcome::NewWindow;
    }
    frame.OnColumnsChanged();
    return done ? Outcome::Done : Outcome::Failed;
}

void HideContextColumn(CDbFrame& frame)
{
    ChangeColumns(frame, [column = frame.ContextColumn()](CDb& db, const QVariant&) {
        DbSaveColumnVisible(db, {{column, false}});
    });
}

void SelectVisibleColumns(CDbFrame& frame)
{
    CDbShowDlg dialog(frame.window(), frame.List().Columns());
    if (dialog.exec() != QDialog::Accepted || dialog.Changes().empty()) return;
    ChangeColumns(frame, [changes = dialog.Changes()](CDb& db, const QVariant&) { DbSaveColumnVisible(db, changes); });
}

// In these two, the dialog opens again with all that was typed, until it can be stored.
void ModifyContextColumn(CDbFrame& frame)
{
    const int column = frame.ContextColumn();
    CDbColumnDlg dialog(frame.window(), frame.List().Columns(), column, CDbColumnDlg::Table::Exists);
    Outcome outcome = Outcome::Failed;
    while (outcome == Outcome::Failed && dialog.exec() == QDialog::Accepted)
        outcome = ChangeColumns(
            frame, [changed = dialog.Column()](CDb& db, const QVariant& known) { DbModifyColumn(db, changed, known); });
}

void AddNewColumn(CDbFrame& frame)
{
    CDbColumnDlg dialog(frame.window(), frame.List().Columns(), CDbColumnDlg::kNewColumn, CDbColumnDlg::Table::Exists);
    Outcome outcome = Outcome::Failed;
    while (outcome == Outcome::Failed && dialog.exec() == QDialog::Accepted)
        outcome = ChangeColumns(frame, [added = dialog.Column()](CDb& db, const QVariant&) { DbAddColumn(db, added); });
}

void DeleteContextColumn(CDbFrame& frame)
{
    const int column = frame.ContextColumn();
    if (AskYesNo(&frame, glossan_string("ids_dbdelc", {frame.List().Columns()[column].caption}), DefaultAnswer::No))
        ChangeColumns(frame, [column](CDb& db, const QVariant&) { DbDeleteColumn(db, column); });
}

CDbFrame& ColumnWindow(const Target& target)
{
    return static_cast<CDbFrame&>(*target.window);
}

} // namespace

void RegisterColumnMenu(CommandTable& table)
{
    const struct {
        int number;
        const char* text;
        int order;
        void (*run)(CDbFrame&);
        int firstColumn; // that it can be done to; -1: it needs none
        int shownColumns;
    } rows[] = {{31575, "ids_menudbhide", 100, HideContextColumn, 0, 3},
                {31576, "ids_menudbselect", 110, SelectVisibleColumns, -1, 0},
                {31652, "ids_menudbmodify", 200, ModifyContextColumn, 0, 0},
                {31650, "ids_menudbadd", 210, AddNewColumn, -1, 0},
                {31651, "ids_menudelete", 220, DeleteContextColumn, kFixedColumns, 0}};
    for (const auto& row : rows)
        table.Add(Command{.id = {CommandOwner::App, row.number},
                          .text = row.text,
                          .windows = {WindowKind::Database},
                          .run = [row](const Target& target) { row.run(ColumnWindow(target)); },
                          .enabled =
                              [row](const Target& target) {
                                  const CDbFrame& frame = ColumnWindow(target);
                                  return frame.ContextColumn() >= row.firstColumn &&
                                         frame.List().columnCount() >= row.shownColumns;
                              },
                          .alsoIn = {{kDbColumnMenu, row.order}}});
}
