#pragma once

#include "view/viewlayer.h"

#include <QList>

class Shell;

// Asks once about all that the layers of these views would lose. False: the user wants to keep it. The question goes by
// itself, with the same answer, when nothing is left to lose, as at the end of a recording.
bool MayLose(Shell& shell, const QList<CScopeView*>& views, ViewEnd end);
