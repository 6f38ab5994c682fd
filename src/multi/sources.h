#pragma once

#include "view/chosenimage.h"

#include <vector>

class Shell;
struct Target;

// Where commands that make one picture of many get their images, and where the result goes.

// The window in front lists images (browser, strip): its selection is what the user has chosen, and nobody asks again.
bool ListsImages(const Target& target);
std::vector<ChosenImage> OpenImages(Shell& shell); // all that have pixels to load, in opening order
ChosenImage ImageOfFile(const QString& path);

// An image as it is combined with others: with the numbers that stood in its file, however it is shown.
struct SourceImage {
    PackedDib image;
    double scale = 0; // that of its window, or else of its file
};
SourceImage LoadSource(const ChosenImage& chosen, Progress& progress); // on a worker; throws a Failure

double CommonScale(const std::vector<double>& scales); // 0 unless all are the same

// In an untitled window, shown with the bits that it uses.
CScopeView* OpenResult(Shell& shell, PackedDib image, double scale);
