#include "view/save/captureoptions.h"

#include "image/composite.h"
#include "image/convert.h"
#include "image/dib.h"
#include "view/settings.h"

#include <cmath>

CaptureOptions CaptureOptions::Read(const Profile& profile)
{
    return {profile.Get(ViewSettings::kCaptureMono), profile.Get(ViewSettings::kCaptureDpi)};
}

PackedDib CaptureOptions::Apply(PackedDib picture, bool monochrome) const
{
    constexpr double kInch = 0.0254;
    if (monochrome && singleChannel) DibToGray(picture);
    if (monochrome && !singleChannel && picture.Kind() == PixelKind::Gray16) picture = DeepGrayToColor(picture);
    const bool needsColor = DibIsColor(picture) || (monochrome && !singleChannel); // a dye is in the palette
    if (picture.BitCount() <= 8 && needsColor) picture = ExpandDibTo24(picture);
    picture = WithGrayRamp(picture); // and so is a negative
    if (dpi > 0) {
        const int density = int(std::min<double>(std::round(dpi / kInch), INT32_MAX));
        picture.SetResolution(density, density);
    }
    return picture;
}
