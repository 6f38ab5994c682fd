#pragma once

class CommandTable;

// What this folder brings to the main window. Called once at start-up, in this order.
void RegisterMenus(CommandTable& table);         // the menu bar, into which every folder puts its commands
void RegisterViewCommands(CommandTable& table);  // undo and redo, selection, zoom, grid, rulers, the history pane
void RegisterSaveCommands(CommandTable& table);  // all ways to save, copy and paste, comparison
void RegisterImageCommands(CommandTable& table); // turning, cropping and adjusting stills
