/*
 * Drives the preferences sheet as a user would: a test finds a control by type or object name,
 * changes it, presses a button of the sheet, and then looks at the profile, the open windows or
 * the camera pane. The fixture puts a real main window on a temporary folder and a sheet on top of
 * it, so settings stored by one test don't reach the next through the profile. Changes that arrive
 * through the event loop are awaited with WaitUntil or flushed with ProcessPostedEvents before
 * they are checked.
 */
#include "testprogram.h"

#include "app/mainwindow.h"
#include "app/miscpage.h"
#include "app/visualstyle.h"
#include "camera/camerapane.h"
#include "camera/panelgroup.h"
#include "capture/live/livecamera.h"
#include "capture/live/livesource.h"
#include "capture/live/settings.h"
#include "capture/live/videoframe.h"
#include "files/browser/folderspane.h"
#include "files/formats/naming.h"
#include "files/formats/savetypes.h"
#include "image/convert.h"
#include "modal.h"
#include "view/frames/historypane.h"
#include "view/preferencessheet.h"
#include "view/save/browsedfolder.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "waituntil.h"
#include "widgets/dialogs.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QStyleOption>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {
// The members depend on each other in the order of their declaration: the window keeps its files
// in the folder, the sheet works on the window's frame, and the profile is a reference into the
// window's services. Reordering them would use something before it is built.
class Preferences : public testing::Test {
protected:
    // The sheet must have a button box with this button. Otherwise one of the two lookups gives
    // null and the click crashes the test.
    void Press(QDialogButtonBox::StandardButton button)
    {
        m_sheet.findChild<QDialogButtonBox*>()->button(button)->click();
    }

    // Applies at once and leaves the sheet open, so calls can follow each other. The index is the
    // position in the list, not a stored value.
    void Choose(const char* list, int index)
    {
        m_sheet.findChild<QComboBox*>(QLatin1String(list))->setCurrentIndex(index);
        Press(QDialogButtonBox::Apply);
    }

    const QTemporaryDir m_folder;
    MainWindow m_window{m_folder.path()};
    CPreferencesSheet m_sheet{*m_window.frame, m_window.Commands(), m_window.frame};
    Profile& m_profile = m_window.GetServices().profile;
};

// Lightness runs from 0 to 255. Pixels that are at least half transparent are skipped, as their
// colour is hardly seen, and an icon without any others gives 0, which fails a test for a light
// icon.
int LightestOf(const QImage& icon)
{
    int lightest = 0;
    for (int y = 0; y < icon.height(); ++y)
        for (int x = 0; x < icon.width(); ++x)
            if (const QColor color = icon.pixelColor(x, y); color.alpha() > 128)
                lightest = std::max(lightest, color.lightness());
    return lightest;
}
} // namespace

TEST_F(Preferences, OnlyWhatWasChangedIsStored)
{
    m_sheet.show();
    auto* types = m_sheet.findChild<QListWidget*>(u"filefmt"_s);
    // value(0) gives null when nothing matches, so the assertion below ends the test before the
    // pointer is used.
    QListWidgetItem* png = types->findItems(u"png"_s, Qt::MatchStartsWith).value(0);
    ASSERT_TRUE(png);
    png->setCheckState(Qt::Unchecked);
    EXPECT_TRUE(GetExtensionFlag(m_profile, u"png"_s, false)); // not yet
    Press(QDialogButtonBox::Apply);
    EXPECT_FALSE(GetExtensionFlag(m_profile, u"png"_s, false));
    EXPECT_TRUE(GetExtensionFlag(m_profile, u"jpg"_s, false));
    // The default of -1 comes back as long as nothing is stored under the key, which shows that
    // Apply left alone a setting that nobody touched.
    EXPECT_EQ(m_profile.GetProfileInt(u"Ruler"_s, u"clrGrid"_s, -1), -1);
    EXPECT_TRUE(m_sheet.isVisible());
}

TEST_F(Preferences, ARefusedValueKeepsTheSheetOpenAtItsField)
{
    m_sheet.show();
    m_sheet.activateWindow();
    // Without an active window, QApplication::focusWidget() is null, and the check of the focus
    // below could not succeed.
    EXPECT_TRUE(QTest::qWaitForWindowActive(&m_sheet));
    auto* external = m_sheet.findChild<CMiscPage*>()->findChild<CPathEdit*>();
    external->SetPath(u"/no/such/program"_s);
    // The signal is sent by hand, as SetPath isn't relied on to announce a change that a user
    // would have made by typing.
    emit external->Changed();
    // Leaves the page with the bad path, so that the refusal has to bring that page back before
    // its field can take the focus.
    m_sheet.findChild<QTabWidget*>()->setCurrentIndex(0);
    Press(QDialogButtonBox::Ok);
    EXPECT_EQ(m_window.failures, QStringList(u"ids_notaprogram"_s));
    EXPECT_TRUE(m_sheet.isVisible());
    // The focus may be on the path editor itself or on a widget inside it.
    EXPECT_TRUE(external->isAncestorOf(QApplication::focusWidget()) || external == QApplication::focusWidget());

    external->SetPath(u"/bin/sh"_s);
    Press(QDialogButtonBox::Ok);
    EXPECT_FALSE(m_sheet.isVisible());
    EXPECT_EQ(m_profile.Get(ViewSettings::kExternalProgram), u"/bin/sh"_s);
}

