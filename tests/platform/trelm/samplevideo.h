#pragma once

#include "platform/trelm/videowriter.h"

constexpr int kLevelStep = 6; // between two frames: more than codecs lose

// Grey; each is a little brighter than the one before.
inline PackedDib SampleFrame(int number)
{
    PackedDib image(70, 50, 8);
    std::fill_n(image.EditBits(), image.Stride() * image.Height(), uint8_t(number * kLevelStep));
    return image;
}

// A video as the program records them.
inline void MakeSampleVideo(const QString& path, int frames, int frameTime,
                            const std::function<PackedDib(int)>& frameOf = SampleFrame)
{
    RecordFile file(path);
    std::unique_ptr<VideoWriter> writer;
    for (int i = 0; i < frames; ++i) {
        const CameraFrame frame{.image = frameOf(i), .timestamp = uint64_t(i) * uint64_t(frameTime)};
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
