#pragma once

#include "view/imageoffile.h"

#include <vector>

class ImageSource;
class Shell;
class StillImage;
struct Target;

// Where commands that make one picture of many get their images, and where the result goes.

// The window in front lists images (browser, strip): its selection is what the user has chosen, and nobody asks again.
bool ListsImages(const Target& target);

// The bits of a sample in the file of an image that can be combined with others: 8 or more. 0: it can't. Those with the
// same depth go together, grey and colour alike.
int SourceDepth(int bitCount, int storedBits = 0);
int SourceDepth(const StillImage& image);

// The selection of a window that lists images, or else the open ones in opening order. Of those that are open, only
// what goes together with the one in front. What files hold shows only when they are read.
QList<ChosenImage> MatchingImages(const Target& target);
QList<ChosenImage> ImagesToCombine(const Target& target); // likewise; asks before taking all of a list
QString MatchingImagesHint(const Target& target);         // why there are fewer than two

// The pixel scale that a result takes over from its sources, so that lengths in it are right.
struct PixelScale {
    double scale = 0;       // that of the window, or else of the file
    double sensorRatio = 0; // as in CaptureInfo: a calibration that is chosen later depends on it
};
PixelScale PixelScaleOf(const ImageSource& source);
PixelScale CommonPixelScale(const std::vector<PixelScale>& pixelScales); // each value is 0 unless all have the same

// An image as it is combined with others: with the bits that a window shows of it.
struct SourceImage : PixelScale {
    PackedDib image;
    int storedBits = 0;    // as in ImageInfo
    CaptureInfo capture{}; // of a result, what is known about it besides its scale
};
SourceImage LoadSource(const ChosenImage& chosen, const Progress& progress); // on a worker; throws a Failure

CScopeView* OpenResult(Shell& shell, SourceImage result); // in an untitled window
