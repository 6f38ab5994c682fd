#pragma once

#include "count/countlayer.h"

#include <QPointer>
#include <QWidget>

class CMFCListCtrlCountResult;
class QLabel;
class QToolBar;
class Shell;

// The result of the image in front, with the commands that refine and export it.
class CCountResultPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 489;
    CCountResultPane(Shell& shell, Counting& counting);
    QSize sizeHint() const override;

private:
    void AddActions();
    void UpdateActions();
    void SetView(CScopeView* view);
    CountResultDisplay Display() const;
    CountResult Result() const;
    CountSort& CurrentSort() { return m_showObjects ? m_objectsSort : m_categoriesSort; }
    void RefreshResults();
    void SwitchDisplay(bool showObjects);
    void OnSettings();
    void OnExportExcel();
    void OnExportCsv();

    Shell& m_shell;
    Counting& m_counting;
    QPointer<CountLayer> m_layer;
    QToolBar* m_toolBar;
    QLabel* m_summary;
    CMFCListCtrlCountResult* m_list;
    std::vector<std::function<void()>> m_updates; // one for each action
    bool m_showObjects;
    CountSort m_objectsSort, m_categoriesSort;
};
