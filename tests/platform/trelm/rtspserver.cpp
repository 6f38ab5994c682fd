#include "rtspserver.h"

#include <QBuffer>
#include <QImage>
#include <arpa/inet.h>
#include <chrono>
#include <functional>
#include <gtest/gtest.h>
#include <poll.h>
#include <span>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {
int Check(int result)
{
    EXPECT_GE(result, 0) << AVUNERROR(result);
    return result;
}

sockaddr_in Loopback(int port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

// Makes the video and cuts it into packets for the network.
class VideoSender {
public:
    using Send = std::function<void(std::span<const uint8_t> packet, bool isControl)>;

    explicit VideoSender(Send send) : m_send(std::move(send))
    {
        const AVCodec* encoder = avcodec_find_encoder_by_name("libx264");
        m_codec.reset(avcodec_alloc_context3(encoder));
        m_codec->width = RtspServer::kWidth;
        m_codec->height = RtspServer::kHeight;
        m_codec->pix_fmt = AV_PIX_FMT_YUV420P;
        m_codec->time_base = {1, 25};
        m_codec->gop_size = 5;
        m_codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        AVDictionary* options = nullptr;
        av_dict_set(&options, "tune", "zerolatency", 0);
        av_dict_set(&options, "x264-params", "log-level=-1", 0);
        Check(avcodec_open2(m_codec.get(), encoder, &options));
        av_dict_free(&options);

        Check(avformat_alloc_output_context2(&m_format, nullptr, "rtp", nullptr));
        const auto write = [](void* self, auto* bytes, int count) {
            const bool isControl = count > 1 && bytes[1] >= 200 && bytes[1] <= 204;
            static_cast<VideoSender*>(self)->m_send({bytes, size_t(count)}, isControl);
            return count;
        };
        constexpr int kPacket = 1400;
        m_format->pb =
            avio_alloc_context(static_cast<uint8_t*>(av_malloc(kPacket)), kPacket, 1, this, nullptr, write, nullptr);
        m_format->pb->max_packet_size = kPacket;
        AVStream* stream = avformat_new_stream(m_format, nullptr);
        Check(avcodec_parameters_from_context(stream->codecpar, m_codec.get()));
        Check(avformat_write_header(m_format, nullptr));
    }
    ~VideoSender()
    {
        av_write_trailer(m_format);
        av_freep(&m_format->pb->buffer);
        avio_context_free(&m_format->pb);
        avformat_free_context(m_format);
    }

    QByteArray Description()
    {
        std::array<char, 4096> text{};
        Check(av_sdp_create(&m_format, 1, text.data(), int(text.size())));
        return text.data();
    }

    void SendFrame()
    {
        Picture picture(av_frame_alloc());
        picture->width = m_codec->width;
        picture->height = m_codec->height;
        picture->format = m_codec->pix_fmt;
        picture->pts = m_frame++;
        Check(av_frame_get_buffer(picture.get(), 0));
        constexpr uint8_t red[] = {81, 90, 240}, blue[] = {41, 240, 110};
        for (int plane = 0; plane < 3; ++plane)
            for (int y = 0, rows = picture->height / (plane ? 2 : 1); y < rows; ++y)
                std::fill_n(picture->data[plane] + y * picture->linesize[plane], picture->linesize[plane],
                            (y < rows / 2 ? red : blue)[plane]);
        Check(avcodec_send_frame(m_codec.get(), picture.get()));
        const Packet packet(av_packet_alloc());
        while (avcodec_receive_packet(m_codec.get(), packet.get()) >= 0) {
            av_packet_rescale_ts(packet.get(), m_codec->time_base, m_format->streams[0]->time_base);
            Check(av_write_frame(m_format, packet.get()));
        }
    }

private:
    const Send m_send;
    Codec m_codec;
    AVFormatContext* m_format = nullptr;
    int64_t m_frame = 0;
};
} // namespace

// Answers one caller until he hangs up.
struct RtspServer::Connection {
    struct Socket {
        const int number;
        ~Socket() { close(number); }
    };
    const Manners& manners;
    const std::stop_token stop;
    const Socket socket;
    int udpPort = 0;
    QByteArray received;
    VideoSender video{[this](std::span<const uint8_t> packet, bool isControl) { SendPacket(packet, isControl); }};

    bool Send(const QByteArray& bytes) const
    {
        return send(socket.number, bytes.constData(), size_t(bytes.size()), MSG_NOSIGNAL) == bytes.size();
    }

    void SendPacket(std::span<const uint8_t> packet, bool isControl) const
    {
        const auto* bytes = reinterpret_cast<const char*>(packet.data());
        if (udpPort) {
            static const int datagrams = ::socket(AF_INET, SOCK_DGRAM, 0);
            const sockaddr_in to = Loopback(udpPort + isControl);
            sendto(datagrams, bytes, packet.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof(to));
            return;
        }
        const char head[] = {'$', char(isControl), char(packet.size() >> 8), char(packet.size())};
        Send(QByteArray(head, sizeof(head)) + QByteArray(bytes, qsizetype(packet.size())));
    }

