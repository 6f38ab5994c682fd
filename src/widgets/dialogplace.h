#pragma once

#include <QObject>
#include <qwindowdefs.h>

class QDialog;

// For a dialog beside which the user has to see the image: to the lower right corner of its parent's window.
void MoveToCorner(QDialog& dialog);

// On X11, of all programs. The toolkits may not have heard yet that it has changed.
WId WindowWithKeys();

// While it exists, dialogs suit their desktop: they are wide enough for the title bar to show their title, and lists
// for those of their columns; and modal ones leave the image as bright as it is. When a window closes, the one behind
// it has the keys.
class DialogFitter : public QObject {
public:
    DialogFitter();
    bool eventFilter(QObject* watched, QEvent* event) override;
};
