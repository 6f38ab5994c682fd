#pragma once

#include "count/counttable.h"

#include <QTableView>

// Shows a CountTable. Each set of columns keeps its widths, as fractions of the list's.
class CMFCListCtrlCountResult : public QTableView {
    Q_OBJECT
public:
    explicit CMFCListCtrlCountResult(Profile& profile);

    const CountTable& Table() const;
    void FillRows(CountTable table, CountSort sort); // sort: how the table is sorted. Clears the selection
    std::vector<int> GetSelectedIds() const;

signals:
    void SortWanted(CountSort sort);
    void SelectionChanged();

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    class Model;
    int ColumnRoom() const;
    QString WidthsName() const;
    void ApplyColumnWidths();
    void SaveColumnWidths();

    Profile& m_profile;
    Model* m_model;
    CountSort m_sort;
    bool m_applyingWidths = false;
};
