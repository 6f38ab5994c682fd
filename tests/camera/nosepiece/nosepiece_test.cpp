#include "base/files.h"
#include "camera/markbuttons.h"
#include "camera/nosepiece/noseport.h"
#include "camera/nosepiece/noseprotocol.h"
#include "camera/nosepiece/register.h"
#include "camera/panecamera.h"
#include "measure/calibration/nosedlg.h"
#include "modal.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QComboBox>
#include <QMessageBox>
#include <fcntl.h>
#include <termios.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// The device's end of a serial line.
class Terminal {
public:
    Terminal() : m_file(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK))
    {
        unlockpt(m_file);
        // Never closed, so that no other test gets a line of this name as long as the port's lock file may be there.
        std::ignore = open(ptsname(m_file), O_RDWR | O_NOCTTY | O_CLOEXEC);
    }
    ~Terminal() { Unplug(); }
    void Unplug() { close(std::exchange(m_file, -1)); }
    QString Port() const { return QString::fromLatin1(ptsname(m_file)); }
    speed_t Speed() const
    {
        termios settings{};
        tcgetattr(m_file, &settings);
        return cfgetospeed(&settings);
    }

    // Waits for these bytes, and forgets what came up to their end.
    bool Hears(const QByteArray& command)
    {
        const auto hasCome = [&] {
            for (char byte; read(m_file, &byte, 1) == 1;)
                heard += byte;
            return heard.contains(command);
        };
        if (!WaitUntil(hasCome)) return false;
        heard.remove(0, heard.indexOf(command) + command.size());
        return true;
    }
    void Say(const QByteArray& bytes) const // one by one, as a slow line brings them
    {
        for (const char byte : bytes) {
            ASSERT_EQ(write(m_file, &byte, 1), 1);
            QCoreApplication::processEvents();
        }
    }

    QByteArray heard;

private:
    int m_file;
};

QByteArray Report(int position)
{
    return QByteArray::fromHex("5aa503824f4b") + char(position);
}

QByteArray State(int position)
{
    return "STATE SLP:0,WJ:" + QByteArray::number(position) + ",YG:1,BRT:50,TEMP:-3,SEL:0,MIN:0,MAX:100\r\n";
}

class Nosepiece : public PaneFixture {
protected:
    Nosepiece()
    {
        ReplaceFile(codesFile, "\xEF\xBB\xBF"
                               "100\r\n\r\n0\r\n 645 \r\n1300\r\n");
        RegisterNosepiecePanel(panels, calibration, codesFile);
        Configure(u"generic"_s, true, u"none"_s); // the panel is there, and takes up what follows at once
    }
    ~Nosepiece() override { pane.reset(); }

    void Configure(const QString& vendor, bool electric, const QString& port)
    {
        calibration.SetNosepiece({port, vendor, electric, {{u"4X"_s, 1e6}, {u"10X"_s, 2e6}, {u"40X"_s, 3e6}}});
    }
    bool Becomes(double scale)
    {
        return WaitUntil([&] { return calibration.GetCurrentCalibrationScale() == scale; });
    }
    bool Fails()
    {
        return WaitUntil([&] { return !shell.failures.isEmpty(); }) &&
               std::exchange(shell.failures, {}) == QStringList{u"ids_noseerr"_s};
    }
    QTimer& Pause() { return *pane->findChild<QTimer*>(u"pause"_s); } // of the open port
    ImplMarkButton& Positions() { return *pane->findChild<ImplMarkButton*>(); }
    bool IsLive() { return Positions().Button(0).isEnabled(); }

    const QString codesFile = shell.Folder() + u"/kirvel.txt"_s;
    Calibration calibration{shell.GetServices()};
};

} // namespace

TEST_F(Nosepiece, SpeaksEveryProtocol)
{
    const QByteArray query = QByteArray::fromHex("5aa50684100301 0000 9e");
    const QByteArray move = QByteArray::fromHex("5aa50683100301 0003 a0"), noise = "\xFF\x5A\x01"_ba;
    const struct {
        const char* vendor;
        bool electric;
        speed_t speed;
        QByteArray opening, atSecond, toThird, atThird, farewell;
    } rows[] = {
        {"generic", true, B115200, query, noise + Report(2), move, Report(9) + Report(3)},
        {"generic", false, B115200, query, Report(2), {}, Report(0) + Report(3)},
        {"sunny2", true, B115200, query, Report(1) + noise + Report(2), move, Report(3)},
        {"sunny2", false, B9600, "OOOOQQQQ", "OK332222", {}, "3111", "CCCC"},
        {"yongxin", true, B115200, "WJTN\r",
         "?3\r\xFF"
         "2\r",
         "WJTN 3\r", "\n3\r"},
        {"yongxin", false, B115200, "STATE\r\n", noise + State(2), {}, "STATE SLP:0\r\n" + State(3)},
        {"kirvel", true, B9600, "XH\rXN\r", noise + "XN3E8 ok\r", "XG   514\r", "XH?\rXN005DC7\r"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << row.vendor << ' ' << row.electric);
        Terminal device;
        Configure(QLatin1String(row.vendor), row.electric, device.Port());
        ASSERT_TRUE(device.Hears(row.opening));
        Pause().blockSignals(true); // the machine may be slow, but not the line
        EXPECT_EQ(device.Speed(), row.speed);
        device.Say(row.atSecond); // turned by hand
        EXPECT_TRUE(Becomes(2e6));
        EXPECT_EQ(Positions().Mark(), 1);
        Positions().Button(2).click();
        EXPECT_TRUE(device.Hears(row.toThird));
        EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 2e6) << "it isn't there yet";
        device.Say(row.atThird);
        EXPECT_TRUE(Becomes(3e6));

        Configure({}, true, {});
        EXPECT_TRUE(device.Hears(row.farewell));
        EXPECT_EQ(device.heard.replace("WJTN\r", "").replace("STATE\r\n", "").replace("XN\r", ""), QByteArray())
            << "nothing but polls: neither a report nor a click on a manual one makes it move";
        EXPECT_FALSE(Positions().isVisible());
    }
    EXPECT_TRUE(shell.failures.isEmpty());
}

