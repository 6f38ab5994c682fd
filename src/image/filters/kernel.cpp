/*
 * Builds the table of built-in kernels and finds them by name. Irregular kernels are parsed from
 * text grids; regular ones come from Shape, which asks a function for the weight at each offset.
 * MakeTable joins both, and BuiltinKernelTable runs it once, on first use. Lookups go through
 * Find, so the names are keys: changing one breaks the callers that spell it out or compose it
 * from family and size.
 */
#include "image/filters/kernel.h"

#include <QStringList>
#include <algorithm>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

// grid: the rows from the top, divided by "/"; "." where there is no tap. The anchor is in the middle.
KERNAL Grid(const char* name, const char* grid, int boost = 0)
{
    const QStringList rows = QString::fromLatin1(grid).split(u'/');
    KERNAL kernel{.name = QString::fromLatin1(name), .height = int(rows.size()), .boost = boost};
    // Rounds down for even sizes. In "0 0 / 0 0" the anchor is the top left cell, and the taps
    // have dx 0 and 1, dy 0 and -1.
    kernel.yOffset = (kernel.height - 1) / 2;
    for (int y = 0; y < kernel.height; ++y) {
        // Skipping empty parts lets the grids be padded with spaces to line up.
        const QStringList cells = rows[y].split(u' ', Qt::SkipEmptyParts);
        // Set again by each row, so the rows of a grid must have equally many cells.
        kernel.width = int(cells.size());
        kernel.xOffset = (kernel.width - 1) / 2;
        for (int x = 0; x < kernel.width; ++x)
            if (cells[x] != u"."_s) kernel.taps.push_back({x - kernel.xOffset, kernel.yOffset - y, cells[x].toInt()});
    }
    return kernel;
}

QString SizedName(const char* family, int size)
{
    // The second arg fills both places of %2, so "gauss" and 5 give "gauss 5x5".
    return u"%1 %2x%2"_s.arg(QLatin1String(family)).arg(size);
}

// weight(dx, dy) gives nothing where there is no tap.
KERNAL Shape(const char* family, int size, const std::function<std::optional<int>(int dx, int dy)>& weight)
{
    const int radius = size / 2;
    // size must be odd: a size of 4 would give a radius of 2 and offsets from -2 to 2, five
    // columns in a box of four.
    KERNAL kernel{SizedName(family, size), size, size, radius, radius};
    // Goes from the top row down and from left to right, as Grid does. The condition below tests
    // whether there is a weight, not whether it is nonzero, so flat elements get their taps.
    for (int dy = radius; dy >= -radius; --dy)
        for (int dx = -radius; dx <= radius; ++dx)
            if (const std::optional<int> tap = weight(dx, dy)) kernel.taps.push_back({dx, dy, *tap});
    return kernel;
}

KERNAL Square(const char* family, int size, int centre, int others)
{
    return Shape(family, size, [=](int dx, int dy) { return dx == 0 && dy == 0 ? centre : others; });
}

// hole: taps whose squared distance from the centre is below it are left out.
KERNAL Disc(const char* family, int size, int centre, int others, int hole = 0)
{
    return Shape(family, size, [=](int dx, int dy) -> std::optional<int> {
        const int squared = dx * dx + dy * dy;
        // Compares the distance with size / 2 without fractions. For size 5 an offset of (2, 1)
        // gives 20 and stays, (2, 2) gives 32 against 25 and goes, which leaves 21 taps.
        if (4 * squared > size * size || squared < hole) return std::nullopt;
        return squared == 0 ? centre : others;
    });
}

std::optional<int> Side(int offset)
{
    return offset == 0 ? std::nullopt : std::optional(offset > 0 ? 1 : -1);
}

KERNAL WellOf(KERNAL topHat)
{
    // topHat is a copy, so the entry in the table keeps its name and weights.
    topHat.name = SizedName("well", topHat.width);
    for (Tap& tap : topHat.taps)
        tap.weight = -tap.weight;
    return topHat;
}

