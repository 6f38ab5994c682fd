#include "camera/nosepiece/noseport.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"

#include <QSerialPort>
#include <termios.h>

namespace {
constexpr int kPollMs = 500, kTimeoutMs = 500, kPauseMs = 1000;
constexpr int kMaxQueued = 64, kMaxReceived = 1024; // bytes
} // namespace

NosePort::NosePort(const QString& name, NoseProtocol protocol, std::vector<int> codes, QObject* parent)
    : QObject(parent), m_protocol(std::move(protocol)), m_codes(std::move(codes)), m_port(new QSerialPort(name, this))
{
    Open();
    connect(m_port, &QSerialPort::readyRead, this, &NosePort::OnData);
    connect(m_port, &QSerialPort::errorOccurred, this, &NosePort::OnError);
    // From 6.8 on, Qt doesn't tell that a line is gone.
    connect(&m_hangUp, &QSocketNotifier::activated, this, [this] { Fail(glossan_string("ids_noselost")); });
    m_hangUp.setSocket(m_port->handle());
    m_hangUp.setEnabled(true);
    m_poll.callOnTimeout(this, [this] {
        if (m_port->bytesToWrite() == 0) QueryPosition(); // polls don't fill the queue
    });
    m_pause.setObjectName("pause");
    m_pause.setSingleShot(true);
    m_pause.callOnTimeout(this, [this] { m_received.clear(); });
    SendCommand(m_protocol.greeting);
    QueryPosition();
    if (m_protocol.isPolled) m_poll.start(kPollMs);
}

// Eight data bits, no parity, one stop bit and no flow control are what a port begins with.
void NosePort::Open()
{
    m_port->setBaudRate(m_protocol.baudRate);
    if (!m_port->open(QIODevice::ReadWrite))
        throw Failure("ids_noseerr", {glossan_string("ids_opencom", {m_port->portName()})}, m_port->errorString());
    if (m_protocol.clearsBreak) m_port->setBreakEnabled(false); // not every adapter can
    m_port->clearError();
}

NosePort::~NosePort()
{
    m_port->disconnect(this);
    if (m_failed || m_protocol.farewell.isEmpty()) return;
    m_port->write(m_protocol.farewell);
    // Closing sets the speed back, so the last byte must have left by then.
    if (m_port->waitForBytesWritten(kTimeoutMs)) tcdrain(m_port->handle());
}

void NosePort::SendCommand(const QByteArray& command)
{
    if (!m_failed && !command.isEmpty() && m_port->bytesToWrite() < kMaxQueued) m_port->write(command);
}

void NosePort::QueryPosition()
{
    SendCommand(m_protocol.query);
}

void NosePort::MoveToPosition(int position)
{
    if (m_protocol.move) SendCommand(m_protocol.move(position, m_codes));
}

void NosePort::OnData()
{
    m_received += m_port->readAll();
    NoseReplies replies;
    if (m_protocol.parse) m_protocol.parse(m_received, m_codes, replies);
    m_received = m_received.right(kMaxReceived);
    if (!m_protocol.hasDelimiters) m_pause.start(kPauseMs);
    if (replies.wantsQuery) QueryPosition();
    for (const int position : replies.positions)
        emit Reported(position);
}

void NosePort::OnError()
{
    const QSerialPort::SerialPortError error = m_port->error();
    // A line that is gone ends like a file, without an error of the system: the text would be that of any earlier one.
    const bool isGone = error == QSerialPort::ReadError || error == QSerialPort::ResourceError;
    if (error != QSerialPort::NoError) Fail(isGone ? glossan_string("ids_noselost") : m_port->errorString());
}

void NosePort::Fail(const QString& reason)
{
    if (std::exchange(m_failed, true)) return;
    m_hangUp.setEnabled(false);
    m_port->close(); // else Qt would read from a dead line for ever
    emit Failed(reason);
}
