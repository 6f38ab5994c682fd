#include "harduse/fronts.h"
#include "harduse/idlehands.h"
#include "harduse/markupname.h"
#include "harduse/spokennames.h"

#include "camera/camerapane.h"
#include "camera/panelgroup.h"
#include "database/dbframe.h"
#include "modal.h"
#include "view/clipboard.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QClipboard>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDockWidget>
#include <QFileDialog>
#include <QHeaderView>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QTabWidget>
#include <QTest>
#include <set>

using namespace Qt::StringLiterals;

namespace {

bool PromisesDialog(const QString& text)
{
    return text.endsWith("..."_L1);
}

void ExpectNames(const QWidget& window)
{
    EXPECT_EQ(NamelessControls(window).join(u'\n').toStdString(), "");
}

void LookAtEveryPage(QDialog& dialog)
{
    dialog.grab();
    ExpectNames(dialog);
    for (QTabWidget* tabs : dialog.findChildren<QTabWidget*>())
        for (int page = 1; page < tabs->count(); ++page) {
            tabs->setCurrentIndex(page);
            tabs->grab();
            ExpectNames(*tabs);
        }
}

// The question about that names the file. After the answer, which is No, the dialog comes back.
void SaveOverSample(QFileDialog& dialog, Workplace& place)
{
    const bool isForPicture =
        dialog.acceptMode() == QFileDialog::AcceptSave && dialog.nameFilters().join(u' ').contains("*.bmp"_L1);
    if (isForPicture && !dialog.selectedFiles().contains(place.Sample(0))) place.Type(dialog, place.Sample(0));
}

// Tries commands, and idly what is in their dialogs.
class IdleUser {
public:
    IdleUser(Workplace& place, const InFront& front) : m_place(place), m_walk(place, front)
    {
        place.onDialog = [this](QDialog& dialog) {
            ++m_dialogs;
            const QPointer open(&dialog);
            QCoreApplication::processEvents(); // it gets the keys
            const QWidget* field = open ? open->focusWidget() : nullptr;
            EXPECT_TRUE(field && field->isVisible()) << "no focus: " << qPrintable(dialog.windowTitle());
            LookAtEveryPage(dialog);
            PointAtEverything(dialog);
            if (auto* files = qobject_cast<QFileDialog*>(&dialog))
                SaveOverSample(*files, m_place);
            else
                PressKeysInLists(dialog);
            if (open && open->isVisible()) dialog.reject();
        };
    }
    ~IdleUser()
    {
        m_place.onDialog = [](QDialog& dialog) { dialog.reject(); };
    }

    void Try(const Command& command)
    {
        SCOPED_TRACE(command.text);
        m_walk.ShowFront();
        const bool isAnswered = m_place.HasArchive() && std::string_view(command.text) == "ids_menudbconnect";
        if (isAnswered || !IsEnabled(command, m_place.Front())) return;
        m_windows = m_place.Frame().Windows().size();
        m_dialogs = 0;
        if (command.fill)
            TryMenu(command);
        else
            m_walk.Run(command, [this, text = command.label ? command.label(m_place.Front())
                                                            : glossan_string(command.text)] { ExpectDone(text); });
        EXPECT_FALSE(MarkupName::WasRead());
    }

private:
    void TryMenu(const Command& command)
    {
        QMenu menu;
        command.fill(menu, m_place.Front());
        menu.popup({});
        PointAtEverything(menu);
        menu.close();
        for (QAction* action : menu.actions()) {
            if (!action->isEnabled() || !PromisesDialog(action->text())) continue;
            action->trigger();
            m_walk.AwaitFiles();
            ExpectDone(action->text());
        }
    }

