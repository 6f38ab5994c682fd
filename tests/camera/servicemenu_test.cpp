/*
 * Drives the service menu of the camera pane against simulated cameras, and the address dialogs by
 * themselves. Each lookup of an item builds the menu anew, so whether it is there, enabled or
 * checked is the state at that moment. A triggered item acts on the live camera, and the tests
 * read the outcome back from there, from the shell's list of failures or from the list of devices.
 * Modal dialogs are answered by handlers that must be set up before the item is triggered.
 */
#include "base/files.h"
#include "camera/addressdlgs.h"
#include "camera/panecamera.h"
#include "camera/servicemenu.h"
#include "capture/live/videoframe.h"
#include "modal.h"
#include "platform/sarnix/simulated/simulated.h"
#include "waituntil.h"
#include "widgets/dialogs.h"

#include <QMenu>
#include <QMessageBox>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

class ServiceMenu : public PaneFixture {
protected:
    // Destroys the menu of the call before, so an action must be used before the next lookup. Null
    // if no text matches exactly, ampersand included.
    QAction* Item(const QString& text)
    {
        m_menu = std::make_unique<QMenu>();
        pane->OnBeforeShowPaneMenu(*m_menu);
        for (QAction* action : m_menu->findChildren<QAction*>())
            if (action->text() == text) return action;
        return nullptr;
    }
    QAction* Key(const char* key) { return Item(glossan_string(key)); }
    QString ListedName()
    {
        const auto devices = SimulatedCameras(false);
        return std::ranges::find(devices, live.Device().id, &CameraDevice::id)->name;
    }
    void OpenSmall(const char* id)
    {
        Open(id);
        live.ApplyLiveRoi({0, 0, 64, 64});
    }

private:
    std::unique_ptr<QMenu> m_menu;
};