    // False when nothing comes any more.
    bool Receive(std::chrono::milliseconds timeout)
    {
        pollfd waiting{socket.number, POLLIN, 0};
        if (poll(&waiting, 1, int(timeout.count())) <= 0) return !stop.stop_requested();
        std::array<char, 4096> bytes;
        const ssize_t count = recv(socket.number, bytes.data(), bytes.size(), 0);
        if (count > 0) received.append(bytes.data(), count);
        return count > 0;
    }

    QByteArray AnswerTo(const QByteArray& request)
    {
        if (!manners.login.isEmpty() && !request.contains("Basic " + manners.login.toBase64()))
            return "401 Unauthorized\r\nWWW-Authenticate: Basic realm=\"camera\"\r\n\r\n";
        if (request.startsWith("OPTIONS")) return "200 OK\r\nPublic: DESCRIBE, SETUP, PLAY, TEARDOWN\r\n\r\n";
        if (request.startsWith("DESCRIBE")) {
            if (!request.contains("/live ")) return "404 Not Found\r\n\r\n";
            const QByteArray text = video.Description();
            return "200 OK\r\nContent-Type: application/sdp\r\nContent-Length: " + QByteArray::number(text.size()) +
                   "\r\n\r\n" + text;
        }
        if (request.startsWith("SETUP")) {
            const qsizetype transport = request.indexOf("Transport: "), port = request.indexOf("client_port=");
            if (manners.udpOnly && port < 0) return "461 Unsupported Transport\r\n\r\n";
            if (port >= 0) udpPort = atoi(request.constData() + port + 12);
            return "200 OK\r\nSession: 1\r\n" + request.mid(transport, request.indexOf("\r\n", transport) - transport) +
                   "\r\n\r\n";
        }
        return "200 OK\r\nSession: 1\r\n\r\n";
    }

    // Until the caller wants to see the video.
    bool Answer()
    {
        while (Receive(20ms)) {
            const qsizetype end = received.indexOf("\r\n\r\n");
            if (end < 0 || manners.isSilent) continue;
            const QByteArray request = received.left(end + 4);
            received.remove(0, end + 4);
            if (request.startsWith("GET")) {
                SendPictures();
                return false;
            }
            const qsizetype number = request.indexOf("CSeq:");
            const QByteArray answer = AnswerTo(request);
            const qsizetype line = answer.indexOf("\r\n") + 2;
            Send("RTSP/1.0 " + answer.left(line) + request.mid(number, request.indexOf("\r\n", number) + 2 - number) +
                 answer.mid(line));
            if (request.startsWith("PLAY")) return true;
        }
        return false;
    }

    // What a caller by HTTP gets: one picture after the other, with a line between them.
    void SendPictures() const
    {
        const QByteArray whole = MakePicture(Qt::red, 1), cut = MakePicture(Qt::green, 2);
        Send("HTTP/1.0 200 OK\r\nContent-Type: multipart/x-mixed-replace; boundary=next\r\n\r\n");
        for (int i = 0; i < manners.frames && !stop.stop_requested(); ++i) {
            if (!Send(i >= 10 && i < 10 + manners.damaged ? cut : whole)) return;
            std::this_thread::sleep_for(40ms);
        }
    }

    static QByteArray MakePicture(QColor above, int divisor)
    {
        QImage image(kWidth, kHeight, QImage::Format_RGB32);
        image.fill(above);
        for (int y = kHeight / 2; y < kHeight; ++y)
            std::fill_n(reinterpret_cast<QRgb*>(image.scanLine(y)), kWidth, qRgb(0, 0, 255));
        QBuffer file;
        image.save(&file, "jpg", 95);
        const QByteArray bytes = file.data().left(file.size() / divisor);
        return "--next\r\nContent-Type: image/jpeg\r\nContent-Length: " + QByteArray::number(bytes.size()) +
               "\r\n\r\n" + bytes + "\r\n";
    }

    void Play()
    {
        auto due = std::chrono::steady_clock::now();
        for (int i = 0; i < manners.frames && !stop.stop_requested(); ++i) {
            video.SendFrame();
            std::this_thread::sleep_until(due += 40ms);
        }
    }
};

RtspServer::RtspServer(Manners manners) : m_manners(std::move(manners))
{
    m_listener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = Loopback(0);
    socklen_t size = sizeof(address);
    Check(bind(m_listener, reinterpret_cast<sockaddr*>(&address), size));
    Check(listen(m_listener, 4));
    Check(getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size));
    m_port = ntohs(address.sin_port);
    m_thread = std::jthread([this](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            pollfd waiting{m_listener, POLLIN, 0};
            if (poll(&waiting, 1, 20) <= 0) continue;
            Connection connection{m_manners, stop, {accept(m_listener, nullptr, nullptr)}};
            m_asked = true;
            if (connection.Answer()) connection.Play();
        }
    });
}

RtspServer::~RtspServer()
{
    m_thread = {};
    close(m_listener);
}

QString RtspServer::Address(const QString& login, const QString& protocol) const
{
    return protocol + QStringLiteral("://") + login + QStringLiteral("127.0.0.1:%1/live").arg(m_port);
}
