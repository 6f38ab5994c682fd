#pragma once

// How a camera sends its pixels. The numbers are kept in presets.
enum class PixelFormatCode {
    Raw8,
    Raw10,
    Raw12,
    Raw14,
    Raw16,
    Yuv411,
    Vuyy,
    Yuv444,
    Rgb888,
    Gmcy8,
    Gmcy12,
    Uyvy,
    Raw12Packed,
    Raw11,
    Hdr8,
    Hdr10,
    Hdr11,
    Hdr12,
    Hdr14,
    Raw10Packed,
    Raw14Packed,
};

struct PixelFormatInfo {
    const char* name;
    bool raw;
    int sampleBits;
    int pixelBits;
    bool hdr = false;
};
const PixelFormatInfo& InfoOf(PixelFormatCode format);
