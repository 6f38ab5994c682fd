#include "platform/sarnix/lightfield.h"

#include "base/parallel.h"

#include <algorithm>

LightField::LightField(QSize size, int channels)
    : m_block(size.width(), size.height(), channels == 3 ? 48 : 16),
      m_rows(reinterpret_cast<uint16_t*>(m_block.EditBits())), m_stride(m_block.Stride() / 2), m_channels(channels)
{
}

QSize SceneView::FieldSize() const
{
    const auto pixels = [this](int size) { return (size + 2 * margin + scale - 1) / scale; };
    return {pixels(sensor.width()), pixels(sensor.height())};
}

QRect Orientation::Turned(const QRect& rect, QSize whole) const
{
    int x = flipHorizontal ? whole.width() - rect.x() - rect.width() : rect.x();
    int y = flipVertical ? whole.height() - rect.y() - rect.height() : rect.y();
    QSize size = rect.size();
    for (int turned = 0; turned < rotation; turned += 90) {
        const int left = whole.height() - y - size.height();
        y = x;
        x = left;
        size.transpose();
        whole.transpose();
    }
    return {QPoint(x, y), size};
}

LightField Turn(const LightField& field, const Orientation& orientation)
{
    const QSize whole = field.Size();
    const int channels = field.Channels();
    LightField result(orientation.Turned(whole), channels);
    const auto place = [&](int x, int y) {
        const QPoint turned = orientation.Turned(QRect(x, y, 1, 1), whole).topLeft();
        return result.Row(turned.y()) + ptrdiff_t(turned.x()) * channels;
    };
    const ptrdiff_t step = place(1, 0) - place(0, 0); // what a pixel to the right is in the result
    ForEachBand(whole.height(), int64_t(whole.width()) * channels * 2, [&](int64_t first, int64_t last) {
        for (int y = int(first); y < int(last); ++y) {
            const uint16_t* from = field.At(0, y);
            uint16_t* to = place(0, y);
            for (int x = 0; x < whole.width(); ++x, from += channels, to += step)
                std::copy_n(from, channels, to);
        }
    });
    return result;
}
