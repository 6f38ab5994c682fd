#include "multi/sources.h"

#include "base/jobs.h"
#include "files/formats/imagefile.h"
#include "files/formats/storeddepth.h"
#include "measure/document/blob.h"
#include "view/commands.h"
#include "view/imagesource.h"
#include "view/shell.h"

bool ListsImages(const Target& target)
{
    return target.window && WindowKinds{WindowKind::Browser, WindowKind::Strip}.Has(target.window->Kind());
}

std::vector<ChosenImage> OpenImages(Shell& shell)
{
    std::vector<ChosenImage> images;
    for (CScopeView* view : shell.OpenViewList())
        if (ChosenImage image = ChosenImage::OfView(*view); image.load && image.bitCount)
            images.push_back(std::move(image));
    return images;
}

SourceImage LoadSource(const ChosenImage& chosen, const Progress& progress)
{
    progress.ThrowIfCancelled();
    const LoadedImage loaded = ValueOrLeave(chosen.load, progress); // how far it is says nothing about the whole
    const bool knowsScale = chosen.view || chosen.scale > 0;
    const Pitch pitch{knowsScale ? chosen.scale : ReadScaleBlob(loaded.info.measurementBlob),
                      loaded.info.capture.SensorRatio()};
    return {pitch, WithSampleBits(loaded.image, loaded.info.storedBits)};
}

Pitch PitchOf(const ImageSource& source)
{
    return {source.Scale(), source.SensorRatio()};
}

Pitch CommonPitch(const std::vector<Pitch>& pitches)
{
    if (pitches.empty()) return {};
    const auto common = [&](double Pitch::*number) {
        const double first = pitches.front().*number;
        return std::ranges::count(pitches, first, number) == std::ssize(pitches) ? first : 0;
    };
    return {common(&Pitch::scale), common(&Pitch::sensorRatio)};
}

CScopeView* OpenResult(Shell& shell, SourceImage result)
{
    NewImage opened{.image = std::move(result.image), .scale = result.scale};
    opened.info.capture.sensorRatio = result.sensorRatio;
    opened.info.hasCapture = true;
    FitDisplayDepth(opened.image, opened.info);
    return shell.OpenImageWindow(std::move(opened));
}
