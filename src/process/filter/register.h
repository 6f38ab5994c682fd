#pragma once

class CommandTable;

// The command that opens the filter sheet. Called once at start-up.
void RegisterFilterCommand(CommandTable& table);
