#pragma once

#include <QTreeWidget>

// The selected rows of a list, or all when none is, as text for a spreadsheet; on request below the titles of their
// columns.
QString SelectedRowsAsText(const QAbstractItemView& list, bool withTitles);

// A list with columns. Its rows can be copied as text with Ctrl+C, ready for a spreadsheet, and the arrows go from cell
// to cell.
class CListCtrlCy : public QTreeWidget {
    Q_OBJECT
public:
    explicit CListCtrlCy(const QStringList& columns, QWidget* parent = nullptr);
    int CurrentRow() const; // the selected one, -1 without
    void SelectRow(int row);

    // The selected rows, or all when none is. False when there was nothing to copy.
    bool CopySelectedRows() const;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};
