#pragma once

#include "base/jobs.h"

#include <QFile>
#include <QNetworkAccessManager>
#include <QTimer>
#include <QUrl>
#include <exception>

class QNetworkReply;

// Fetches one file from the web into a folder, under the name that its address gives it. Gives up when the file is too
// large, or when no more data arrives.
class Download : public QObject {
    Q_OBJECT
public:
    Download(QNetworkAccessManager& network, const QUrl& address, const QString& folder,
             std::shared_ptr<Progress> progress, int64_t maxBytes = int64_t(1) << 31, int timeout = 30000);

    // After Finished: the path of the file. Throws what went wrong, Cancelled too.
    QString Take();

signals:
    void Finished();

private:
    void Receive();
    void End();
    void Fail(const Failure& failure);

    std::shared_ptr<Progress> m_progress;
    QNetworkReply* m_reply;
    QFile m_file;
    QTimer m_cancelCheck;
    int64_t m_maxBytes;
    std::exception_ptr m_error;
};
