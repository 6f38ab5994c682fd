#pragma once

#include "base/packeddib.h"

#include <QTransform>
#include <functional>
#include <memory>
#include <optional>

// Finds how frames of one scene lie to a reference: shifted by up to a third of their size, turned by any angle, and
// larger or smaller by up to a fifth. They may be noisy, out of focus, differently bright or nearly empty. Turns and
// scales are reported only where the frames show them, so a round planet is just shifted.
//
// For grey and colour images of 8 bits a sample or more; palettes are not looked at. All that can be prepared of the
// reference is prepared once. One thread at a time; it uses all cores.
class FrameMatcher {
public:
    explicit FrameMatcher(PackedDib reference);
    ~FrameMatcher();

    const PackedDib& Reference() const { return m_reference; }

    // Where the points of the reference lie in the frame, in pixels from the centre of the top left one. Nothing for a
    // frame of another scene or size. The search begins at the last match, so a field that turns slowly stays cheap.
    std::optional<QTransform> Find(const PackedDib& frame);

private:
    struct Model;
    PackedDib m_reference;
    std::unique_ptr<Model> m_model;
    QTransform m_last;
};

// The frame, warped into the position of the reference. The background, which has its size and format, fills the pixels
// that it doesn't cover.
PackedDib WarpOntoReference(const PackedDib& frame, const QTransform& found, PackedDib background);

// Aligns a frame in the format of the reference, which fills the pixels that it doesn't cover. Gives the transform;
// nothing, and no change, without a match.
std::optional<QTransform> dulex_matcher(PackedDib& work, FrameMatcher& reference);

// The index of the image with the most detail: the highest entropy of the differences between neighbouring pixels. Each
// image is requested once, in order.
int dulex_entropy(int count, const std::function<PackedDib(int index)>& image);
