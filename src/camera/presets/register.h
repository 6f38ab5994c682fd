#pragma once

class CameraPanelTable;

void RegisterRoiPanel(CameraPanelTable& table);    // the region of interest, and its presets
void RegisterPresetPanel(CameraPanelTable& table); // all settings of a camera under a name
