#pragma once

class CommandTable;

// The commands of the Image menu that ask for values: tone, colour, depth, size and angle. Called once at start-up.
void RegisterAdjustCommands(CommandTable& table);
