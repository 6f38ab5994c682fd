#pragma once

#include <QRect>
#include <functional>
#include <span>
#include <vector>

// Sets of pixels as runs along the rows. They are as small as the outlines of what they hold, so that objects are found
// and measured without a picture of labels.
struct PixelRun {
    int y, begin, end; // end is past the last pixel
    bool operator<(const PixelRun& other) const { return y != other.y ? y < other.y : begin < other.begin; }
};
using PixelRuns = std::vector<PixelRun>; // in order from the top left, without overlaps

// The pixels of a region for which mark(y, flags) sets the flag; flags[0] is that of the region's left edge. It is
// called on all cores.
PixelRuns FindRuns(const QRect& region, const std::function<void(int y, uint8_t* flags)>& mark);

PixelRuns Subtract(const PixelRuns& from, const PixelRuns& taken); // what is taken may overlap
PixelRuns Complement(const PixelRuns& runs, const QRect& region);
PixelRuns FillHoles(const PixelRuns& runs, const QRect& region);
PixelRuns LineRuns(QPoint from, QPoint to); // without diagonal gaps, so that it parts what it crosses

// The connected parts, in the order of their first pixels.
enum class Connectivity { Four, Eight };
std::vector<PixelRuns> Components(const PixelRuns& runs, Connectivity connectivity);

QRect Bounds(const PixelRuns& runs);
int64_t PixelsAtEdge(const PixelRuns& runs, const QRect& region); // of the region

// Disjoint sets of the numbers from 0. The smallest number of a set stands for it.
class UnionFind {
public:
    int Add()
    {
        m_parents.push_back(int(m_parents.size()));
        return m_parents.back();
    }
    int Find(int number)
    {
        while (m_parents[size_t(number)] != number)
            number = m_parents[size_t(number)] = m_parents[size_t(m_parents[size_t(number)])];
        return number;
    }
    void Join(int a, int b)
    {
        a = Find(a);
        b = Find(b);
        m_parents[size_t(std::max(a, b))] = std::min(a, b);
    }

private:
    std::vector<int> m_parents;
};
