#pragma once

#include "view/imageoffile.h"

#include <vector>

class ImageSource;
class Shell;
struct Target;

// Where commands that make one picture of many get their images, and where the result goes.

// The window in front lists images (browser, strip): its selection is what the user has chosen, and nobody asks again.
bool ListsImages(const Target& target);
std::vector<ChosenImage> OpenImages(Shell& shell); // all that have pixels to load, in opening order

// What a result takes over from its sources, so that it measures as they do.
struct Pitch {
    double scale = 0;       // that of the window, or else of the file
    double sensorRatio = 0; // as in CaptureInfo: a calibration that is chosen later depends on it
};
Pitch PitchOf(const ImageSource& source);
Pitch CommonPitch(const std::vector<Pitch>& pitches); // each number is 0 unless it is the same in all

// An image as it is combined with others: with the numbers that stood in its file, however it is shown.
struct SourceImage : Pitch {
    PackedDib image;
};
SourceImage LoadSource(const ChosenImage& chosen, const Progress& progress); // on a worker; throws a Failure

// In an untitled window, shown with the bits that it uses.
CScopeView* OpenResult(Shell& shell, SourceImage result);
