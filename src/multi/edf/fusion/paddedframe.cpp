/*
 * Chooses the size of the padded frame around an image and where the image lies in it.
 */
#include "multi/edf/fusion/paddedframe.h"

#include <climits>

// Tries each factor times 4, 8, 16 and so on: 1000 becomes 1024, and 1100 becomes 9 * 128 = 1152.
int edf_padded_size(int size)
{
    int smallest = INT_MAX;
    for (const int factor : {1, 3, 5, 7, 9, 15, 21, 25, 27}) {
        int padded = 4 * factor;
        while (padded < size + 4)
            padded *= 2;
        smallest = std::min(smallest, padded);
    }
    return smallest;
}

// Both axes share the smaller offset: 1100 by 1000 has 52 and 24 to spare, so it is 12. The
// members build on each other and must be declared in this order.
PaddedFrame::PaddedFrame(QSize imageSize)
    : image(imageSize), size(edf_padded_size(image.width()), edf_padded_size(image.height())),
      offset(std::min(size.width() - image.width(), size.height() - image.height()) / 2)
{
}
