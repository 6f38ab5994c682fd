#pragma once

#include "base/packeddib.h"
#include "platform/trelm/avtypes.h"

#include <QSize>

extern "C" {
#include <libswscale/swscale.h>
}

// Converts decoded pictures to images of the same depth. Pictures with pixels that aren't square, as from tape and
// television, are stretched, since lengths and angles are measured in them.
class ImageMaker {
public:
    // orientation: as EXIF counts them. aspect: the width of a pixel for its height; 0 or no number: unknown.
    ImageMaker(int orientation, double aspect) : m_orientation(orientation), m_aspect(aspect) {}
    PackedDib Make(const AVFrame& picture);

private:
    struct FreeScaler {
        void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
    };
    QSize SizeOf(const AVFrame& picture) const; // of its image, before that is turned
    void Prepare(const AVFrame& picture);

    const int m_orientation;
    const double m_aspect;
    std::unique_ptr<SwsContext, FreeScaler> m_scaler;
    Picture m_output;
    std::array<int, 5> m_shape{}; // of the pictures that the scaler is for
};
