#include "capture/live/focuslabel.h"

#include "camera/panels/panelsfixture.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/lens.h"

#include <cerrno>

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

namespace {
struct LensCamera : OptionCamera, CameraPart, ILens {
    std::optional<LensAfMode> mode; // none: the lens doesn't answer

    std::vector<CameraPart*> Parts() override { return {this}; }
    LensAfMode get_LensAfMode() override { return mode ? *mode : throw SystemFailure(EIO); }
    LensStatus get_LensStatus() override { return {}; }
    void put_LensAfMode(LensAfMode, const WorkingDistance&) override {}
    void put_LensFocus(int) override {}
    void put_LensFNumber(int) override {}
};
} // namespace

TEST_F(Panels, TheFocusRectangleTellsWhatTheAutofocusDoes)
{
    using enum LensAfMode;
    const struct {
        std::optional<LensAfMode> mode;
        int status;
        const char* key;
    } rows[] = {{Auto, 1, "ids_affocused"}, {Once, 2, "ids_afdefocus"},  {Auto, 3, "ids_tooclose"},
                {Auto, 4, "ids_toofar"},    {Once, 8, "ids_affocusing"}, {Auto, 9, nullptr},
                {Auto, 0, nullptr},         {Manual, 1, nullptr},        {std::nullopt, 1, nullptr}};
    const auto lens = std::make_shared<LensCamera>();
    camera = lens;
    Open();
    for (const auto& row : rows) {
        SCOPED_TRACE(row.status);
        lens->mode = row.mode;
        lens->settings = {{CameraOptionCode::FocusValue, {{0, 9, 0}, row.status}}};
        const QString status = row.key ? glossan_string(row.key) : QString();
        EXPECT_EQ(FormatFocusAreaLabel(live, {}), row.key ? u"Focus: "_s + status : u"Focus"_s);
        EXPECT_EQ(FormatFocusAreaLabel(live, {10, 50}),
                  u"Focus: %1FV = 5, Lum = 10"_s.arg(row.key ? status + u", "_s : status));
    }
}