TEST_F(ServiceMenu, SettingsSurviveAFileButNotDamageOrAnotherModel)
{
    const QTemporaryDir folder;
    for (const QString& name : {u"a.ini"_s, u"a.json"_s}) {
        const QString path = folder.filePath(name);
        const auto chooses = ChooseFile(path);
        // The equals sign and quotes mean something in an ini file and must come back unchanged,
        // or the import would take this for another model. The exposure lies above INT32_MAX and
        // the hue below zero, so both signs of number are covered.
        camera->model.name = u"Model = \"1\""_s;
        camera->settings = {{ExposureTime, {{1, UINT32_MAX, 1}, 4'000'000'000}}, {Hue, {{-180, 180, 0}, -17}}};
        Open();
        Key("ids_exsf")->trigger();
        // Both values are overwritten first, so "0 1" after a failure's key proves that nothing
        // was taken from the file.
        const auto import = [&] {
            live.Put(Hue, 0);
            live.Put(ExposureTime, 1);
            Key("ids_imsf")->trigger();
            return std::exchange(shell.failures, {}).join(u' ') +
                   u"%1 %2"_s.arg(live.Get(Hue)).arg(live.Get(ExposureTime));
        };
        EXPECT_EQ(import(), u"-17 4000000000"_s);
        camera->model.name = u"Other"_s;
        EXPECT_EQ(import(), u"ids_othermodel0 1"_s);
        // Keeps the length and a hue within -180 to 180, so only a check of the contents can
        // notice. The model is still the other one, yet damage is what gets reported.
        ReplaceFile(path, ReadWholeFile(path).replace("-17", "-18"));
        EXPECT_EQ(import(), u"ids_errordata0 1"_s);
    }
}

// With another binning, what was measured in the live picture goes.
TEST_F(ServiceMenu, ImportedSettingsChangeTheBinningOnlyIfTheUserAgrees)
{
    const QTemporaryDir folder;
    const auto chooses = ChooseFile(folder.filePath(u"a.ini"_s));
    camera->settings = {{HardwareBin, {{1, 4, 1}, 2}}};
    Open();
    Key("ids_exsf")->trigger();
    live.Put(HardwareBin, 1);
    auto* window = new CVideoFrame(shell, live);
    shell.CreateChildFrame(window);
    // Gives the import something to lose, hence the question.
    window->View()->AddLayer<WorkLayer>([] { return u"It was measured in"_s; });
    // No comes first: after Yes the camera would already have the file's binning of 2.
    for (const auto& [answer, bin] : {std::pair(QMessageBox::No, 1), {QMessageBox::Yes, 2}}) {
        const WithDialogs<QMessageBox> user([&](QMessageBox& box) { box.button(answer)->click(); });
        Key("ids_imsf")->trigger();
        EXPECT_EQ(live.Get(HardwareBin), bin);
    }
    shell.DeleteWindows();
}

TEST_F(ServiceMenu, OffersWhatTheCameraHas)
{
    // Without a camera the item is absent, not merely disabled.
    EXPECT_FALSE(Key("ids_exsf"));
    OpenSmall("simulated-telescope");
    EXPECT_FALSE(Key("ids_exs0")->isEnabled());
    EXPECT_FALSE(Key("ids_ipaddress"));
    EXPECT_FALSE(Key("ids_extemp")->isEnabled());
    live.LogTemperature();
    EXPECT_TRUE(Key("ids_extemp")->isEnabled());
    // Temperatures count in tenths: -123 is written as -12.3.
    EXPECT_EQ(TemperatureLogCsv({{QDateTime({2026, 3, 5}, {14, 7, 9}), -123}}), "\"20260305T14:07:09\", -12.3\n");

    Item(u"Monochrome &Vertical Stripes"_s)->trigger();
    EXPECT_TRUE(Item(u"Monochrome &Vertical Stripes"_s)->isChecked());
    // Frames from before the choice may still arrive. In the pattern a pixel's value is its
    // column, whatever the row.
    EXPECT_TRUE(WaitUntil([&] {
        const auto frame = live.GrabFrame();
        return frame && frame->image.Row(3)[10] == 10 && frame->image.Row(40)[50] == 50;
    }));
}

TEST_F(ServiceMenu, ANewNameIsListedAndAFailedExportIsTold)
{
    OpenSmall("simulated-trigger");
    // The empty name comes second, so there is a name to take away; the model's own then shows
    // again.
    for (const QString& name : {u"Left bench"_s, QString()}) {
        const WithDialogs<CNameDlg> types([&](CNameDlg& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            dialog.accept();
        });
        Key("ids_renamecamera")->trigger();
        EXPECT_EQ(ListedName(), name.isEmpty() ? live.Model().name : name);
    }
    const WithDialogs<CAddressDlg> types([&](CAddressDlg& dialog) {
        dialog.findChild<QLineEdit*>()->setText(u"0xFFFFFFFF"_s);
        dialog.accept();
    });
    Key("ids_exsa")->trigger();
    EXPECT_EQ(shell.failures, QStringList(u"ids_dfcexportfail"_s));
}

TEST(AddressDialogs, TakeOnlyWholeAddresses)
{
    FakeShell shell;
    // 0x1A2B is 4096 + 2560 + 32 + 11 = 6699. Spaces around are ignored, and -1 stands for a
    // dialog that didn't accept.
    for (const auto& [text, address] : {std::pair("0x1A2B", 6699), {" 6699 ", 6699}, {"12a", -1}}) {
        CAddressDlg dialog(nullptr);
        dialog.findChild<QLineEdit*>()->setText(QLatin1String(text));
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted ? int(dialog.Address()) : -1, address) << text;
    }
    // A short mask is filled with zeros on the right, 255.255 becoming 0xFFFF0000, but a short
    // address or an empty mask is refused. Without manual the fields don't reach the record.
    const struct {
        bool manual;
        const char *address, *mask;
        std::optional<GigeIpRecord> record;
    } rows[] = {
        {true, "192.168.1.20", "255.255", GigeIpRecord{true, 0xC0A80114, 0xFFFF0000}},
        {true, "192.168.1", "255.255.255.0", {}},
        {true, "192.168.1.20", "", {}},
        {false, "", "255.0.0.0", GigeIpRecord()},
    };
    for (const auto& row : rows) {
        CGigenetDlg dialog(nullptr, {row.manual});
        dialog.findChild<QLineEdit*>(u"address"_s)->setText(QLatin1String(row.address));
        dialog.findChild<QLineEdit*>(u"mask"_s)->setText(QLatin1String(row.mask));
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted ? std::optional(dialog.Record()) : std::nullopt, row.record);
    }
}
