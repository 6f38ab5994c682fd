#pragma once

#include "users/accounts.h"
#include "view/childwindow.h"

class CListCtrlCy;
class QLineEdit;
class QToolBar;
class QTreeWidgetItem;
class Shell;

// The log, newest first. A page is what fits into the list at the moment when it is turned.
class CSyslogFrame : public ChildWindow {
    Q_OBJECT
public:
    CSyslogFrame(Shell& shell, Accounts& accounts);

    QString TotalText() const; // for the status bar
    QString PageText() const;

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override; // keys, wheel and size of the list

private:
    QToolBar* CreateToolBar();
    void SetColumnWidths();
    int PageSize() const;
    qint64 PageCount() const;
    void LoadPage(qint64 page);
    void TurnTo(qint64 page); // does nothing for the page on show, and for one that doesn't exist
    bool OnListKey(int key);
    void OnGotoPage();
    void InsertNewestRow(); // or all that were written together
    void SetRow(int index, const LogRow& row);
    void UpdateButtons();

    QString PathOf(const QTreeWidgetItem* item);
    void OnRClickList(QPoint position);
    void OnExportCsv();

    Shell& m_shell;
    Accounts& m_accounts;
    LogPages m_pages;
    qint64 m_page = 0;
    bool m_wasShown = false;
    int m_wheelAngle = 0; // accumulated, less than a page so far
    CListCtrlCy* m_list;
    QLineEdit* m_pageBox;
    QList<QAction*> m_backward, m_forward;
};
