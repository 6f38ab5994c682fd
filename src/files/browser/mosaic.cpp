#include "files/browser/mosaic.h"

#include "base/failure.h"
#include "base/memory.h"
#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "image/display.h"
#include "platform/glossan/glossan.h"

#include <QApplication>
#include <QPainter>
#include <cmath>
#include <ranges>

namespace {
int SampleBitsOf(const MosaicImage& image)
{
    return SampleBits(image.image);
}

void DrawMosaicImage(QPainter& painter, const PackedDib& image, const QRect& room)
{
    const QSize size(image.Width(), image.Height());
    const QSize shown = size.scaled(room.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    const QSize spare = room.size() - shown;
    DisplayImage display;
    display.SetImage(image);
    painter.drawImage(room.topLeft() + QPoint(spare.width() / 2, spare.height() / 2),
                      display.Render(QRect(QPoint(), size), shown));
}
} // namespace

MosaicGrid ArrangementFor(int count)
{
    const int columns = int(std::sqrt(count)) + 1;
    return {std::max(1, (count + columns - 1) / columns), columns};
}

MosaicFont DefaultMosaicFont()
{
    constexpr int kLineHeight = 16;
    QFont font = QApplication::font("QMenu");
    font.setPixelSize(kLineHeight);
    font.setPixelSize(std::max(1, kLineHeight * kLineHeight / QFontMetrics(font).height()));
    return {font, kLineHeight};
}

std::vector<MosaicCells> LayoutPages(const MosaicSettings& settings, MosaicGrid grid, int count, const MosaicFont& font)
{
    const int64_t rows = grid.rows, columns = grid.columns;
    const int across = settings.columnSpacing, down = settings.rowSpacing;
    const int top = QFontMetrics(font.font).height() + 10; // and as much stays free at the bottom
    const int64_t width = (settings.page.width() - (columns + 1) * across) / columns;
    const int64_t height = (settings.page.height() - 2 * top - (rows + 1) * down) / rows;
    if (width < 1 || height <= font.captionHeight)
        throw Failure("ids_mosaicnoroom", {QString::number(rows), QString::number(columns)});

    std::vector<MosaicCells> pages;
    for (int image = 0; image < count; ++image) {
        const int64_t slot = image % (rows * columns), column = slot % columns, row = slot / columns;
        if (slot == 0) pages.emplace_back();
        pages.back().emplace_back(across + column * (width + across), top + down + row * (height + down), width,
                                  height);
    }
    return pages;
}

PackedDib DrawMosaicPage(const MosaicSettings& settings, const MosaicFont& font, const std::vector<MosaicCells>& pages,
                         std::span<const MosaicImage> images, int page)
{
    const MosaicCells& cells = pages[size_t(page) - 1];
    const auto shown = images.subspan((size_t(page) - 1) * pages.front().size(), cells.size());
    const int bits = std::ranges::max(images | std::views::transform(SampleBitsOf));
    CheckMemory(int64_t(settings.page.width()) * settings.page.height() * 3);
    QImage sheet(settings.page, QImage::Format_BGR888);
    if (sheet.isNull()) throw Failure("ids_memory");
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    painter.setFont(font.font);
    painter.setPen(Qt::black);
    painter.drawText(sheet.rect(), Qt::AlignHCenter | Qt::AlignTop, settings.title);
    for (size_t i = 0; i < cells.size(); ++i) {
        DrawMosaicImage(painter, OverCommonRange(shown[i].image, shown[i].info, bits),
                        cells[i].adjusted(0, 0, 0, -font.captionHeight));
        painter.drawText(cells[i], Qt::AlignHCenter | Qt::AlignBottom | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(shown[i].name, Qt::ElideMiddle, cells[i].width()));
    }
    painter.drawText(sheet.rect(), Qt::AlignRight | Qt::AlignBottom,
                     glossan_string("ids_mosaicpage", {QString::number(page), QString::number(pages.size())}));
    painter.drawText(sheet.rect(), Qt::AlignHCenter | Qt::AlignBottom, settings.footer);
    painter.end();
    return DibFromImage(sheet);
}