    void ExpectDone(const QString& text)
    {
        const bool opensWindow = m_place.Frame().Windows().size() > m_windows; // a live session
        EXPECT_TRUE(std::exchange(m_dialogs, 0) > 0 || opensWindow || !PromisesDialog(text))
            << "no dialog: " << qPrintable(text);
        for (const QWidget* window : QApplication::topLevelWidgets())
            EXPECT_FALSE(window->isVisible() && window->inherits("QDialog"))
                << "still open: " << qPrintable(window->windowTitle());
        m_place.ForgetWarnings("ids_browsenofiles"); // Paste has to say so: there is a picture
        EXPECT_EQ(std::exchange(m_place.warnings, {}).join(u'\n').toStdString(), "");
    }

    Workplace& m_place;
    CommandWalk m_walk;
    int m_dialogs = 0;
    qsizetype m_windows = 0; // before the command
};

const char* EditionName(bool astronomy)
{
    return astronomy ? "Astronomy" : "Microscope";
}

class EveryCommand : public testing::TestWithParam<std::tuple<bool, size_t, size_t>> {};

} // namespace

TEST_P(EveryCommand, OpensItsDialogAndClosesItAgain)
{
    const auto [astronomy, front, share] = GetParam();
    Workplace place(astronomy, kFronts[front].with);
    place.Frame().GetNaming().renameQuickSave = true; // or it has no dialog
    QApplication::clipboard()->setMimeData(MimeOfImage({.image = Workplace::Picture(0)}));
    IdleUser user(place, kFronts[front]);
    const std::vector<Command>& commands = place.Commands().Commands();
    for (size_t index = share; index < commands.size(); index += kShares)
        user.Try(commands[index]);
}

const auto kNameOfWalk = [](const auto& row) {
    return std::string(EditionName(std::get<0>(row.param))) + kFronts[std::get<1>(row.param)].name +
           std::to_string(std::get<2>(row.param));
};
INSTANTIATE_TEST_SUITE_P(, EveryCommand,
                         testing::Combine(testing::Bool(), testing::Range<size_t>(0, kFrontsOfBoth),
                                          testing::Range<size_t>(0, kShares)),
                         kNameOfWalk);
INSTANTIATE_TEST_SUITE_P(MicroscopeOnly, EveryCommand,
                         testing::Combine(testing::Values(false),
                                          testing::Range<size_t>(kFrontsOfBoth, std::size(kFronts)),
                                          testing::Range<size_t>(0, kShares)),
                         kNameOfWalk);

namespace {
class EveryWindow : public testing::TestWithParam<std::tuple<bool, size_t>> {};
} // namespace

TEST_P(EveryWindow, TakesIdleKeysAndShowsNamesAsTheyAre)
{
    const auto [astronomy, front] = GetParam();
    Workplace place(astronomy, kFronts[front].with);
    kFronts[front].show(place);
    place.onDialog = [](QDialog& dialog) { dialog.reject(); };
    place.Frame().resize(place.Frame().minimumSizeHint()); // what has no room has a tip
    ProcessPostedEvents();
    PointAtEverything(place.Frame());
    for (auto* pane : place.Frame().findChildren<QDockWidget*>()) {
        pane->show();
        pane->raise();
        ProcessPostedEvents();
        PointAtEverything(*pane);
        for (CPanelGroup* group : pane->findChildren<CPanelGroup*>())
            group->SetOpen(true);
        ExpectNames(*pane);
    }
    ExpectNames(place.Frame());
    EXPECT_FALSE(MarkupName::WasRead());
    PressKeysInLists(place.Frame());
    ProcessPostedEvents();
    EXPECT_TRUE(place.Frame().isVisible());
}

namespace {

void CheckLetters(const QString& menu, const QList<QAction*>& actions)
{
    QString all; // to find one that is free
    for (const QAction* action : actions)
        all += action->text() + u"; "_s;
    std::map<QKeySequence, QString> texts;
    for (QAction* action : actions) {
        if (!action->isVisible()) continue;
        if (QMenu* submenu = QMenu::menuInAction(action)) {
            emit submenu->aboutToShow(); // fills it
            CheckLetters(menu + u" > "_s + action->text(), submenu->actions());
        }
        const QKeySequence letter = QKeySequence::mnemonic(action->text());
        if (letter.isEmpty()) continue;
        const auto [first, isNew] = texts.emplace(letter, action->text());
        EXPECT_TRUE(isNew) << qPrintable(menu + u": "_s + first->second + u", "_s + action->text()) << " of "
                           << qPrintable(all);
    }
}

} // namespace

