#include "app/singleinstance.h"

#include "base/failure.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QElapsedTimer>
#include <QFile>
#include <QLocalSocket>

namespace {
constexpr quint32 kOpen = 0x4E45504F; // "OPEN"
constexpr char kTaken = 1, kElsewhere = 2;
constexpr qint64 kMostBytes = 16 << 20;

// In this order, after the number above; the files have a zero between them.
struct Message {
    QString display;
    QStringList files;
};

QByteArray ToBytes(const Message& message)
{
    QByteArray bytes;
    QDataStream(&bytes, QIODevice::WriteOnly)
        << kOpen << message.display.toUtf8() << message.files.join(QChar(0)).toUtf8();
    return bytes;
}

// Nothing while it isn't complete.
std::optional<Message> ReadMessage(QLocalSocket& socket)
{
    QDataStream stream(&socket);
    stream.startTransaction();
    quint32 kind = 0;
    QByteArray display, files;
    stream >> kind >> display >> files;
    if (!stream.commitTransaction()) {
        if (socket.bytesAvailable() > kMostBytes) socket.abort();
        return std::nullopt;
    }
    if (kind != kOpen) {
        socket.abort();
        return std::nullopt;
    }
    return Message{QString::fromUtf8(display), QString::fromUtf8(files).split(QChar(0), Qt::SkipEmptyParts)};
}

// The system keeps a killed program, and what that has locked, for as long as one of its threads waits for a drive.
bool IsOfKilledProgram(const QLockFile& lock)
{
    qint64 process = 0;
    QString host, program;
    if (!lock.getLockInfo(&process, &host, &program)) return false;
    QFile state(QStringLiteral("/proc/%1/stat").arg(process));
    return state.open(QIODevice::ReadOnly) && state.readAll().contains(") Z ");
}
} // namespace

SingleInstance::SingleInstance(const QString& folder, const QString& name, const QString& display)
    : m_socket(folder + u'/' + name + QLatin1String(".socket")), m_display(display),
      m_lock(folder + u'/' + name + QLatin1String(".lock"))
{
    m_lock.setStaleLockTime(0); // however long the first copy runs
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&m_server, &QLocalServer::newConnection, this, &SingleInstance::Receive);
    connect(qApp, &QCoreApplication::aboutToQuit, &m_server, &QLocalServer::close);
}

bool SingleInstance::Start(const QStringList& files, const std::function<void()>& wait, int timeout)
{
    QElapsedTimer silence;
    silence.start();
    for (;;) {
        if (m_lock.tryLock(0)) {
            QLocalServer::removeServer(m_socket); // left behind by a crash
            if (!m_server.listen(m_socket))
                qWarning("Later starts can't hand over their files: %s", qPrintable(m_server.errorString()));
            return true;
        }
        if (m_lock.error() != QLockFile::LockFailedError) {
            qWarning("Can't tell whether the program is running already: no lock beside %s", qPrintable(m_socket));
            return true; // a second copy is better than none
        }
        if (IsOfKilledProgram(m_lock) && QFile::remove(m_lock.fileName())) continue;
        const Answer answer = ForwardFiles(files, timeout);
        if (answer == Answer::Taken) return false;
        if (answer == Answer::Elsewhere) throw Failure("ids_runselsewhere");
        if (answer == Answer::NobodyListens) silence.restart(); // it ends, or has just begun
        wait();
        // Not while nobody listens: on a busy machine, the wait alone may take longer than the timeout.
        if (answer != Answer::NobodyListens && silence.hasExpired(timeout)) throw Failure("ids_notanswering");
    }
}

SingleInstance::Answer SingleInstance::ForwardFiles(const QStringList& files, int timeout) const
{
    QLocalSocket socket;
    socket.connectToServer(m_socket);
    if (!socket.waitForConnected(timeout))
        return socket.error() == QLocalSocket::SocketTimeoutError ? Answer::None : Answer::NobodyListens;
    socket.write(ToBytes({m_display, files}));
    if (!socket.waitForReadyRead(timeout)) return Answer::None;
    const QByteArray answer = socket.read(1);
    return answer == QByteArray(1, kTaken)       ? Answer::Taken
           : answer == QByteArray(1, kElsewhere) ? Answer::Elsewhere
                                                 : Answer::None;
}

void SingleInstance::Receive()
{
    while (QLocalSocket* socket = m_server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        const auto read = [this, socket] {
            if (!m_server.isListening()) return socket->abort(); // ending: that start tries again
            if (const auto message = ReadMessage(*socket)) {
                const bool isHere = message->display == m_display;
                socket->write(isHere ? &kTaken : &kElsewhere, 1);
                socket->disconnectFromServer(); // once that is written
                if (isHere) emit StartedAgain(message->files);
            }
        };
        connect(socket, &QLocalSocket::readyRead, this, read);
        read(); // what has come already
    }
}
