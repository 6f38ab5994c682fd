#pragma once

class CameraPanelTable;
class TriggerRun;

// The first group of the cameras that can be triggered. After RegisterCameraPanels: it takes in the exposure panel.
void RegisterTriggerPanel(CameraPanelTable& table, TriggerRun& run);
