#pragma once

#include "count/methoddlg.h"
#include "count/tooldlg.h"

class CCountListCtrl;
class Shell;

// The dialog of the automatic count, which edits the categories of an image. Every change counts again at once;
// categories and objects stay when the dialog closes.
class CCountAutoDlg : public CCountToolDlg {
    Q_OBJECT
public:
    explicit CCountAutoDlg(CountLayer& layer);
    static CCountAutoDlg* Of(const CScopeView& view); // null: none is open
    void done(int result) override;

private:
    QLayout* MakeButtons();
    QPushButton* MakeAddButton();
    void ConnectList();
    void FillList();
    void EnableButtons();
    void SetCategories(std::vector<CountCategory> categories);
    void Change(int row, const std::function<void(CountCategory&)>& change);
    void OpenMethodDialog(CountCategory category, int row); // -1: it is new
    void OnDelete();
    void OnOptions();

    CountLayer& m_layer;
    CCountListCtrl* m_list;
    QPushButton *m_add, *m_delete, *m_edit, *m_options;
    CCountMethodDlg* m_method = nullptr; // the open one
};

void OnCountAuto(Shell& shell, CountLayer& layer);
QString CountAutoHint(const CountLayer* layer); // why it is disabled; else empty
