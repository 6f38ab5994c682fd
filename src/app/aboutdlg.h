#pragma once

#include "base/edition.h"

#include <QDialog>

// The name and version of the program, and the libraries that it uses.
class CAboutDlg : public QDialog {
    Q_OBJECT
public:
    CAboutDlg(const Edition& edition, QWidget* parent);
};
