#pragma once

#include "base/imageinfo.h"

#include <QSize>
#include <functional>

class CScopeView;
class Progress;

struct LoadedImage {
    PackedDib image;
    ImageInfo info;
};

// An image that a window offers to commands on several images: an open view, a listed file or a stored record.
struct ChosenImage {
    CScopeView* view = nullptr; // null when it isn't open
    QString path;               // empty when it has no file
    QString title;
    QSize size;             // empty, like the bit count, while it isn't known
    int bitCount = 0;       // also 0 for live views
    double scale = 0;       // pixels per metre; 0 when not calibrated
    int selectionOrder = 0; // smaller: selected earlier

    // May run on a worker, also after the window has gone. Throws a Failure. Empty for live views, whose pictures are
    // taken on the window's thread.
    std::function<LoadedImage(Progress&)> load;

    static ChosenImage OfView(CScopeView& view, int selectionOrder = 0); // a still with the pixels it has now
};
