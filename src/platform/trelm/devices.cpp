#include "base/failure.h"
#include "platform/sarnix/engineering.h"
#include "platform/sarnix/simulated/simulated.h"
#include "platform/trelm/networkstream.h"
#include "platform/trelm/streamaddress.h"
#include "platform/trelm/trelm.h"
#include "platform/v4l2/v4l2.h"

#include <QFileInfo>

std::vector<CameraDevice> trelm_enum(bool astronomy, bool everySimulated)
{
    everySimulated |= (DllgetPrivateFlag() & FactoryModeFlag) != 0;
    auto devices = AttachedCameras().List();
    if (!devices.empty() && !everySimulated) return devices;
    auto simulated = SimulatedCameras(astronomy);
    if (!everySimulated) simulated.resize(kDefaultSimulated);
    devices.insert(devices.end(), simulated.begin(), simulated.end());
    return devices;
}

std::shared_ptr<void> trelm_watch(std::function<void()> changed)
{
    return std::make_shared<CameraWatch>(AttachedCameras(), std::move(changed));
}

// A video file, played as if a camera sent it.
static FrameSource PlayedFile(const QString& path)
{
    return {FrameSource::Kind::Recorded, QFileInfo(path).fileName(), [path](const Progress&) {
                auto file = std::make_shared<VideoFile>(path);
                return [file](const Progress&) { return file->Next(); };
            }};
}

TrelmHandle trelm_device(const QString& id, const Progress& progress)
{
    if (const QUrl address = StreamAddress(id); !address.isEmpty())
        return trelm_device(std::make_shared<StreamCamera>(NetworkStream(address), progress));
    if (QFileInfo(id).isFile()) return trelm_device(std::make_shared<StreamCamera>(PlayedFile(id), progress));
    auto camera = OpenSimulatedCamera(id);
    if (!camera) camera = AttachedCameras().Open(id);
    if (!camera) throw Failure("ids_cameranotfound");
    return trelm_device(std::move(camera));
}
