#include "view/frames/pixellabel.h"

#include <gtest/gtest.h>

TEST(PixelLabel, StaysInsideTheImage)
{
    const std::pair<QPointF, QPointF> rows[] = {
        {{50, 50}, {58, 45}}, {{50, 99}, {58, 90}}, {{50, 1}, {58, 0}}, {{190, 50}, {142, 45}}};
    for (const auto& [anchor, corner] : rows)
        EXPECT_EQ(PlacePixelReadoutLabel(anchor, {40, 10}, {0, 0, 200, 100}).topLeft(), corner);
}
