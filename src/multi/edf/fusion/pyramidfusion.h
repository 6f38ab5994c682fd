#pragma once

#include "multi/edf/fusion/coverage.h"
#include "multi/edf/fusion/edfjob.h"
#include "multi/edf/fusion/paddedframe.h"
#include "multi/edf/fusion/pyramid.h"

#include <array>

// Fuses slices as Laplacian pyramids, one for each colour. How sharp a slice is at a place and scale is the square of
// the detail of its grey picture there: its energy. Where no slice has any, the colours may still have detail, as
// beside a hard edge: the first slice there gives it. The broadest tones are those of the last slice.
class PyramidFusion {
public:
    static std::unique_ptr<PyramidFusion> Create(EdfMethod method, QSize size, const Progress& progress);
    virtual ~PyramidFusion() = default;

    // 24 bits, of that size. source: where the places of the frame lie in what the slice was before its alignment.
    void Add(const PackedDib& slice, const QTransform& source);
    PackedDib Finish(const EdfParams& gains) const;

protected:
    static constexpr int kChannels = 3;
    static constexpr int kFractionBits = 4; // of the values of a channel's pyramid

    struct RowPlace {
        int level, y, width;
        int left = 0; // of the part that is meant
    };
    struct LevelGains { // percent
        int detail, coarser;
    };

    PyramidFusion(QSize size, const Progress& progress);
    int TopLevel() const { return int(m_sizes.size()) - 1; }

    // The levels that have detail: all but the top one. Touching that much new memory takes a while.
    template <class T> Pyramid<T> DetailPyramid() const
    {
        m_progress.ThrowIfCancelled();
        return Pyramid<T>(m_sizes.begin(), m_sizes.end() - 1);
    }

    // What differs between the methods. Rows are worked on by several threads at once.
    virtual void BeginSlice() {}
    virtual void Weigh(RowPlace row, const int* grayDetail, uint16_t* weights) = 0;
    virtual void Accumulate(RowPlace row, int channel, const int* detail, const uint16_t* weights) = 0;
    virtual int BackgroundGain(int level, int background) const = 0; // of the background from this level
    virtual void AddDetail(RowPlace row, int channel, LevelGains gains, int* values) const = 0;

private:
    template <class Work> void ForEachDetailRow(Work work) const;
    LevelGains GainsOf(int level, const EdfParams& params) const;
    Plane<int32_t> RebuildLevelOne(int channel, const EdfParams& params) const;
    void edf_write_output(int channel, const EdfParams& params, PackedDib& result) const;

    const Progress& m_progress;
    const PaddedFrame m_frame;
    const std::vector<QSize> m_sizes;
    Pyramid<int16_t> m_slice; // of its grey picture, then of one channel after the other
    Pyramid<uint16_t> m_weights;
    std::array<std::array<int, 4>, kChannels> m_tops{};
};
