#pragma once

#include "widgets/quietlist.h"

#include <QListView>

// What the browser and the strip of open images look like and how they are worked: cells in rows, each with a picture
// (Qt::DecorationRole, a QImage that knows its pixel ratio) and a caption.
class CellView : public QuietList<QListView> {
    Q_OBJECT
public:
    // The model keeps it for each row, also across a reset: 0 while it isn't selected, else larger for those that were
    // selected later.
    static constexpr int kSelectionOrderRole = Qt::UserRole;

    struct Cell {
        QSize size;
        int margin; // around what can be clicked
        int box;    // the side of the picture's square
        bool isCaptionBeside = false;
    };

    explicit CellView(QAbstractItemModel& model, QWidget* parent = nullptr);
    void SetCell(const Cell& cell);
    int FirstVisibleIndex() const;
    QModelIndex indexAt(const QPoint& point) const override;

signals:
    void SelectionChanged();
    void DeletePressed();
    void EnterPressed();

protected:
    virtual bool CanDrag() const { return false; }

    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void setSelection(const QRect& rect, QItemSelectionModel::SelectionFlags command) override;
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;

private:
    QRect InnerRect(const QModelIndex& index) const;
    QItemSelection RowsWhere(const std::function<bool(const QModelIndex&)>& isWanted) const;
    void SelectRange(int from, int to, QItemSelectionModel::SelectionFlags command);
    void RestoreSelection();

    Cell m_cell{};
    int m_selectionCounter = 0, m_rowBeforeReset = -1;
    bool m_pressDeselects = false;
};
