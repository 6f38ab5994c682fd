#pragma once

#include "measure/document/measuredoc.h"

#include <QPointer>
#include <QWidget>

class CScopeView;
class QAction;
class QTreeWidget;
class QTreeWidgetItem;
class Shell;

// The layers of the image in front, below a row for the image itself: which are shown, and on which of them the mouse
// works.
class CLayerPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 520;
    explicit CLayerPane(Shell& shell);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Follow(CScopeView* view);
    void Fill();
    void OnChecked(QTreeWidgetItem* item, int column);
    void UpdateActions();
    int Row() const; // that is selected: 0 is the image, -1 none

    QPointer<CMeasureDoc> m_doc;
    std::vector<QAction*> m_actions;
    QTreeWidget* m_list;
};
