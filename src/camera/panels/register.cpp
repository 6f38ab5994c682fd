#include "camera/panels/register.h"

void RegisterCameraPanels(CameraPanelTable& table)
{
    RegisterAntiFlickerPanel(table);
    RegisterBinningPanels(table);
    RegisterColorModePanels(table);
    RegisterCoolingPanels(table);
    RegisterCorrectionPanels(table);
    RegisterExposurePanels(table);
    RegisterHistogramPanels(table);
    RegisterImageControlPanels(table);
    RegisterLiveStackPanels(table);
    RegisterMiscPanels(table);
    RegisterFilterWheelPanel(table);
    RegisterFocusPanels(table);
    RegisterLensPanel(table);
    RegisterOrientationPanels(table);
    RegisterPicturePanels(table);
    RegisterPixelFormatPanels(table);
    RegisterPreviewPanel(table);
    RegisterPseudoColorPanels(table);
    RegisterReadoutPanels(table);
    RegisterSensorOptionPanels(table);
    RegisterUsbDialogsPanel(table);
    RegisterWhiteBalancePanels(table);
}
