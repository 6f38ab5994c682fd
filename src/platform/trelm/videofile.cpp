#include "platform/trelm/videofile.h"

#include "base/files.h"
#include "platform/trelm/codecreader.h"

#include <QFile>
#include <deque>

namespace {
// Containers only. Play lists and the like would let a file open others, also from the network.
constexpr char kContainers[] = "avi,matroska,webm,mov,mp4,asf,flv,mpeg,mpegts,ogg,mxf,dv";

Container OpenContainer(const QString& path)
{
    CheckIsFile(path);
    SilenceLibrary();
    AVFormatContext* format = CheckAlloc(avformat_alloc_context());
    format->format_whitelist = av_strdup(kContainers);
    format->protocol_whitelist = av_strdup("file");
    const QByteArray url = "file:" + QFile::encodeName(path);
    const int result = avformat_open_input(&format, url.constData(), nullptr, nullptr);
    if (result == AVERROR(EACCES) || result == AVERROR(ENOENT)) throw SystemFailure(AVUNERROR(result), path);
    if (result < 0) throw Failure("ids_novideo", {path});
    return Container(format);
}
} // namespace

class VideoFile::Decoder {
public:
    explicit Decoder(const QString& path);
    std::optional<VideoFrame> Next();
    void Seek(int64_t time, const Progress& progress);

    const QString path;
    CodecReader reader;

private:
    bool SkipTo(int64_t time, const Progress& progress);

    std::deque<CodecReader::Decoded> m_ahead; // decoded while looking for the right one
    const QDateTime m_start;
};

VideoFile::Decoder::Decoder(const QString& path)
    : path(path), reader(OpenContainer(path), path, CodecReader::Kind::File), m_start(reader.Start().toLocalTime())
{
    auto first = reader.Next();
    if (!first) throw Failure("ids_videodamaged", {path});
    m_ahead.push_back(std::move(*first));
}

std::optional<VideoFrame> VideoFile::Decoder::Next()
{
    std::optional<CodecReader::Decoded> decoded;
    if (m_ahead.empty()) {
        decoded = reader.Next();
    } else {
        decoded = std::move(m_ahead.front());
        m_ahead.pop_front();
    }
    if (!decoded) return std::nullopt;
    return VideoFrame{reader.ToImage(*decoded->picture), decoded->time, reader.SensorRatio(), reader.HasText(),
                      m_start.addMSecs(decoded->time / 1000)};
}

// The library seeks to a key frame, but not always to one before the time: then from further back.
void VideoFile::Decoder::Seek(int64_t time, const Progress& progress)
{
    time = std::clamp<int64_t>(time, 0, kMaxDuration);
    for (int64_t back = 0;; back = std::max<int64_t>(back * 4, 1'000'000)) {
        const int64_t from = std::max<int64_t>(time - back, 0);
        m_ahead.clear();
        if ((reader.Jump(from) || from == 0) && SkipTo(time, progress)) return;
        if (from == 0) return;
    }
}

// Decodes up to the frame that is seen at the time. False when the first one comes later already, or there is none.
bool VideoFile::Decoder::SkipTo(int64_t time, const Progress& progress)
{
    while (auto decoded = reader.Next()) {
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
    return m_decoder->reader.Duration();
}

int64_t VideoFile::FrameTime() const
{
    return m_decoder->reader.FrameTime();
}

std::optional<VideoFrame> VideoFile::Next()
{
    return m_decoder->Next();
}

void VideoFile::Seek(int64_t time, const Progress& progress)
{
    m_decoder->Seek(time, progress);
}
