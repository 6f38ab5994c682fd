#include "platform/trelm/codecreader.h"

#include "base/files.h"
#include "base/recordingcomment.h"
#include "platform/trelm/avversions.h"

#include <cstring>

namespace {
constexpr int64_t kMaxPixels = int64_t(1) << 27; // more than 16K videos have: a header that claims more is damaged

// How the pictures have to be turned to stand upright, as EXIF counts it: phones note in the file how they were held.
int OrientationOf(const AVStream& stream)
{
    const std::span mark = SideData(stream, AV_PKT_DATA_DISPLAYMATRIX);
    std::array<int32_t, 9> matrix{};
    if (mark.size() < sizeof(matrix)) return 1;
    std::memcpy(matrix.data(), mark.data(), sizeof(matrix));
    // Where a step to the right and one down in the stored picture lead, each to the right and down.
    const int64_t rightRight = matrix[0], rightDown = matrix[1], downRight = matrix[3], downDown = matrix[4];
    if (std::abs(rightRight) + std::abs(downDown) >= std::abs(rightDown) + std::abs(downRight)) {
        if (rightRight >= 0) return downDown >= 0 ? 1 : 4;
        return downDown >= 0 ? 2 : 3;
    }
    if (rightDown >= 0) return downRight >= 0 ? 5 : 6;
    return downRight >= 0 ? 8 : 7;
}
} // namespace

CodecReader::CodecReader(Container container, const QString& title, Kind kind)
    : m_title(title), m_kind(kind), m_container(std::move(container))
{
    if (avformat_find_stream_info(m_container.get(), nullptr) < 0) throw Failure("ids_videodamaged", {title});
    OpenCodec();
    ReadFrameTime();
    const AVRational aspect = av_guess_sample_aspect_ratio(m_container.get(), m_stream, nullptr);
    m_images.emplace(OrientationOf(*m_stream), av_q2d(aspect));
}

void CodecReader::OpenCodec()
{
    const AVCodec* decoder = nullptr;
    const int index = av_find_best_stream(m_container.get(), AVMEDIA_TYPE_VIDEO, -1, -1, &decoder, 0);
    if (index == AVERROR_DECODER_NOT_FOUND) throw Failure("ids_videocodec", {m_title});
    if (index < 0) throw Failure("ids_novideo", {m_title});
    m_stream = m_container->streams[index];
    for (unsigned i = 0; i < m_container->nb_streams; ++i)
        if (int(i) != index) m_container->streams[i]->discard = AVDISCARD_ALL; // sound

    m_codec.reset(CheckAlloc(avcodec_alloc_context3(decoder)));
    m_codec->max_pixels = kMaxPixels;
    m_codec->thread_count = 0; // automatic
    if (m_kind == Kind::Stream) m_codec->thread_type = FF_THREAD_SLICE;
    m_codec->pkt_timebase = m_stream->time_base;
    // Where each picture stands alone, decoders fill what is damaged with the one before, and don't tell.
    const AVCodecDescriptor* about = avcodec_descriptor_get(decoder->id);
    if (about && about->props & AV_CODEC_PROP_INTRA_ONLY) m_codec->err_recognition |= AV_EF_EXPLODE;
    if (avcodec_parameters_to_context(m_codec.get(), m_stream->codecpar) < 0 ||
        avcodec_open2(m_codec.get(), decoder, nullptr) < 0)
        throw Failure("ids_videodamaged", {m_title});
}

void CodecReader::ReadFrameTime()
{
    constexpr int64_t kUsual = 40'000, kSlowest = 3'600'000'000;
    const AVRational rate = av_guess_frame_rate(m_container.get(), m_stream, nullptr);
    const bool known = rate.num > 0 && rate.den > 0;
    m_frameTime = known ? std::clamp<int64_t>(av_rescale(kMicroseconds.den, rate.den, rate.num), 1, kSlowest) : kUsual;
}

int64_t CodecReader::Duration() const
{
    const bool own = m_stream->duration > 0; // else that of the whole file, which may be unknown: negative
    const int64_t duration =
        own ? av_rescale_q(m_stream->duration, m_stream->time_base, kMicroseconds) : m_container->duration;
    return std::max<int64_t>(duration, 0);
}

QString CodecReader::Tag(const char* name) const
{
    const AVDictionaryEntry* tag = av_dict_get(m_container->metadata, name, nullptr, 0);
    return tag ? QString::fromUtf8(tag->value) : QString();
}

double CodecReader::SensorRatio() const
{
    return ReadSensorRatioComment(Tag("comment"));
}

bool CodecReader::HasText() const
{
    return ReadTextComment(Tag("comment"));
}

