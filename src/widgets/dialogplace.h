#pragma once

#include <QObject>

class QDialog;

// For a dialog beside which the user has to see the image: to the lower right corner of its parent's window.
void MoveToCorner(QDialog& dialog);

// While it exists, dialogs suit their desktop: they are wide enough for the title bar to show their title, and lists
// for those of their columns; and modal ones leave the image as bright as it is.
class DialogFitter : public QObject {
public:
    DialogFitter();
    bool eventFilter(QObject* watched, QEvent* event) override;
};
