#pragma once

#include <QLocalServer>
#include <QLockFile>
#include <QObject>
#include <QStringList>
#include <functional>

// Allows one running instance for each user: a second start hands its files to the first and ends. Once the application
// quits, the first instance no longer accepts files; it may still have a lot to save.
class SingleInstance : public QObject {
    Q_OBJECT
public:
    // The folder belongs to the user alone; the name tells the editions apart. Files are handed over only on the same
    // display: on another one, nobody would see them.
    SingleInstance(const QString& folder, const QString& name, const QString& display);

    // True: this is the first instance, which is told of later starts. False: the running instance has taken the files.
    // Throws a Failure when there is one that doesn't answer, or that is on another display. While a previous instance
    // is ending, wait() is called repeatedly.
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
