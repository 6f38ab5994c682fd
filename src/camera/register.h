#pragma once

class CommandTable;
class LiveCamera;

// The camera pane.
void RegisterCameraPane(CommandTable& table, LiveCamera& camera);
