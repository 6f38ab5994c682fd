#include "camera/trigger/triggersheet.h"

#include "base/files.h"
#include "camera/exposuredlgs.h"
#include "camera/panecamera.h"
#include "camera/trigger/ioadvancedpage.h"
#include "camera/trigger/iocontrolpage.h"
#include "camera/trigger/outputpage.h"
#include "camera/trigger/sequencepage.h"
#include "camera/trigger/st4dlg.h"
#include "files/formats/naming.h"
#include "modal.h"
#include "platform/sarnix/iolines.h"
#include "view/preferencessheet.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QRadioButton>
#include <QTabWidget>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

const std::string kApplied = FailureKeyOf([] {});

template <class Widget> Widget& Child(const QWidget& parent, const char* name)
{
    return *parent.findChild<Widget*>(QLatin1String(name));
}

void Choose(const QWidget& parent, const char* list, int index)
{
    Child<QComboBox>(parent, list).setCurrentIndex(index);
}

void ChooseFromMenu(const QWidget& page, const QString& text)
{
    auto* menu = page.findChild<QMenu*>();
    emit menu->aboutToShow();
    for (QAction* action : menu->actions())
        if (action->text().remove(u'&') == text) return action->trigger();
    FAIL() << qPrintable(text);
}

class TriggerSheet : public PaneFixture {
protected:
    TriggerSheet() { pane.reset(); }

    static std::string Apply(CPreferencePage& page) // as the sheet does it
    {
        return FailureKeyOf([&] {
            CommitNumbers(&page);
            page.Apply();
        });
    }
    void Import(const QWidget& page, const QByteArray& text)
    {
        const QString path = shell.Folder() + u"/steps.txt"_s;
        ReplaceFile(path, text);
        const auto user = ChooseFile(path);
        ChooseFromMenu(page, u"Import..."_s);
    }

    Profile& profile = shell.GetServices().profile;
    LiveSequence sequence;
};

} // namespace

TEST_F(TriggerSheet, HasThePagesOfItsCameraAndClosesWithIt)
{
    profile.WriteProfileInt(u"IoControl"_s, u"Page"_s, 5);
    for (const auto& [id, pages] : {std::pair{"simulated-trigger", 4}, {"scripted", 2}}) {
        Open(id);
        int seen = 0;
        const WithDialogs<CPreferencesSheet> user([&](CPreferencesSheet& sheet) {
            seen = sheet.findChild<QTabWidget*>()->count();
            EXPECT_EQ(sheet.findChild<QTabWidget*>()->currentIndex(), 1);
            live.Close();
        });
        ShowTriggerSheet(nullptr, shell, live, sequence);
        EXPECT_EQ(seen, pages) << id;
    }
}

TEST_F(TriggerSheet, AnImportedSequenceReachesTheHardware)
{
    Open("simulated-trigger");
    live.OnSetLiveResolution(int(live.Model().resolutions.size()) - 1);
    live.SetLiveRoi({0, 0, 64, 64});
    live.Put(CameraOptionCode::TriggerMode, 1);
    sequence.type = SequenceType::Hardware;
    int applied = 0;
    CSequencePage page(profile, live, sequence, [&](int steps) { applied = steps; });
    Import(page, "1000,200,0\n0,0,0\n3000,0,0\n");
    ASSERT_EQ(Apply(page), kApplied);
    EXPECT_EQ(applied, 3);
    EXPECT_EQ(LoadModelSequence(profile, live.Model().name), sequence.current);

    uint32_t last = 0;
    for (const int64_t time : {1000, 1000, 3000, 1000}) {
        live.Interface()->Trigger(1);
        std::optional<CameraFrame> frame;
        ASSERT_TRUE(WaitUntil([&] {
            frame = live.GrabFrame();
            return frame && frame->gain == 200 && frame->number > last;
        }));
        last = frame->number;
        EXPECT_EQ(frame->exposureTime, time);
    }
}

