/*
 * Drives a StillImage through loading, editing, undoing and saving, and compares its pixels, its
 * history and its modified state. Edits are callbacks that change the image in place and tell by
 * their result whether the change is kept. The tiny images are built here, so the expected values
 * can be worked out by hand. A FakeShell is set up before each StillImage and outlives it.
 */
#include "image/convert.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/stillimage.h"

namespace {

// Inverting changes each byte and is its own reverse, so a lost or doubled edit shows on Black():
// 0 becomes 255, and a second run gives 0 again.
bool Invert(PackedDib& image)
{
    uint8_t* bits = image.EditBits();
    for (int64_t i = 0; i < image.Stride() * image.Height(); ++i)
        bits[i] ^= 0xFF;
    return true;
}

PackedDib Black()
{
    PackedDib image(8, 8, 24);
    std::fill_n(image.EditBits(), image.Stride() * image.Height(), uint8_t(0));
    return image;
}

} // namespace

TEST(StillImage, AnEditIsAStepOrNothing)
{
    FakeShell shell;
    StillImage still;
    still.Load(Black(), {});
    // Writes into the image before it declines, so Edit has to drop pixels that are already
    // changed.
    const auto scribble = [](PackedDib& image) {
        Invert(image);
        return false;
    };
    EXPECT_FALSE(still.Edit(QStringLiteral("no"), scribble));
    EXPECT_EQ(FailureKeyOf([&] {
                  still.Edit(QStringLiteral("fails"), [](PackedDib& image) -> bool {
                      Invert(image);
                      throw Failure("ids_memory");
                  });
              }),
              "ids_memory");
    EXPECT_TRUE(SameImage(still.Image(), Black()));
    // The loaded image is itself the first step.
    EXPECT_EQ(still.History().Steps().size(), 1u);

    EXPECT_TRUE(still.Edit(QStringLiteral("yes"), Invert));
    EXPECT_EQ(still.Image().Row(0)[0], 255);
    EXPECT_EQ(still.History().Steps().size(), 2u);
    still.History().Undo();
    EXPECT_TRUE(SameImage(still.Image(), Black()));
}

// Tone commands change the palette; files may come with any. Filters, composites and files go by the pixels.
TEST(StillImage, GreyHasItsLevelsInItsPixels)
{
    FakeShell shell;
    PackedDib image(1, 1, 8);
    image.EditBits()[0] = 30;
    const auto darken = [](PackedDib& grey) {
        for (RgbQuad& color : grey.EditPalette())
            color.red = color.green = color.blue /= 2;
        return true;
    };
    StillImage still;
    // Index 30 of a grey ramp shows level 30, and 15 after one halving. The second round loads the
    // same index with a halved palette, so its levels start at 15 and go to 7.
    for (int levels : {30, 15}) {
        still.Load(image, {});
        for (int step = 0; step < 2; ++step, levels /= 2) {
            EXPECT_TRUE(IsGrayscaleDib(still.Image()));
            EXPECT_EQ(still.Image().Bits()[0], levels);
            still.Edit(QStringLiteral("darker"), darken);
        }
        darken(image);
    }

    PackedDib white(1, 1, 1); // by an inverted palette
    white.EditBits()[0] = 0;
    white.EditPalette()[0] = {255, 255, 255};
    white.EditPalette()[1] = {};
    still.Load(white, {});
    EXPECT_EQ(PixelAt(still.Image(), 0, 0).red, 255);
    EXPECT_EQ(PixelAt(still.Image(), 0, 0).index, 1);

    for (RgbQuad& color : image.EditPalette())
        color.red = 0;
    still.Load(image, {});
    EXPECT_TRUE(SameImage(still.Image(), image)) << "colours stay in their palette";
}

TEST(StillImage, KnowsWhatIsSaved)
{
    FakeShell shell;
    StillImage still;
    still.Load(Black(), {});
    EXPECT_FALSE(still.IsModified());
    still.Edit(QStringLiteral("one"), Invert);
    EXPECT_TRUE(still.IsModified());
    still.History().Undo();
    EXPECT_FALSE(still.IsModified()); // back at what the file holds

    // An edit while the file is being written isn't in it.
    still.Edit(QStringLiteral("two"), Invert);
    // Taken before the edit "three", so MarkSaved makes the state after "two" the saved one and a
    // single undo gets back to it.
    const StillImage::Version written = still.CurrentVersion();
    still.Edit(QStringLiteral("three"), Invert);
    still.MarkSaved(written);
    EXPECT_TRUE(still.IsModified());
    still.History().Undo();
    EXPECT_FALSE(still.IsModified());

    still.SetCalibrationScale(1e6);
    EXPECT_TRUE(still.IsModified());
    still.MarkSaved();
    // Setting the scale that is already there is no change.
    still.SetCalibrationScale(1e6);
    EXPECT_FALSE(still.IsModified());
    still.MarkUnsaved();
    EXPECT_TRUE(still.IsModified());
}
