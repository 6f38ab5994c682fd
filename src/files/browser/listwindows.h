#pragma once

#include "view/commands.h"

class CellView;

// What the commands of the browser and of the strip share.

ChildWindow* ActivateWindowOfKind(Shell& shell, WindowKind kind); // null when none is open
void AttachContextMenu(CellView& cells, const CommandTable& table, const char* menu, const Target& target);
