#pragma once

#include "platform/v4l2/jpegframes.h"

#include <linux/videodev2.h>

// How a camera may send its pixels.
struct FrameFormat {
    uint32_t code; // V4L2_PIX_FMT_...
    bool isGray = false;
    int pixelBytes = 0;          // in a row; the rest is for frames that aren't packed
    bool hasChromaPlane = false; // below the luma plane, half as high
    void (*row)(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out) = nullptr;
};

// Those that the program understands; of two that are equally fast, the first has the better picture.
std::span<const FrameFormat> FrameFormats();
const FrameFormat* FindFrameFormat(uint32_t code); // null when it isn't understood

// Makes images of the frames of one stream.
class FrameDecoder {
public:
    explicit FrameDecoder(const v4l2_pix_format& format);

    // No image for a corrupt frame.
    PackedDib Decode(std::span<const uint8_t> bytes);

private:
    v4l2_pix_format m_format;
    const FrameFormat* m_kind;
    JpegFrames m_jpeg;
};
