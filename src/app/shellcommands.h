#pragma once

#include "view/commands.h"

class Measuring;

inline constexpr CommandId kOpenImageCommand{CommandOwner::MainFrame, 57601};

// The main window's own commands and preference pages. They work in a CMainFrame only.
void RegisterShellCommands(CommandTable& table, Measuring* measuring);
