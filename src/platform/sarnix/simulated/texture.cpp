/*
 * Makes smooth noise by hashing grid points and blending between them. The constructor works out
 * once where a row's pixels lie in the grid, so AddRow blends vertically per grid column and then
 * only horizontally per pixel.
 */
#include "platform/sarnix/simulated/texture.h"

#include <cmath>

namespace {

double Smooth(double part)
{
    // The slope is 0 at both ends, which hides the grid lines; 0.25 becomes 0.15625.
    return part * part * (3 - 2 * part);
}

} // namespace

// Positions must be ascending and not empty: the first one sets m_first, and the last one the
// number of columns in AddRow.
Texture::Texture(uint32_t seed, double stepX, double stepY, const std::vector<float>& positions)
    : m_seed(seed), m_stepY(stepY), m_first(int(std::floor(positions.front() / stepX)))
{
    m_cells.reserve(positions.size());
    m_parts.reserve(positions.size());
    for (const float position : positions) {
        const double cell = std::floor(position / stepX);
        m_cells.push_back(int(cell) - m_first);
        m_parts.push_back(float(Smooth(position / stepX - cell)));
    }
}

float Texture::Lattice(int x, int y) const
{
    return float(HashGridPoint(uint32_t(x), uint32_t(y), m_seed)) * 0x1p-31f - 1;
}

void Texture::AddRow(float* row, double y, float strength) const
{
    const double above = std::floor(y / m_stepY);
    const auto part = float(Smooth(y / m_stepY - above));
    // The last pixel also needs the point to its right: a last cell of 3 takes points 0 to 4,
    // which is five.
    std::vector<float> hills(size_t(m_cells.back()) + 2);
    for (int i = 0; float& hill : hills) {
        const float upper = Lattice(m_first + i, int(above));
        hill = strength * (upper + (Lattice(m_first + i, int(above) + 1) - upper) * part);
        ++i;
    }
    for (size_t x = 0; x < m_cells.size(); ++x) {
        const float* left = hills.data() + m_cells[x];
        row[x] += left[0] + (left[1] - left[0]) * m_parts[x];
    }
}
