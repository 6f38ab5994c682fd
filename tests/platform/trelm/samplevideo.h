#pragma once

#include "platform/trelm/videowriter.h"

constexpr int kLevelStep = 6; // between two frames: more than codecs lose

// A grey video as the program records them; each frame is a little brighter than the one before.
inline void MakeSampleVideo(const QString& path, int frames, int frameTime)
{
    RecordFile file(path);
    std::unique_ptr<VideoWriter> writer;
    for (int i = 0; i < frames; ++i) {
        CameraFrame frame{.image = PackedDib(70, 50, 8), .timestamp = uint64_t(i) * uint64_t(frameTime)};
        std::fill_n(frame.image.EditBits(), frame.image.Stride() * 50, uint8_t(i * kLevelStep));
        if (!writer)
            writer = FindVideoWriter(path)(file, frame,
                                           {.frameRate = 1e6 / frameTime, .start = QDateTime::currentDateTime()});
        writer->Write(frame);
    }
    writer->Flush();
    writer->Finish();
    file.Close();
}

// The number of such a frame, told by its brightness.
inline int SampleNumber(const PackedDib& image)
{
    return image ? (image.Row(25)[35 * 3] + kLevelStep / 2) / kLevelStep : -1;
}
