#pragma once

class CommandTable;

// The menu bar, into which every folder puts its commands. Called once at start-up, before them.
void RegisterMenus(CommandTable& table);
