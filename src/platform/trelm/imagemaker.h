#pragma once

#include "base/packeddib.h"
#include "platform/trelm/avtypes.h"

extern "C" {
#include <libswscale/swscale.h>
}

// Makes images of decoded pictures, in their own depth. Those of tape and television, whose pixels aren't square, are
// stretched: lengths and angles are measured in them.
class ImageMaker {
public:
    // orientation: as EXIF counts them.
    explicit ImageMaker(int orientation) : m_orientation(orientation) {}
    PackedDib Make(const AVFrame& picture);

private:
    struct FreeScaler {
        void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
    };
    void Prepare(const AVFrame& picture);

    const int m_orientation;
    std::unique_ptr<SwsContext, FreeScaler> m_scaler;
    Picture m_output;
    std::array<int, 7> m_shape{}; // of the pictures that the scaler is for
};
