#include "camera/panels/register.h"

void RegisterCameraPanels(CameraPanelTable& table)
{
    RegisterCoolingPanels(table);
    RegisterExposurePanels(table);
    RegisterOrientationPanels(table);
    RegisterPicturePanels(table);
    RegisterPreviewPanel(table);
    RegisterWhiteBalancePanels(table);
}
