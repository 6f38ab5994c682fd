#pragma once

#include "base/edition.h"

#include <QWidget>

class QAction;
class QTreeWidget;
class QVBoxLayout;
class RecentFiles;

// The page that the main window shows while no image is open, with the ways to begin.
class CStartPage : public QWidget {
    Q_OBJECT
public:
    CStartPage(const Edition& edition, const RecentFiles& recent, QWidget* parent = nullptr);
    void AddCommand(QAction* action); // a button for it

signals:
    void FileRequested(const QString& path);

protected:
    void changeEvent(QEvent* event) override;

private:
    void ShowRecent();

    const RecentFiles& m_recent;
    QVBoxLayout* m_commands;
    QWidget* m_recentPart;
    QTreeWidget* m_files;
};
