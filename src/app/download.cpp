#include "app/download.h"

#include "base/text.h"
#include "files/formats/naming.h"

#include <QFileInfo>
#include <QNetworkReply>

namespace {
// The file name in the address, made safe so that it can't lead out of the folder.
QString FileNameOf(const QUrl& address)
{
    QString name = RemoveInvalidFileNameChars(address.fileName(QUrl::FullyDecoded)).trimmed();
    while (name.startsWith(u'.'))
        name.remove(0, 1);
    return name.isEmpty() ? QStringLiteral("image") : name.right(80); // of up to 3 bytes each: file names hold 255
}

QNetworkRequest RequestFor(const QUrl& address, int timeout)
{
    QNetworkRequest request(address);
    request.setTransferTimeout(timeout); // without a byte
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    return request;
}

// What went wrong on the net, null when nothing did.
std::exception_ptr ErrorOf(const QNetworkReply& reply, const Progress& progress)
{
    if (progress.IsCancelled()) return std::make_exception_ptr(Cancelled());
    if (reply.error() == QNetworkReply::NoError) return nullptr;
    // Qt ends a reply that no longer comes as if it were cancelled.
    const bool silent = reply.error() == QNetworkReply::OperationCanceledError;
    const QString address = reply.request().url().toDisplayString();
    return std::make_exception_ptr(silent ? Failure("ids_downloadstopped", {address})
                                          : Failure("ids_downloadfailed", {address}, reply.errorString()));
}
} // namespace

Download::Download(QNetworkAccessManager& network, const QUrl& address, const QString& folder,
                   std::shared_ptr<Progress> progress, int64_t maxBytes, int timeout)
    : m_progress(std::move(progress)), m_reply(network.get(RequestFor(address, timeout))),
      m_file(FreePath(folder + u'/' + FileNameOf(address))), m_maxBytes(maxBytes)
{
    m_reply->setParent(this); // at the end of the program, the network goes first
    // At once, so that another download takes another name. Without a buffer, whose end might find no room once all has
    // been reported as kept.
    m_file.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
    connect(m_reply, &QNetworkReply::readyRead, this, &Download::Receive);
    connect(m_reply, &QNetworkReply::finished, this, &Download::End);
    connect(m_reply, &QNetworkReply::downloadProgress, this,
            [this](qint64 done, qint64 total) { m_progress->Report(double(done), double(total)); });
    connect(&m_cancelCheck, &QTimer::timeout, this, [this] {
        if (m_progress->IsCancelled()) m_reply->abort();
    });
    m_cancelCheck.start(100);
}

void Download::Fail(const Failure& failure)
{
    m_error = std::make_exception_ptr(failure);
    if (m_reply->isRunning()) m_reply->abort(); // finishes it
}

void Download::Receive()
{
    if (m_error) return;
    const int64_t length = m_reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    if (std::max<int64_t>(length, m_file.size() + m_reply->bytesAvailable()) > m_maxBytes)
        return Fail(Failure("ids_downloadtoobig", {BytesToText(m_maxBytes)}));
    const QByteArray bytes = m_reply->readAll();
    if (m_file.write(bytes) != bytes.size())
        Fail(Failure("ids_downloadnotkept", {m_file.fileName()}, m_file.errorString()));
}

void Download::End()
{
    m_cancelCheck.stop();
    if (m_reply->error() == QNetworkReply::NoError) Receive();
    if (!m_error) m_error = ErrorOf(*m_reply, *m_progress);
    if (m_error)
        m_file.remove();
    else
        m_file.close();
    emit Finished();
}

QString Download::Take()
{
    if (m_error) std::rethrow_exception(m_error);
    return m_file.fileName();
}
