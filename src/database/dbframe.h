#pragma once

#include "database/core/query.h"
#include "database/dbtoolbar.h"
#include "view/childwindow.h"

class CDbListCtrl;
class DbNotes;
class DbSession;
class Shell;
struct DbEntry;

// The window of the connected database: a page of the records that were found, and the bar that finds them. There is
// one at most, and none without a connection.
//
// What the list and the bar ask for goes through the session's queue, and the user goes on meanwhile. What he clicks
// and types belongs to the records that he sees: a page without the cell that he is in comes when he has left that.
class CDbFrame : public ChildWindow {
    Q_OBJECT
public:
    CDbFrame(Shell& shell, DbSession& session, const DbPeriod& range);
    ~CDbFrame() override;

    Shell& GetShell() const { return m_shell; }
    DbSession& Session() const { return m_session; }
    CDbListCtrl& List() const { return *m_list; }
    CDbToolBar& ToolBar() const { return *m_bar; }

    void OnRefresh();
    void OnFind();
    void OnOptionsChanged();                             // the decimals or the mode of searching
    void OnColumnsChanged();                             // how they are shown; the table itself is the same
    void OnDisconnecting() { m_isDisconnecting = true; } // it closes next, whatever is in its cells
    bool IsDisconnecting() const { return m_isDisconnecting; }
    void OnDestroy(); // it has been closed
    void OnEnding();  // the program is: sends all that wasn't stored yet
    void DeleteRecords(const std::vector<DbRecord>& known);
    bool StoreCells(); // waits until the server has what was entered; false when the user has cancelled that
    // Changes a cell, and shows its new value, which change(db, known) gives. known: what it shows now.
    void ChangeCell(int recordId, int column, const QVariant& known,
                    const std::function<QVariant(CDb&, const QVariant& known)>& change);

    QString TotalText() const; // for the status bar
    QString PageText() const;

    // Where the user has last asked for a menu. The record is null when it has left the page; the column is its index
    // in the ColumnList, or -1.
    const DbRecord* ContextRow() const;
    int ContextColumn() const { return m_contextColumn; }

    bool CanClose() override;
    QList<ChosenImage> SelectedImages() override;
    bool TakesEdit(EditAction action) override;
    void Edit(EditAction action) override;

signals:
    void MenuRequested(const char* menu, QPoint global);

private:
    struct Page;
    void ConnectList();
    void ConnectToolBar();
    void Tell(const std::function<void()>& result);
    void TellOf(const DbEntry& entry, const Failure& failure, std::function<void(bool)> answer = {});
    bool AskToGiveUp();
    void SaveLayout(const std::function<void(CDb&)>& save);

    void PostQuery(int pageIndex);
    int PageCount() const;
    void TurnTo(int pageIndex);
    void GoToPage(int pageIndex);
    void LoadPage();
    void ShowPage(Page page);
    void StayOnPage();
    void RebuildColumns();

    void OnGotoPage();
    void OnTimeRange();
    void OnColumnClick(int column);
    void OnEditEnded();
    void DropNotes();
    void Send(const DbCell& cell);
    void SendUnsent();
    void StoreCell(const DbCell& cell);
    void OnLossAnswered(const DbCell& cell, const QVariant& found, bool replaces);

    Shell& m_shell;
    DbSession& m_session;
    DbQuery m_query;
    CDbListCtrl* m_list;
    CDbToolBar* m_bar;

    DbNotes* m_notes;

    std::shared_ptr<const DbResult> m_result; // null before the first query has succeeded
    int m_pageIndex = 0, m_wantedPage = 0;    // that is shown, and that was asked for
    bool m_isResultOld = true;                // the next page comes with a new one
    bool m_isHeldBack = false;                // the wanted page, until the user has left his cell
    int m_contextRecord = -1;
    int m_contextColumn = -1;

    std::unique_ptr<QObject> m_receiver;  // of results; null once the window is closed
    std::unique_ptr<QObject> m_deletions; // likewise; another one once the user has cancelled them
    std::unique_ptr<QObject> m_wish;      // receives the page that is wanted; null: the one that is shown
    bool m_isDisconnecting = false;
};

// The menus that it asks for.
inline constexpr const char *kDbRowMenu = "db.row", *kDbFileMenu = "db.file", *kDbColumnMenu = "db.column";

CDbFrame* CurrentDbFrame(Shell& shell); // null when it isn't open
