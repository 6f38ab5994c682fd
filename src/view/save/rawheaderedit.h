#pragma once

#include "platform/quandril/quandril.h"

#include <QWidget>

class QPushButton;
class QTableWidget;

// The header fields of a RAW file: which of them, in which order, and how many bytes each takes. A click on the bytes
// of a field offers those that it can have.
class CRawHeaderEdit : public QWidget {
    Q_OBJECT
public:
    explicit CRawHeaderEdit(const RawHeader& header, QWidget* parent = nullptr);
    const RawHeader& Header() const { return m_header; }

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void FillHeaderList();
    void SetRow(int row, const char* textKey, const QString& bytes);
    int SelectedRow() const; // -1: none
    void OnHeaderClick(int row, QPoint global);
    void MoveSelectedRow(int by);
    void UpdateButtons();

    RawHeader m_header;
    QTableWidget* m_list; // the last row is the total
    QPushButton *m_up, *m_down;
};
