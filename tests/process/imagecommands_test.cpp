#include "image/dib.h"
#include "image/rotate.h"
#include "process/register.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/settings.h"
#include "view/stillimage.h"

#include <gtest/gtest.h>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

class ImageCommands : public testing::Test {
protected:
    ImageCommands()
    {
        RegisterImageCommands(table);
        std::iota(original.EditBits(), original.EditBits() + original.Stride() * original.Height(), uint8_t(20));
        Open(original);
    }

    void Open(const PackedDib& image) { view = shell.OpenImageWindow({.image = image}); }
    const Command& Find(int number) { return *table.Find({CommandOwner::View, number}); }
    Target Here() { return {shell, shell.ActiveWindow(), view}; }
    StillImage& Still() { return *view->Still(); }

    // The last step is the one expected, and undoing it brings the image back.
    void ExpectStep(const QString& name, const std::function<bool(PackedDib&)>& routine)
    {
        PackedDib expected = original;
        ASSERT_TRUE(routine(expected));
        EXPECT_TRUE(SameImage(Still().Image(), expected));
        ASSERT_EQ(Still().History().Steps().size(), 2u);
        EXPECT_EQ(Still().History().Steps().back().label, name);
        Still().History().Undo();
        EXPECT_TRUE(SameImage(Still().Image(), original));
    }

    FakeShell shell;
    CommandTable table{false};
    PackedDib original{5, 4, 24};
    CScopeView* view = nullptr;
};

} // namespace

TEST_F(ImageCommands, EachIsOneStep)
{
    Profile& profile = shell.GetServices().profile;
    profile.Set(ViewSettings::kLowLevel, 999);
    profile.Set(ViewSettings::kHighContrast, 999);
    const struct {
        int number;
        QString step;
        std::function<bool(PackedDib&)> routine;
    } rows[] = {
        {30902, u"Crop to Selection"_s,
         [](PackedDib& image) {
             return DibCrop(image, {1, 1, 3, 2});
         }},
        {30896, u"Rotate 90° Clockwise"_s, DibRotate90},
        {30897, u"Rotate 180°"_s, DibRotate180},
        {30898, u"Rotate 90° Counterclockwise"_s, DibRotate270},
        {30900, u"Flip Horizontal"_s, DibFlipHorizontal},
        {30901, u"Flip Vertical"_s, DibFlipVertical},
        {30885, u"Auto Level"_s, [](PackedDib& image) { return DibAutoLevel(image, 0.0999, 0.995); }},
        {30886, u"Auto Contrast"_s, [](PackedDib& image) { return DibAutoContrast(image, 0.005, 0.9001); }},
        {30895, u"Invert"_s, DibInvert},
        {30883, u"Gray Scale"_s, DibToGray},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.number);
        view->SetSelection(QRectF(1, 1, 3, 2));
        ASSERT_TRUE(::Run(Find(row.number), Here()));
        ExpectStep(row.step, row.routine);
    }
}

TEST_F(ImageCommands, OnlyWhereTheyMakeSense)
{
    const auto enabled = [this](int number) { return IsEnabled(Find(number), Here()); };
    EXPECT_FALSE(enabled(30902)) << "nothing is selected";
    EXPECT_FALSE(Find(30902).hint(Here()).isEmpty());
    EXPECT_TRUE(enabled(30883));
    Open(PackedDib(2, 2, 12));
    EXPECT_TRUE(enabled(30896));
    EXPECT_FALSE(enabled(30883)) << "a grey image has no colour";
    EXPECT_FALSE(Find(30883).hint(Here()).isEmpty());
}
