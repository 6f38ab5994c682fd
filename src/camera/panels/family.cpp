/*
 * Sorts device types into families and resets an option that an automatic may be holding.
 */
#include "camera/panels/family.h"

Family FamilyOf(CameraDeviceType type)
{
    using enum CameraDeviceType;
    if (type == Uvc || type == UvcWithoutBalance || type == NetworkUvc) return Family::Uvc;
    const CameraKind kind = KindOf(type);
    return kind == CameraKind::Sdk ? Family::Sdk : kind == CameraKind::Network ? Family::Network : Family::Library;
}

void PutDefaultAndAutomatic(LiveCamera& camera, CameraOptionCode option, CameraOptionCode automatic, bool on)
{
    if (!on) camera.Put(automatic, 0);
    // Skipped if the automatic still runs, which happens when it was on before and on is true.
    if (const auto range = camera.Range(option); range && !camera.Get(automatic))
        camera.Put(option, range->defaultValue);
    camera.Put(automatic, on);
}