TEST_P(EveryWindow, HasEachLetterOnceInAMenu)
{
    const auto [astronomy, front] = GetParam();
    Workplace place(astronomy, kFronts[front].with);
    kFronts[front].show(place);
    ProcessPostedEvents();
    CheckLetters({}, place.Frame().menuBar()->actions());
    for (const QAction* menu : place.Frame().menuBar()->actions())
        for (const QAbstractButton* button : place.Frame().findChildren<QAbstractButton*>())
            EXPECT_FALSE(button->isVisible() && button->shortcut() == QKeySequence::mnemonic(menu->text()))
                << qPrintable(menu->text()) << " doesn't open: " << qPrintable(button->text());
    for (const char* name : kFronts[front].contextMenus) {
        QMenu menu;
        FillMenu(menu, place.Commands(), name, place.Front());
        CheckLetters(QLatin1String(name), menu.actions());
    }
}

namespace {

// Of radio buttons the Tab key only reaches one; the arrows go to the others.
bool IsControl(const QWidget& widget)
{
    const bool isPushed = qobject_cast<const QAbstractButton*>(&widget) && !qobject_cast<const QRadioButton*>(&widget);
    const bool isOne = isPushed || qobject_cast<const QComboBox*>(&widget) || qobject_cast<const QSlider*>(&widget) ||
                       qobject_cast<const QAbstractSpinBox*>(&widget) ||
                       (qobject_cast<const QAbstractItemView*>(&widget) && !qobject_cast<const QHeaderView*>(&widget));
    return isOne && widget.isVisible() && widget.isEnabled();
}

void Strike(Qt::Key key)
{
    QTest::keyClick(QGuiApplication::focusWindow(), key);
    QCoreApplication::processEvents();
}

// Where the Tab key comes by.
std::set<const QWidget*> TabStops()
{
    constexpr int kOnceAround = 300;
    std::set<const QWidget*> stops;
    for (int strokes = 0; strokes < kOnceAround; ++strokes) {
        Strike(Qt::Key_Tab);
        const QWidget* focus = QApplication::focusWidget();
        stops.insert(focus);
        EXPECT_TRUE(focus->window()->rect().intersects({focus->mapTo(focus->window(), QPoint()), focus->size()}))
            << "not seen: " << focus->metaObject()->className();
    }
    return stops;
}

} // namespace

TEST_P(EveryWindow, LetsTheKeysReachEveryControl)
{
    const auto [astronomy, front] = GetParam();
    Workplace place(astronomy, kFronts[front].with);
    kFronts[front].show(place);
    for (CPanelGroup* group : place.Frame().findChildren<CPanelGroup*>())
        group->SetOpen(true);
    ProcessPostedEvents();
    place.Frame().activateWindow(); // a menu was open
    ASSERT_TRUE(QTest::qWaitForWindowActive(&place.Frame()));
    const ChildWindow* active = place.Frame().ActiveWindow();
    Strike(Qt::Key_F6);
    const std::set<const QWidget*> stops = TabStops();
    EXPECT_EQ(place.Frame().ActiveWindow(), active);
    for (const QDockWidget* pane : place.Frame().findChildren<QDockWidget*>()) {
        if (pane->visibleRegion().isEmpty()) continue; // behind its tab
        for (const QWidget* control : pane->widget()->findChildren<QWidget*>())
            EXPECT_TRUE(!IsControl(*control) || stops.contains(control))
                << qPrintable(pane->windowTitle()) << ": " << control->metaObject()->className() << " "
                << qPrintable(control->objectName() + control->property("text").toString());
    }

    const auto* group = place.Frame().findChild<CPanelGroup*>();
    group->findChild<QAbstractButton*>()->setFocus();
    Strike(Qt::Key_Space);
    EXPECT_FALSE(group->IsOpen());
}

