#pragma once

#include <QLocalServer>
#include <QLockFile>
#include <QObject>
#include <QStringList>

// Keeps the program to one running copy for each user: a second start hands its files to the first and ends.
class SingleInstance : public QObject {
    Q_OBJECT
public:
    // The folder belongs to the user alone; the name tells the editions apart.
    SingleInstance(const QString& folder, const QString& name);

    // True: this is the first start, and it hears of later ones. False: the running copy has taken the files. Throws
    // a Failure when there is one that doesn't answer.
    bool Start(const QStringList& files, int timeout = 10000);

    void StopListening(); // the program ends: later starts wait for that and then run themselves

signals:
    void StartedAgain(const QStringList& files); // none: the user only wants to see the window

private:
    bool ForwardFiles(const QStringList& files, int timeout) const;
    void Receive();

    QString m_socket;
    QLockFile m_lock; // the system forgets it when the program dies, which the socket's file outlives
    QLocalServer m_server;
};
