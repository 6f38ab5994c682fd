#pragma once

#include "database/core/query.h"
#include "database/dbtoolbar.h"
#include "view/childwindow.h"

#include <deque>
#include <optional>

class CDbListCtrl;
class DbSession;
class Shell;

// The window of the connected database: a page of the records that were found, and the bar that finds them. There is
// one at most, and none without a connection.
//
// What the list and the bar ask for is posted and done from the event loop, one thing after the other: the server is
// never waited for inside a mouse or focus event, or while it is at work for someone else.
class CDbFrame : public ChildWindow {
    Q_OBJECT
public:
    CDbFrame(Shell& shell, DbSession& session, const DbPeriod& range);

    Shell& GetShell() const { return m_shell; }
    DbSession& Session() const { return m_session; }
    CDbListCtrl& List() const { return *m_list; }
    CDbToolBar& ToolBar() const { return *m_bar; }
    bool HasPostedWork() const { return m_working || !m_posted.empty(); }

    void OnRefresh();
    void OnFind();
    void OnOptionsChanged();                             // the decimals or the mode of searching
    void OnColumnsChanged();                             // how they are shown; the table itself is the same
    void OnDisconnecting() { m_isDisconnecting = true; } // it closes next, whatever is in its cells
    void OnDestroy();                                    // it has been closed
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
    enum class Work { Change, Query, Fill };
    void ConnectList();
    void ConnectToolBar();
    void Post(Work kind, std::function<void()> work);
    void DoPostedWork();

    void PostQuery(bool keepPage);
    void OnDbQuery();
    int PageCount() const;
    void GoToPage(int pageIndex);
    void FillPage(int pageIndex);
    void RebuildColumns();

    void OnGotoPage();
    void OnTimeRange();
    void OnColumnClick(int column);
    void OnCellEdited(int recordId, int column, const QVariant& entered, const QVariant& known);
    void OnDbColumnOrder(const std::vector<int>& visibleColumns);

    Shell& m_shell;
    DbSession& m_session;
    DbQuery m_query;
    CDbListCtrl* m_list;
    CDbToolBar* m_bar;

    std::optional<DbResult> m_result;                    // none before the first query has succeeded
    std::map<std::pair<int, int>, QVariant> m_ownValues; // by record and column: stored here since the page was filled
    int m_pageIndex = 0;
    bool m_keepPage = true; // of the query that is posted
    int m_contextRecord = -1;
    int m_contextColumn = -1;

    std::deque<std::pair<Work, std::function<void()>>> m_posted;
    bool m_working = false;
    bool m_isDisconnecting = false;
    bool m_closed = false;
};

// The menus that it asks for.
inline constexpr const char *kDbRowMenu = "db.row", *kDbFileMenu = "db.file", *kDbColumnMenu = "db.column";

CDbFrame* CurrentDbFrame(Shell& shell); // null when it isn't open
