#include "smalldisk.h"
#include "testprogram.h"

#include "app/download.h"
#include "base/files.h"
#include "waituntil.h"

#include <QSignalSpy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {
// Answers every request with the same bytes. An empty answer leaves the other side waiting.
class Site : public QTcpServer {
public:
    explicit Site(const QByteArray& answer)
    {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this, answer] {
            QTcpSocket* socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [socket, answer] {
                socket->readAll();
                if (answer.isEmpty()) return;
                socket->write(answer);
                socket->disconnectFromHost();
            });
        });
    }
    QUrl Address(const QString& path) const { return QUrl(u"http://127.0.0.1:%1/%2"_s.arg(serverPort()).arg(path)); }
};

constexpr char kGood[] = "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nimage";

bool Ends(const Download& download) // as it should or with a failure
{
    const QSignalSpy finished(&download, &Download::Finished);
    return WaitUntil([&] { return !finished.isEmpty(); });
}
} // namespace

TEST(Download, KeepsTheFileUnderItsNameInsideTheFolder)
{
    const QByteArray moon = "\xE6\x9C\x88"; // a letter of three bytes
    const struct {
        QByteArray path;
        QByteArray name;
    } rows[] = {
        {"a/moon%201.png?size=2", "moon 1.png"},
        {moon.repeated(90) + ".png", moon.repeated(76) + ".png"},
        {"", "image"},
        {"a/..%2F..%2Fetc%2Fpasswd", "passwd"},
        {"..", "image"},
    };
    Site site(kGood);
    QNetworkAccessManager network;
    for (const auto& row : rows) {
        SCOPED_TRACE(row.path.constData());
        const QTemporaryDir folder;
        Download download(network, site.Address(QString::fromUtf8(row.path)), folder.path(),
                          std::make_shared<Progress>());
        ASSERT_TRUE(Ends(download));
        const QString file = download.Take();
        EXPECT_EQ(QFileInfo(file).path(), folder.path());
        EXPECT_EQ(QFileInfo(file).fileName().toUtf8(), row.name);
        EXPECT_EQ(ReadWholeFile(file), "image");
    }
}

TEST(Download, KeepsFilesOfOneNameApart)
{
    Site first(kGood), second("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nother");
    QNetworkAccessManager network;
    const QTemporaryDir folder;
    Download image(network, first.Address(u"a.png"_s), folder.path(), std::make_shared<Progress>());
    Download other(network, second.Address(u"a.png"_s), folder.path(), std::make_shared<Progress>());
    const QSignalSpy imageFinished(&image, &Download::Finished), otherFinished(&other, &Download::Finished);
    ASSERT_TRUE(WaitUntil([&] { return !imageFinished.isEmpty() && !otherFinished.isEmpty(); }));
    EXPECT_EQ(ReadWholeFile(image.Take()), "image");
    EXPECT_EQ(ReadWholeFile(other.Take()), "other");
}

TEST(Download, SaysWhatWentWrongAndLeavesNothing)
{
    const struct {
        const char* what;
        QByteArray answer;
        const char* key;
        rlim_t disk = RLIM_INFINITY;
    } rows[] = {
        {"not there", "HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\nsorry", "ids_downloadfailed"},
        {"too big by its own word", "HTTP/1.1 200 OK\r\nContent-Length: 5000\r\n\r\nimage", "ids_downloadtoobig"},
        {"too big without a word", "HTTP/1.1 200 OK\r\n\r\n" + QByteArray(5000, 'x'), "ids_downloadtoobig"},
        {"silent", "", "ids_downloadstopped"},
        {"more than the disk holds", kGood, "ids_downloadnotkept", 4},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Site site(row.answer);
        QNetworkAccessManager network;
        const QTemporaryDir folder;
        const SmallDisk disk(row.disk);
        const int timeout = row.answer.isEmpty() ? 300 : 100'000; // the others are to end by what comes
        Download download(network, site.Address(u"a.png"_s), folder.path(), std::make_shared<Progress>(), 1000,
                          timeout);
        ASSERT_TRUE(Ends(download));
        EXPECT_EQ(FailureKeyOf([&] { download.Take(); }), row.key);
        EXPECT_TRUE(QDir(folder.path()).isEmpty());
    }
}

TEST(Download, CanBeCancelled)
{
    Site site({});
    QNetworkAccessManager network;
    const QTemporaryDir folder;
    const auto progress = std::make_shared<Progress>();
    Download download(network, site.Address(u"a.png"_s), folder.path(), progress);
    progress->Cancel();
    ASSERT_TRUE(Ends(download));
    EXPECT_THROW(download.Take(), Cancelled);
}

TEST(Download, MayOutliveItsNetwork)
{
    Site site({});
    auto network = std::make_unique<QNetworkAccessManager>();
    const QTemporaryDir folder;
    const Download download(*network, site.Address(u"a.png"_s), folder.path(), std::make_shared<Progress>());
    ASSERT_TRUE(WaitUntil([&] { return !site.findChildren<QTcpSocket*>().isEmpty(); }));
    network.reset();
}
