/*
 * Brings a captured picture into the channel count and resolution that the preferences ask for.
 */
#include "view/save/captureoptions.h"

#include "image/composite.h"
#include "image/convert.h"
#include "image/dib.h"
#include "view/settings.h"

#include <cmath>

namespace {
// 300 dpi give 300 / 0.0254, rounded to 11811. The limit is applied before the cast, which
// couldn't hold a larger value.
int DotsPerMetre(int dpi)
{
    constexpr double kInch = 0.0254;
    return int(std::min<double>(std::round(dpi / kInch), INT32_MAX));
}
} // namespace

CaptureOptions CaptureOptions::Read(const Profile& profile)
{
    return {profile.Get(ViewSettings::kCaptureMono), profile.Get(ViewSettings::kCaptureDpi)};
}

PackedDib CaptureOptions::Apply(PackedDib picture, bool monochrome) const
{
    if (monochrome && singleChannel) DibToGray(picture);
    // Deep gray is converted here because the expansion below only takes pictures of up to 8 bits.
    if (monochrome && !singleChannel && picture.Kind() == PixelKind::Gray16) picture = DeepGrayToColor(picture);
    const bool needsColor = DibIsColor(picture) || (monochrome && !singleChannel); // a dye is in the palette
    if (picture.BitCount() <= 8 && needsColor) picture = ExpandDibTo24(picture);
    picture = WithGrayRamp(picture); // and so is a negative
    if (dpi > 0) picture.SetResolution(DotsPerMetre(dpi), DotsPerMetre(dpi));
    return picture;
}

double CaptureOptions::ScaleToTell(const PackedDib& picture, double scale) const
{
    // Compares with the value that Apply sets, so a picture with another resolution still tells
    // its scale.
    return dpi > 0 && picture.Header().biXPelsPerMeter == DotsPerMetre(dpi) ? 0 : scale;
}
