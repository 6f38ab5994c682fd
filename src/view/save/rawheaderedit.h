#pragma once

#include "platform/quandril/quandril.h"

#include <QWidget>

class QLabel;
class QPushButton;
class QTreeWidget;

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
    QLabel* m_total;
    QPushButton *m_up, *m_down;
};
