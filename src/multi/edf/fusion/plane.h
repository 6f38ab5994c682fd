#pragma once

#include "base/parallel.h"

#include <QSize>
#include <algorithm>
#include <memory>

// In huge pages where it is large. Not an image's block: those are kept for the next picture, and a job's planes would
// stay in memory long after it.
std::shared_ptr<void> AllocatePlane(size_t bytes);

// One number for each pixel, 0 at first. Rows lie as in an image: the bottom one first.
template <class T> class Plane {
public:
    Plane() = default;
    explicit Plane(QSize size) : m_size(size), m_memory(AllocatePlane(sizeof(T) * size.width() * size.height()))
    {
        ForEachRow([this](int y) { std::fill_n((*this)[y], Width(), T()); });
    }
    Plane(Plane&&) = default;
    Plane& operator=(Plane&&) = default;

    QSize Size() const { return m_size; }
    int Width() const { return m_size.width(); }
    int Height() const { return m_size.height(); }
    T* operator[](int y) { return static_cast<T*>(m_memory.get()) + int64_t(y) * Width(); }
    const T* operator[](int y) const { return static_cast<const T*>(m_memory.get()) + int64_t(y) * Width(); }
    const T* Clamped(int y) const { return (*this)[std::clamp(y, 0, Height() - 1)]; }

    // work(first, last) and work(y), on all cores.
    template <class Work> void ForEachRows(Work work) const
    {
        ForEachBand(Height(), int64_t(Width()) * 8, [&](int64_t first, int64_t last) { work(int(first), int(last)); });
    }
    template <class Work> void ForEachRow(Work work) const
    {
        ForEachRows([&](int first, int last) {
            for (int y = first; y < last; ++y)
                work(y);
        });
    }

private:
    QSize m_size{0, 0};
    std::shared_ptr<void> m_memory;
};
