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

static ShotFileType TypeByExtension(const Services& services, const QString& extension)
{
    return {extension, AutomaticSaveOptions(services.profile, GetFileTypeCode(extension, services.Astronomy()))};
}

ShotFileType FileTypeOfShots(const Services& services, const Naming& naming, const PackedDib& sample)
{
    return TypeByExtension(services,
                           LosslessExtension(naming.automatic.imageExtension, sample, {}, services.Astronomy()));
}

ShotFileType FileTypeOfShots(const Services& services, const Naming& naming, const LiveCamera& camera)
{
    const bool raw = camera.GetCaptureFormat() == CaptureFormat::Raw;
    ShotFileType type = raw ? TypeByExtension(services, naming.automatic.rawExtension)
                            : FileTypeOfShots(services, naming, SampleShot(camera));
    type.eightBits = SavesEightBits(camera);
    return type;
}

std::shared_ptr<ShotSeries> MakeSeries(const Services& services, const Naming& naming, const QString& folder,
                                       std::optional<unsigned> firstNumber, const ScaleBlobWriter& writeScale)
{
    return std::make_shared<ShotSeries>(ShotSeries{.naming = naming,
                                                   .folder = folder,
                                                   .number = firstNumber,
                                                   .timestampFile = services.profile.Get(kTimestampFile),
                                                   .writeScale = writeScale});
}
