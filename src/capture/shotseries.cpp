#include "capture/shotseries.h"

#include "capture/live/stills.h"
#include "image/convert.h"
#include "view/save/saveoptions.h"

static constexpr BoolSetting kTimestampFile{"Timestamp", "Txt"};

PackedDib SampleShot(const LiveCamera& camera)
{
    const auto frame = camera.GrabFrame();
    if (camera.GetCaptureFormat() == CaptureFormat::Rgb48 || !frame) return PackedDib(1, 1, 48);
    return SavesEightBits(camera) ? WithEightBits(frame->image) : frame->image;
}

ShotFileType FileTypeOfShots(const Services& services, const Naming& naming, const LiveCamera& camera)
{
    const bool raw = camera.GetCaptureFormat() == CaptureFormat::Raw;
    const AutoNamingSettings& automatic = naming.automatic;
    const QString extension =
        raw ? automatic.rawExtension
            : LosslessExtension(automatic.imageExtension, SampleShot(camera), {}, services.Astronomy());
    return {raw, extension, AutomaticSaveOptions(services.profile, GetFileTypeCode(extension, services.Astronomy())),
            SavesEightBits(camera)};
}

std::shared_ptr<ShotSeries> MakeSeries(const Services& services, const Naming& naming, const LiveCamera& camera,
                                       const QString& folder, std::optional<unsigned> firstNumber,
                                       const ScaleBlobWriter& writeScale)
{
    const ShotFileType type = FileTypeOfShots(services, naming, camera);
    return std::make_shared<ShotSeries>(
        ShotSeries{.naming = naming,
                   .name = {.folder = folder, .raw = type.raw, .number = firstNumber, .extension = type.extension},
                   .options = type.options,
                   .metadata = CMetadataStore(services),
                   .eightBits = type.eightBits,
                   .timestampFile = services.profile.Get(kTimestampFile),
                   .writeScale = writeScale});
}
