#pragma once

#include "base/imageinfo.h"

#include <QFont>
#include <QRect>
#include <span>
#include <vector>

// Several images in a grid on pages, with title, captions, page number and footer.

inline constexpr QSize kDefaultMosaicPage{1024, 1280};
inline constexpr int kMinMosaicSide = 64, kMaxMosaicSide = 15000; // A4 at 1200 dpi fits

// What lasts from one mosaic to the next while the program runs. Lengths are pixels of the page.
struct MosaicSettings {
    QSize page = kDefaultMosaicPage;
    int columnSpacing = 10, rowSpacing = 10;
    QString title = QStringLiteral("Title");
    QString footer;
};

struct MosaicImage {
    QString name;
    PackedDib image;
    ImageInfo info{};
};

struct MosaicGrid {
    int rows = 1, columns = 1;
};
MosaicGrid ArrangementFor(int count); // all on one page

struct MosaicFont {
    QFont font;
    int captionHeight; // what each cell leaves free below its image
};
MosaicFont DefaultMosaicFont();

// The cells of each page, one for each image. Throws a Failure when they leave no room for a picture.
using MosaicCells = std::vector<QRect>;
std::vector<MosaicCells> LayoutPages(const MosaicSettings& settings, MosaicGrid grid, int count,
                                     const MosaicFont& font);

// The page with that number, from 1, in 24 bits. images: those of all pages.
PackedDib DrawMosaicPage(const MosaicSettings& settings, const MosaicFont& font, const std::vector<MosaicCells>& pages,
                         std::span<const MosaicImage> images, int page);
