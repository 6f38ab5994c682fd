#include "platform/sarnix/pixelformat.h"

const PixelFormatInfo& InfoOf(PixelFormatCode format)
{
    static constexpr PixelFormatInfo kFormats[] = {
        {"RAW8", true, 8, 8},
        {"RAW10", true, 10, 10},
        {"RAW12", true, 12, 12},
        {"RAW14", true, 14, 14},
        {"RAW16", true, 16, 16},
        {"YUV411", false, 8, 12},
        {"VUYY", false, 8, 16},
        {"YUV444", false, 8, 24},
        {"RGB888", false, 8, 24},
        {"GMCY8", false, 8, 8},
        {"GMCY12", false, 12, 12},
        {"UYVY", false, 8, 12},
        {"RAW12PACK", true, 12, 12},
        {"RAW11", true, 11, 11},
        {"HDR8HL", true, 16, 16, true},
        {"HDR10HL", true, 16, 16, true},
        {"HDR11HL", true, 16, 16, true},
        {"HDR12HL", true, 16, 16, true},
        {"HDR14HL", true, 16, 16, true},
        {"RAW10PACK", true, 10, 10},
        {"RAW14PACK", true, 14, 14},
    };
    return kFormats[int(format)];
}
