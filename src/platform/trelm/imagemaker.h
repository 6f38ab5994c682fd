#pragma once

#include "base/packeddib.h"
#include "platform/trelm/avtypes.h"

extern "C" {
#include <libswscale/swscale.h>
}

// Makes images of decoded pictures, in their own depth.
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
    std::array<int, 5> m_shape{}; // of the pictures that the scaler is for
};
