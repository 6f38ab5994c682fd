#pragma once

#include "process/filter/kernelfiles.h"

#include <QDialog>

class CNumEdit;
class QGridLayout;
class QLineEdit;

// The editor of a kernel: a grid of numbers, in which each that isn't 0 is a tap. OK puts it into the list, beside the
// edited one when the name is new.
class CKerStructDlg : public QDialog {
public:
    CKerStructDlg(QWidget* parent, KernelList& list, KernelKind kind, const KERNAL& edited = {});

    int Row() const { return m_row; } // of the stored kernel
    void accept() override;

private:
    void MakeLayout();
    void MakeCells();
    void BuildGrid(QSize size); // of zeros
    void MoveAnchor(QPoint anchor);
    void FrameAnchor();
    void OnSizeChanged(bool stepped);
    void OnFill();
    KERNAL Kernel() const;
    bool StoreKernel();

    KernelList& m_list;
    const KernelKind m_kind;
    const int m_boost;
    QLineEdit* m_name;
    CNumEdit *m_width, *m_height, *m_xOffset, *m_yOffset;
    QGridLayout* m_grid;
    QSize m_size;
    QList<CNumEdit*> m_cells; // those in use, row by row from the top, each in a frame of its own
    KERNAL m_opened;          // what Kernel() gave before any change
    int m_row = -1;
};
