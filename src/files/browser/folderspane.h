#pragma once

#include <QWidget>

class QTreeWidget;
class QTreeWidgetItem;
class Shell;

// The tree of folders from which the browser's is chosen, below buttons for the folders that matter most.
class CFoldersPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 421;
    explicit CFoldersPane(Shell& shell);

    QString GetCurrentFolder() const;
    void SelectFolder(const QString& folder); // soon; nothing happens for one that doesn't exist
    void Refresh();                           // looks again into all folders that are open in the tree

signals:
    void FolderChanged(const QString& folder);
    void BrowseRequested();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    template <class Work, class Then> void Look(Work work, Then then);
    void ListSubfolders(QTreeWidgetItem* parent);
    QTreeWidgetItem* ItemOf(const QString& folder, bool belowHome, bool create);
    QWidget* MakeToolBar();
    void UpdateButtons();
    void OnFolderChosen();
    void Back();
    void Forward();
    QString AutoSaveFolder(bool create) const;

    Shell& m_shell;
    QTreeWidget* m_tree;
    QAction *m_back, *m_forward, *m_browseSaved, *m_openSaved, *m_openRecorded;
    int m_choices = 0;                           // a later one makes an earlier one void
    QStringList m_backHistory, m_forwardHistory; // the current folder, and the next one, stand last
};
