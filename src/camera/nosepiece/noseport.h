#pragma once

#include "camera/nosepiece/noseprotocol.h"

#include <QSocketNotifier>
#include <QTimer>

class QSerialPort;

// The open line to a nosepiece. It keeps the protocol that it was opened with, up to the farewell. Used on the window's
// thread, and never waits but when it closes.
class NosePort : public QObject {
    Q_OBJECT
public:
    NosePort(const QString& name, NoseProtocol protocol, std::vector<int> codes, QObject* parent); // throws a Failure
    ~NosePort() override;

    void MoveToPosition(int position);

signals:
    void Reported(int position);        // from 0
    void Failed(const QString& reason); // once; it does nothing more

private:
    void Open();
    void SendCommand(const QByteArray& command);
    void QueryPosition();
    void OnData();
    void OnError();
    void Fail(const QString& reason);

    const NoseProtocol m_protocol;
    const std::vector<int> m_codes;
    QSerialPort* m_port;
    QSocketNotifier m_hangUp{QSocketNotifier::Exception};
    QByteArray m_received;
    QTimer m_poll{this}, m_pause{this};
    bool m_failed = false;
};
