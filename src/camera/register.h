#pragma once

class CameraPanelTable;
class CommandTable;
class LiveCamera;

// The camera pane, which shows those panels, and the menu of the cameras.
void RegisterCameraPane(CommandTable& table, LiveCamera& camera, const CameraPanelTable& panels);
