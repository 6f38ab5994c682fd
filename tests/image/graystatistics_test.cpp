#include "image/graystatistics.h"

#include <gtest/gtest.h>

TEST(GrayStatistics, CountWhatLiesInTheImage)
{
    // Two columns of one grey and two of another, in formats that store them differently.
    const struct {
        int bits;
        int dark, light;
    } rows[] = {{8, 10, 30}, {24, 10, 30}, {32, 10, 30}, {12, 1000, 3000}, {48, 1000, 60000}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.bits);
        PackedDib image(4, 3, row.bits);
        const int sampleSize = row.bits == 12 || row.bits == 48 ? 2 : 1;
        const int samples = row.bits == 8 || row.bits == 12 ? 1 : row.bits == 32 ? 4 : 3;
        for (int y = 0; y < 3; ++y)
            for (int i = 0; i < 4 * samples; ++i) {
                const int value = i / samples < 2 ? row.dark : row.light;
                std::memcpy(image.EditBits() + y * image.Stride() + i * sampleSize, &value, size_t(sampleSize));
            }
        const GrayStatistics all = MeasureGray(image, QRect(-5, -5, 50, 50));
        EXPECT_EQ(all.count, 12);
        EXPECT_EQ(all.sum, uint64_t(6 * (row.dark + row.light)));
        EXPECT_DOUBLE_EQ(all.mean, (row.dark + row.light) / 2.0);
        EXPECT_NEAR(all.deviation, (row.light - row.dark) / 2.0, 1e-6);
        EXPECT_EQ(MeasureGray(image, QRect(2, 1, 1, 2)).sum, uint64_t(2 * row.light));
        EXPECT_EQ(MeasureGray(image, QRect(4, 0, 1, 1)).count, 0);
    }
}
