#pragma once

// What FFmpeg 7 does by other names than FFmpeg 5.

#include "platform/trelm/avtypes.h"

#include <span>

#if LIBAVCODEC_VERSION_MAJOR < 61 // that of FFmpeg 7

// The codec gives the number of each packet back with its picture.
inline void SetNumber(int64_t number, AVPacket&, AVCodecContext& codec)
{
    codec.reordered_opaque = number;
}
inline int64_t NumberOf(const AVFrame& picture)
{
    return picture.reordered_opaque;
}
inline bool IsKeyFrame(const AVFrame& picture)
{
    return picture.key_frame;
}
inline std::span<const uint8_t> SideData(const AVStream& stream, AVPacketSideDataType type)
{
    size_t bytes = 0;
    const uint8_t* data = av_stream_get_side_data(&stream, type, &bytes);
    return {data, bytes};
}

#else

inline void SetNumber(int64_t number, AVPacket& packet, AVCodecContext& codec)
{
    codec.flags |= AV_CODEC_FLAG_COPY_OPAQUE;
    packet.opaque = reinterpret_cast<void*>(number);
}
inline int64_t NumberOf(const AVFrame& picture)
{
    return reinterpret_cast<int64_t>(picture.opaque);
}
inline bool IsKeyFrame(const AVFrame& picture)
{
    return picture.flags & AV_FRAME_FLAG_KEY;
}
inline std::span<const uint8_t> SideData(const AVStream& stream, AVPacketSideDataType type)
{
    const AVCodecParameters& codec = *stream.codecpar;
    const AVPacketSideData* data = av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, type);
    return data ? std::span<const uint8_t>(data->data, data->size) : std::span<const uint8_t>();
}

#endif
