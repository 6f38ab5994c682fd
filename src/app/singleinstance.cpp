#include "app/singleinstance.h"

#include "base/failure.h"

#include <QDataStream>
#include <QElapsedTimer>
#include <QLocalSocket>
#include <QThread>

namespace {
constexpr quint32 kOpen = 0x4E45504F; // "OPEN"
constexpr char kTaken = 1;
constexpr qint64 kMostBytes = 16 << 20;

// A message is the number above and the files, with a zero between them.
QByteArray Message(const QStringList& files)
{
    QByteArray message;
    QDataStream(&message, QIODevice::WriteOnly) << kOpen << files.join(QChar(0)).toUtf8();
    return message;
}

// The files in a message, or nothing while it isn't complete.
std::optional<QStringList> ReadMessage(QLocalSocket& socket)
{
    QDataStream stream(&socket);
    stream.startTransaction();
    quint32 kind = 0;
    QByteArray files;
    stream >> kind >> files;
    if (!stream.commitTransaction()) {
        if (socket.bytesAvailable() > kMostBytes) socket.abort();
        return std::nullopt;
    }
    if (kind != kOpen) {
        socket.abort();
        return std::nullopt;
    }
    return QString::fromUtf8(files).split(QChar(0), Qt::SkipEmptyParts);
}
} // namespace

SingleInstance::SingleInstance(const QString& folder, const QString& name)
    : m_socket(folder + u'/' + name + QLatin1String(".socket")), m_lock(folder + u'/' + name + QLatin1String(".lock"))
{
    m_lock.setStaleLockTime(0); // however long the first copy runs
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&m_server, &QLocalServer::newConnection, this, &SingleInstance::Receive);
}

bool SingleInstance::Start(const QStringList& files, int timeout)
{
    // The other copy may be about to listen, or about to end: then one of the two ways opens soon.
    QElapsedTimer timer;
    timer.start();
    do {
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
        if (ForwardFiles(files, timeout)) return false;
        QThread::msleep(30);
    } while (!timer.hasExpired(timeout));
    throw Failure("ids_notanswering");
}

void SingleInstance::StopListening()
{
    m_server.close();
}

bool SingleInstance::ForwardFiles(const QStringList& files, int timeout) const
{
    QLocalSocket socket;
    socket.connectToServer(m_socket);
    if (!socket.waitForConnected(timeout)) return false;
    socket.write(Message(files));
    return socket.waitForReadyRead(timeout) && socket.read(1) == QByteArray(1, kTaken);
}

void SingleInstance::Receive()
{
    while (QLocalSocket* socket = m_server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        const auto read = [this, socket] {
            if (!m_server.isListening()) return socket->abort(); // ending: that start tries again
            if (const auto files = ReadMessage(*socket)) {
                socket->write(&kTaken, 1);
                socket->disconnectFromServer(); // once that is written
                emit StartedAgain(*files);
            }
        };
        connect(socket, &QLocalSocket::readyRead, this, read);
        read(); // what has come already
    }
}
