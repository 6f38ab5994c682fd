#pragma once

#include "platform/trelm/trelm.h"

// How samples of more than 8 bits lie in an SER file.
struct SerLayout {
    bool bigEndian = false;
    bool stretch = false; // shifted up to 16 bits, which the file then gives as its depth
};

enum class Mp4Codec { H264, H265 };

struct Mp4Options {
    Mp4Codec codec = Mp4Codec::H264;
    int bitrate = 100; // percent of what pictures of that size and rate get by default
};

// What the user has chosen for each kind of file, and what the file tells beside its frames.
struct RecordOptions {
    SerLayout ser{};
    Mp4Options mp4{};
    double sensorRatio = 0; // sensor pixels across one of the recording's; 0: unknown
    bool hasText = false;   // in its pictures, such as the date
    QSize size{};           // of its pictures, as far as it is known
    bool raw = false;       // the sensor's data in place of the frames, from a camera with IFrameStills
    bool isForData = false; // its pixels are measured and stacked: AVI files lose as little as they can
};

// Limits of 0: none. What goes wrong with the file ends the recording and is told by its error.
void trelm_record_astro(const TrelmHandle& handle, const QString& path, int secondsLimit, int framesLimit,
                        const RecordOptions& options = {});
