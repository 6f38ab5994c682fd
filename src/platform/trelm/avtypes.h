#pragma once

// Smart pointers for FFmpeg's objects.

#include "base/failure.h"

#include <memory>
#include <new>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

template <auto Free> struct FreeWith {
    void operator()(auto* pointer) const { Free(&pointer); }
};
using Codec = std::unique_ptr<AVCodecContext, FreeWith<avcodec_free_context>>;
using Picture = std::unique_ptr<AVFrame, FreeWith<av_frame_free>>;
using Packet = std::unique_ptr<AVPacket, FreeWith<av_packet_free>>;

// The libraries return null when out of memory.
template <class T> T* CheckAlloc(T* pointer)
{
    if (!pointer) throw std::bad_alloc();
    return pointer;
}

// A file that is written. Its buffer belongs to it.
struct FreeMuxer {
    void operator()(AVFormatContext* muxer) const
    {
        if (muxer->pb) av_freep(&muxer->pb->buffer);
        avio_context_free(&muxer->pb);
        avformat_free_context(muxer);
    }
};
using Muxer = std::unique_ptr<AVFormatContext, FreeMuxer>;

// Throws for what the library answers while a video is written.
inline void CheckWritten(int result)
{
    if (result >= 0) return;
    if (result == AVERROR(ENOMEM)) throw std::bad_alloc();
    char text[AV_ERROR_MAX_STRING_SIZE];
    av_strerror(result, text, sizeof(text));
    throw Failure("ids_recordcodec", {QString::fromLocal8Bit(text)});
}

inline Muxer MakeMuxer(const char* container)
{
    AVFormatContext* muxer = nullptr;
    CheckWritten(avformat_alloc_output_context2(&muxer, nullptr, container, nullptr));
    return Muxer(muxer);
}

// The library logs errors to the terminal, including URLs with passwords. We report failures ourselves.
inline void SilenceLibrary()
{
    av_log_set_level(AV_LOG_QUIET);
}

inline constexpr int64_t kMaxDuration = 1'000'000'000'000'000; // microseconds: any unit of a container can hold it
inline constexpr AVRational kMicroseconds{1, 1'000'000};

// What containers call the beginning of a recording. MP4 keeps whole seconds in the second.
inline constexpr const char* kStartTags[]{"date", "creation_time"};
