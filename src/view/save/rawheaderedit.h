#pragma once

#include "platform/quandril/quandril.h"

#include <QWidget>

class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

// The header fields of a RAW file: which of them, in which order, and how many bytes each takes.
class CRawHeaderEdit : public QWidget {
    Q_OBJECT
public:
    explicit CRawHeaderEdit(const RawHeader& header, QWidget* parent = nullptr);
    const RawHeader& Header() const { return m_header; }

private:
    void FillHeaderList(int current);
    QWidget* SizeBox(int row);
    void MoveCurrentRow(int by);
    void UpdateControls();

    RawHeader m_header;
    QTreeWidget* m_list;
    QTreeWidgetItem* m_total = nullptr; // the last row
    QPushButton *m_up, *m_down;
};