QDateTime CodecReader::Start() const
{
    for (const char* name : kStartTags)
        if (const QString text = Tag(name); text.contains(u'T')) // else it is only a day or a year
            if (const QDateTime start = QDateTime::fromString(text, Qt::ISODateWithMs); start.isValid()) return start;
    return {};
}

// Sends the codec the next packet. False when there is none left.
bool CodecReader::Feed()
{
    for (;;) {
        const int result = av_read_frame(m_container.get(), m_packet.get());
        if (result == AVERROR(EIO) && m_kind == Kind::File) throw SystemFailure(EIO, m_title);
        if (result < 0) return avcodec_send_packet(m_codec.get(), nullptr) >= 0; // the codec still holds some frames
        const bool ours = m_packet->stream_index == m_stream->index;
        if (ours) {
            SetNumber(++m_packets, *m_packet, *m_codec);
            if (avcodec_send_packet(m_codec.get(), m_packet.get()) < 0) Distrust(m_packets);
        }
        av_packet_unref(m_packet.get());
        if (ours) return true;
    }
}

std::optional<CodecReader::Decoded> CodecReader::Next(const std::function<void()>& arrived)
{
    Picture picture(CheckAlloc(av_frame_alloc()));
    for (;;) {
        const int result = avcodec_receive_frame(m_codec.get(), picture.get());
        if (result == AVERROR(ENOMEM)) throw std::bad_alloc();
        if (result == AVERROR_EOF) return std::nullopt;
        if (result >= 0) {
            const int64_t time = TimeOf(*picture);
            if (IsSound(*picture, time)) return Decoded{std::move(picture), time};
            continue;
        }
        if (result != AVERROR(EAGAIN)) Distrust(m_packets);
        if (!Feed()) return std::nullopt;
        if (arrived) arrived();
    }
}

// What follows a damaged picture is made from it, up to the next that stands alone. Some videos have none of these, but
// renew themselves bit by bit.
void CodecReader::Distrust(int64_t packet)
{
    constexpr int64_t kRenewal = 12'000'000;
    if (m_codec->codec_descriptor->props & AV_CODEC_PROP_INTRA_ONLY) return;
    m_damaged = packet;
    m_doubtEnd = m_lastTime + kRenewal;
}

// The codec tells of a missing picture while it still holds earlier ones: these don't end the doubt.
bool CodecReader::IsSound(const AVFrame& picture, int64_t time)
{
    const bool isDamaged = picture.decode_error_flags || picture.flags & AV_FRAME_FLAG_CORRUPT;
    const bool standsAlone = IsKeyFrame(picture) || picture.pict_type == AV_PICTURE_TYPE_I;
    if (isDamaged)
        Distrust(NumberOf(picture));
    else if (standsAlone && NumberOf(picture) > m_damaged)
        m_doubtEnd = 0;
    return !isDamaged && time >= m_doubtEnd;
}

PackedDib CodecReader::ToImage(const AVFrame& picture)
{
    return ForFile(m_title, [&] { return m_images->Make(picture); });
}

// Times of damaged files may go backwards or be missing; ours always go on.
int64_t CodecReader::TimeOf(const AVFrame& picture)
{
    const int64_t start = m_stream->start_time == AV_NOPTS_VALUE ? 0 : m_stream->start_time;
    const int64_t stamp = picture.best_effort_timestamp;
    const int64_t next = m_lastTime < 0 ? 0 : m_lastTime + m_frameTime;
    int64_t time =
        stamp == AV_NOPTS_VALUE ? next : av_rescale_q(av_sat_sub64(stamp, start), m_stream->time_base, kMicroseconds);
    if (time <= m_lastTime || time > kMaxDuration) time = next;
    return m_lastTime = time;
}

bool CodecReader::Jump(int64_t time)
{
    const int64_t start = m_stream->start_time == AV_NOPTS_VALUE ? 0 : m_stream->start_time;
    const int64_t stamp = av_sat_add64(start, av_rescale_q(time, kMicroseconds, m_stream->time_base));
    // Containers without an index are searched, which misses their very beginning.
    const bool rewind = time == 0 && m_container->iformat->flags & AVFMT_TS_DISCONT;
    const int flags = rewind ? AVSEEK_FLAG_BYTE : AVSEEK_FLAG_BACKWARD;
    const bool done = av_seek_frame(m_container.get(), m_stream->index, rewind ? 0 : stamp, flags) >= 0;
    avcodec_flush_buffers(m_codec.get());
    m_lastTime = -1;
    m_doubtEnd = 0;
    return done;
}
