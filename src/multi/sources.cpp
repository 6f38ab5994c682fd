#include "multi/sources.h"

#include "base/jobs.h"
#include "files/formats/imagefile.h"
#include "files/formats/storeddepth.h"
#include "measure/document/blob.h"
#include "view/commands.h"
#include "view/shell.h"

#include <QFileInfo>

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

ChosenImage ImageOfFile(const QString& path)
{
    return {.path = path, .title = QFileInfo(path).fileName(), .load = [path](Progress& progress) {
                OpenedImage opened = OpenImageFile(path, &progress);
                return LoadedImage{std::move(opened.image), std::move(opened.info)};
            }};
}

SourceImage LoadSource(const ChosenImage& chosen, Progress& progress)
{
    progress.ThrowIfCancelled();
    Progress reading; // how far one file is says nothing about the whole
    const LoadedImage loaded = chosen.load(reading);
    const bool knowsScale = chosen.view || chosen.scale > 0;
    return {WithSampleBits(loaded.image, loaded.info.storedBits),
            knowsScale ? chosen.scale : ReadScaleBlob(loaded.info.measurementBlob)};
}

double CommonScale(const std::vector<double>& scales)
{
    const bool same = !scales.empty() && std::ranges::count(scales, scales.front()) == std::ssize(scales);
    return same ? scales.front() : 0;
}

CScopeView* OpenResult(Shell& shell, PackedDib image, double scale)
{
    NewImage result{.image = std::move(image), .scale = scale};
    FitDisplayDepth(result.image, result.info);
    return shell.OpenImageWindow(std::move(result));
}
