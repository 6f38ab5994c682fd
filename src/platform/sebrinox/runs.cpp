/*
 * Finds sets of pixels as sorted runs and combines them in single passes. FindRuns makes the runs,
 * Subtract is the core on which Complement and FillHoles build, and Components groups touching
 * runs through UnionFind. The passes rely on row order, so whoever joins several sets must sort
 * the result first.
 */
#include "platform/sebrinox/runs.h"

#include "base/parallel.h"

#include <cstring>

PixelRuns FindRuns(const QRect& region, const std::function<void(int y, uint8_t* flags)>& mark)
{
    std::vector<PixelRuns> bands(size_t(region.height())); // each at its first row
    ForEachBand(region.height(), int64_t(region.width()) * 4, [&](int64_t first, int64_t last) {
        // Kept from row to row, so mark must write the zeros too, and exactly 1 for a set pixel:
        // the search knows only these two values.
        std::vector<uint8_t> flags(size_t(region.width()));
        const auto find = [&](int from, int flag) {
            const auto* found =
                static_cast<uint8_t*>(std::memchr(flags.data() + from, flag, flags.size() - size_t(from)));
            return found ? int(found - flags.data()) : region.width();
        };
        for (int y = region.top() + int(first); y < region.top() + last; ++y) {
            mark(y, flags.data());
            // With the left edge at 10, the flags 0 1 1 0 1 give the runs 11-13 and 14-15.
            for (int begin = find(0, 1); begin < region.width();) {
                const int end = find(begin, 0);
                bands[size_t(first)].push_back({y, region.left() + begin, region.left() + end});
                begin = find(end, 1);
            }
        }
    });
    // Each band wrote to a place of its own, which needs no lock, and joining the places by index
    // keeps the rows in order.
    PixelRuns runs;
    for (const PixelRuns& band : bands)
        runs.insert(runs.end(), band.begin(), band.end());
    return runs;
}

PixelRuns Subtract(const PixelRuns& from, const PixelRuns& taken)
{
    PixelRuns left;
    auto first = taken.begin();
    for (PixelRun run : from) {
        // What ends before this run can't meet a later one either. A cut that reaches further
        // stays, since it may meet the next run too.
        while (first != taken.end() && (first->y < run.y || (first->y == run.y && first->end <= run.begin)))
            ++first;
        for (auto cut = first; cut != taken.end() && cut->y == run.y && cut->begin < run.end; ++cut) {
            if (cut->begin > run.begin) left.push_back({run.y, run.begin, cut->begin});
            // The maximum keeps a nested cut from giving pixels back: 2-10 less 4-8 and 5-6 leaves
            // 2-4 and 8-10.
            run.begin = std::max(run.begin, cut->end);
        }
        if (run.begin < run.end) left.push_back(run);
    }
    return left;
}

PixelRuns Complement(const PixelRuns& runs, const QRect& region)
{
    PixelRuns all;
    for (int y = region.top(); y <= region.bottom(); ++y)
        all.push_back({y, region.left(), region.right() + 1});
    return Subtract(all, runs);
}

// Removes from the region the gaps that reach its edge; what remains is the runs with their holes.
// Gaps connect by four neighbours only, so an outline closed just by diagonal steps still holds
// its inside.
PixelRuns FillHoles(const PixelRuns& runs, const QRect& region)
{
    PixelRuns outside;
    for (const PixelRuns& gap : Components(Complement(runs, region), Connectivity::Four))
        if (PixelsAtEdge(gap, region) > 0) outside.insert(outside.end(), gap.begin(), gap.end());
    std::sort(outside.begin(), outside.end());
    return Complement(outside, region);
}

PixelRuns LineRuns(QPoint from, QPoint to)
{
    if (from.y() > to.y()) std::swap(from, to);
    // Divided by the number of rows, so a level line needs no special case. From (0, 0) to (4, 1)
    // the slope is 2, and the runs 0-3 and 2-5 share column 2.
    const double slope = double(to.x() - from.x()) / (to.y() - from.y() + 1);
    PixelRuns runs;
    for (int row = 0; row <= to.y() - from.y(); ++row) { // each run begins where the one before it ends
        const int a = from.x() + int(std::lround(slope * row)), b = from.x() + int(std::lround(slope * (row + 1)));
        runs.push_back({from.y() + row, std::min(a, b), std::max(a, b) + 1});
    }
    return runs;
}

std::vector<PixelRuns> Components(const PixelRuns& runs, Connectivity connectivity)
{
    const int reach = connectivity == Connectivity::Eight ? 1 : 0;
    UnionFind sets;
    size_t first = 0; // the first run that can touch the present one from above
    for (const PixelRun& run : runs) {
        const int index = sets.Add();
        // Stops at the present run at the latest, so it needs no check for the end. With a reach
        // of 1, a run above that ends at 3 touches one that begins at 3; with 0 it doesn't.
        while (runs[first].y < run.y - 1 || (runs[first].y < run.y && runs[first].end + reach <= run.begin))
            ++first;
        for (size_t above = first; runs[above].y < run.y && runs[above].begin < run.end + reach; ++above)
            sets.Join(int(above), index);
    }
    std::vector<PixelRuns> components;
    std::vector<size_t> componentOf(runs.size());
    for (size_t index = 0; index < runs.size(); ++index) {
        const auto root = size_t(sets.Find(int(index)));
        // The root is the smallest index of its set, so its component exists before another run
        // asks for it.
        if (root == index) {
            componentOf[root] = components.size();
            components.emplace_back();
        }
        components[componentOf[root]].push_back(runs[index]);
    }
    return components;
}

QRect Bounds(const PixelRuns& runs)
{
    if (runs.empty()) return {};
    const int left = std::ranges::min(runs, {}, &PixelRun::begin).begin;
    const int right = std::ranges::max(runs, {}, &PixelRun::end).end - 1;
    return {QPoint(left, runs.front().y), QPoint(right, runs.back().y)};
}

int64_t PixelsAtEdge(const PixelRuns& runs, const QRect& region)
{
    int64_t count = 0;
    for (const PixelRun& run : runs)
        count += run.y == region.top() || run.y == region.bottom()
                     ? run.end - run.begin
                     : (run.begin == region.left()) + (run.end == region.right() + 1);
    return count;
}
