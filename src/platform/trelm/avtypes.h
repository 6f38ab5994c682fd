#pragma once

// What belongs to FFmpeg's libraries, freed by itself.

#include <memory>
#include <new>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

template <auto Free> struct FreeWith {
    void operator()(auto* thing) const { Free(&thing); }
};
using Codec = std::unique_ptr<AVCodecContext, FreeWith<avcodec_free_context>>;
using Picture = std::unique_ptr<AVFrame, FreeWith<av_frame_free>>;
using Packet = std::unique_ptr<AVPacket, FreeWith<av_packet_free>>;

// The libraries give nothing when memory doesn't suffice.
template <class T> T* Made(T* thing)
{
    if (!thing) throw std::bad_alloc();
    return thing;
}

// The library writes to the terminal what fails, also addresses with the passwords in them. All is told in our own
// words.
inline void SilenceLibrary()
{
    av_log_set_level(AV_LOG_QUIET);
}

inline constexpr int64_t kLongestVideo = 1'000'000'000'000'000; // microseconds: any unit of a container can hold it
inline constexpr AVRational kMicroseconds{1, 1'000'000};