TEST_F(Nosepiece, RepliesThatMeanNoPositionAreSkipped)
{
    const struct {
        const char* key;
        bool electric;
        QByteArray reply;
        bool wantsQuery;
    } rows[] = {{"kirvel", true, "XN3E8\r"}, // 650
                {"kirvel", true, "XN1F3\r"}, // below 500
                {"yongxin", false, State(0)},
                {"yongxin", true, "R\r", true}};
    for (auto row : rows) {
        NoseReplies replies;
        NoseProtocolOf(QLatin1String(row.key), row.electric).parse(row.reply, std::array{0, 661}, replies);
        EXPECT_TRUE(replies.positions.empty() && row.reply.isEmpty());
        EXPECT_EQ(replies.wantsQuery, row.wantsQuery);
    }
}

TEST_F(Nosepiece, IsPolledAndFollowsTheToolbar)
{
    Terminal device;
    Configure(u"yongxin"_s, true, device.Port());
    ASSERT_TRUE(device.Hears("WJTN\r") && device.Hears("WJTN\r"));
    calibration.Choose(1);
    Positions().Button(0).click(); // before the command before has left
    EXPECT_TRUE(device.Hears("WJTN 2\r") && device.Hears("WJTN 1\r"));
}

TEST_F(Nosepiece, GroupsOfFourAreFoundAgainAfterAPause)
{
    Terminal device;
    Configure(u"sunny2"_s, false, device.Port());
    ASSERT_TRUE(device.Hears("QQQQ"));
    bool isOver = false;
    const QObject listener;
    QObject::connect(&Pause(), &QTimer::timeout, &listener, [&] { isOver = true; });
    device.Say("\xFF");
    ASSERT_TRUE(WaitUntil([&] { return isOver || Pause().isActive(); }));
    if (!isOver) Pause().start(0);
    ASSERT_TRUE(WaitUntil([&] { return isOver; }));
    Pause().blockSignals(true);
    device.Say("2000");
    EXPECT_TRUE(Becomes(2e6));
}

TEST_F(Nosepiece, ALostPortIsReportedOnceAndOpenedAgainByTheDialog)
{
    const QString link = shell.Folder() + u"/tty"_s;
    Configure(u"generic"_s, true, link);
    EXPECT_TRUE(Fails());
    EXPECT_FALSE(IsLive());

    Terminal device;
    QFile::link(device.Port(), link);
    auto* dialog = new CNoseDlg(shell, live, calibration);
    dialog->show();
    dialog->accept();
    EXPECT_TRUE(device.Hears("\x9E") && IsLive());
    EXPECT_FALSE(Find<QAbstractButton>("Calibrate...")->isEnabled());
    Open();
    EXPECT_TRUE(Find<QAbstractButton>("Calibrate...")->isEnabled());

    device.Unplug();
    EXPECT_TRUE(Fails());
    EXPECT_FALSE(IsLive());
}

TEST_F(Nosepiece, ALostPortTellsThatItIsGone)
{
    Terminal device;
    NosePort port(device.Port(), NoseProtocolOf(u"generic"_s, true), {}, nullptr);
    QString reason;
    QObject::connect(&port, &NosePort::Failed, &port, [&](const QString& text) { reason = text; });
    device.Unplug();
    EXPECT_TRUE(WaitUntil([&] { return !reason.isEmpty(); }));
    EXPECT_EQ(reason, glossan_string("ids_noselost"));
}

TEST_F(Nosepiece, TheDialogTakesItsSlotsFromTheCodes)
{
    Configure({}, true, u"ttyUSB1"_s);
    auto* dialog = new CNoseDlg(shell, live, calibration, codesFile);
    auto& vendor = *dialog->findChild<QComboBox*>();
    auto& list = *dialog->findChild<CListCtrlCy*>();
    vendor.setCurrentIndex(vendor.findData(u"kirvel"_s));
    const struct {
        QByteArray codes;
        int count;
        const char* failure;
    } rows[] = {{"7\n0\n", 3, "ids_errfileformat"}, {"7\n"_ba.repeated(12), 3, "ids_intminmax"}, {"7\n8", 2, ""}};
    for (const auto& row : rows) {
        ReplaceFile(codesFile, row.codes);
        emit vendor.activated(vendor.currentIndex());
        EXPECT_EQ(list.topLevelItemCount(), row.count);
        EXPECT_EQ(std::exchange(shell.failures, {}).join(u' '), QLatin1String(row.failure));
    }

    QString message;
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) { message = box.text(), box.accept(); });
    const WithDialogs<CNameDlg> typing([](CNameDlg& name) {
        name.findChild<QLineEdit*>()->setText(u" 10X"_s);
        name.accept();
        name.reject();
    });
    list.SelectRow(0);
    emit list.itemDoubleClicked(list.topLevelItem(0), 0);
    EXPECT_TRUE(message.contains(u"\"10X\""));
    dialog->accept();
    EXPECT_EQ(calibration.Nosepiece().port, u"ttyUSB1"_s);
    EXPECT_EQ(calibration.Choices(), (QStringList{u"4X"_s, u"10X"_s}));
}
