#pragma once

class CommandTable;

// What processing brings to the main window. Called once at start-up.
void RegisterImageCommands(CommandTable& table);   // turning, cropping and adjusting stills
void RegisterEnhanceCommands(CommandTable& table); // the filters that denoise and enhance
