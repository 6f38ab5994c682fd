#pragma once

class CommandTable;
class LiveCamera;
class Shell;

// Capturing, recording and what the live window brings to menus, toolbar and status bar.
void RegisterCaptureCommands(CommandTable& table, LiveCamera& camera);
void RegisterTimelapseCommands(CommandTable& table, LiveCamera& camera);

// Shows the live window when a camera opens, and closes it with the camera. Called once the main window stands.
void AttachLiveWindow(Shell& shell, LiveCamera& camera);

// The window in which video files are played.
void RegisterPlayback(CommandTable& table);
