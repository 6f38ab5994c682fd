/*
 * Uses the program by keys alone, to show that its parts can be reached without a mouse. Strike
 * sends a key to whichever window has the focus, and StrikeUntil repeats it until the focus
 * arrives at the wanted widget, which is how panes are reached by F6 and fields by Tab. Menus are
 * opened by their underlined letters. All of this needs an active window, so the fixture waits for
 * that first, and a test that loses the focus to a popup has to win it back.
 */
#include "days/day.h"

#include "camera/camerapane.h"
#include "camera/panelgroup.h"
#include "measure/panes/measurelayer.h"
#include "measure/panes/measurementpane.h"
#include "view/frames/scopeframe.h"

#include <QComboBox>
#include <QDockWidget>
#include <QMenuBar>
#include <QSlider>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Every key goes the way of a real one: to the window that has the focus.
void Strike(Qt::Key key, Qt::KeyboardModifiers modifiers = {}, int times = 1)
{
    for (; times > 0; --times) {
        // Asked for anew at each key, since the key before may have opened or closed a window.
        QTest::keyClick(QGuiApplication::focusWindow(), key, modifiers);
        ProcessPostedEvents();
    }
}

void Write(const QString& text)
{
    // Letters outside Latin-1 would arrive as 0, so the text has to keep to that set.
    for (const QChar letter : text)
        QTest::keyClick(QGuiApplication::focusWindow(), letter.toLatin1());
}

// The user looks where the focus has gone, until it is there.
void StrikeUntil(Qt::Key key, Qt::KeyboardModifiers modifiers, const QWidget& wanted)
{
    constexpr int kPatience = 150;
    QStringList way;
    // A widget counts as its own ancestor here, so this serves a single field as well as a whole
    // pane. If the focus is there already, no key is struck.
    while (!wanted.isAncestorOf(QApplication::focusWidget())) {
        const QObject* focus = QApplication::focusWidget();
        way << (focus ? QLatin1String(focus->metaObject()->className()) + focus->property("text").toString()
                      : QString());
        // Focus that goes round without passing the widget would never end the loop. The message
        // lists the stops, by class and text, to show where the way went wrong.
        if (way.size() == kPatience) throw std::runtime_error("not on the way: " + way.join(u", "_s).toStdString());
        Strike(key, modifiers);
    }
}

void GoToPane(const QWidget& pane)
{
    StrikeUntil(Qt::Key_F6, {}, pane);
}

void GoTo(const QWidget& field)
{
    StrikeUntil(Qt::Key_Tab, {}, field);
}

class KeyboardDay : public Day {
protected:
    KeyboardDay() { EXPECT_TRUE(QTest::qWaitForWindowActive(&Frame())); }

    // By the letters that are underlined; with the arrows where there is none.
    void ChooseFromMenu(const QStringList& path)
    {
        QList<QAction*> actions = Frame().menuBar()->actions();
        Qt::KeyboardModifiers modifiers = Qt::AltModifier;
        const QMenu* menu = nullptr;
        for (const QString& text : path) {
            // iconText is the text without its & and dots, unless an action sets one of its own.
            const auto action = std::ranges::find(actions, text, &QAction::iconText);
            ASSERT_NE(action, actions.end()) << text.toStdString();
            const QKeySequence letter = QKeySequence::mnemonic((*action)->text());
            // An entry without a letter is reached by the arrow. The first one must have a letter,
            // because there is no open menu yet in which to walk.
            while (letter.isEmpty() && menu->activeAction() != *action)
                Strike(Qt::Key_Down);
            menu = QMenu::menuInAction(*action);
            // Alt belongs to the first letter only; the exchange clears it for the rest. For View
            // and then Full Screen that is Alt with the letter of View, then the other letter
            // alone.
            Strike(letter.isEmpty() ? Qt::Key_Return : letter[0].key(), std::exchange(modifiers, {}));
            if (menu) actions = menu->actions();
        }
    }

    QWidget& OpenPanel(const QString& title)
    {
        for (const CPanelGroup* group : Frame().findChild<CCameraPane*>()->findChildren<CPanelGroup*>()) {
            const auto* heading = group->findChild<QAbstractButton*>(QString(), Qt::FindDirectChildrenOnly);
            if (group->isHidden() || heading->text() != title) continue;
            GoTo(*heading);
            // Space toggles the panel, so striking it on an open one would close it.
            if (!group->IsOpen()) Strike(Qt::Key_Space);
        }
        return Panel(title);
    }
};

} // namespace

