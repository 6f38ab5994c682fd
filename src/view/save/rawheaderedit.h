#pragma once

#include "platform/quandril/quandril.h"

#include <QWidget>

class QLabel;
class QPushButton;
class QTreeWidget;

// The numbers at the beginning of a RAW file: which of them, in which order, and how many bytes each takes.
class CRawHeaderEdit : public QWidget {
    Q_OBJECT
public:
    explicit CRawHeaderEdit(const RawHeader& header, QWidget* parent = nullptr);
    const RawHeader& Header() const { return m_header; }

private:
    void Fill(int current);
    QWidget* SizeBox(int row);
    void Move(int by); // the current row
    void ShowState();

    RawHeader m_header;
    QTreeWidget* m_list;
    QLabel* m_total;
    QPushButton *m_up, *m_down;
};