// A "0" makes a tap of weight 0, which a structuring element needs, while "." makes none. The
// weights of "sculpt " cancel out, so an even area gives 0 and the boost alone sets it to 128.
std::vector<KERNAL> IrregularKernels()
{
    // clang-format off
    return {
        Grid("lopass 3x3", "1 1 1 / 1 . 1 / 1 1 1"),
        Grid("gauss 3x3", "1 2 1 / 2 4 2 / 1 2 1"),
        Grid("gauss 5x5", "1 1 2 1 1 / 1 2 4 2 1 / 2 4 8 4 2 / 1 2 4 2 1 / 1 1 2 1 1"),
        Grid("gauss 7x7",   " 1  1  2  2  2  1  1 /"
                            " 1  2  2  4  2  2  1 /"
                            " 2  2  4  8  4  2  2 /"
                            " 2  4  8 16  8  4  2 /"
                            " 2  2  4  8  4  2  2 /"
                            " 1  2  2  4  2  2  1 /"
                            " 1  1  2  2  2  1  1"),
        Grid("higauss 5x5", " . -1 -1 -1  . /"
                            "-1  .  2  . -1 /"
                            "-1  2  5  2 -1 /"
                            "-1  .  2  . -1 /"
                            " . -1 -1 -1  ."),
        Grid("higauss 7x7", " .  . -1 -1 -1  .  . /"
                            " . -1 -1  . -1 -1  . /"
                            "-1 -1  2  4  2 -1 -1 /"
                            "-1  .  4 10  4  . -1 /"
                            "-1 -1  2  4  2 -1 -1 /"
                            " . -1 -1  . -1 -1  . /"
                            " .  . -1 -1 -1  .  ."),
        Grid("higauss 9x9", "-1  . -1 -3 -4 -3 -1  . -1 /"
                            " . -2 -7 -8 -7 -8 -7 -2  . /"
                            "-1 -7 -5  3  7  3 -5 -7 -1 /"
                            "-3 -8  3 19 27 19  3 -8 -3 /"
                            "-4 -7  7 27 42 27  7 -7 -4 /"
                            "-3 -8  3 19 27 19  3 -8 -3 /"
                            "-1 -7 -5  3  7  3 -5 -7 -1 /"
                            " . -2 -7 -8 -7 -8 -7 -2  . /"
                            "-1  . -1 -3 -4 -3 -1  . -1"),
        Grid("laplace 5x5", " . -1 -1 -1  . /"
                            "-1  .  1  . -1 /"
                            "-1  1  8  1 -1 /"
                            "-1  .  1  . -1 /"
                            " . -1 -1 -1  ."),
        Grid("horzedge 3x3", "-1 -2 -1 / . . . / 1 2 1"),
        Grid("vertedge 3x3", "-1 . 1 / -2 . 2 / -1 . 1"),
        Grid("sculpt ", "-1 . . / . . . / . . 1", 128),
        Grid("tophat 3x3", "-1 -1 -1 / -1 8 -1 / -1 -1 -1"),
        Grid("tophat 5x5",  " . -1 -1 -1  . /"
                            "-1 -1  3 -1 -1 /"
                            "-1  3  4  3 -1 /"
                            "-1 -1  3 -1 -1 /"
                            " . -1 -1 -1  ."),
        Grid("tophat 7x7",  " .  . -1 -1 -1  .  . /"
                            " . -1 -1 -1 -1 -1  . /"
                            "-1 -1  3  3  3 -1 -1 /"
                            "-1 -1  3  4  3 -1 -1 /"
                            "-1 -1  3  3  3 -1 -1 /"
                            " . -1 -1 -1 -1 -1  . /"
                            " .  . -1 -1 -1  .  ."),
        Grid("Square 2x2", "0 0 / 0 0"),
        Grid("Row 3x1", "0 0 0"),
        Grid("Colomn 1x3", "0 / 0 / 0"),
        Grid("Cross 3x3", ". 0 . / 0 0 0 / . 0 ."),
    };
    // clang-format on
}

std::vector<KERNAL> MakeTable()
{
    std::vector<KERNAL> table = IrregularKernels();
    const auto add = [&](std::initializer_list<KERNAL> kernels) { table.insert(table.end(), kernels); };
    // The tophat kernels must already be in the table, since WellOf derives its own from them. The
    // list is complete before add inserts it, so growth of the table can't disturb the search. The
    // unsharp weights add up to size * size: for 3, 17 - 8 = 9, which makes the result twice the
    // pixel minus the mean of the box.
    for (const int size : {3, 5, 7})
        add({Square("unsharp", size, 2 * size * size - 1, -1), Square("Square", size, 0, 0),
             Disc("Ring", size, 0, 0, size / 2),
             WellOf(*std::ranges::find(table, SizedName("tophat", size), &KERNAL::name))});
    // Size 3 of these families comes from the grids. Side(-dy) puts the negative weights above the
    // pixel, as the 3x3 grid has them.
    for (const int size : {5, 7})
        add({Square("lopass", size, 1, 1), Shape("horzedge", size, [](int, int dy) { return Side(-dy); }),
             Shape("vertedge", size, [](int dx, int) { return Side(dx); })});
    // The centre equals the number of taps in the disc, 9, 21 or 37, so the weights add up to 1
    // and even areas keep their level.
    add({Disc("hipass", 3, 9, -1), Disc("hipass", 5, 21, -1), Disc("hipass", 7, 37, -1)});
    // Here the weights add up to 0, so even areas become black. Size 5 is among the grids.
    add({Square("laplace", 3, 8, -1), Square("laplace", 7, 48, -1)});
    add({Disc("Circle", 5, 0, 0), Disc("Circle", 7, 0, 0), Disc("Circle", 11, 0, 0)});
    return table;
}

const KERNAL& Find(const QString& name)
{
    const std::span<const KERNAL> table = BuiltinKernelTable();
    const auto found = std::ranges::find(table, name, &KERNAL::name);
    // An unknown name is an error of the caller, not a result to test for, so callers must check
    // sizes and indices first.
    if (found == table.end()) throw std::out_of_range("no built-in kernel " + name.toStdString());
    return *found;
}

} // namespace

bool KERNAL::IsValid() const
{
    // 64 bits keep an extreme offset from overflowing when it is added to the anchor. The row is
    // yOffset - dy because dy counts upwards and rows count downwards. A box without width or
    // height fails by its anchor; a kernel without taps passes.
    const auto inBox = [this](int64_t column, int64_t row) {
        return column >= 0 && column < width && row >= 0 && row < height;
    };
    return inBox(xOffset, yOffset) && std::ranges::all_of(taps, [&](const Tap& tap) {
               return inBox(int64_t(xOffset) + tap.dx, int64_t(yOffset) - tap.dy);
           });
}

std::span<const KERNAL> BuiltinKernelTable()
{
    // Made once, even if several threads ask at the same time, and constant from then on, so
    // references to its kernels stay good until the program ends.
    static const std::vector<KERNAL> table = MakeTable();
    return table;
}

const KERNAL& BuiltinKernel(const char* name)
{
    return Find(QString::fromLatin1(name));
}

const KERNAL& BuiltinKernel(const char* family, int size)
{
    return Find(SizedName(family, size));
}
