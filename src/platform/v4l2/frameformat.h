#pragma once

#include "platform/v4l2/jpegframes.h"

#include <linux/videodev2.h>

inline constexpr int kLongestSide = 32768; // of a frame

// How a camera may send its pixels.
struct FrameFormat {
    uint32_t code; // V4L2_PIX_FMT_...
    int bitCount = 24;
    int pixelBytes = 0; // in a row; the rest is for frames that aren't packed
    int chromaRows = 0; // rows of luma for each row of a chroma plane below them; 0: there is no such plane
    void (*row)(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out) = nullptr;
    std::optional<MosaicPattern> mosaic = {}; // of the sensor's own data

    bool IsGray() const { return bitCount < 24 && !mosaic; }
};

// The supported formats; of two that are equally fast, the first has the better picture.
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
