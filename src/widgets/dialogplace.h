#pragma once

#include <QObject>

class QDialog;

// For a dialog beside which the user has to see the image: to the lower right corner of its parent's window.
void MoveToCorner(QDialog& dialog);

// While it exists, small dialogs are made wide enough for the title bar to show their title, and lists for the titles
// of their columns.
class DialogTitleRoom : public QObject {
public:
    DialogTitleRoom();
    bool eventFilter(QObject* watched, QEvent* event) override;
};
