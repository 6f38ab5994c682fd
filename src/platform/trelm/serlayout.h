#pragma once

#include "platform/trelm/trelm.h"

// How samples of more than 8 bits lie in an SER file.
struct SerLayout {
    bool bigEndian = false;
    bool stretch = false; // shifted up to 16 bits, which the file then gives as its depth
};

// As trelm_record, with the layout that an SER file is to have.
void trelm_record_astro(const TrelmHandle& handle, const QString& path, int secondsLimit, int framesLimit,
                        const SerLayout& layout);
