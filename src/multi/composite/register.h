#pragma once

class CommandTable;
class LiveCamera;

// The colour composite, dyeing an image or a video, and the editor of the dye table.
void RegisterCompositeCommands(CommandTable& table, LiveCamera& camera);
