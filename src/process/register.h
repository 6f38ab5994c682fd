#pragma once

class CommandTable;

// What processing brings to the main window. Called once at start-up.
void RegisterImageCommands(CommandTable& table);   // what changes a still without a dialog
void RegisterEnhanceCommands(CommandTable& table); // the filters that denoise and enhance