const auto kNameOfFront = [](const auto& row) {
    return std::string(EditionName(std::get<0>(row.param))) + kFronts[std::get<1>(row.param)].name;
};
INSTANTIATE_TEST_SUITE_P(, EveryWindow, testing::Combine(testing::Bool(), testing::Range<size_t>(0, kFrontsOfBoth)),
                         kNameOfFront);
INSTANTIATE_TEST_SUITE_P(MicroscopeOnly, EveryWindow,
                         testing::Combine(testing::Values(false),
                                          testing::Range<size_t>(kFrontsOfBoth, std::size(kFronts))),
                         kNameOfFront);

namespace {

// A modal dialog keeps the user from closing anything, but not the camera from going.
class UnpluggedUnderADialog : public testing::TestWithParam<std::tuple<std::string, size_t>> {
protected:
    UnpluggedUnderADialog()
    {
        place.onDialog = [this](QDialog& dialog) {
            const QPointer open(&dialog);
            ExpectNames(dialog);
            if (place.Camera().IsOpen() && !qobject_cast<QMessageBox*>(&dialog)) place.Unplug();
            if (open && open->isVisible()) place.Confirm(dialog);
        };
    }
    void TearDown() override { EXPECT_TRUE(place.Frame().close()); }
    void PlugIn()
    {
        ProcessPostedEvents();
        place.OpenCamera(u"simulated-"_s + QString::fromStdString(std::get<0>(GetParam())));
    }

    Workplace place{std::get<0>(GetParam()) == "telescope"};
    const size_t share = std::get<1>(GetParam());
};

} // namespace

TEST_P(UnpluggedUnderADialog, OfACommand)
{
    std::vector<const Command*> commands; // those that a camera enables, and the preferences, which have pages for it
    for (const Command& command : place.Commands().Commands())
        if (command.run && (!IsEnabled(command, place.Front()) || qstrcmp(command.text, "ids_menupreferences") == 0))
            commands.push_back(&command);
    PlugIn();
    std::erase_if(commands, [&](const Command* command) {
        const bool mayAsk =
            PromisesDialog(glossan_string(command->text)) || command->id.owner == CommandOwner::LiveFrame;
        return !mayAsk || !IsEnabled(*command, place.Front());
    });
    ASSERT_GE(commands.size(), kShares);
    for (size_t index = share; index < commands.size(); index += kShares) {
        const Command* command = commands[index];
        SCOPED_TRACE(command->text);
        PlugIn();
        const bool wasChecked = command->checked && command->checked(place.Front());
        ::Run(*command, place.Front());
        ProcessPostedEvents();
        if (place.Camera().IsOpen() && command->checked && command->checked(place.Front()) != wasChecked)
            ::Run(*command, place.Front());
        if (ChildWindow* opened = place.Front().window; opened && opened->Kind() != WindowKind::Live)
            place.Frame().CloseWindows({opened}); // saving it has dialogs too
    }
}

TEST_P(UnpluggedUnderADialog, OfAPanel)
{
    const auto buttons = [&] {
        const auto* pane = place.Frame().findChild<CCameraPane*>();
        for (CPanelGroup* group : pane->findChildren<CPanelGroup*>())
            group->SetOpen(true);
        QList<QAbstractButton*> found = pane->findChildren<QAbstractButton*>();
        found.removeIf([&](auto* button) { return !button->isVisibleTo(pane) || !PromisesDialog(button->text()); });
        return found;
    };
    PlugIn();
    ASSERT_FALSE(buttons().isEmpty());
    for (qsizetype index = share; index < buttons().size(); index += kShares) {
        buttons()[index]->click();
        PlugIn();
    }
}

INSTANTIATE_TEST_SUITE_P(, UnpluggedUnderADialog,
                         testing::Combine(testing::Values("microscope", "telescope", "trigger", "network"),
                                          testing::Range<size_t>(0, kShares)),
                         [](const auto& row) {
                             return std::get<0>(row.param) + std::to_string(std::get<1>(row.param));
                         });
