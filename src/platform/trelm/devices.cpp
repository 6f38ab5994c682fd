#include "base/failure.h"
#include "platform/sarnix/simulated.h"
#include "platform/trelm/trelm.h"
#include "platform/v4l2/v4l2.h"

std::vector<CameraDevice> trelm_enum(bool astronomy)
{
    auto attached = AttachedCameras().List();
    return attached.empty() ? SimulatedCameras(astronomy) : attached;
}

std::shared_ptr<void> trelm_watch(std::function<void()> changed)
{
    return std::make_shared<CameraWatch>(AttachedCameras(), std::move(changed));
}

TrelmHandle trelm_device(const QString& id)
{
    auto camera = OpenSimulatedCamera(id);
    if (!camera) camera = AttachedCameras().Open(id);
    if (!camera) throw Failure("ids_cameranotfound");
    return trelm_device(std::move(camera));
}
