#include "platform/trelm/videowriter.h"

#include "base/bytes.h"
#include "base/recordingcomment.h"
#include "platform/trelm/avtypes.h"
#include "platform/trelm/mp4index.h"
#include "platform/trelm/yuv.h"

extern "C" {
#include <libavutil/opt.h>
}

namespace {
constexpr int kBuffer = 1 << 16;
constexpr int64_t kTrailerBytes = 1 << 18, kTrailerBytesPerFrame = 64; // more than it takes to complete a file
constexpr AVRational kVideoTicks{1, 90'000};

struct VideoKind {
    const char* container;
    const char* muxerOptions;
    const char* codec;
    const char* options; // of the codec
    int quality;         // 0: the options say it; else 1 is the best
    AVPixelFormat pixels;
    AVColorRange range;
    bool isMp4;            // which has the time of each frame; AVI knows one rate for all
    double rateFactor = 0; // of the codecs that keep a constant quality by it; less is better
};
// MP4 in fragments of a second, each playable once it is written: a program that is killed loses only the last. What
// ends well becomes a plain file.
constexpr const char* kFragments = "movflags=empty_moov+default_base_moof+frag_keyframe:frag_duration=1000000";
constexpr VideoKind kMp4{"mp4", kFragments,         "libx264",        "preset=superfast",
                         0,     AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, true};
constexpr VideoKind kAvi{"avi", "", "mjpeg", "", 3, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG, false};
constexpr VideoKind kPlainAvi{"avi", "flipped_raw_rgb=1", "rawvideo", "", 0, AV_PIX_FMT_BGR24, AVCOL_RANGE_UNSPECIFIED,
                              false};

// The codec's scale, 1 to 31, for a quality in percent as other programs mean it.
int ScaleOfQuality(int percent)
{
    const double coarseness = percent < 50 ? 50.0 / percent : 2 - percent / 50.0;
    return std::clamp(int(std::lround(14 * coarseness)), 1, 31);
}

double FrameRateOf(const RecordParams& params)
{
    return params.frameRate > 0 ? std::max(params.frameRate, 0.01) : 25;
}

class CodecWriter : public VideoWriter {
public:
    CodecWriter(RecordFile& file, const CameraFrame& first, const RecordParams& params, VideoKind kind);
    void Write(const CameraFrame& frame) override;
    void Flush() override;
    void Finish() override;
    int Frames() const override { return m_written; }

private:
    void OpenFormat();
    void OpenCodec(const PackedDib& image, double frameRate, bool atOnce);
    AVFrame* FreePicture();
    void WritePackets();
    void WriteAviRate();
    void Check(int result);
    int Guard(const std::function<void()>& access);

    RecordFile& m_file;
    const VideoKind m_kind;
    const bool m_rateIsKnown;
    const uint64_t m_firstStamp;
    std::optional<Failure> m_failure; // of the file, while the library was writing
    Muxer m_format;
    std::optional<Mp4Index> m_index;
    Codec m_codec;
    Packet m_packet{CheckAlloc(av_packet_alloc())};
    std::vector<Picture> m_pictures; // the codec works on several at once
    int m_sent = 0, m_written = 0;   // frames: some are still with the codec
    int64_t m_time = -1;             // of the last frame given, in microseconds
    int64_t m_heldBytes = 0;         // at most: the fragment that the muxer has not written yet
    int64_t m_packetTime = 0;        // of the last one written, in ticks of the stream
};

CodecWriter::CodecWriter(RecordFile& file, const CameraFrame& first, const RecordParams& params, VideoKind kind)
    : m_file(file), m_kind(kind), m_rateIsKnown(kind.isMp4 || params.constantRate), m_firstStamp(first.timestamp)
{
    SilenceLibrary();
    OpenFormat();
    OpenCodec(first.image, FrameRateOf(params), params.constantRate);
    if (const QString comment = RecordingComment(params.options.sensorRatio, params.options.hasText);
        !comment.isEmpty())
        Check(av_dict_set(&m_format->metadata, "comment", comment.toUtf8().constData(), 0));
    if (!params.constantRate) { // else the video has another pace than its frames had
        const QByteArray start = params.start.toUTC().toString(Qt::ISODateWithMs).toLatin1();
        for (const char* tag : kStartTags)
            Check(av_dict_set(&m_format->metadata, tag, start.constData(), 0));
    }
    m_file.Reserve(kTrailerBytes);
    Check(av_set_options_string(m_format->priv_data, m_kind.muxerOptions, "=", ":"));
    Check(avformat_write_header(m_format.get(), nullptr));
    avio_flush(m_format->pb);
    Check(m_format->pb->error);
    if (m_kind.isMp4) m_index.emplace(m_file, *m_format);
    m_packetTime = -av_rescale_q(1, av_inv_q(m_codec->framerate), m_format->streams[0]->time_base);
}

// The library writes through our file, so that space is preallocated and errors keep their reason.
void CodecWriter::OpenFormat()
{
    m_format = MakeMuxer(m_kind.container);
    const auto write = [](void* self, auto* bytes, int count) { // const since FFmpeg 7
        auto* writer = static_cast<CodecWriter*>(self);
        const int error = writer->Guard([&] { writer->m_file.Write({bytes, size_t(count)}); });
        return error ? error : count;
    };
    const auto seek = [](void* self, int64_t position, int whence) -> int64_t {
        RecordFile& file = static_cast<CodecWriter*>(self)->m_file;
        if (whence == AVSEEK_SIZE) return file.Size();
        if (whence != SEEK_SET) return AVERROR(EINVAL);
        file.Seek(position);
        return position;
    };
    auto* buffer = static_cast<uint8_t*>(CheckAlloc(av_malloc(kBuffer)));
    m_format->pb = CheckAlloc(avio_alloc_context(buffer, kBuffer, 1, this, nullptr, write, seek));
}

// atOnce: no frame waits for others, since the next one of a time-lapse may come in an hour.
void CodecWriter::OpenCodec(const PackedDib& image, double frameRate, bool atOnce)
{
    const AVCodec* encoder = avcodec_find_encoder_by_name(m_kind.codec);
    if (!encoder) throw Failure("ids_recordcodec", {QLatin1String(m_kind.codec)});
    m_codec.reset(CheckAlloc(avcodec_alloc_context3(encoder)));
    AVCodecContext* codec = m_codec.get();
    const int whole = m_kind.pixels == AV_PIX_FMT_BGR24 ? ~0 : ~1; // YUV 4:2:0 needs even sizes
    codec->width = image.Width() & whole;
    codec->height = image.Height() & whole;
    codec->pix_fmt = m_kind.pixels;
    codec->color_range = m_kind.range;
    codec->colorspace = AVCOL_SPC_SMPTE170M;
    codec->framerate = av_d2q(frameRate, 1000);
    codec->time_base = m_kind.isMp4 ? kMicroseconds : av_inv_q(codec->framerate);
    codec->max_b_frames = 0; // packets come in the order of the frames, so a file may end after any
    codec->gop_size = 60;
    codec->thread_count = atOnce ? 1 : 0; // 0: automatic, where each thread holds a frame
    if (m_kind.quality) {
        codec->flags |= AV_CODEC_FLAG_QSCALE;
        codec->global_quality = m_kind.quality * FF_QP2LAMBDA;
        codec->qmin = 1;
    }
    if (m_format->oformat->flags & AVFMT_GLOBALHEADER) codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    Check(av_set_options_string(codec->priv_data, m_kind.options, "=", ":"));
    if (m_kind.rateFactor > 0) Check(av_opt_set_double(codec->priv_data, "crf", m_kind.rateFactor, 0));
    Check(avcodec_open2(codec, encoder, nullptr));

    AVStream* stream = CheckAlloc(avformat_new_stream(m_format.get(), nullptr));
    Check(avcodec_parameters_from_context(stream->codecpar, codec));
    stream->time_base = m_kind.isMp4 ? kVideoTicks : codec->time_base;
    stream->avg_frame_rate = codec->framerate;
}

AVFrame* CodecWriter::FreePicture()
{
    for (const Picture& picture : m_pictures)
        if (av_frame_is_writable(picture.get())) return picture.get();
    Picture picture(CheckAlloc(av_frame_alloc()));
    picture->format = m_codec->pix_fmt;
    picture->width = m_codec->width;
    picture->height = m_codec->height;
    picture->color_range = m_codec->color_range;
    picture->colorspace = m_codec->colorspace;
    picture->quality = m_codec->global_quality;
    Check(av_frame_get_buffer(picture.get(), 0));
    return m_pictures.emplace_back(std::move(picture)).get();
}

void CodecWriter::Write(const CameraFrame& frame)
{
    AVFrame* picture = FreePicture();
    if (m_kind.pixels == AV_PIX_FMT_BGR24)
        ConvertToBgr(frame.image, picture->data[0], picture->linesize[0]);
    else
        ConvertToYuv(frame.image, {picture->data[0], picture->data[1], picture->data[2], picture->linesize[0],
                                   picture->linesize[1], m_kind.range == AVCOL_RANGE_JPEG});
    m_time = std::max(int64_t(frame.timestamp - m_firstStamp), m_time + 1);
    picture->pts = m_kind.isMp4 ? m_time : m_sent;
    ++m_sent;
    Check(avcodec_send_frame(m_codec.get(), picture));
    WritePackets();
}

void CodecWriter::Flush()
{
    Check(avcodec_send_frame(m_codec.get(), nullptr));
    WritePackets();
}

void CodecWriter::WritePackets()
{
    for (;;) {
        const int result = avcodec_receive_packet(m_codec.get(), m_packet.get());
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return;
        Check(result);
        av_packet_rescale_ts(m_packet.get(), m_codec->time_base, m_format->streams[0]->time_base);
        m_packet->duration = m_packet->dts - std::exchange(m_packetTime, m_packet->dts); // the last one needs it
        const int64_t sizeBefore = m_file.Size(), packetBytes = m_packet->size;
        m_file.Reserve(m_heldBytes + packetBytes + kBuffer + kTrailerBytes + kTrailerBytesPerFrame * m_written);
        Check(av_write_frame(m_format.get(), m_packet.get()));
        avio_flush(m_format->pb);
        Check(m_format->pb->error);
        if (m_index) m_index->Add(*m_packet);
        m_heldBytes = (m_file.Size() == sizeBefore ? m_heldBytes : 0) + packetBytes;
        ++m_written;
    }
}

void CodecWriter::Finish()
{
    Check(av_write_trailer(m_format.get()));
    avio_flush(m_format->pb);
    Check(m_format->pb->error);
    if (m_index) m_index->Finish();
    if (!m_rateIsKnown && m_sent > 1) WriteAviRate();
}

// The rate stands at the beginning of the file, but only now it is known what the camera has made of it.
void CodecWriter::WriteAviRate()
{
    constexpr int64_t kFrameTimeAt = 32, kRateAt = 128;
    const auto spacing = uint32_t(std::clamp<int64_t>(m_time / (m_sent - 1), 1, UINT32_MAX));
    const auto put = [this](int64_t position, std::initializer_list<uint32_t> numbers) {
        ByteWriter bytes;
        for (const uint32_t number : numbers)
            bytes.Write(number);
        m_file.Seek(position);
        m_file.Write({reinterpret_cast<const uint8_t*>(bytes.Bytes().data()), bytes.Size()});
    };
    put(kFrameTimeAt, {spacing});
    put(kRateAt, {spacing, uint32_t(kMicroseconds.den)});
}

void CodecWriter::Check(int result)
{
    if (result < 0 && m_failure) throw *std::exchange(m_failure, {});
    CheckWritten(result);
}

int CodecWriter::Guard(const std::function<void()>& access)
{
    try {
        access();
        return 0;
    } catch (const Failure& failure) {
        m_failure = failure;
        return AVERROR(EIO);
    } catch (...) { // nothing may pass through the library
        m_failure = Failure("ids_errgeneric");
        return AVERROR(EIO);
    }
}
} // namespace

std::unique_ptr<VideoWriter> MakeMp4Writer(RecordFile& file, const CameraFrame& first, const RecordParams& params)
{
    constexpr double kDefaultFactor = 20, kHalving = 6; // so much more of the factor halves the bitrate
    VideoKind kind = kMp4;
    kind.rateFactor = kDefaultFactor - kHalving * std::log2(params.options.mp4.bitrate / 100.0);
    if (params.options.mp4.codec == Mp4Codec::H265) {
        kind.codec = "libx265";
        kind.options = "preset=ultrafast:x265-params=log-level=none";
    }
    return std::make_unique<CodecWriter>(file, first, params, kind);
}

std::unique_ptr<VideoWriter> MakeAviWriter(RecordFile& file, const CameraFrame& first, const RecordParams& params)
{
    constexpr double kDiskRate = 100e6; // bytes a second that most disks can take
    const double plainRate = 3.0 * first.image.Width() * first.image.Height() * FrameRateOf(params);
    std::optional<int> quality = params.quality;
    if (!quality && params.options.isForData) quality = plainRate <= kDiskRate ? 0 : 100;
    VideoKind kind = quality == 0 ? kPlainAvi : kAvi;
    if (quality > 0) kind.quality = ScaleOfQuality(*quality);
    return std::make_unique<CodecWriter>(file, first, params, kind);
}
