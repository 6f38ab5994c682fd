#pragma once

class CommandTable;

// The panes, dialogs and commands of measuring.
void RegisterMeasurePanes(CommandTable& table);
