/*
 * Fills the command table with the commands for color mode, tone, rotation and size, joining an
 * id, a text key and a menu place to the launcher that runs. Two factories build some of the
 * launchers: For puts a test of the pixel format in front of a dialog, and WithChannel asks for a
 * color channel and then edits the image. The deep color predicates go into the table as well, one
 * as a test and one as the text of the reason. No state is kept here: a launcher finds the image
 * through its Target when it runs.
 */
#include "process/adjust/register.h"

#include "image/convert.h"
#include "image/dib.h"
#include "platform/glossan/glossan.h"
#include "process/adjust/launchers.h"
#include "process/choicedlg.h"
#include "process/imagemenu.h"
#include "process/preview.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/messages.h"

namespace {

using Launcher = std::function<void(const Target&)>;

// Goes through the view and its still without a check, so callers must know that both exist.
// HasDeepColor lets CanEditImage decide first and gets here only if that is true.
const PackedDib& ImageOf(const Target& target)
{
    return target.view->Still()->Image();
}

// ---- The formats that a command takes

constexpr AcceptedImages kPaletteOr24{IsPaletteOr24, "ids_takespaletteor24"};
constexpr AcceptedImages kNoDeepColor{
    [](const PackedDib& image) { return IsPaletteOr24(image) || image.Kind() == PixelKind::Gray16; },
    "ids_takesnodeepcolor"};
constexpr AcceptedImages kNo32{[](const PackedDib& image) { return image.Kind() != PixelKind::Bgrx32; },
                               "ids_takesno32"};

// The returned function holds its own copies of the filter and the launcher, because it is called
// long after this call has ended. The format is tested on each run, against the image that the
// target has then.
Launcher For(const AcceptedImages& accepted, Launcher launcher)
{
    return [=](const Target& target) {
        if (AcceptsImage(target, accepted)) launcher(target);
    };
}

bool HasDeepColor(const Target& target)
{
    return CanEditImage(target) && IsDeepColorDib(ImageOf(target));
}

// Not the plain opposite of HasDeepColor: without an image that can be edited, both are false.
bool IsNoDeepColor(const Target& target)
{
    return CanEditImage(target) && !HasDeepColor(target);
}

// The result is empty unless deep color is what stands in the way.
QString WhyNoDeepColor(const Target& target)
{
    return target.view && HasDeepColor(target) ? glossan_string(kNoDeepColor.text) : QString();
}

// ---- Commands that ask for one choice

void RunColorQuantizeDialog(const Target& target)
{
    CClrQuantDlg dialog(target.shell.Window(), ImageOf(target).BitCount());
    if (dialog.exec() != QDialog::Accepted) return;
    const int bits = dialog.Value();
    // An equal depth ends here with a message, so no conversion runs and no step is recorded for
    // it.
    if (bits == ImageOf(target).BitCount()) return ShowMessage(target.shell.Window(), glossan_string("ids_samedepth"));
    ConvertDepth(target, bits);
}

// The text is kept as a bare pointer until the command runs, so pass a string literal or something
// that lives as long.
Launcher WithChannel(const char* text, bool (*routine)(PackedDib&, ColorChannel))
{
    return [=](const Target& target) {
        CColorDlg dialog(target.shell.Window());
        if (dialog.exec() != QDialog::Accepted) return;
        constexpr const char* kNames[] = {"ids_red", "ids_green", "ids_blue"};
        // The dialog counts its choices from 1 and the array from 0: a value of 2 names the step
        // with kNames[1], green.
        EditImage(target.shell, *target.view, StepName(text, glossan_string(kNames[dialog.Value() - 1])),
                  InPlace([routine, channel = ColorChannel(dialog.Value())](PackedDib& image) {
                      return routine(image, channel);
                  }));
    };
}

} // namespace

void RegisterAdjustCommands(CommandTable& table)
{
    // clang-format off
    AddImageCommands(table, {
        {30882, "ids_menucolorquantize", "image.mode", 110, RunColorQuantizeDialog},
        {30908, "ids_pdbinary", "image.mode", 120, RunBinaryDialog},
        {30910, "ids_pdpseudocolor", "image.mode", 130, RunPseudoColorDialog, "color-gradient"},
        {30894, "ids_extractcolor", "image.mode", 200, WithChannel("ids_extractcolor", DibExtractColor)},
        {30893, "ids_filtercolor", "image.mode", 210, WithChannel("ids_filtercolor", DibFilterColor)},

        {30889, "ids_pdbcadj", "image.adjust", 100, RunBrightnessDialog, "colors-luma"},
        {30892, "ids_pdgammaadj", "image.adjust", 110, RunGammaDialog},
        {30906, "ids_pdrange", "image.adjust", 120, RunRangeDialog, "adjustlevels"},
        {30884, "ids_pdcurve", "image.adjust", 130, RunCurveDialog, "adjustcurves"},
        {30890, "ids_pdcoloradj", "image.adjust", 140, For(kPaletteOr24, RunColorDialog), "adjustrgb", nullptr, IsNoDeepColor, WhyNoDeepColor},
        {30891, "ids_pdhmsadj", "image.adjust", 150, For(kNoDeepColor, RunHmsDialog), nullptr, nullptr, IsNoDeepColor, WhyNoDeepColor},

        {30899, "ids_rotatearbitrary", "image.rotate", 200, For(kNoDeepColor, RunRotateDialog), "transform-rotate", nullptr, IsNoDeepColor, WhyNoDeepColor},
        {30903, "ids_pdimagescale", "image", 120, For(kNo32, RunImageSizeDialog), "transform-scale"},
    });
    // clang-format on
    table.Add(Command{.id = {CommandOwner::MainFrame, 30904},
                      .text = "ids_autocorrection",
                      .menu = "options",
                      .order = 160,
                      .run = [](const Target& target) {
                          // Needs no image, only a parent window and the profile, which is why
                          // this command is added apart from the image commands above.
                          RunAutoClippingDialog(target.shell.Window(), target.shell.GetServices().profile);
                      }});
}
