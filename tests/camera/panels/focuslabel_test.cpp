#include "capture/live/focuslabel.h"

#include "camera/panels/panelsfixture.h"

using namespace Qt::StringLiterals;

TEST_F(Panels, TheFocusRectangleTellsHowSharpItsPartIs)
{
    PackedDib image(130, 65, 24); // stripes at the left, even at the right
    uint8_t* bits = image.EditBits();
    for (int y = 0; y < image.Height(); ++y)
        for (int i = 0; i < 3 * image.Width(); ++i)
            bits[y * image.Stride() + i] = i / 3 > 64 ? 100 : i / 3 % 2 ? 110 : 90;
    EXPECT_EQ(FormatFocusAreaLabel(live, MeasureFocus(image, {0, 0, 64, 64})), u"Focus: FV = 16384, Lum = 100"_s);
    EXPECT_EQ(FormatFocusAreaLabel(live, MeasureFocus(image, {66, 0, 500, 500})), u"Focus: FV = 0, Lum = 100"_s);
    EXPECT_EQ(FormatFocusAreaLabel(live, MeasureFocus(image, {200, 0, 64, 64})), u"Focus"_s);
}
