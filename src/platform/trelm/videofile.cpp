#include "platform/trelm/videofile.h"

#include "base/files.h"
#include "platform/trelm/avtypes.h"

#include <QFile>
#include <cstring>
#include <deque>

extern "C" {
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace {
constexpr int64_t kLongest = 1'000'000'000'000'000; // microseconds: any unit of a container can hold it
constexpr int64_t kMostPixels = int64_t(1) << 27;   // more than 16K videos have: a header that claims more is damaged

// Containers only. Play lists and the like would let a file open others, also from the network.
constexpr char kContainers[] = "avi,matroska,webm,mov,mp4,asf,flv,mpeg,mpegts,ogg,mxf,dv";

struct FreeScaler {
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
using Format = std::unique_ptr<AVFormatContext, FreeWith<avformat_close_input>>;
using Scaler = std::unique_ptr<SwsContext, FreeScaler>;

// How the pixels of a video come into an image: in its own depth.
struct PixelRow {
    AVPixelFormat pixels;
    int bitCount;
};

PixelRow PixelsFor(AVPixelFormat format)
{
    const AVPixFmtDescriptor* video = av_pix_fmt_desc_get(format);
    const bool deep = video && video->comp[0].depth > 8;
    const bool gray = video && video->nb_components == 1 && !(video->flags & AV_PIX_FMT_FLAG_BAYER);
    if (gray) return deep ? PixelRow{AV_PIX_FMT_GRAY16LE, 16} : PixelRow{AV_PIX_FMT_GRAY8, 8};
    return deep ? PixelRow{AV_PIX_FMT_BGR48LE, 48} : PixelRow{AV_PIX_FMT_BGR24, 24};
}

// Makes images of decoded pictures.
class Converter {
public:
    PackedDib Convert(const AVFrame& picture);

private:
    void Prepare(const AVFrame& picture);
    Scaler m_scaler;
    Picture m_output;
    std::array<int, 5> m_shape{}; // of the pictures that the scaler is for
};

void Converter::Prepare(const AVFrame& picture)
{
    const std::array<int, 5> shape{picture.width, picture.height, picture.format, picture.colorspace,
                                   picture.color_range};
    if (m_scaler && shape == m_shape) return;
    const auto format = AVPixelFormat(picture.format);

    m_output.reset(Made(av_frame_alloc()));
    m_output->width = picture.width;
    m_output->height = picture.height;
    m_output->format = PixelsFor(format).pixels;
    if (av_frame_get_buffer(m_output.get(), 0) < 0) throw std::bad_alloc();

    m_scaler.reset(Made(sws_alloc_context()));
    const std::pair<const char*, int64_t> options[] = {
        {"srcw", picture.width},     {"srch", picture.height}, {"src_format", format},
        {"dstw", picture.width},     {"dsth", picture.height}, {"dst_format", m_output->format},
        {"sws_flags", SWS_BILINEAR}, {"threads", 0}, // as many as suit the machine
    };
    for (const auto& [name, value] : options)
        av_opt_set_int(m_scaler.get(), name, value, 0);
    // Large videos that don't say what their colours mean follow television.
    int colors = picture.colorspace;
    if (colors == AVCOL_SPC_UNSPECIFIED) colors = picture.height >= 720 ? SWS_CS_ITU709 : SWS_CS_DEFAULT;
    const QByteArray name = av_get_pix_fmt_name(format);
    const bool fullRange = picture.color_range == AVCOL_RANGE_JPEG || name.startsWith("yuvj");
    sws_setColorspaceDetails(m_scaler.get(), sws_getCoefficients(colors), fullRange,
                             sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, 1 << 16, 1 << 16);
    if (sws_init_context(m_scaler.get(), nullptr, nullptr) < 0) throw Failure("ids_videodamaged");
    m_shape = shape;
}

PackedDib Converter::Convert(const AVFrame& picture)
{
    PackedDib image(picture.width, picture.height, PixelsFor(AVPixelFormat(picture.format)).bitCount);
    Prepare(picture);
    // Through rows of the library's own: it may write a little more than the width.
    if (sws_scale_frame(m_scaler.get(), m_output.get(), &picture) < 0) throw Failure("ids_videodamaged");
    uint8_t* bits = image.EditBits();
    const int64_t stride = image.Stride();
    const size_t bytes = size_t(int64_t(picture.width) * std::max(8, image.BitCount()) / 8);
    for (int y = 0; y < picture.height; ++y)
        std::memcpy(bits + (picture.height - 1 - y) * stride, m_output->data[0] + int64_t(y) * m_output->linesize[0],
                    bytes);
    return image;
}
} // namespace

class VideoFile::Decoder {
public:
    explicit Decoder(const QString& path);
    std::optional<VideoFrame> Next();
    void Seek(int64_t time, const Progress& progress);

    const QString path;
    int64_t duration = 0;
    int64_t frameTime = 0;

private:
    struct Decoded {
        Picture picture;
        int64_t time;
    };
    void Open();
    void OpenCodec();
    void ReadTimes();
    std::optional<Decoded> Decode();
    bool Feed();
    int64_t TimeOf(const AVFrame& picture);
    bool Jump(int64_t time);
    bool SkipTo(int64_t time, const Progress& progress);

    Format m_format;
    Codec m_codec;
    AVStream* m_stream = nullptr;
    Packet m_packet{Made(av_packet_alloc())};
    std::deque<Decoded> m_ahead; // decoded while looking for the right one
    int64_t m_lastTime = -1;
    Converter m_converter;
};

VideoFile::Decoder::Decoder(const QString& path) : path(path)
{
    av_log_set_level(AV_LOG_QUIET); // damaged files are told of in our own words
    Open();
    OpenCodec();
    ReadTimes();
    auto first = Decode();
    if (!first) throw Failure("ids_videodamaged", {path});
    m_ahead.push_back(std::move(*first));
}

void VideoFile::Decoder::Open()
{
    AVFormatContext* format = Made(avformat_alloc_context());
    format->format_whitelist = av_strdup(kContainers);
    format->protocol_whitelist = av_strdup("file");
    const QByteArray url = "file:" + QFile::encodeName(path);
    const int result = avformat_open_input(&format, url.constData(), nullptr, nullptr);
    if (result == AVERROR(EACCES) || result == AVERROR(ENOENT)) throw SystemFailure(AVUNERROR(result), path);
    if (result < 0) throw Failure("ids_novideo", {path});
    m_format.reset(format);
    if (avformat_find_stream_info(format, nullptr) < 0) throw Failure("ids_videodamaged", {path});
}

void VideoFile::Decoder::OpenCodec()
{
    const AVCodec* decoder = nullptr;
    const int index = av_find_best_stream(m_format.get(), AVMEDIA_TYPE_VIDEO, -1, -1, &decoder, 0);
    if (index == AVERROR_DECODER_NOT_FOUND) throw Failure("ids_videocodec", {path});
    if (index < 0) throw Failure("ids_novideo", {path});
    m_stream = m_format->streams[index];
    for (unsigned i = 0; i < m_format->nb_streams; ++i)
        if (int(i) != index) m_format->streams[i]->discard = AVDISCARD_ALL; // sound

    m_codec.reset(Made(avcodec_alloc_context3(decoder)));
    m_codec->max_pixels = kMostPixels;
    m_codec->thread_count = 0; // as many as suit the machine
    m_codec->pkt_timebase = m_stream->time_base;
    if (avcodec_parameters_to_context(m_codec.get(), m_stream->codecpar) < 0 ||
        avcodec_open2(m_codec.get(), decoder, nullptr) < 0)
        throw Failure("ids_videodamaged", {path});
}

void VideoFile::Decoder::ReadTimes()
{
    constexpr int64_t kUsual = 40'000, kSlowest = 3'600'000'000;
    const AVRational rate = av_guess_frame_rate(m_format.get(), m_stream, nullptr);
    const bool known = rate.num > 0 && rate.den > 0;
    frameTime = known ? std::clamp<int64_t>(av_rescale(kMicroseconds.den, rate.den, rate.num), 1, kSlowest) : kUsual;
    const bool own = m_stream->duration > 0; // else that of the whole file, which may be unknown: negative
    duration = own ? av_rescale_q(m_stream->duration, m_stream->time_base, kMicroseconds) : m_format->duration;
    duration = std::max<int64_t>(duration, 0);
}

// Hands the codec the next piece of the file. False when there is none left.
bool VideoFile::Decoder::Feed()
{
    for (;;) {
        const int result = av_read_frame(m_format.get(), m_packet.get());
        if (result == AVERROR(EIO)) throw SystemFailure(EIO, path);
        if (result < 0) return avcodec_send_packet(m_codec.get(), nullptr) >= 0; // the codec still holds some frames
        const bool ours = m_packet->stream_index == m_stream->index;
        if (ours) avcodec_send_packet(m_codec.get(), m_packet.get()); // a damaged piece is left out
        av_packet_unref(m_packet.get());
        if (ours) return true;
    }
}

std::optional<VideoFile::Decoder::Decoded> VideoFile::Decoder::Decode()
{
    Picture picture(Made(av_frame_alloc()));
    for (;;) {
        const int result = avcodec_receive_frame(m_codec.get(), picture.get());
        if (result == AVERROR(ENOMEM)) throw std::bad_alloc();
        if (result == AVERROR_EOF) return std::nullopt;
        if (result >= 0) {
            const int64_t time = TimeOf(*picture);
            return Decoded{std::move(picture), time};
        }
        if (!Feed()) return std::nullopt;
    }
}

// Times of damaged files may go backwards or be missing; ours always go on.
int64_t VideoFile::Decoder::TimeOf(const AVFrame& picture)
{
    const int64_t start = m_stream->start_time == AV_NOPTS_VALUE ? 0 : m_stream->start_time;
    const int64_t stamp = picture.best_effort_timestamp;
    const int64_t next = m_lastTime < 0 ? 0 : m_lastTime + frameTime;
    int64_t time =
        stamp == AV_NOPTS_VALUE ? next : av_rescale_q(av_sat_sub64(stamp, start), m_stream->time_base, kMicroseconds);
    if (time <= m_lastTime || time > kLongest) time = next;
    return m_lastTime = time;
}

std::optional<VideoFrame> VideoFile::Decoder::Next()
{
    std::optional<Decoded> decoded;
    if (m_ahead.empty()) {
        decoded = Decode();
    } else {
        decoded = std::move(m_ahead.front());
        m_ahead.pop_front();
    }
    if (!decoded) return std::nullopt;
    return VideoFrame{ForFile(path, [&] { return m_converter.Convert(*decoded->picture); }), decoded->time};
}

// The library jumps to a frame that needs no other, but not always to one before the time: then from further back.
void VideoFile::Decoder::Seek(int64_t time, const Progress& progress)
{
    time = std::clamp<int64_t>(time, 0, kLongest);
    for (int64_t back = 0;; back = std::max<int64_t>(back * 4, 1'000'000)) {
        const int64_t from = std::max<int64_t>(time - back, 0);
        if ((Jump(from) || from == 0) && SkipTo(time, progress)) return;
        if (from == 0) return;
    }
}

bool VideoFile::Decoder::Jump(int64_t time)
{
    const int64_t start = m_stream->start_time == AV_NOPTS_VALUE ? 0 : m_stream->start_time;
    const int64_t stamp = av_sat_add64(start, av_rescale_q(time, kMicroseconds, m_stream->time_base));
    // Containers without a table are searched, which misses their very beginning.
    const bool rewind = time == 0 && m_format->iformat->flags & AVFMT_TS_DISCONT;
    const int flags = rewind ? AVSEEK_FLAG_BYTE : AVSEEK_FLAG_BACKWARD;
    const bool done = av_seek_frame(m_format.get(), m_stream->index, rewind ? 0 : stamp, flags) >= 0;
    avcodec_flush_buffers(m_codec.get());
    m_ahead.clear();
    m_lastTime = -1;
    return done;
}

// Decodes up to the frame that is seen at the time. False when the first one comes later already, or there is none.
bool VideoFile::Decoder::SkipTo(int64_t time, const Progress& progress)
{
    while (auto decoded = Decode()) {
        progress.ThrowIfCancelled();
        const bool later = decoded->time > time;
        if (!later) m_ahead.clear();
        m_ahead.push_back(std::move(*decoded));
        if (later) return m_ahead.size() > 1;
    }
    return !m_ahead.empty();
}

VideoFile::VideoFile(const QString& path) : m_decoder(std::make_unique<Decoder>(path)) {}
VideoFile::~VideoFile() = default;

const QString& VideoFile::Path() const
{
    return m_decoder->path;
}

int64_t VideoFile::Duration() const
{
    return m_decoder->duration;
}

int64_t VideoFile::FrameTime() const
{
    return m_decoder->frameTime;
}

std::optional<VideoFrame> VideoFile::Next()
{
    return m_decoder->Next();
}

void VideoFile::Seek(int64_t time, const Progress& progress)
{
    m_decoder->Seek(time, progress);
}
