#pragma once

#include "base/bytes.h"
#include "base/packeddib.h"

#include <bit>

// The channels of a bitmap's pixel of 16 or 32 bits, each by its mask.
struct BitFields {
    uint32_t red, green, blue;
    uint32_t alpha = 0; // none: every pixel is opaque

    // As they stand in the file.
    static BitFields Read(ByteReader& reader, bool hasAlpha)
    {
        BitFields fields{};
        for (uint32_t* mask : {&fields.red, &fields.green, &fields.blue})
            if ((*mask = reader.Read<uint32_t>()) == 0) throw Failure("ids_errordata");
        if (hasAlpha) fields.alpha = reader.Read<uint32_t>();
        return fields;
    }

    // With the alpha in the fourth byte.
    RgbQuad ColorOf(uint32_t pixel) const
    {
        return {Level(pixel, blue), Level(pixel, green), Level(pixel, red), alpha ? Level(pixel, alpha) : uint8_t(255)};
    }

private:
    static uint8_t Level(uint32_t pixel, uint32_t mask)
    {
        const int shift = std::countr_zero(mask);
        const uint64_t maximum = mask >> shift;
        return uint8_t((uint64_t((pixel & mask) >> shift) * 255 + maximum / 2) / maximum);
    }
};