TEST_F(Preferences, TheVisualStyleChangesOpenWindowsAndGoesBack)
{
    m_window.frame->show();
    // The palette is polled, since the new style may reach the frame only after some events.
    const auto shows = [&](const std::function<bool(QColor)>& isRight) {
        return WaitUntil([&] { return isRight(m_window.frame->palette().color(QPalette::Window)); });
    };
    // Must be read before the first change, as it is what index 0 has to restore.
    const QColor system = m_window.frame->palette().color(QPalette::Window);
    // Gives the history pane an entry before the style changes, so that its text has to follow the
    // new background.
    m_window.frame->OpenImageWindow({.image = DibFromImage(QImage(8, 8, QImage::Format_RGB32))});
    Choose("style", 2);
    EXPECT_TRUE(shows([](QColor color) { return color.lightness() < 80; }));
    const QListWidgetItem* step = m_window.frame->findChild<CHistoryPane*>()->item(0);
    EXPECT_GT(step->foreground().color().lightness(), 150) << "dark on dark";
    // This is the object name that Qt itself gives to the close button of a dock widget.
    const auto* close = m_window.frame->findChild<QAbstractButton*>(u"qt_dockwidget_closebutton"_s);
    EXPECT_GT(LightestOf(close->icon().pixmap(16).toImage()), 150) << "dark on dark";
    EXPECT_EQ(QIcon::themeName(), u"breeze-dark"_s);
    Choose("style", 0);
    EXPECT_TRUE(shows([&](QColor color) { return color == system; }));
    EXPECT_EQ(QIcon::themeName(), u"breeze"_s);
}

TEST_F(Preferences, OnlyWhatIsDisabledLooksSoInTheDesktopsColours)
{
    ApplyVisualStyle(VisualStyle::System);
    QPalette colors(Qt::black);
    colors.setColor(QPalette::Inactive, QPalette::WindowText, Qt::gray);
    QApplication::style()->polish(colors);
    // Without a group, color() reads the current one, which is Active in a new palette. Polishing
    // must therefore have replaced the grey of inactive text by the active colour.
    EXPECT_EQ(colors.color(QPalette::Inactive, QPalette::WindowText), colors.color(QPalette::WindowText));

    QStyleOption option;
    option.palette = colors;
    QPixmap icon(1, 1);
    icon.fill(QColor(255, 255, 255, 254)); // icons are transparent
    icon = QApplication::style()->generatedIconPixmap(QIcon::Disabled, icon, &option);
    // The pixel starts at an alpha of 254, so a value below 200 proves that the style faded it and
    // didn't just pass it on.
    EXPECT_LT(icon.toImage().pixelColor(0, 0).alpha(), 200);
}

TEST_F(Preferences, TheVisualStyleLeavesTheWindowInFront)
{
    m_window.frame->show();
    m_window.frame->activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(m_window.frame));
    for (int i = 0; i < 3; ++i)
        m_window.frame->OpenImageWindow({.image = DibFromImage(QImage(8, 8, QImage::Format_RGB32))});
    ProcessPostedEvents();
    // The style also serves as the index of the window to put in front, so three windows are
    // needed, and each round expects a different one. A style change that always raised the same
    // window would be noticed.
    for (const int style : {1, 2, 0}) {
        ChildWindow* front = m_window.frame->Windows().at(style);
        m_window.frame->Activate(front);
        // Ok closed the sheet in the round before, so it is shown anew.
        m_sheet.show();
        m_sheet.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&m_sheet));
        Choose("style", style);
        Press(QDialogButtonBox::Ok);
        m_window.frame->activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(m_window.frame));
        // A late event could still bring another window to the front, so the queue is emptied
        // before the check.
        ProcessPostedEvents();
        EXPECT_EQ(m_window.frame->ActiveWindow(), front) << style;
    }
}

