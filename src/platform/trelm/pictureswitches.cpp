/*
 * Flips, greys and inverts pictures in software. The constructor adds just the options that the
 * camera lacks, and Process applies those that are switched on.
 */
#include "image/convert.h"
#include "image/dib.h"
#include "platform/trelm/librarypart.h"

using enum CameraOptionCode;

namespace {

// Flips, grey and negative, as far as the camera lacks them.
class PictureSwitches : public LibraryPart {
public:
    explicit PictureSwitches(const ISarnixCamera& camera)
    {
        for (const CameraOptionCode option : {FlipHorizontal, FlipVertical, Gray, Negative})
            if (!camera.HasOption(option)) AddOption(option, {0, 1, 0});
    }

    void Process(CameraFrame& frame, TapPicture, const Notify&) override
    {
        PackedDib& image = frame.image;
        // Value gives 0 for an option that wasn't added, so what the camera does itself isn't done
        // twice.
        if (Value(FlipHorizontal)) DibFlipHorizontal(image);
        if (Value(FlipVertical)) DibFlipVertical(image);
        if (Value(Gray) && image.BitCount() == 24 && DibToGray(image))
            image = ExpandDibTo24(image); // a recording goes on in its format
        // Comes after the grey step, so with both on, the grey picture is inverted.
        if (Value(Negative)) DibInvert(image);
    }
};

} // namespace

std::unique_ptr<LibraryPart> MakePictureSwitches(ISarnixCamera& camera)
{
    return KindOf(camera.Model().type) == CameraKind::Library ? std::make_unique<PictureSwitches>(camera) : nullptr;
}
