#pragma once

#include "measure/panes/measurelistmodel.h"

#include <QTableView>

class CScopeView;
class CommandTable;
class Shell;

// The values of the current layer of the image in front, with what exports and logs them beside it. Rows and objects
// are selected together.
class CMeasurementPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 541;
    CMeasurementPane(Shell& shell, const CommandTable& table, Measuring& measuring);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override; // keys of the list

private:
    void AddActions(class QToolBar& bar);
    void Follow(CScopeView* view);
    void ShowColumns();
    void ShowHeaderMenu(QPoint at);
    void ShowOptions();
    void HideColumn(int column);
    void KeepWidths();
    void SelectObjects(); // of the selected rows
    void SelectRows();    // of the selected objects
    void CopyRows() const;
    void DeleteObjects();

    Shell& m_shell;
    const CommandTable& m_table;
    Measuring& m_measuring;
    MeasureListModel* m_model;
    QTableView* m_list;
    std::vector<QAction*> m_exports;
    bool m_isFollowing = false; // what happens in the list isn't the user's doing
};
