#pragma once

#include "files/browser/browsemodel.h"
#include "files/browser/cellview.h"
#include "view/childwindow.h"

class Shell;

// The cells of the browser. Files can be dragged out of it and dropped into it.
class CBrowseView : public CellView {
    Q_OBJECT
public:
    explicit CBrowseView(BrowseModel& model);

    void ShowLargeIcons(bool large);
    QStringList SelectedPaths() const; // of a shortcut its own
    static Qt::DropAction DropActionFor(Qt::KeyboardModifiers keys, bool isFromSelf);

signals:
    void FilesDropped(const QStringList& paths, Qt::DropAction action);

protected:
    bool CanDrag() const override { return true; }
    void startDrag(Qt::DropActions) override;
    void dragEnterEvent(QDragEnterEvent*) override;
    void dragMoveEvent(QDragMoveEvent*) override;
    void dropEvent(QDropEvent*) override;
    void paintEvent(QPaintEvent*) override;

private:
    Qt::DropAction ActionOf(const QDropEvent& event) const;
    BrowseModel& m_model;
};

// The window that shows the images of a folder. There is one at most.
class CBrowseFrame : public ChildWindow {
    Q_OBJECT
public:
    explicit CBrowseFrame(Shell& shell);
    ~CBrowseFrame() override;

    BrowseModel& Model() { return m_model; }
    CBrowseView& Cells() { return *m_view; }
    void ShowFolder(const QString& folder);

    QList<ChosenImage> SelectedImages() override { return Images(true); }
    QList<ChosenImage> AllImages() override { return Images(false); }
    bool TakesEdit(EditAction action) override;
    void Edit(EditAction action) override;

    void OpenSelection();
    bool CanPasteShortcut() const;
    void PasteShortcutFromClipboard();

    // For the status bar.
    QString GetBrowseSelectionText() const;
    QString BrowseCountText() const;
    QString BrowseSizeText() const;

private:
    const QList<ChosenImage>& Images(bool onlySelected);
    void DeleteSelectedFiles();
    void PasteFromClipboard();
    void PasteHere(const QStringList& paths, Qt::DropAction action);

    Shell& m_shell;
    BrowseModel m_model;
    CBrowseView* m_view;

    // Many commands look at them whenever the menus are updated.
    struct KnownImages {
        int changeCount = -1; // of the model, when they were made
        QList<ChosenImage> images;
    } m_images[2]; // all, and those selected
};