TEST_F(KeyboardDay, NeedsNoMouse)
{
    const auto& camera = *Frame().findChild<CCameraPane*>();
    GoToPane(camera);
    GoTo(ButtonIn(camera, u"Simulated microscope, turning focus"_s));
    Strike(Qt::Key_Space);
    WaitFor("the camera", [&] { return Camera().IsOpen(); });
    WaitForFrames(1);

    // Opening the camera may have moved the focus; if it hasn't, this strikes nothing.
    GoToPane(camera);
    QWidget& exposure = OpenPanel(u"Exposure and Gain"_s);
    GoTo(ButtonIn(exposure, u"Auto Exposure"_s));
    // The exposure is to change by the arrow keys alone, not by the camera's own control. Space
    // would switch the automatic on if it were off.
    if (ButtonIn(exposure, u"Auto Exposure"_s).isChecked()) Strike(Qt::Key_Space);
    const auto time = Camera().Get(CameraOptionCode::ExposureTime);
    GoTo(After<QSlider>(exposure, u"Exposure Time"_s));
    Strike(Qt::Key_Left, {}, 3);
    EXPECT_LT(Camera().Get(CameraOptionCode::ExposureTime), time);

    Strike(Qt::Key_F2);
    // The still picture comes some time after the key.
    WaitFor("the picture", [&] { return FrontView().Kind() == ViewKind::Still; });
    const auto& results = *Frame().findChild<CMeasurementPane*>();
    ChooseFromMenu({u"View"_s, u"Toolbars and Panes"_s, u"Results"_s});
    EXPECT_TRUE(results.isAncestorOf(QApplication::focusWidget()));

    GoToPane(FrontView());
    ChooseFromMenu({u"Measurements"_s, u"Line"_s, u"Horizontal"_s});
    constexpr int kLength = 40;
    Strike(Qt::Key_Space);
    // Space sets an end, and the arrows with Alt move the pointer between the two.
    Strike(Qt::Key_Right, Qt::AltModifier, kLength);
    Strike(Qt::Key_Space);
    const CMeasureDoc& measured = FrontView().FindLayer<MeasureLayer>()->Document();
    ASSERT_EQ(measured.GetObjectCount(), 1);
    const std::vector<QPoint>& ends = measured.Layers().at(0)->GetObjects().front()->Points();
    // The steps are screen pixels and the points image pixels. At a scale of 0.5 the ends would be
    // 80 apart in the image, and 80 * 0.5 = 40.
    EXPECT_NEAR((ends.back() - ends.front()).x() * FrontView().Map().scale, kLength, 2);

    GoToPane(results);
    StrikeUntil(Qt::Key_Tab, Qt::ShiftModifier, ButtonIn(results, u"Save as a CSV table"_s));
    InDialog([] { Strike(Qt::Key_Space); },
             [&](QDialog&) {
                 // Selects the suggested name, so that the path replaces it.
                 Strike(Qt::Key_A, Qt::ControlModifier);
                 Write(File(u"results.csv"_s));
                 Strike(Qt::Key_Return);
             });
    WaitFor("the table", [&] { return QFile::exists(File(u"results.csv"_s)); });

    // The picture was never saved, so closing asks about it.
    WillAnswer(QMessageBox::Discard);
    Quit();
}

TEST_F(KeyboardDay, FullScreenKeepsTheMenus)
{
    Strike(Qt::Key_F11);
    EXPECT_TRUE(Frame().isFullScreen());
    ChooseFromMenu({u"View"_s, u"Full Screen"_s});
    EXPECT_FALSE(Frame().isFullScreen());
}

TEST_F(KeyboardDay, TheTabKeyGoesRoundThePreferences)
{
    InDialog([] { Strike(Qt::Key_Comma, Qt::ControlModifier); },
             [](QDialog& preferences) {
                 // Noted before the first Tab moves the focus. Coming back to it by Tab alone
                 // shows that the way is a ring.
                 const QWidget& pages = *preferences.focusWidget();
                 GoTo(After<QComboBox>(preferences, u"File Type"_s));
                 GoTo(pages);
                 preferences.reject();
             });
}

TEST_F(KeyboardDay, FloatingPanesAreOnTheWay)
{
    const auto& camera = *Frame().findChild<CCameraPane*>();
    // A floating pane is a window of its own, so F6 has to cross from one window to another.
    static_cast<QDockWidget*>(camera.parentWidget())->setFloating(true);
    // The second round shows that the way also goes on from where the first one ended.
    for (int round = 0; round < 2; ++round) {
        GoToPane(camera);
        GoToPane(*Frame().centralWidget());
    }
}

TEST_F(KeyboardDay, ShiftAndF10AreTheMenuKey)
{
    OpenCamera(u"Simulated microscope camera"_s);
    GoToPane(FrontView());
    bool wasOpen = false;
    QTimer user; // the menu waits for him
    // While the menu is open, Strike may not return, so only a timer can close it. Once true,
    // wasOpen stays true through later ticks that find no menu.
    user.callOnTimeout([&wasOpen] {
        QWidget* menu = QApplication::activePopupWidget();
        wasOpen |= menu && menu->close();
    });
    user.start(10);
    Strike(Qt::Key_F10, Qt::ShiftModifier);
    WaitFor("the menu", [&wasOpen] { return wasOpen; });
    user.stop();
    // The keys below go to the focus window, which must be the frame again after the popup.
    Frame().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&Frame()));

    ChooseFromMenu({u"Measurements"_s, u"Polygon"_s, u"Multipoint Connection"_s});
    // Sets three points, with five steps of the pointer after each.
    for (const Qt::Key way : {Qt::Key_Right, Qt::Key_Down, Qt::Key_Left}) {
        Strike(Qt::Key_Space);
        Strike(way, Qt::AltModifier, 5);
    }
    // With a polygon begun, the same key has to finish it.
    Strike(Qt::Key_F10, Qt::ShiftModifier);
    Strike(Qt::Key_Escape); // would remove it if it weren't finished
    EXPECT_EQ(FrontView().FindLayer<MeasureLayer>()->Document().GetObjectCount(), 1);
    WillAnswer(QMessageBox::Yes); // it isn't kept
    Quit();
}
