#pragma once

#include "base/packeddib.h"

#include <QSize>
#include <memory>
#include <span>

// Decodes Motion JPEG frames. The decoder's state is reused from frame to frame.
class JpegFrames {
public:
    JpegFrames();
    ~JpegFrames();

    // No image for a corrupt frame.
    PackedDib Decode(std::span<const uint8_t> bytes, QSize size);

private:
    struct Reader;
    std::unique_ptr<Reader> m_reader;
};
