#pragma once

class CommandTable;

// Registers the commands of the image windows. Called once at start-up.
void RegisterViewCommands(CommandTable& table); // undo and redo, selection, zoom, grid, rulers, the history pane
void RegisterSaveCommands(CommandTable& table); // all ways to save, copy and paste, comparison
