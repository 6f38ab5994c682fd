#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <QDateTime>
#include <QString>
#include <memory>

struct VideoFrame {
    PackedDib image;
    int64_t time = 0;       // microseconds from the beginning of the video
    double sensorRatio = 1; // sensor pixels across one of the picture's, as the file tells
    bool hasText = false;   // likewise: date, scale bar or clarity factor are part of the picture
    QDateTime taken{};      // likewise: when the camera took it; invalid where the file doesn't tell
};

// A video file of any usual kind, frame by frame. Damaged frames are skipped. Used by one thread at a time; all throw
// Failures.
class VideoFile {
public:
    explicit VideoFile(const QString& path); // refuses a file without a single whole frame
    ~VideoFile();

    const QString& Path() const;
    int64_t Duration() const;  // microseconds; 0 when unknown
    int64_t FrameTime() const; // the usual one, in microseconds

    std::optional<VideoFrame> Next(); // nothing at the end

    // Afterwards Next gives the frame that is shown at this time, or the last one for a time behind the end.
    void Seek(int64_t time, const Progress& progress = {});

private:
    class Decoder;
    std::unique_ptr<Decoder> m_decoder;
};
