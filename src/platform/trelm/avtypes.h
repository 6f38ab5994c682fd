#pragma once

// Smart pointers for FFmpeg's objects.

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

// The library logs errors to the terminal, including URLs with passwords. We report failures ourselves.
inline void SilenceLibrary()
{
    av_log_set_level(AV_LOG_QUIET);
}

inline constexpr int64_t kMaxDuration = 1'000'000'000'000'000; // microseconds: any unit of a container can hold it
inline constexpr AVRational kMicroseconds{1, 1'000'000};
