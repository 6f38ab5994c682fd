/*
 * Sorts camera types by who drives them: the standard and trigger types go to Sdk, the listed
 * network types to Network, and all others to Library.
 */
#include "platform/sarnix/camera.h"

CameraKind KindOf(CameraDeviceType type)
{
    using enum CameraDeviceType;
    if (type == Standard || HasTrigger(type)) return CameraKind::Sdk;
    const std::set network{Network, NetworkCheck, NetworkUvc, NetworkGain, NetworkCheckGain, Network4K};
    return network.contains(type) ? CameraKind::Network : CameraKind::Library;
}

bool HasTrigger(CameraDeviceType type)
{
    using enum CameraDeviceType;
    return type == Trigger || type == TriggerStills || type == TriggerNoGain;
}
