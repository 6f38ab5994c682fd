#pragma once

#include "base/packeddib.h"
#include "base/processor.h"
#include "image/pixels.h"
#include "multi/edf/fusion/plane.h"

// The smallest size with a margin of 4 that can be halved many times: a power of two times 1, 3, 5, 7, 9, 15, 21, 25 or
// 27.
int edf_padded_size(int size);

// Brings a place into 0..size-1 by reflecting it about the first and the last one, as often as needed.
template <class Number> Number Mirrored(Number place, int size)
{
    const int last = size - 1;
    if (last == 0) return 0;
    while (place < 0 || place > last)
        place = place < 0 ? -place : 2 * last - place;
    return place;
}

// A row of a slice, counted from the bottom.
inline const Bgr<uint8_t>* SliceRow(const PackedDib& slice, int y)
{
    return reinterpret_cast<const Bgr<uint8_t>*>(slice.Bits() + y * slice.Stride());
}

// The frame in which slices are aligned and fused: the image, with mirrored margins around it.
struct PaddedFrame {
    explicit PaddedFrame(QSize imageSize);

    int ImageColumn(int x) const { return Mirrored(x - offset, image.width()); }
    int ImageRow(int y) const { return Mirrored(y - offset, image.height()); }

    // Fills a plane of the frame's size with value(pixel).
    template <class T, class Value> void edf_store_slice(const PackedDib& slice, Plane<T>& plane, Value value) const
    {
        plane.ForEachRow([&](int y) {
            T* row = plane[y];
            ConvertRow(SliceRow(slice, ImageRow(y)), row + offset, image.width(), value);
            for (int x = 0; x < offset; ++x)
                row[x] = row[offset + ImageColumn(x)];
            for (int x = offset + image.width(); x < size.width(); ++x)
                row[x] = row[offset + ImageColumn(x)];
        });
    }

    QSize image, size;
    int offset; // of the image, on both axes

private:
    template <class T, class Value>
    WITH_AVX2_CLONE static void ConvertRow(const Bgr<uint8_t>* from, T* __restrict to, int count, Value value)
    {
        for (int x = 0; x < count; ++x)
            to[x] = T(value(from[x]));
    }
};
