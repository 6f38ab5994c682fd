#pragma once

#include "measure/document/measuredoc.h"

#include <QPointer>
#include <QTreeWidget>

class Shell;

// The layers of one image below a row for the image itself: which are visible, and which is the current one.
class CLayerList : public QTreeWidget {
    Q_OBJECT
public:
    CLayerList();
    void ActivateMeasureDoc(CMeasureDoc* doc); // null: there is no image to measure on
    CMeasureDoc* Doc() const { return m_doc; }
    int SelectedRow() const; // 0 is the image, -1 none

signals:
    void StateChanged(); // of the document or the selection

protected:
    bool event(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void OnDocChanged(const MeasureChange& change);
    void FillItems();
    void OnChecked(QTreeWidgetItem* item, int column);

    QPointer<CMeasureDoc> m_doc;
};

// The layer list of the image in front, with its toolbar.
class CLayerPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 520;
    explicit CLayerPane(Shell& shell);
};
