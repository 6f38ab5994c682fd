#include "multi/sources.h"

#include "base/jobs.h"
#include "files/formats/imagefile.h"
#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "measure/document/blob.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/messages.h"

bool ListsImages(const Target& target)
{
    return target.window && WindowKinds{WindowKind::Browser, WindowKind::Strip}.Has(target.window->Kind());
}

namespace {
QList<ChosenImage> OpenImages(Shell& shell)
{
    QList<ChosenImage> images;
    for (CScopeView* view : shell.OpenViewList())
        images.push_back(ChosenImage::OfView(*view));
    return images;
}

int OpenDepth(const ChosenImage& image) // 0 for a file
{
    return image.view ? SourceDepth(*image.view->Still()) : 0;
}
} // namespace

int SourceDepth(int bitCount, int storedBits)
{
    return bitCount < 8 || bitCount == 32 ? 0 : std::max(SampleBits(bitCount), storedBits);
}

int SourceDepth(const StillImage& image)
{
    return SourceDepth(image.Image().BitCount(), image.Info().storedBits);
}

QList<ChosenImage> MatchingImages(const Target& target)
{
    QList<ChosenImage> images = ListsImages(target) ? target.ChosenImages() : OpenImages(target.shell);
    images.removeIf([](const ChosenImage& image) { return !image.load; });
    int depth = 0;
    for (const ChosenImage& image : std::as_const(images))
        if (const int own = OpenDepth(image); own && (!depth || image.view == target.view)) depth = own;
    images.removeIf([=](const ChosenImage& image) { return image.view && (!depth || OpenDepth(image) != depth); });
    return images;
}

QList<ChosenImage> ImagesToCombine(const Target& target)
{
    QList<ChosenImage> images = MatchingImages(target);
    if (ListsImages(target) && target.window->SelectedImages().empty() &&
        !AskYesNo(target.window, glossan_string("ids_combineall", {QString::number(images.size())})))
        throw Cancelled();
    return images;
}

QString MatchingImagesHint(const Target& target)
{
    const bool differ = !ListsImages(target) && target.view && OpenImages(target.shell).size() >= 2;
    return glossan_string(differ ? "ids_needsmatch" : "ids_needsimages");
}

SourceImage LoadSource(const ChosenImage& chosen, const Progress& progress)
{
    progress.ThrowIfCancelled();
    LoadedImage loaded = ValueOrLeave(chosen.load, progress); // how far it is says nothing about the whole
    if (!chosen.view) FitDisplayDepth(loaded.image, loaded.info);
    const bool knowsScale = chosen.view || chosen.scale > 0;
    const PixelScale pixelScale{knowsScale ? chosen.scale : ReadScaleBlob(loaded.info.measurementBlob),
                                loaded.info.capture.SensorRatio()};
    return {pixelScale, WithGrayRamp(loaded.image), loaded.info.storedBits}; // as a window would have it
}

PixelScale PixelScaleOf(const ImageSource& source)
{
    return {source.Scale(), source.SensorRatio()};
}

PixelScale CommonPixelScale(const std::vector<PixelScale>& pixelScales)
{
    if (pixelScales.empty()) return {};
    const auto common = [&](double PixelScale::*number) {
        const double first = pixelScales.front().*number;
        const auto isSame = [&](double other) { return qFuzzyCompare(first, other); }; // but for the last bits
        return std::ranges::all_of(pixelScales, isSame, number) ? first : 0;
    };
    return {common(&PixelScale::scale), common(&PixelScale::sensorRatio)};
}

CScopeView* OpenResult(Shell& shell, SourceImage result)
{
    NewImage opened{.image = std::move(result.image), .scale = result.scale};
    opened.info.capture = result.capture;
    opened.info.capture.sensorRatio = result.sensorRatio;
    opened.info.storedBits = result.storedBits;
    return shell.OpenImageWindow(std::move(opened));
}
