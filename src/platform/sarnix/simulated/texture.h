#pragma once

#include <cstdint>
#include <vector>

// Value noise between -1 and 1, deterministic.
class Texture {
public:
    // stepX and stepY: the grid spacing in pixels. positions: those of a row's pixels.
    Texture(uint32_t seed, double stepX, double stepY, const std::vector<float>& positions);

    // Adds the texture of one line to a row, strength high.
    void AddRow(float* row, double y, float strength) const;

private:
    float Lattice(int x, int y) const;

    uint32_t m_seed;
    double m_stepY;
    int m_first = 0;
    std::vector<int> m_cells; // for every pixel, the grid point to its left and how far it is from it
    std::vector<float> m_parts;
};

// An integer hash of a grid point.
inline uint32_t HashGridPoint(uint32_t x, uint32_t y, uint32_t seed)
{
    uint32_t value = x * 0x8da6b343u ^ y * 0xd8163841u ^ seed * 0xcb1ab31fu;
    value = (value ^ value >> 15) * 0x2c1b3c6du;
    value = (value ^ value >> 12) * 0x297a2d39u;
    return value ^ value >> 15;
}
