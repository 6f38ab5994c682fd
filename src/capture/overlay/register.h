#pragma once

class CommandTable;
class LiveCamera;

// Marker, text and watermark of the live video: their layer, sheet, commands and status field.
void RegisterOverlay(CommandTable& table, LiveCamera& camera);
