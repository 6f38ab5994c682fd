#pragma once

class CameraPanelTable;
class CommandTable;
class TriggerRun;

// The first group of the cameras that can be triggered. After RegisterCameraPanels: it takes in the exposure panel.
void RegisterTriggerPanel(CameraPanelTable& table, TriggerRun& run);

// The user is asked before a click closes the live picture and, with it, ends triggered captures.
void RegisterTriggerLoss(CommandTable& table, const TriggerRun& run);
