#pragma once

#include "database/core/query.h"
#include "widgets/listctrlcy.h"

// A page of records, whose cells are edited in place. It only shows and tells: the window talks to the server. Columns
// are named by their index in the ColumnList, shown or not.
class CDbListCtrl : public CListCtrlCy {
    Q_OBJECT
public:
    explicit CDbListCtrl(QWidget* parent = nullptr);

    const ColumnList& Columns() const { return m_columns; }
    void RebuildColumns(const ColumnList& columns); // leaves the list empty
    void ShowSortMark(const QString& columnId, bool descending);

    int RowsPerPage() const; // that fit completely
    void ShowRecords(std::vector<DbRecord> records, const DbFormats& formats);
    void SetEmptyText(const QString& text); // stands in place of the records when none is shown
    const QString& EmptyText() const { return m_emptyText; }
    void ShowValue(int recordId, int column, const QVariant& value); // that has just been stored
    const DbRecord* FindRecord(int id) const;                        // null when it isn't on the page
    std::vector<DbRecord> SelectedRecords() const;                   // from top to bottom

    void BeginEdit(int row, int listColumn, Qt::FocusReason reason = Qt::OtherFocusReason);
    void EndEdit(bool commit);                   // keeps a refused value open that is still unchanged
    QWidget* Editor() const { return m_editor; } // null while no cell is edited
    // The value can't be stored: the cell opens again with it. There it stays, also when the page is filled anew, until
    // the user changes it, sends it once more by Enter or gives it up by Esc.
    void Refuse(int recordId, int column, const QVariant& entered);
    struct Refused {
        int recordId;
        QString columnId;
        QVariant entered;
    };
    const std::vector<Refused>& RefusedValues() const { return m_refused; }
    bool GivesUpRefused(); // asks the user about the last one; true when none is left
    // Those of an earlier list: their cells open with the next records.
    void TakeRefused(const std::vector<Refused>& refused);
    std::vector<int> RecordsOfRefused() const;
    void KeepRefusedOf(const std::vector<DbRecord>& existing); // the others have gone with their records

signals:
    // entered: as GetEditorValue gives it. known: the value that the cell has shown.
    void CellEdited(int recordId, int column, const QVariant& entered, const QVariant& known);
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
    void OpenEditor(int row, int listColumn, const QVariant& value);
    void CloseEditor();
    void FinishEdit(bool commit);
    void OpenRefused();
    void PlaceEditor();

    ColumnList m_columns;
    QList<int> m_shown;              // from left to right
    std::vector<DbRecord> m_records; // one for each row
    DbFormats m_formats;
    QString m_emptyText;
    int m_laidOutWidth = 0;
    int m_laidOutRows = 0;
    bool m_rebuilding = false;
    QList<int> m_pixelWidths; // as they were laid out, to tell a drag

    QWidget* m_editor = nullptr;
    QPersistentModelIndex m_editedCell;
    QVariant m_valueBefore; // of the editor; what still equals it isn't written

    std::vector<Refused> m_refused;                 // only the cell of the last one is edited meanwhile
    std::map<std::pair<int, int>, QVariant> m_sent; // by record and column: what is entered, but not stored yet
};