TEST_F(Preferences, TheFolderIsRememberedFromWhenTheUserWantsIt)
{
    auto* pane = m_window.frame->findChild<CFoldersPane*>();
    auto* remember = m_sheet.findChild<CMiscPage*>()->findChild<QCheckBox*>(u"SaveCurrentDirectory"_s);
    // The pane may reach the folder some time after it was asked, so this waits until it reports
    // it.
    const auto choose = [&](const QString& folder) {
        pane->SelectFolder(folder);
        return WaitUntil([&] { return pane->GetCurrentFolder() == folder; });
    };
    ASSERT_TRUE(choose(u"/usr"_s));
    // After this click, the folder chosen next isn't stored and /usr stays. The second click takes
    // over the current folder on Apply, without waiting for another selection.
    remember->click();
    Press(QDialogButtonBox::Apply);
    ASSERT_TRUE(choose(m_folder.path()));
    EXPECT_EQ(m_profile.Get(kBrowsedFolder), u"/usr"_s);
    remember->click();
    Press(QDialogButtonBox::Apply);
    EXPECT_EQ(m_profile.Get(kBrowsedFolder), m_folder.path());
}

TEST_F(Preferences, TheOpenCameraFollowsAtOnce)
{
    m_window.frame->show();
    // Has to be set before the devices are listed, or the simulated camera that is looked for
    // might not be among them.
    m_profile.Set(CaptureSettings::kEverySimulated, true);
    LiveCamera& camera = m_window.program->Camera();
    const auto devices = camera.Devices();
    camera.Open(
        *std::ranges::find_if(devices, [](const auto& device) { return device.name.contains(u"astronomy"_s); }));
    ASSERT_TRUE(WaitUntil(
        [&] { return m_window.frame->ActiveWindow() && m_window.frame->ActiveWindow()->View()->HasImage(); }));
    const auto* pane = m_window.frame->findChild<CCameraPane*>();
    // Widgets in a closed group don't count as visible, so the search for units below needs every
    // group open.
    for (auto* group : pane->findChildren<CPanelGroup*>())
        group->SetOpen(true);
    // Reads the text property by name, which works for labels, buttons and number fields alike. A
    // widget without one gives an empty string and doesn't match.
    const auto shows = [pane](const QString& unit) {
        return std::ranges::any_of(pane->findChildren<QWidget*>(), [&](const QWidget* widget) {
            return widget->isVisible() && widget->property("text").toString().contains(unit);
        });
    };
    ASSERT_TRUE(shows(u"°C"_s) && !shows(u"dB"_s));
    Choose("GainShow", 2);
    Choose("Centigrade", 0);
    EXPECT_TRUE(shows(u"°F"_s) && shows(u"dB"_s));

    auto* groups = m_sheet.findChild<QListWidget*>(u"CameraSidebar"_s);
    groups->findItems(glossan_string("ids_cool"), Qt::MatchExactly).at(0)->setCheckState(Qt::Unchecked);
    Press(QDialogButtonBox::Apply);
    EXPECT_FALSE(shows(u"°F"_s));

    auto* live = CurrentVideoFrame(*m_window.frame);
    // A frozen picture makes the two grabs comparable: new frames would make them differ whatever
    // the interpolation.
    live->Live().Freeze(true);
    // At four screen pixels to one of the image, unsmoothed pixels are visible squares, so that
    // smoothing changes the grab.
    live->View()->SetZoomRatio({4, 1});
    ProcessPostedEvents();
    const QImage squares = live->View()->viewport()->grab().toImage();
    Choose("videoInterp", 2);
    EXPECT_NE(live->View()->viewport()->grab().toImage(), squares);
}

TEST_F(Preferences, TheCursorOfTheToolsIsKept)
{
    Choose("Cursor", 3);
    // A second sheet has to read the choice back from what the first one stored, as they share no
    // controls.
    CPreferencesSheet again(*m_window.frame, m_window.Commands(), m_window.frame);
    EXPECT_EQ(again.findChild<QComboBox*>(u"Cursor"_s)->currentIndex(), 3);
}

// With two boxes, the page that is applied last would undo what the other has stored.
TEST(PreferencesOfBothEditions, OneBoxAsksForTheNameOfQuickSaves)
{
    for (const bool astronomy : {false, true}) {
        const QTemporaryDir folder;
        MainWindow window(folder.path(), astronomy);
        const auto countTicked = [&](bool ask) {
            window.frame->GetNaming().renameQuickSave = ask;
            const CPreferencesSheet sheet(*window.frame, window.Commands(), window.frame);
            return std::ranges::count_if(sheet.findChildren<QCheckBox*>(), &QCheckBox::isChecked);
        };
        // Both counts come from fresh sheets that differ in this one setting, so other ticked
        // boxes cancel out. No box for it would give 0, and two boxes would give 2.
        EXPECT_EQ(countTicked(true) - countTicked(false), 1) << astronomy;
    }
}
