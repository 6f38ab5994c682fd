#pragma once

#include "measure/panes/measurelistmodel.h"

#include <QTableView>
#include <QTimer>

// The results of the current layer of one image. Selecting rows selects their objects, and the other way round.
class CMeasureList : public QTableView {
    Q_OBJECT
public:
    explicit CMeasureList(Measuring& measuring);
    void ActivateMeasureDoc(CMeasureDoc* doc); // null: there is no image to measure on

signals:
    void OptionsWanted();

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void InitColumns();
    void FitColumns();
    void SaveColumnWidths(int column); // the one that the user has dragged; fitted ones aren't stored
    void HideColumn(int column);
    void ShowHeaderMenu(QPoint at);

    std::vector<int> SelectedRows() const; // ascending
    void SelectObjects();                  // of the selected rows
    void ShowSelectedObjectRow();
    void CopySelectedRows();
    void DeleteObjectsAt(const std::vector<int>& rows, bool asks);

    Measuring& m_measuring;
    MeasureListModel* m_model;
    QTimer m_fitTimer;
    bool m_isUpdating = false; // changes of the list come from the program, not from the user
};
