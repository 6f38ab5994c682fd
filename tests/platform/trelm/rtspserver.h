#pragma once

#include "platform/trelm/avtypes.h"

#include <QByteArray>
#include <QString>
#include <atomic>
#include <thread>

// A camera of the network on this machine: its video is red above and blue below, 25 frames a second.
class RtspServer {
public:
    static constexpr int kWidth = 160, kHeight = 120;

    struct Manners {
        QByteArray login;      // as "name:password", which it then asks for
        bool isSilent = false; // takes the call and says nothing
        bool udpOnly = false;
        int frames = INT_MAX; // then it hangs up
        int damaged = 0;      // single pictures from the tenth on: green above, and cut in the middle
    };
    explicit RtspServer(Manners manners);
    RtspServer() : RtspServer(Manners()) {}
    ~RtspServer();

    // login as "name:password@". Callers by "http" get the same video as single pictures.
    QString Address(const QString& login = {}, const QString& protocol = QStringLiteral("rtsp")) const;
    bool WasAsked() const { return m_asked; }

private:
    struct Connection;
    void Serve();

    const Manners m_manners;
    int m_listener = -1;
    int m_port = 0;
    std::atomic<bool> m_asked = false;
    std::jthread m_thread;
};
