#pragma once

#include <QDialog>

class CListCtrlCy;

// Orders and removes the source images of a composite. The order matters, as a preset goes by it.
class CCompositeAvaDlg : public QDialog {
public:
    CCompositeAvaDlg(QWidget* parent, const QStringList& names);
    std::vector<int> Order() const; // of those that remain, as indices into the names

private:
    std::vector<int> SelectedRows() const; // ascending
    void Move(int step);

    CListCtrlCy* m_list;
};
