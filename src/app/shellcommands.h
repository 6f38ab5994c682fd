#pragma once

class CommandTable;

// The main window's own commands and preference pages. They work in a CMainFrame only.
void RegisterShellCommands(CommandTable& table);
