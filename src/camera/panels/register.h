#pragma once

class CameraPanelTable;

void RegisterCameraPanels(CameraPanelTable& table); // all of this folder

// Each family of panels has its rows in its own file.
void RegisterCoolingPanels(CameraPanelTable& table);
void RegisterExposurePanels(CameraPanelTable& table);
void RegisterOrientationPanels(CameraPanelTable& table);
void RegisterPicturePanels(CameraPanelTable& table);
void RegisterPreviewPanel(CameraPanelTable& table);
void RegisterWhiteBalancePanels(CameraPanelTable& table);
