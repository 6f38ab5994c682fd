/*
 * Reads the video of a network server through FFmpeg and hands it on as a live source. Nothing is
 * opened until the function inside the FrameSource is called: it makes a ServerVideo, which looks
 * up the host, connects and gives the container to a CodecReader; each later call of Next yields
 * one picture. These steps share m_deadline, which is set anew before each wait, polled by
 * FFmpeg's interrupt callback and read by Throw to tell why a wait ended.
 */
#include "platform/trelm/networkstream.h"

#include "platform/trelm/codecreader.h"
#include "platform/trelm/streamaddress.h"

#include <future>
#include <netdb.h>

namespace {
using Clock = std::chrono::steady_clock;

// The timeout for a server's answer. The library polls it while it waits.
struct Deadline {
    const std::chrono::milliseconds timeout;
    Clock::time_point end{};
    const Progress* progress = nullptr; // of the work that waits

    // Keeps only a pointer to the Progress, so Next has to begin anew with the one that it is
    // given.
    void Begin(const Progress& work)
    {
        progress = &work;
        end = Clock::now() + timeout;
    }
    // A cancelled job counts as expired too, so that one test ends either wait.
    bool HasExpired() const { return (progress && progress->IsCancelled()) || Clock::now() > end; }
};

struct Protocol {
    const char* container;
    const char* allowed; // protocols that it may use, so that no answer of a server leads to files
    std::initializer_list<std::pair<const char*, const char*>> options;
    bool hasTimes; // else each picture is as old as its arrival
};
const Protocol kRtsp{"rtsp", "tcp,tls,rtp,udp", {{"rtsp_flags", "prefer_tcp"}, {"allowed_media_types", "video"}}, true};
const Protocol kHttp{"mpjpeg", "http,https,tcp,tls", {}, false};

class ServerVideo {
public:
    ServerVideo(const QUrl& address, std::chrono::milliseconds timeout, const Progress& progress);
    ~ServerVideo();
    std::optional<VideoFrame> Next(const Progress& progress);

private:
    void FindHost(const QUrl& address);
    Container Connect(const QUrl& address);
    [[noreturn]] void Throw(int error) const;

    const QString m_title;
    const Protocol& m_protocol;
    // Declared before m_reader, so that it is still there when the reader closes the container,
    // whose interrupt callback points to it.
    Deadline m_deadline;
    std::optional<CodecReader> m_reader;
    const Clock::time_point m_start = Clock::now();
    bool m_hasSent = false;
};

ServerVideo::ServerVideo(const QUrl& address, std::chrono::milliseconds timeout, const Progress& progress)
    : m_title(PublicAddress(address)),
      m_protocol(address.scheme().startsWith(QLatin1String("http")) ? kHttp : kRtsp), m_deadline{timeout}
{
    SilenceLibrary();
    m_deadline.Begin(progress);
    FindHost(address);
    try {
        m_reader.emplace(Connect(address), m_title, CodecReader::Kind::Stream);
    } catch (const Failure&) {
        if (m_deadline.HasExpired()) Throw(AVERROR_EXIT); // that is why
        throw;
    }
}

ServerVideo::~ServerVideo()
{
    // The reader is destroyed after this body, and closing may wait for the server once more. The
    // last Progress may be gone by then, so only this short time counts.
    constexpr std::chrono::milliseconds kCloseTimeout(200);
    m_deadline.progress = nullptr;
    m_deadline.end = Clock::now() + kCloseTimeout;
}

// The library would wait for the answer however long it takes, so it is looked up beforehand.
void ServerVideo::FindHost(const QUrl& address)
{
    // The thread can't be interrupted and may outlive this object after a timeout. So it shares
    // the promise and has its own copy of the host, and uses nothing of this.
    auto answer = std::make_shared<std::promise<int>>();
    auto found = answer->get_future();
    std::thread([answer, host = address.host(QUrl::FullyEncoded).toUtf8()] {
        addrinfo* list = nullptr;
        const int result = getaddrinfo(host.constData(), nullptr, nullptr, &list);
        if (list) freeaddrinfo(list);
        answer->set_value(result);
    }).detach();
    while (found.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
        if (m_deadline.HasExpired()) Throw(AVERROR_EXIT);
    if (found.get() != 0) throw Failure("ids_streamnohost", {address.host()});
}

Container ServerVideo::Connect(const QUrl& address)
{
    AVFormatContext* format = CheckAlloc(avformat_alloc_context());
    format->protocol_whitelist = av_strdup(m_protocol.allowed);
    format->interrupt_callback = {[](void* self) { return int(static_cast<Deadline*>(self)->HasExpired()); },
                                  &m_deadline};
    format->fps_probe_size = 0; // that would take a second
    AVDictionary* options = nullptr;
    for (const auto& [name, value] : m_protocol.options)
        av_dict_set(&options, name, value, 0);
    // On failure this frees the context itself, so there is nothing to release before Throw. The
    // interrupt callback has to be set before, as connecting already waits.
    const int result = avformat_open_input(&format, address.toEncoded().constData(),
                                           av_find_input_format(m_protocol.container), &options);
    av_dict_free(&options);
    if (result < 0) Throw(result);
    return Container(format);
}

void ServerVideo::Throw(int error) const
{
    // Comes first, since HasExpired is also true for a cancelled job, which would then be reported
    // as a silent server.
    if (m_deadline.progress->IsCancelled()) throw Cancelled();
    if (m_deadline.HasExpired() || error == AVERROR(ETIMEDOUT)) throw Failure("ids_streamsilent", {m_title});
    if (error == AVERROR_HTTP_UNAUTHORIZED || error == AVERROR_HTTP_FORBIDDEN)
        throw Failure("ids_streamlogin", {m_title});
    if (error == AVERROR_HTTP_NOT_FOUND) throw Failure("ids_streamnotfound", {m_title});
    std::array<char, AV_ERROR_MAX_STRING_SIZE> reason{};
    av_strerror(error, reason.data(), reason.size());
    throw Failure("ids_streamfailed", {m_title}, QString::fromLocal8Bit(reason.data()));
}

std::optional<VideoFrame> ServerVideo::Next(const Progress& progress)
{
    m_deadline.Begin(progress);
    const auto decoded = m_reader->Next([&] {
        // Until the first picture has come, the time isn't extended: a server whose data never
        // gives a picture fails after one timeout.
        if (m_hasSent) m_deadline.Begin(progress); // a camera that sends only damaged pictures isn't lost
    });
    if (!decoded) return std::nullopt;
    m_hasSent = true;
    // In microseconds since this object was made: a picture that comes 2.5 seconds later gets
    // 2500000.
    const int64_t arrival = std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - m_start).count();
    return VideoFrame{m_reader->ToImage(*decoded->picture), m_protocol.hasTimes ? decoded->time : arrival};
}
} // namespace

FrameSource NetworkStream(const QUrl& address, std::chrono::milliseconds timeout)
{
    return {FrameSource::Kind::Live, PublicAddress(address), [address, timeout](const Progress& progress) {
                // Shared by the copies of the returned function; it also stays at one address,
                // which FFmpeg's callback needs.
                auto video = std::make_shared<ServerVideo>(address, timeout, progress);
                return [video](const Progress& reading) { return video->Next(reading); };
            }};
}
