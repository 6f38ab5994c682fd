#include "capture/live/source.h"

#include "capture/live/livecamera.h"
#include "capture/sourcedlg.h"
#include "platform/trelm/samplevideo.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "waituntil.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTemporaryDir>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

TEST(Source, PlaysSequencesAgainAndAgain)
{
    constexpr int kFrames = 4, kFrameTime = 30'000;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"planet.ser"_s);
    MakeSampleVideo(path, kFrames, kFrameTime);

    FakeShell shell;
    LiveCamera live(shell.GetServices());
    std::vector<CameraFrame> frames;
    QObject::connect(&live, &LiveCamera::FrameReady, [&] {
        if (const auto frame = live.TakeFrame()) frames.push_back(*frame);
    });
    live.Open({path, path});
    ASSERT_TRUE(WaitUntil([&] { return frames.size() >= 10; }));
    EXPECT_EQ(live.Model().name, u"planet.ser"_s);
    for (const CameraFrame& frame : frames) {
        EXPECT_EQ(frame.image.Row(25)[35], int(frame.number - 1) % kFrames * kLevelStep);
        EXPECT_NEAR(double(frame.timestamp), double(frame.number - 1) * kFrameTime, 100);
    }
}

// Each has 10 s to answer. Whoever waited for all of them would need longer than WaitUntil does.
TEST(Source, NobodyWaitsForServersThatAreNotWanted)
{
    constexpr size_t kServers = 11;
    const int silent = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof(address);
    ASSERT_EQ(bind(silent, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(silent, 1), 0);
    getsockname(silent, reinterpret_cast<sockaddr*>(&address), &size);

    FakeShell shell;
    LiveCamera live(shell.GetServices());
    const CameraDevice simulated = trelm_enum(false).front();
    std::vector<int> connections;
    const auto openNext = [&] {
        const QString id = u"rtsp://127.0.0.1:%1/%2"_s.arg(ntohs(address.sin_port)).arg(connections.size());
        live.Open(connections.size() < kServers ? CameraDevice{id, id} : simulated);
    };
    openNext();
    EXPECT_TRUE(WaitUntil([&] {
        pollfd connection{silent, POLLIN, 0};
        if (poll(&connection, 1, 0) != 1) return live.IsOpen();
        connections.push_back(accept(silent, nullptr, nullptr));
        openNext();
        return false;
    }));
    EXPECT_EQ(live.Device(), simulated);
    for (const int connection : connections)
        close(connection);
    close(silent);
}

TEST(OpenBroadcastDlg, KeepsAddressesWithoutTheirPasswords)
{
    FakeShell shell;
    Profile& profile = shell.GetServices().profile;
    const struct {
        const char *typed, *name, *password, *opened;
    } rows[] = {
        {"rtsp://cam/a", "", "", "rtsp://cam/a"},
        {"rtsp://me:old@cam/b", "", "", "rtsp://me:old@cam/b"},
        {"rtsp://me:old@cam/a", "you", "n@w", "rtsp://you:n%40w@cam/a"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.typed);
        COpenBroadcastDlg dialog(profile, nullptr);
        dialog.findChild<QComboBox*>(u"address"_s)->setEditText(QLatin1String(row.typed));
        dialog.findChild<QLineEdit*>(u"name"_s)->setText(QLatin1String(row.name));
        dialog.findChild<QLineEdit*>(u"password"_s)->setText(QLatin1String(row.password));
        EXPECT_EQ(dialog.Address().toEncoded().toStdString(), row.opened);
        dialog.accept();
    }
    const COpenBroadcastDlg dialog(profile, nullptr);
    const auto* addresses = dialog.findChild<QComboBox*>(u"address"_s);
    ASSERT_EQ(addresses->count(), 2);
    EXPECT_EQ(addresses->currentText(), u"rtsp://cam/a"_s);
    EXPECT_EQ(addresses->itemText(1), u"rtsp://cam/b"_s);
}
