#pragma once

#include "view/childwindow.h"
#include "view/shell.h"

#include <QList>
#include <optional>

class CScopeView;
class PointerMark;

// Two or four views of one size side by side, with one zoom and one position. Follows its views, and closes when one of
// them closes or changes its size.
class CCompareFrame : public ChildWindow {
    Q_OBJECT
public:
    CCompareFrame(Shell& shell, const QList<CScopeView*>& views, QWidget* parent = nullptr);
    void OnActivated(bool active) override;
    bool ShowsVideo() const;

private:
    struct Pane {
        CScopeView* view;
        PointerMark* mark;
    };
    QWidget* AddPane(const CScopeView& shown);
    void ShareRange();
    void SyncViews(const CScopeView& moved);
    void ShowPointer(const CScopeView& at, std::optional<QPointF> image);
    void Close();

    Shell& m_shell;
    QList<Pane> m_panes;
    bool m_syncing = false;
};

// Whether these views can be compared: two or four, all of one size.
bool CanCompare(const QList<CScopeView*>& views);

bool IsVideoCompared(Shell& shell); // only one comparison at a time shows a live picture or a played video

// The open images and videos that can be compared with a view.
QList<CScopeView*> ComparableViews(Shell& shell, const CScopeView& view);

// Asks which of them to show beside the view, and opens the comparison.
void CompareImages(Shell& shell, CScopeView& view);
