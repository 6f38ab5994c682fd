/*
 * Decides from an id where the live camera comes from. A file with the suffix "ser" becomes a feed
 * of timed frames for a StreamCamera, and what isn't such a file goes on to trelm_device. Either
 * way an existing file is waited for first.
 */
#include "capture/live/source.h"

#include "files/formats/ser.h"
#include "platform/trelm/recording.h"
#include "platform/trelm/streamcamera.h"

#include <QFileInfo>
#include <cmath>

static FrameSource PlayedSequence(const QString& path)
{
    return {FrameSource::Kind::Recorded, QFileInfo(path).fileName(), [path](const Progress&) -> FrameFeed {
                constexpr double kDefaultRate = 25; // where the file doesn't tell
                auto reader = std::make_shared<SerReader>(path);
                // Microseconds per frame: a rate of 25 gives 40000, so frame 3 is due at 120000. A
                // rate of zero or less counts as missing.
                const double rate = reader->Header().frameRate, frameTime = 1e6 / (rate > 0 ? rate : kDefaultRate);
                return [reader, frameTime, next = 0](const Progress&) mutable -> std::optional<VideoFrame> {
                    // An empty result ends the sequence. The count starts at 0 in each feed that
                    // is opened, with a reader of its own.
                    if (next == reader->Header().frameCount) return {};
                    const int64_t time = std::llround(next * frameTime);
                    return VideoFrame{reader->ReadFrameForDisplay(next++), time, reader->Header().sensorRatio};
                };
            }};
}

TrelmHandle OpenSource(const QString& id, const Progress& progress)
{
    const QFileInfo file(id);
    if (file.isFile()) AwaitRecording(id, progress);
    if (file.suffix().toLower() != QLatin1String("ser") || !file.isFile()) return trelm_device(id, progress);
    return trelm_device(std::make_shared<StreamCamera>(PlayedSequence(id), progress));
}
