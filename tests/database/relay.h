#pragma once

#include <QString>
#include <arpa/inet.h>
#include <atomic>
#include <netinet/tcp.h>
#include <poll.h>
#include <thread>
#include <unistd.h>
#include <vector>

// Stands between clients and a server on this machine, and plays a network that fails.
class Relay {
public:
    explicit Relay(const QString& server) : m_serverPort(server.section(u':', 1).toUShort())
    {
        sockaddr_in address = Loopback(0);
        socklen_t size = sizeof address;
        if (bind(m_listener, reinterpret_cast<sockaddr*>(&address), size) != 0 || listen(m_listener, 8) != 0 ||
            getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size) != 0)
            throw std::runtime_error("no port to listen on");
        m_port = ntohs(address.sin_port);
        m_thread = std::jthread([this](std::stop_token stop) { Run(stop); });
    }

    QString Address() const { return QStringLiteral("127.0.0.1:%1").arg(m_port); }
    void BreakAfter(qint64 bytes) { m_bytesLeft = bytes; } // then all connections end, and no more are taken
    // Nothing passes any more, and nobody is told: after so many answers of the server.
    void Freeze(int answers = 0)
    {
        m_answersLeft = answers;
        m_frozen = answers == 0;
    }
    void Thaw() { Freeze(-1); }
    bool HoldsSomething() const { return m_holds; } // since it was frozen

private:
    static sockaddr_in Loopback(uint16_t port) { return {AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}}; }

    void Run(const std::stop_token& stop)
    {
        std::vector<pollfd> sockets{{m_listener, POLLIN}}; // then each client, followed by its line to the server
        while (!stop.stop_requested() && m_bytesLeft > 0) {
            if (poll(sockets.data(), m_holds && m_frozen ? 0 : sockets.size(), 10) <= 0) continue;
            if ((m_holds = m_frozen.load())) continue;
            for (size_t i = 1; i < sockets.size(); ++i) {
                if (!sockets[i].revents) continue;
                const bool isAnswer = i % 2 == 0;
                Pass(sockets[i].fd, sockets[isAnswer ? i - 1 : i + 1].fd);
                if (isAnswer && --m_answersLeft == 0) m_frozen = true;
            }
            if (!sockets[0].revents) continue;
            sockets.push_back({accept(m_listener, nullptr, nullptr), POLLIN});
            sockets.push_back({socket(AF_INET, SOCK_STREAM, 0), POLLIN});
            const sockaddr_in server = Loopback(m_serverPort);
            if (connect(sockets.back().fd, reinterpret_cast<const sockaddr*>(&server), sizeof server) != 0) break;
        }
        for (const pollfd& each : sockets)
            close(each.fd);
    }

    void Pass(int& from, int& to)
    {
        char bytes[1 << 16];
        const int on = 1;
        setsockopt(to, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        const ssize_t count = read(from, bytes, sizeof bytes);
        if (count > 0 && ((m_bytesLeft -= count) <= 0 || send(to, bytes, count, MSG_NOSIGNAL) == count)) return;
        close(std::exchange(from, -1));
        close(std::exchange(to, -1));
    }

    const int m_listener = socket(AF_INET, SOCK_STREAM, 0);
    const uint16_t m_serverPort;
    uint16_t m_port = 0;
    std::atomic<qint64> m_bytesLeft = INT64_MAX;
    std::atomic<int> m_answersLeft = -1;
    std::atomic<bool> m_frozen = false, m_holds = false;
    std::jthread m_thread;
};
