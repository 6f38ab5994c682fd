#pragma once

class CommandTable;

// What makes one picture of many brings to the main window. Called once at start-up; each function stands in the folder
// of its feature.
void RegisterImageStacking(CommandTable& table); // the average of a video
