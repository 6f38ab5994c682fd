#pragma once

#include <Qt>

class QWidget;

// Whether the Tab key may go there.
bool TakesTab(const QWidget& field);
void GiveFocus(QWidget& field, Qt::FocusReason reason); // and scrolls to it

// The keys go to the field of this part of the window that had them last, or else to its first one.
void GiveFocusTo(QWidget& part);
