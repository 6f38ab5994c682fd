#pragma once

#include "measure/panes/measuring.h"
#include "measure/results/resultrows.h"

#include <QAbstractTableModel>
#include <QPointer>

// The rows of the current layer of one image, as a table that is shown.
class MeasureListModel : public QAbstractTableModel {
    Q_OBJECT
public:
    MeasureListModel(Measuring& measuring, QObject* parent);

    void SetDoc(CMeasureDoc* doc); // null: there is no image to measure on
    CMeasureDoc* Doc() const { return m_doc; }
    const ResultRowSet* Rows() const { return m_rows.get(); } // null: there is no layer
    const MeasureListLayout& Columns() const { return m_columns; }
    bool IsChanging() const { return m_isChanging; } // rows come and go with their objects

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : m_count; }
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    QString Title(int column) const; // with the unit of its numbers
    void RebuildRows();
    void RedrawAllRows();
    void OnDocChanged(const MeasureChange& change);
    void AddMissingRows(); // or removes surplus ones, at the end

    Measuring& m_measuring;
    QPointer<CMeasureDoc> m_doc;
    std::unique_ptr<ResultRowSet> m_rows;
    MeasureListLayout m_columns;
    int m_count = 0;
    bool m_isChanging = false;
};