TEST_F(TriggerSheet, ARefusedSequenceChangesNothing)
{
    Open("simulated-trigger");
    const struct {
        std::vector<SequenceStep> steps;
        std::string failure;
    } rows[] = {{{}, "ids_inputv"},
                {{{1000, 0, 0}}, "ids_linerr"},
                {{{0, 0, 0}, {0, 1, 0}}, "ids_linerr"},
                {{{0, 0, 0}, {4'000'000'000, 0, 0}}, "ids_linerr"},
                {{{0, 200, 0}}, kApplied}};
    for (const auto& row : rows) {
        sequence = {.current = {{}, row.steps}};
        CSequencePage page(profile, live, sequence, {});
        Choose(page, "type", 1);
        EXPECT_EQ(Apply(page), row.failure);
        EXPECT_EQ(sequence.type, row.failure != kApplied ? SequenceType::Off : SequenceType::Planned);
    }
}

TEST_F(TriggerSheet, ALoadedSequenceSurvivesANewCountAndIsSaved)
{
    Open("simulated-trigger");
    StoreSavedSequences(profile, {{{}, {{2000, 300, 1500}}}});
    CSequencePage page(profile, live, sequence, {});
    ChooseFromMenu(page, u"No name"_s);
    auto& number = Child<CNumEdit>(page, "number");
    for (const QString& count : {u"300"_s, u"2"_s}) {
        number.SetText(count);
        QTest::keyClick(&number, Qt::Key_Return);
    }
    EXPECT_EQ(shell.failures, QStringList{u"ids_outofrange"_s});
    const QTreeWidgetItem& first = *page.findChild<CListCtrlCy*>()->topLevelItem(0);
    EXPECT_EQ(first.text(2), u"300"_s);
    EXPECT_EQ(first.text(3), u"1s500ms"_s);

    Choose(page, "type", 1);
    number.SetText({}); // another number may still be to come
    EXPECT_EQ(Apply(page), "ids_inputv");
    number.SetText(u"2"_s);

    const WithDialogs<CNameDlg> user([](CNameDlg& dialog) {
        dialog.findChild<QLineEdit*>()->setText(u"Two"_s);
        dialog.accept();
    });
    ChooseFromMenu(page, u"Save..."_s);
    EXPECT_EQ(LoadSavedSequences(profile).at(1), (SequenceRecord{u"Two"_s, {{2000, 300, 1500}, {}}}));
}

TEST_F(TriggerSheet, AStepIsOfferedTheTimeOfTriggeredFrames)
{
    Open("simulated-trigger");
    live.Put(CameraOptionCode::TriggerExposureTime, 25'000);
    sequence.current.steps.resize(1);
    CSequencePage page(profile, live, sequence, {});
    const WithDialogs<CExposureTimeSecDlg> user([](CExposureTimeSecDlg& dialog) { dialog.accept(); });
    auto& list = *page.findChild<CListCtrlCy*>();
    list.SelectRow(0);
    QTest::keyClick(&list, Qt::Key_Right);
    QTest::keyClick(&list, Qt::Key_F2); // as a double click
    EXPECT_EQ(list.topLevelItem(0)->text(1), u"25ms"_s);
}

TEST_F(TriggerSheet, TheManagerExportsOneSequenceAndAppendsWhatItImports)
{
    Open("simulated-trigger");
    const SequenceRecord first{u"First"_s, {{1, 2, 3}}}, second{u"My test run"_s, {{4, 5, 6}}};
    StoreSavedSequences(profile, {first, second});
    CSequencePage page(profile, live, sequence, {});
    const auto files = ChooseFile(shell.Folder() + u"/second.txt"_s);
    const WithDialogs<QDialog> user([](QDialog& manager) {
        auto* list = manager.findChild<CListCtrlCy*>();
        if (!list) return;
        EXPECT_FALSE(Child<QPushButton>(manager, "export").isEnabled());
        list->SelectRow(1);
        PressButton(manager, "export");
        PressButton(manager, "import");
        manager.accept();
    });
    ChooseFromMenu(page, u"Management..."_s);
    EXPECT_EQ(LoadSavedSequences(profile), (std::vector{first, second, second}));
}

TEST_F(TriggerSheet, WritesWhatAppliesToTheChosenLine)
{
    Open("simulated-trigger");
    IIoLines& lines = *live.Query<IIoLines>();
    lines.put_Io(2, IoSetting::TriggerDelay, 77);
    CIoControlPage page(live);
    Choose(page, "line", 2);
    Child<CNumEdit>(page, "debouncer").SetText(u"20001"_s);
    EXPECT_EQ(Apply(page), "ids_outofrange");
    Child<CNumEdit>(page, "debouncer").SetText(u"20000"_s);
    Child<CNumEdit>(page, "triggerDelay").SetText({});
    EXPECT_EQ(Apply(page), kApplied);
    EXPECT_EQ(lines.get_Io(2, IoSetting::DebouncerTime), 20000);
    EXPECT_EQ(lines.get_Io(0, IoSetting::DebouncerTime), 0);
    EXPECT_EQ(lines.get_Io(2, IoSetting::TriggerDelay), 77);

    Choose(page, "line", 1);
    EXPECT_FALSE(Child<QComboBox>(page, "direction").isEnabled());
    Choose(page, "outputMode", 3);
    Child<CNumEdit>(page, "userValue").SetText(u"9"_s);
    Child<CNumEdit>(page, "strobeDelay").SetText(u"5"_s);
    EXPECT_EQ(Apply(page), kApplied);
    EXPECT_EQ(lines.get_Io(1, IoSetting::OutputMode), 3);
    EXPECT_EQ(lines.get_Io(0, IoSetting::UserValue), 9);
    EXPECT_EQ(lines.get_Io(0, IoSetting::StrobeDelay), 0);
}

TEST_F(TriggerSheet, TheUartShowsAnswersOfOneAndTwoBytes)
{
    Open("simulated-trigger");
    CIoAdvancedPage page(profile, live, {});
    Choose(page, "baudRate", 3);
    EXPECT_EQ(profile.GetProfileInt(u"Settings"_s, u"UartBaudrate"_s, 0), 0);
    Child<QCheckBox>(page, "uart").setChecked(true);
    EXPECT_EQ(profile.GetProfileInt(u"Settings"_s, u"UartBaudrate"_s, 0), 3);
    const auto exchange = [&](const QStringList& texts) {
        for (const QString& text : texts) {
            Child<QLineEdit>(page, "tx").setText(text);
            PressButton(page, "send");
        }
        PressButton(page, "recv");
        return Child<QLineEdit>(page, "rx").text();
    };
    EXPECT_EQ(exchange({u"41"_s}), u"41"_s);
    EXPECT_EQ(exchange({u"ff34"_s, u"12"_s}), u"1234"_s);
    EXPECT_EQ(exchange({u"4G"_s}), u"00000000"_s);
    EXPECT_EQ(shell.failures, QStringList{u"ids_inputv"_s});
}

TEST_F(TriggerSheet, RawFramesGetTheirFolderAndLeaveTheOutputMode)
{
    for (const bool raw : {true, false}) {
        COutputPage page(shell, raw);
        EXPECT_EQ(page.findChild<CPathEdit*>()->isEnabled(), raw);
        const QString folder = shell.Folder() + (raw ? u"/raw"_s : u"/color"_s);
        page.findChildren<QRadioButton*>().back()->click();
        page.findChild<CPathEdit*>()->SetPath(folder);
        EXPECT_EQ(Apply(page), kApplied);
        EXPECT_EQ(shell.GetNaming().GetSaveFolder(u"Auto"_s, false), folder);
        EXPECT_EQ(GetTriggerOutputMode(profile), raw ? TriggerOutputMode::VideoWindow : TriggerOutputMode::Disk);
    }
}

TEST_F(TriggerSheet, TheSampleNameHasTheTypeThatTheFilesGet)
{
    shell.GetNaming().automatic.imageExtension = u"jpg"_s;
    Open("simulated-trigger");
    for (const auto& [bits, type] : {std::pair(8, u".jpg"_s), {12, u".tif"_s}}) { // JPEG holds 8 bits
        live.Put(CameraOptionCode::BitDepth, bits);
        ASSERT_TRUE(WaitUntil([&] {
            const auto frame = live.GrabFrame();
            return frame && (frame->image.BitCount() > 24) == (bits > 8);
        }));
        QString sample;
        const WithDialogs<CPreferencesSheet> user([&](CPreferencesSheet& sheet) {
            sample = Child<QLabel>(sheet, "sample").text().section(u'\n', 0, 0);
            sheet.reject();
        });
        ShowTriggerSheet(nullptr, shell, live, sequence);
        EXPECT_TRUE(sample.endsWith(type)) << qPrintable(sample);
    }
}

TEST_F(TriggerSheet, NoGuidePulseOutlastsItsDialog)
{
    Open("simulated-telescope");
    live.SetLiveRoi({0, 0, 64, 64});
    IGuidePort& port = *live.Query<IGuidePort>();
    auto* dialog = new CSt4Dlg(nullptr, profile, live);
    dialog->show();
    dialog->findChild<CNumEdit*>()->SetText(u"60001"_s);
    PressButton(*dialog, "Up");
    EXPECT_EQ(shell.failures, QStringList{u"ids_intminmax"_s});
    EXPECT_TRUE(port.IsIdle());
    dialog->findChild<CNumEdit*>()->SetText(u"60000"_s);
    PressButton(*dialog, "Up");
    EXPECT_FALSE(port.IsIdle());
    EXPECT_FALSE(Child<QPushButton>(*dialog, "Left").isEnabled());
    dialog->reject();
    ProcessPostedEvents();
    EXPECT_TRUE(port.IsIdle());
    EXPECT_EQ(profile.GetProfileInt(u"Settings"_s, u"St4DlgDuration"_s, 0), 60000);

    dialog = new CSt4Dlg(nullptr, profile, live);
    dialog->show();
    PressButton(*dialog, "Up");
    EXPECT_FALSE(port.IsIdle());
    bool isIdleAtClosing = false;
    const QObject listener;
    QObject::connect(&live, &LiveCamera::Closing, &listener, [&] { isIdleAtClosing = port.IsIdle(); });
    live.Close();
    EXPECT_TRUE(isIdleAtClosing);
    ProcessPostedEvents();
}
