#pragma once

#include "base/packeddib.h"

#include <QSize>
#include <memory>
#include <span>

// Unpacks the frames of a camera that sends each of them as JPEG. What it needs for that is kept from frame to frame.
class JpegFrames {
public:
    JpegFrames();
    ~JpegFrames();

    // No image when the frame was damaged on its way.
    PackedDib Decode(std::span<const uint8_t> bytes, QSize size);

private:
    struct Reader;
    std::unique_ptr<Reader> m_reader;
};
