#pragma once

#include "measure/custom/definitions.h"

class QWidget;

// The lists of what the user has defined besides the measures themselves. Entries can be added, renamed and deleted.
// They work on the definitions of the dialog that they are in, and show them anew whenever they appear.
QWidget* MakeObjectTypeList(DefinitionSet& definitions);
QWidget* MakeColumnList(DefinitionSet& definitions);
QWidget* MakeRowList(DefinitionSet& definitions);
