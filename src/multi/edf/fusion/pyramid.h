#pragma once

#include "multi/edf/fusion/plane.h"

#include <vector>

// Integer Laplacian pyramids. Each level is half the one before, rounded up; beyond its edges a level repeats them.

template <class T> using Pyramid = std::vector<Plane<T>>;

// From the frame itself to the top level, which has at most 2 x 2 elements.
std::vector<QSize> LevelSizes(QSize frame);

// Both fill the levels above level 0, which holds values from 0 to 4080.
void ReduceByMeans(Pyramid<int16_t>& pyramid);  // of 2 x 2
void ReduceSmoothly(Pyramid<int16_t>& pyramid); // the same after a mean of 5 x 5

// Gives the rows of a level at twice its size: each element as 2 x 2, then blurred with 1 2 1. One for each thread.
template <class T> class Expander {
public:
    explicit Expander(const Plane<T>& coarse);
    int* Row(int y); // the caller's until the next call

private:
    const Plane<T>& m_coarse;
    std::vector<int> m_columns, m_row;
};
