#pragma once

class CommandTable;
class LiveCamera;

// The two dialogs of a USB camera as commands of the live window.
void RegisterUsbDialogCommands(CommandTable& table, LiveCamera& camera);
