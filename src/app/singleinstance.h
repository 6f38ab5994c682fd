#pragma once

#include <QLocalServer>
#include <QLockFile>
#include <QObject>
#include <QStringList>
#include <functional>

// Keeps the program to one running copy for each user: a second start hands its files to the first and ends. From the
// moment the application quits, the first takes none any more; it may have a lot to save then.
class SingleInstance : public QObject {
    Q_OBJECT
public:
    // The folder belongs to the user alone; the name tells the editions apart. Files are handed over only on the same
    // display: on another one, nobody would see them.
    SingleInstance(const QString& folder, const QString& name, const QString& display);

    // True: this is the first start, and it hears of later ones. False: the running copy has taken the files. Throws
    // a Failure when there is one that doesn't answer, or on another display. As long as one is about to end, wait()
    // is called again and again.
    bool Start(const QStringList& files, const std::function<void()>& wait, int timeout = 10000);

signals:
    void StartedAgain(const QStringList& files); // none: the user only wants to see the window

private:
    enum class Answer { Taken, Elsewhere, None, NobodyListens };
    Answer ForwardFiles(const QStringList& files, int timeout) const;
    void Receive();

    const QString m_socket, m_display;
    QLockFile m_lock; // the system forgets it when the program dies, which the socket's file outlives
    QLocalServer m_server;
};
