#pragma once

#include "view/childwindow.h"
#include "view/shell.h"

#include <QList>

class CScopeView;

// Two or four views of one size side by side, with one zoom and one position. Follows its views, and closes when one of
// them closes or changes its size.
class CCompareFrame : public ChildWindow {
    Q_OBJECT
public:
    CCompareFrame(Shell& shell, const QList<CScopeView*>& views, QWidget* parent = nullptr);
};

// Whether these views can be compared: two or four, all of one size.
bool CanCompare(const QList<CScopeView*>& views);
