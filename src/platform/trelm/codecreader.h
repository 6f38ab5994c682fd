#pragma once

#include "platform/trelm/avtypes.h"
#include "platform/trelm/imagemaker.h"

#include <QDateTime>
#include <QString>

using Container = std::unique_ptr<AVFormatContext, FreeWith<avformat_close_input>>;

// Decodes the video of an opened container, picture by picture, and skips damaged ones. Throws Failures that name the
// container by its title.
class CodecReader {
public:
    enum class Kind {
        File,
        Stream, // sent live: each picture comes as soon as it can, and errors of the network are its end
    };
    struct Decoded {
        Picture picture;
        int64_t time; // microseconds from the beginning of the video, monotonic
    };

    CodecReader(Container container, const QString& title, Kind kind);

    // Nothing at the end. arrived: called for each packet, since many may bring no whole picture.
    std::optional<Decoded> Next(const std::function<void()>& arrived = {});
    PackedDib ToImage(const AVFrame& picture);

    // Seeks to a frame near this time. False: the container can't seek, or the new position is unknown.
    bool Jump(int64_t time);

    int64_t Duration() const; // microseconds; 0 when unknown
    int64_t FrameTime() const { return m_frameTime; }
    double SensorRatio() const; // sensor pixels across one of the video's; 1 where the container doesn't tell
    bool HasText() const;       // as in RecordOptions
    QDateTime Start() const;    // of the recording; invalid where the container doesn't tell

private:
    QString Tag(const char* name) const; // of the container
    void OpenCodec();
    void ReadFrameTime();
    bool Feed();
    void Distrust(int64_t packet);
    bool IsSound(const AVFrame& picture, int64_t time);
    int64_t TimeOf(const AVFrame& picture);

    const QString m_title;
    const Kind m_kind;
    const Container m_container;
    Codec m_codec;
    AVStream* m_stream = nullptr;
    Packet m_packet{CheckAlloc(av_packet_alloc())};
    std::optional<ImageMaker> m_images;
    int64_t m_frameTime = 0;
    int64_t m_lastTime = -1;
    int64_t m_packets = 0;  // sent to the codec
    int64_t m_damaged = 0;  // the last packet that was damaged, or may have been
    int64_t m_doubtEnd = 0; // pictures before this time depend on a damaged one
};
