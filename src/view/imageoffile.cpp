/*
 * Describes an image file by its path and title at once, and opens it only when the load function
 * is run.
 */
#include "view/imageoffile.h"

#include "files/formats/imagefile.h"

ChosenImage ImageOfFile(const QString& path)
{
    return {.path = path,
            .title = path.mid(path.lastIndexOf(u'/') + 1),
            .load = Leavable([path](Progress& progress) {
                OpenedImage opened = OpenImageFile(path, &progress);
                return LoadedImage{std::move(opened.image), std::move(opened.info)};
            })};
}
