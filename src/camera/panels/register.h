#pragma once

class CameraPanelTable;
class CommandTable;
class LiveCamera;

void RegisterCameraPanels(CameraPanelTable& table);                        // all of this folder
void RegisterLiveStackLoss(CommandTable& table, const LiveCamera& camera); // the stack ends with the camera's window

// Each family of panels has its rows in its own file.
void RegisterAntiFlickerPanel(CameraPanelTable& table);
void RegisterBinningPanels(CameraPanelTable& table);
void RegisterColorModePanels(CameraPanelTable& table);
void RegisterCoolingPanels(CameraPanelTable& table);
void RegisterCorrectionPanels(CameraPanelTable& table);
void RegisterExposurePanels(CameraPanelTable& table);
void RegisterHistogramPanels(CameraPanelTable& table);
void RegisterImageControlPanels(CameraPanelTable& table);
void RegisterLiveStackPanels(CameraPanelTable& table);
void RegisterMiscPanels(CameraPanelTable& table);
void RegisterFilterWheelPanel(CameraPanelTable& table);
void RegisterFocusPanels(CameraPanelTable& table);
void RegisterLensPanel(CameraPanelTable& table);
void RegisterOrientationPanels(CameraPanelTable& table);
void RegisterPicturePanels(CameraPanelTable& table);
void RegisterPixelFormatPanels(CameraPanelTable& table);
void RegisterPreviewPanel(CameraPanelTable& table);
void RegisterPseudoColorPanels(CameraPanelTable& table);
void RegisterReadoutPanels(CameraPanelTable& table);
void RegisterSensorOptionPanels(CameraPanelTable& table);
void RegisterUsbDialogsPanel(CameraPanelTable& table);
void RegisterWhiteBalancePanels(CameraPanelTable& table);
