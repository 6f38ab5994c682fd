#pragma once

#include "base/failure.h"
#include "database/core/query.h"
#include "widgets/listctrlcy.h"

#include <set>

// What the user has entered in a cell stands there, grey, until the server has stored it. If that can't be done, it
// stays in red, until the user changes it, sends it once more by Enter or gives it up by Esc. What had no connection is
// also sent when the server answers again.
struct DbEntry {
    enum State { Waiting, Unsent, Refused };
    DbCell cell;
    QVariant entered; // as GetEditorValue gives it
    QVariant known;   // the value that it replaces
    State state = Waiting;
    QVariant earlier{}; // of what isn't valid: what was entered before it, and not stored yet
};

// A page of records, whose cells are edited in place. It only shows and tells: the window talks to the server. Columns
// are named by their index in the ColumnList, shown or not.
class CDbListCtrl : public CListCtrlCy {
    Q_OBJECT
public:
    explicit CDbListCtrl(QWidget* parent = nullptr);

    const ColumnList& Columns() const { return m_columns; }
    void RebuildColumns(const ColumnList& columns); // of the same table
    void ShowSortMark(const QString& columnId, bool descending);

    int RowsPerPage() const; // that fit completely
    void ShowRecords(std::vector<DbRecord> records, const DbFormats& formats);
    void SetEmptyText(const QString& text); // stands in place of the records when none is shown
    const QString& EmptyText() const { return m_emptyText; }
    void ShowValue(const DbCell& cell, const QVariant& value); // that has just been stored
    const DbRecord* FindRecord(int id) const;                  // null when it isn't on the page
    std::vector<DbRecord> SelectedRecords() const;             // from top to bottom

    void BeginEdit(int row, int listColumn, Qt::FocusReason reason = Qt::OtherFocusReason);
    enum class EditEnd { Leave, Enter, Escape };
    void EndEdit(EditEnd end = EditEnd::Leave);
    QWidget* Editor() const { return m_editor; }                      // null while no cell is edited
    bool IsEditedOutside(const std::vector<DbRecord>& records) const; // of them

    const std::vector<DbEntry>& Entries() const { return m_entries; }
    const DbEntry* FindEntry(const DbCell& cell) const;    // null: there is none
    bool IsRefused(const DbCell& cell) const;              // it stands there in red
    QString Describe(const DbEntry& entry) const;          // for a question
    void TakeEntries(const std::vector<DbEntry>& entries); // which an earlier list has left
    // What is entered there since then stays.
    void OnStored(const DbCell& cell, const QVariant& entered, const QVariant& stored);
    void SetKnown(const DbCell& cell, const QVariant& value); // to the user, who goes on
    void GiveUp(const DbCell& cell, const QVariant& found);   // for what another user has stored there
    void Refuse(const DbCell& cell, const QVariant& entered);
    void RefuseAll();                                   // nothing is sent any more, unless by Enter
    bool SendAgain(const DbCell& cell);                 // false: there is nothing
    void LeaveUnsent();                                 // all that wait
    std::vector<DbCell> TakeUnsent();                   // to send now
    void ForgetDeleted(const std::set<int>& recordIds); // what can't be stored in them any more

    void keyboardSearch(const QString&) override {} // who goes on typing is not to land in another record

signals:
    void CellEdited(const DbCell& cell); // there is an entry to send
    void CellRefused(const DbCell& cell, const Failure& failure);
    void EditEnded();
    void CellOpened(int recordId, int column); // by a double click or Enter
    void CellMenuRequested(int recordId, int column, QPoint global);
    void HeaderMenuRequested(int column, QPoint global); // -1: beside the columns
    void HeaderClicked(int column);
    void WidthDragged(int column, int share);
    void OrderDragged(const std::vector<int>& visibleColumns);
    void RowsPerPageChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    int FindColumnByListIndex(int shown) const { return m_shown.value(shown, -1); }
    int ShownAt(int column) const { return int(m_shown.indexOf(column)); } // -1: hidden
    void OpenCell(const QModelIndex& cell);
    bool CanEdit(int listColumn) const;
    QModelIndex NextToEdit(const QModelIndex& cell, int step) const;
    void EditNext(bool forward);
    bool IsProposal() const;
    int UsableWidth() const;
    void ApplyColumnWidths();
    bool OnHeaderEvent(QEvent& event);
    void OnHeaderEndTrack();
    void OnHeaderEndDrag();
    bool OnEditorEvent(QEvent& event);
    DbCell EditedCell() const;
    bool HasTyped() const;
    void OpenEditor(int row, int listColumn, const QVariant& value);
    void CloseEditor();
    void PlaceEditor();
    void Enter(DbEntry entry);
    DbEntry* EntryAt(const DbCell& cell);
    void Forget(const DbCell& cell);
    void ShowText(const DbCell& cell, const QString& text, const QBrush& colour);
    QString TextOf(const DbEntry& entry) const;
    void ShowEntry(const DbEntry& entry);

    ColumnList m_columns;
    QList<int> m_shown;              // from left to right
    std::vector<DbRecord> m_records; // one for each row
    DbFormats m_formats;
    QString m_emptyText;
    int m_laidOutWidth = 0;
    int m_laidOutRows = 0;
    bool m_rebuilding = false;
    QList<int> m_pixelWidths; // as they were laid out, to tell a drag

    bool m_isTyping = false; // though no cell is edited
    QWidget* m_editor = nullptr;
    QPersistentModelIndex m_editedCell;
    QVariant m_valueBefore;    // of the editor; what still equals it isn't written
    QVariant m_known;          // that its text replaces
    bool m_wasRefused = false; // when it opened; then Esc gives that up

    std::vector<DbEntry> m_entries;
};
