#pragma once

#include "view/scopeframe.h"

// An SER sequence: the frames of a recording, one at a time, with a slider below.
class CSerFrame : public CScopeFrame {
    Q_OBJECT
public:
    CSerFrame(Shell& shell, const QString& path, QWidget* parent = nullptr); // throws a Failure
    void ShowFrame(int index);
    int Index() const;
};
