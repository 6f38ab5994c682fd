#pragma once

#include "files/browser/cellview.h"
#include "view/childwindow.h"

#include <QAbstractListModel>

class Shell;

// One cell of the strip.
struct TThumbnail {
    ChildWindow* window;
    mutable QImage picture{}; // made when it is painted
    int selectionOrder = 0;   // 0 while it isn't selected
};

// The open images and videos for a CellView. Follows their windows by itself.
class ThumbnailModel : public QAbstractListModel {
    Q_OBJECT
public:
    explicit ThumbnailModel(Shell& shell);
    const std::vector<TThumbnail>& Items() const { return m_items; }

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(m_items.size()); }
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;

signals:
    void StateChanged(); // of a window, or which there are

private:
    int RowOf(const ChildWindow* window) const; // -1 when it has no cell
    void Add(ChildWindow* window);
    void Remove(ChildWindow* window);
    void InvalidateThumbnail(const ChildWindow* window);

    std::vector<TThumbnail> m_items;
};

// The cells of the strip. A double click or Enter brings the window of one to the front.
class CThumbnailView : public CellView {
    Q_OBJECT
public:
    CThumbnailView(Shell& shell, ThumbnailModel& model);
};

// The strip of open images. There is one at most.
class CThumbnailFrame : public ChildWindow {
    Q_OBJECT
public:
    explicit CThumbnailFrame(Shell& shell);
    ~CThumbnailFrame() override;

    CellView& Cells() { return *m_view; }
    QList<ChildWindow*> WindowsOfCells(bool selected) const; // in the order of the strip
    void CloseWindows(bool selected);                        // each asks as it always does

    QList<ChosenImage> SelectedImages() override { return Images(true); }
    QList<ChosenImage> AllImages() override { return Images(false); }
    bool TakesEdit(EditAction action) override;
    void Edit(EditAction action) override;

private:
    QList<ChosenImage> Images(bool onlySelected) const;
    void DiscardSelectedWindows();

    Shell& m_shell;
    ThumbnailModel m_model;
    CThumbnailView* m_view;
};
