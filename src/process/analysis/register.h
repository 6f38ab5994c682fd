#pragma once

class CommandTable;
class LiveCamera;

// The histogram, the line profile, the surface plot and the histogram pane. Called once at start-up.
void RegisterAnalysis(CommandTable& table, LiveCamera& camera);
