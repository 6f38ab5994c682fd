#pragma once

class CommandTable;
class LiveCamera;

// The dialogs for factory and support work. They are in no menu: with Ctrl, Alt and Shift held, K opens the switches,
// V the camera's vendor requests and O its A/D offset.
void RegisterEngineeringCommands(CommandTable& table, LiveCamera& camera);
