#pragma once

#include "platform/sarnix/camera.h"
#include "platform/trelm/recordfile.h"
#include "platform/trelm/recordoptions.h"

#include <QDateTime>
#include <memory>

// Writes the frames of a recording in one kind of file. Belongs to the recording's thread. All throw Failures.
class VideoWriter {
public:
    virtual ~VideoWriter() = default;
    virtual void Write(const CameraFrame& frame) = 0; // all of one size
    virtual void Flush() {}                           // the frames that a codec still holds; no Write follows
    virtual void Finish() = 0;                        // completes the file, also after a Write that failed
    virtual int Frames() const = 0;                   // that are in the file
};

struct RecordParams {
    QString camera;
    double frameRate = 0;       // expected; 0: unknown
    bool constantRate = false;  // it will be exactly this rate
    QDateTime start;            // local, of the first frame
    std::optional<int> quality; // 1 to 100 of the pictures in an AVI file; 0: they aren't compressed
    RecordOptions options{};
    bool mayBeEmpty = false; // to end before the first frame is no fault
};

// The first frame tells size and depth; it isn't written yet.
using MakeVideoWriter = std::unique_ptr<VideoWriter> (*)(RecordFile&, const CameraFrame& first, const RecordParams&);
MakeVideoWriter FindVideoWriter(const QString& path); // by its extension; throws a Failure when it is none of these

std::unique_ptr<VideoWriter> MakeSerWriter(RecordFile& file, const CameraFrame& first, const RecordParams& params);
std::unique_ptr<VideoWriter> MakeAviWriter(RecordFile& file, const CameraFrame& first, const RecordParams& params);
std::unique_ptr<VideoWriter> MakeMp4Writer(RecordFile& file, const CameraFrame& first, const RecordParams& params);
