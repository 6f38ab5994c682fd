#pragma once

#include "base/edition.h"

#include <QDialog>

// What program this is, and what it is made with.
class CAboutDlg : public QDialog {
    Q_OBJECT
public:
    CAboutDlg(const Edition& edition, QWidget* parent);
};
