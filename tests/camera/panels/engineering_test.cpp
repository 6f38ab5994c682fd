#include "camera/engineering.h"
#include "camera/panecamera.h"
#include "camera/vendordlgs.h"
#include "modal.h"
#include "platform/sarnix/engineering.h"
#include "platform/sarnix/service.h"
#include "widgets/numedit.h"

#include <QComboBox>

using namespace Qt::StringLiterals;

class Engineering : public PaneFixture {
protected:
    Engineering() { RegisterEngineeringCommands(m_table, live); }
    bool RunCommand(int number) { return ::Run(*m_table.Find({CommandOwner::MainFrame, number}), {shell}); }

    static QString Send(QDialog& dialog, const std::map<QString, const char*>& fields)
    {
        for (const auto& [name, text] : fields)
            dialog.findChild<QLineEdit*>(name)->setText(QLatin1String(text));
        dialog.accept();
        return dialog.findChild<QLabel*>(u"result"_s)->text();
    }

    // Only the registers are wanted, not the frames.
    void OpenSlowly(const char* id)
    {
        Open(id);
        live.Put(CameraOptionCode::DigitalBin, 8);
        live.Put(CameraOptionCode::ExposureTime, 15'000'000);
    }

private:
    CommandTable m_table{false};
};

TEST_F(Engineering, UsbRequestsWriteAndReadRegisters)
{
    OpenSlowly("simulated-stage");
    CUsbVendorDlg dialog(nullptr, live);
    EXPECT_EQ(Send(dialog, {{u"Index"_s, "ffc"}, {u"Length"_s, "3"}, {u"Buffer"_s, "A1z2B4ffff"}}), "HRESULT: OK"_L1);
    dialog.findChild<QComboBox*>()->setCurrentIndex(1);
    EXPECT_EQ(Send(dialog, {{u"Length"_s, "10"}}), "HRESULT: OK"_L1);
    EXPECT_EQ(dialog.findChild<QLineEdit*>(u"Buffer"_s)->text(), "a102b400"_L1);
    EXPECT_EQ(dialog.findChild<QLineEdit*>(u"Length"_s)->text(), "4"_L1) << "the bank ends there";
    EXPECT_EQ(Send(dialog, {{u"Index"_s, "1000"}}), "HRESULT: FAIL"_L1);
    EXPECT_EQ(dialog.findChild<QLineEdit*>(u"Buffer"_s)->text(), QString());
    Send(dialog, {{u"Length"_s, "ffffffff"}});
    Send(dialog, {{u"Value"_s, "12x"}});
    EXPECT_EQ(std::exchange(shell.failures, {}).join(u' '), "ids_outofrange ids_inputv"_L1);
}

TEST_F(Engineering, WordsGoToTheirRegister)
{
    OpenSlowly("simulated-trigger");
    ASSERT_EQ(VendorBusOf(live), VendorBus::GigE);
    CGigeVendorDlg dialog(nullptr, live);
    EXPECT_EQ(Send(dialog, {{u"Register"_s, "10"}, {u"Buffer"_s, "xyz"}}), "RESULT:"_L1);
    EXPECT_EQ(Send(dialog, {{u"Buffer"_s, " 1  ffffffff stop 7"}}), "HRESULT: OK"_L1);
    EXPECT_EQ(Send(dialog, {{u"Register"_s, ""}, {u"Buffer"_s, "1c 0xabcd"}}), "HRESULT: OK"_L1);
    QByteArray read(16, 0);
    live.Query<IVendorRequests>()->VendorRequest({.in = true, .index = 0x10}, read);
    EXPECT_EQ(read.toHex(), "01000000ffffffff00000000cdab0000");
    EXPECT_EQ(Send(dialog, {{u"Register"_s, "3"}}), "HRESULT: 0x80070057"_L1);
    live.Close();
    EXPECT_EQ(Send(dialog, {{u"Register"_s, "4"}}), "HRESULT: 0x80070057"_L1) << "nothing is sent";
}

TEST_F(Engineering, TheOffsetIsCheckedSentAndKept)
{
    EXPECT_FALSE(RunCommand(31678));
    camera->settings = {{CameraOptionCode::AdOffset, {{-255, 255, 3}, 0}}};
    Open();
    const struct {
        const char *typed, *failure;
        int sent, kept;
    } rows[] = {{"-255", "", -255, -255},
                {"256", "ids_outofrange", -255, -255},
                {"12a", "ids_inputv", -255, -255},
                {"", "", 3, -255}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.typed);
        const WithDialogs<QDialog> typing([&](QDialog& dialog) {
            dialog.findChild<CNumEdit*>()->SetText(QLatin1String(row.typed));
            QTest::keyClick(&dialog, Qt::Key_Return);
            EXPECT_EQ(dialog.isVisible(), *row.failure != 0);
            dialog.reject();
        });
        RunCommand(31678);
        EXPECT_EQ(std::exchange(shell.failures, {}).join(u' '), QLatin1String(row.failure));
        EXPECT_EQ(camera->get_Option(CameraOptionCode::AdOffset), row.sent);
        EXPECT_EQ(shell.GetServices().profile.GetProfileInt(u"Settings"_s, u"AdOffset"_s, 0), row.kept);
    }
}

TEST_F(Engineering, FactoryModeListsMoreCameras)
{
    const size_t before = live.Devices().size();
    int changes = 0;
    QObject::connect(&live, &LiveCamera::DevicesChanged, pane.get(), [&] { ++changes; });
    const WithDialogs<QDialog> enabling([](QDialog& dialog) {
        PressButton(dialog, "factory");
        dialog.accept();
    });
    RunCommand(31585);
    EXPECT_GT(live.Devices().size(), before);
    EXPECT_EQ(changes, 1);
    DllputPrivateFlag(0, FactoryModeFlag);
    EXPECT_EQ(DllgetPrivateFlag(), IppFlag | SimdFlag);
}
