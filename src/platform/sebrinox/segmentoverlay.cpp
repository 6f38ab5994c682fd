/*
 * Looks up the object at a pixel and paints the objects into a transparent picture, both from the
 * sorted spans in rows. For painting, each picture row is sampled into ids, and a pixel whose id
 * differs from a direct neighbour's is an edge. Bands of rows are painted independently, each with
 * its own window of three sampled rows.
 */
#include "base/parallel.h"
#include "platform/sebrinox/segmentation.h"

#include <QImage>

namespace {

using Ids = std::vector<int>;

// The ids that a row of the overlay shows, with one more on each side.
Ids SampleRow(const SegmentationResult& result, int y, int width, QPointF origin, double zoom)
{
    Ids ids(size_t(width) + 2);
    const double row = std::floor(origin.y() + (y + 0.5) / zoom);
    if (row < 0 || row >= double(result.rows.size())) return ids;
    // The first index whose pixel centre lies at or past image column x; index 0 is the extra one
    // on the left. With zoom 2 and origin 0, x = 3 gives ceil(6.5) = 7: picture column 6, whose
    // centre shows 3.25.
    const auto column = [&](int x) {
        return int(std::clamp(std::ceil((x - origin.x()) * zoom + 0.5), 0.0, width + 2.0));
    };
    for (const SegmentationResult::Span& span : result.rows[size_t(row)])
        std::fill(ids.begin() + column(span.begin), ids.begin() + column(span.end), span.id);
    return ids;
}

struct Look {
    QRgb edge = 0, inside = 0;
};

Look LookOf(const QColor& color, OutlineStyle style)
{
    constexpr int kFill = 110; // lets the object be seen through it
    if (style == OutlineStyle::None) return {};
    return {color.rgb(),
            style == OutlineStyle::Filled ? qPremultiply(qRgba(color.red(), color.green(), color.blue(), kFill)) : 0};
}

} // namespace

int SegmentationResult::ObjectAt(QPoint pixel) const
{
    // A negative y turns into a huge size_t and fails this test too.
    if (size_t(pixel.y()) >= rows.size()) return 0;
    const std::vector<Span>& row = rows[size_t(pixel.y())];
    // Ends are exclusive: with spans 2..5 and 5..9, x = 5 finds the second.
    const auto span = std::ranges::upper_bound(row, pixel.x(), {}, &Span::end);
    return span != row.end() && span->begin <= pixel.x() ? span->id : 0;
}

QImage SegmentationResult::Overlay(QSize size, QPointF origin, double zoom, std::span<const int> highlighted) const
{
    QImage overlay(size, QImage::Format_ARGB32_Premultiplied);
    if (overlay.isNull() && !size.isEmpty()) throw std::bad_alloc();
    std::vector<Look> looks;
    for (const QColor& color : colors)
        looks.push_back(LookOf(color, outline));
    const Look highlight{qRgb(255, 255, 0),
                         qPremultiply(qRgba(255, 255, 0, 190))}; // an inverted label needs a light ground
    const auto lookOf = [&](int id) {
        if (id == 0) return Look();
        return std::ranges::binary_search(highlighted, id) ? highlight
                                                           : looks[size_t(objects[size_t(id) - 1].category)];
    };
    uint8_t* bits = overlay.bits();
    ForEachBand(size.height(), int64_t(size.width()) * 8, [&](int64_t first, int64_t last) {
        const auto sample = [&](int64_t y) { return SampleRow(*this, int(y), size.width(), origin, zoom); };
        Ids above, row = sample(first - 1), below = sample(first);
        for (int64_t y = first; y < last; ++y) {
            // Moves the window down by one row, so only the row below is sampled anew.
            above = std::exchange(row, std::exchange(below, sample(y + 1)));
            auto* pixel = reinterpret_cast<QRgb*>(bits + y * overlay.bytesPerLine());
            Look look = lookOf(row[0]);
            for (size_t x = 1; x + 1 < row.size(); ++x) {
                const int id = row[x];
                if (id != row[x - 1]) look = lookOf(id);
                // Where two objects touch, both sides get an edge; background beside an object
                // stays clear, as both its colours are 0.
                const bool edge = id != row[x - 1] || id != row[x + 1] || id != above[x] || id != below[x];
                *pixel++ = edge ? look.edge : look.inside;
            }
        }
    });
    return overlay;
}
