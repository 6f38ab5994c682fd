#include "widgets/dialogs.h"

#include "modal.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "waituntil.h"
#include "widgets/dialogkeys.h"
#include "widgets/dialogplace.h"
#include "widgets/filedialogs.h"
#include "widgets/numedit.h"
#include "widgets/opendialogs.h"
#include "widgets/progressdlg.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QListWidget>
#include <QMenu>
#include <QMessageBox>
#include <QProcess>
#include <QProxyStyle>
#include <QSignalSpy>
#include <QSlider>
#include <QTemporaryDir>
#include <QTest>
#include <QVBoxLayout>
#include <QWindow>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {
class Dialogs : public testing::Test {
protected:
    void SetUp() override { glossan_init(SourcePath("lang"), u"en"_s); }
};

QPushButton* ButtonOf(QDialog& dialog, const QString& text)
{
    for (auto* button : dialog.findChildren<QPushButton*>())
        if (button->text().remove(u'&') == text) return button;
    ADD_FAILURE() << "no button " << qPrintable(text);
    return nullptr;
}
} // namespace

TEST_F(Dialogs, AskNameTakesOnlyANameThatCounts)
{
    const WithDialogs<QDialog> user([](QDialog& dialog) {
        auto* edit = dialog.findChild<QLineEdit*>();
        auto* ok = ButtonOf(dialog, u"OK"_s);
        for (const auto& [text, counts] : {std::pair(u"   "_s, false), {u"taken"_s, false}, {u" free "_s, true}}) {
            edit->setText(text);
            EXPECT_EQ(ok->isEnabled(), counts) << qPrintable(text);
        }
        ok->click();
    });
    const auto name =
        AskName(nullptr, {.text = u"old"_s, .valid = [](const QString& text) { return text != u"taken"; }});
    EXPECT_EQ(name, u"free"_s);
}

TEST_F(Dialogs, ATildeIsTheHomeFolder)
{
    CPathEdit edit(CPathEdit::Kind::Folder);
    for (const auto& [typed, path] : {std::pair(u" ~/videos "_s, QDir::homePath() + u"/videos"_s),
                                      {u"~"_s, QDir::homePath()},
                                      {u"~a"_s, u"~a"_s}}) {
        edit.SetPath(typed);
        EXPECT_EQ(edit.Path(), path);
    }
}

TEST_F(Dialogs, AnExistingFileIsOnlyReplacedWithConsent)
{
    const QTemporaryDir folder;
    const QString taken = folder.filePath(u"taken.csv"_s);
    ASSERT_TRUE(QFile(taken).open(QIODevice::WriteOnly));
    QFileDialog dialog(nullptr, {}, folder.path());
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(u"csv"_s);
    int questions = 0;
    const WithDialogs<QFileDialog> typing([&](QFileDialog& shown) {
        auto* name = shown.findChild<QLineEdit*>(u"fileNameEdit"_s);
        if (questions == 0) name->setText(u"taken"_s); // which is still there afterwards
        static_cast<QDialog&>(shown).accept();
    });
    const WithDialogs<QMessageBox> answer(
        [&](QMessageBox& box) { box.button(++questions == 1 ? QMessageBox::No : QMessageBox::Yes)->click(); });
    EXPECT_EQ(ChooseSavePath(dialog), taken);
    EXPECT_EQ(questions, 2);
}

TEST_F(Dialogs, WhatWouldDisturbTheUserWaits)
{
    constexpr int kAWhile = 300; // ms
    QDialog dialog;
    dialog.setModal(true);
    dialog.show();
    QMenu menu;
    menu.addAction(u"Copy"_s);
    int tries = 0;
    WhenNoDialogIsOpen(&menu, [&] { return ++tries == 2; });
    QTest::qWait(kAWhile);
    menu.popup({});
    dialog.close();
    QTest::qWait(kAWhile);
    EXPECT_EQ(tries, 0);
    menu.close();
    EXPECT_TRUE(WaitUntil([&] { return tries == 2; }));
}

TEST_F(Dialogs, BrowsingBeginsWhereThePathLies)
{
    const QTemporaryDir folder;
    const QString missing = folder.filePath(u"not/yet"_s);
    const struct {
        CPathEdit::Kind kind;
        QString base, path, name;
    } rows[] = {
        {CPathEdit::Kind::Folder, {}, folder.path(), {}},
        {CPathEdit::Kind::Folder, {}, missing, {}},
        {CPathEdit::Kind::SaveFile, folder.path(), {}, {}},
        {CPathEdit::Kind::SaveFile, missing, u"night.avi"_s, u"night.avi"_s},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(qPrintable(row.base + u'|' + row.path));
        const WithDialogs<QFileDialog> user([&](QFileDialog& dialog) {
            EXPECT_EQ(dialog.directory().path(), folder.path());
            EXPECT_EQ(dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->text(), row.name);
            dialog.reject();
        });
        CPathEdit edit(row.kind);
        edit.SetBase(row.base);
        edit.SetPath(row.path);
        edit.findChild<QToolButton*>()->click();
    }
}

TEST_F(Dialogs, APathIsReachedWithTheKeyOfItsLabel)
{
    QDialog dialog;
    auto* form = new QFormLayout(&dialog);
    form->addRow(u"&Name"_s, new QLineEdit);
    auto* path = new CPathEdit(CPathEdit::Kind::OpenFile);
    form->addRow(u"&File"_s, path);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QTest::keyClick(&dialog, Qt::Key_F, Qt::AltModifier);
    QTest::keyClicks(dialog.focusWidget(), u"/a"_s);
    EXPECT_EQ(path->Path(), u"/a"_s);
}

TEST_F(Dialogs, ANumberIsReadyToBeTypedAnewWhateverWasClicked)
{
    const DialogKeys keys;
    QDialog dialog;
    auto* row = new QHBoxLayout(&dialog);
    auto* slider = new QSlider(Qt::Horizontal);
    auto* number = new CNumEdit(0, 100);
    row->addWidget(number);
    row->addWidget(slider);
    CoupleSlider(number, slider);
    QString typed;
    QPushButton* defaults = AddButton(*row, "defaults", u"Defaults"_s, [&] {
        typed = number->text();
        number->SetValue(60);
    });
    number->SetValue(50);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    const auto type = [&](const char* keys) {
        QTest::keyClicks(QApplication::focusWidget(), QLatin1String(keys));
        return number->text().toStdString();
    };
    EXPECT_EQ(type("300"), "300");
    QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, defaults->geometry().center());
    EXPECT_EQ(typed, u"100"_s) << "the click ends the typing";
    EXPECT_EQ(type("7"), "7");
    QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, slider->geometry().center());
    const int clicked = number->GetInt();
    EXPECT_NE(clicked, 7);
    QTest::keyClick(dialog.windowHandle(), Qt::Key_Left);
    EXPECT_EQ(number->GetInt(), clicked - 1);
    QTest::keyClick(dialog.windowHandle(), Qt::Key_Backspace);
    EXPECT_EQ(type("8"), "8");
    QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, slider->geometry().center());
    QTest::keyClick(dialog.windowHandle(), Qt::Key_Tab);
    EXPECT_TRUE(defaults->hasFocus()) << "it goes on from the number";
    const QRect place = slider->geometry();
    for (const QPoint click :
         {QPoint(place.right() - 3, place.center().y()), place.topLeft()}) // handle, beside the line
        for (QWidget* before : std::initializer_list<QWidget*>{defaults, number}) {
            before->setFocus();
            number->SetValue(100);
            number->findChild<QLineEdit*>()->deselect();
            QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, click);
            EXPECT_EQ(type("6"), "6");
        }
    QTest::keyClick(number, Qt::Key_Up);
    EXPECT_EQ(type("5"), "5");

    number->selectAll(); // as after a message that refuses it
    QMessageBox message(&dialog);
    message.open();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&message));
    message.close();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_EQ(type("9"), "9");
}

// On Plasma, no button becomes the marked one by getting the keys.
TEST_F(Dialogs, ReturnPressesTheButtonThatHasTheKeys)
{
    const DialogKeys keys;
    QDialog dialog;
    QPushButton save(u"Save"_s, &dialog), discard(u"Don't Save"_s, &dialog);
    QToolButton browse(&dialog), red(&dialog), arrow(&dialog);
    CColorButton color(&dialog);
    red.setCheckable(true);
    arrow.setAutoRepeat(true);
    save.setDefault(true);
    discard.setAutoDefault(false);
    QSignalSpy saved(&save, &QPushButton::clicked), discarded(&discard, &QPushButton::clicked),
        browsed(&browse, &QToolButton::clicked), moved(&arrow, &QToolButton::clicked);
    dialog.show();
    for (QWidget* each : std::initializer_list<QWidget*>{&discard, &browse}) {
        each->setFocus(Qt::TabFocusReason);
        QTest::keyClick(each, Qt::Key_Return);
    }
    EXPECT_EQ(saved.size(), 0);
    EXPECT_EQ(discarded.size(), 1);
    EXPECT_EQ(browsed.size(), 1);
    for (QWidget* choice : std::initializer_list<QWidget*>{&red, &color}) {
        choice->setFocus(Qt::TabFocusReason);
        QTest::keyClick(choice, Qt::Key_Return);
    }
    EXPECT_EQ(saved.size(), 2) << "a choice has no use for it";
    for (QWidget* each : std::initializer_list<QWidget*>{&discard, &dialog, &arrow}) { // still held
        QKeyEvent held(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, {}, true);
        QApplication::sendEvent(each, &held);
    }
    EXPECT_EQ(saved.size() + discarded.size(), 3);
    EXPECT_EQ(moved.size(), 1) << "which is what it repeats for";
}

TEST_F(Dialogs, TabGoesThroughTheButtonsAsTheyAreSeen)
{
    class GnomeStyle : public QProxyStyle {
        int styleHint(StyleHint hint, const QStyleOption*, const QWidget*, QStyleHintReturn*) const override
        {
            return hint == SH_DialogButtonLayout ? QDialogButtonBox::GnomeLayout : QProxyStyle::styleHint(hint);
        }
    } gnome;
    const DialogKeys keys;
    QDialog dialog;
    QDialogButtonBox* buttons = MakeOkCancel(&dialog);
    buttons->setStyle(&gnome);
    auto* layout = new QVBoxLayout(&dialog);
    layout->addWidget(new QLineEdit);
    layout->addWidget(buttons);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    for (const auto button : {QDialogButtonBox::Cancel, QDialogButtonBox::Ok}) {
        QTest::keyClick(dialog.windowHandle(), Qt::Key_Tab);
        EXPECT_TRUE(buttons->button(button)->hasFocus()) << button;
    }
}

TEST_F(Dialogs, AWordThatIsBeingTypedAgreesToNothing)
{
    const DialogKeys keys;
    QMessageBox question(QMessageBox::Question, {}, u"Replace it?"_s,
                         QMessageBox::Yes | QMessageBox::YesToAll | QMessageBox::No);
    question.setDefaultButton(QMessageBox::No);
    question.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
    QTest::keyClicks(&question, u"yard"_s);
    QTest::qWait(200); // Qt presses a button for a while
    EXPECT_TRUE(question.isVisible());
    QTest::keyClick(&question, Qt::Key_Y, Qt::AltModifier);
    EXPECT_TRUE(WaitUntil([&] { return question.result() == QMessageBox::Yes; }));
}

// Not in the next button, which deletes all.
TEST_F(Dialogs, AfterAQuestionTheKeysAreInNoOtherButton)
{
    const DialogKeys keys;
    QDialog dialog;
    QVBoxLayout layout(&dialog);
    QLineEdit name;
    QPushButton edit, remove, clear;
    for (QWidget* each : std::initializer_list<QWidget*>{&name, &edit, &remove, &clear})
        layout.addWidget(each);
    const auto ask = [&](QPushButton& button, bool isGreyLater) {
        dialog.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
        button.setFocus();
        QWidget question;
        question.show();
        question.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
        button.setEnabled(false);
        button.setEnabled(!isGreyLater);
        dialog.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    };
    dialog.show();
    ask(edit, false);
    EXPECT_TRUE(edit.hasFocus());
    ask(remove, true);
    EXPECT_TRUE(name.hasFocus());
}

TEST_F(Dialogs, OneMoreSpaceOnAGreyButtonChangesNothing)
{
    const DialogKeys keys;
    QDialog dialog;
    QVBoxLayout layout(&dialog);
    QListWidget columns;
    QPushButton up, down;
    for (QWidget* each : std::initializer_list<QWidget*>{&columns, &up, &down})
        layout.addWidget(each);
    columns.addItem(u"Area"_s);
    columns.item(0)->setCheckState(Qt::Checked);
    columns.setCurrentRow(0);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    up.setFocus();
    QSignalSpy moved(&down, &QPushButton::clicked);
    QObject::connect(&up, &QPushButton::clicked, [&] { up.setEnabled(false); });
    for (int times = 0; times < 2; ++times)
        QTest::keyClick(dialog.windowHandle(), Qt::Key_Space);
    EXPECT_FALSE(up.isEnabled());
    EXPECT_EQ(columns.item(0)->checkState(), Qt::Checked);
    EXPECT_EQ(moved.size(), 0);
}

TEST_F(Dialogs, WaitingForAJobGivesItsValueOrItsFailure)
{
    JobRunner jobs;
    EXPECT_EQ(RunWithProgress(jobs, nullptr, {}, [](Progress&) { return 7; }), 7);
    EXPECT_THROW(RunWithProgress(jobs, nullptr, {}, [](Progress&) { throw Failure("ids_errordata"); }), Failure);
}

// Desktops darken the window behind a dialog that they know to be modal.
TEST_F(Dialogs, OnlyQtKnowsThatTheyAreModal)
{
    const DialogFitter fitter;
    QDialog dialog;
    dialog.setModal(true);
    dialog.winId(); // makes its window
    QWindow* const window = dialog.windowHandle();
    Qt::WindowModality told = Qt::ApplicationModal;
    QObject::connect(window, &QWindow::visibleChanged, [&] { told = window->modality(); });
    dialog.show();
    EXPECT_EQ(told, Qt::NonModal);
    EXPECT_EQ(QGuiApplication::modalWindow(), window);
    EXPECT_TRUE(window->isModal());
    dialog.hide();
    EXPECT_EQ(QGuiApplication::modalWindow(), nullptr);
}

// Offscreen, a window gets no keys from elsewhere, so ./test runs it once more on a virtual display.
TEST(DialogKeys, GoBackToTheWindowBehind)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP();
    const auto act = [](const QStringList& what) { return QProcess::execute(u"xdotool"_s, what) == 0; };
    const auto giveKeysTo = [&act](const QWidget& widget) {
        return act({u"windowfocus"_s, QString::number(widget.winId())});
    };
    const DialogFitter fitter;
    QWidget window;
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window) && giveKeysTo(window));
    struct Case {
        bool isModal, isClickedBehind;
    };
    for (const auto& [isModal, isClickedBehind] : {Case{false, false}, {true, false}, {true, true}}) {
        auto dialog = std::make_unique<QDialog>(&window);
        dialog->setModal(isModal);
        dialog->show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(dialog.get()) && giveKeysTo(*dialog));
        ASSERT_TRUE(WaitUntil([&] { return dialog->isActiveWindow(); }));
        ASSERT_TRUE(!isClickedBehind || giveKeysTo(window));
        ASSERT_TRUE(act({u"key"_s, u"Shift_L"_s})); // a dialog closes after a key or a click: X11 compares the times
        QTest::qWait(200);
        dialog.reset();
        EXPECT_TRUE(WaitUntil([&] { return window.isActiveWindow(); })) << isModal << isClickedBehind;
    }
    EXPECT_EQ(WindowWithKeys(), window.winId());
    ASSERT_TRUE(act({u"windowfocus"_s, u"1"_s})); // to whatever is below the pointer
    EXPECT_NE(WindowWithKeys(), window.winId());
    EXPECT_TRUE(window.isActiveWindow()) << "Qt hasn't heard of it yet";
}

TEST(DialogKeys, AHeldKeyPressesAButtonOnce)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP();
    const DialogKeys keys;
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) {
        SCOPED_TRACE(key);
        QDialog dialog;
        QPushButton remove(&dialog);
        QMenu menu;
        QSignalSpy clicked(&remove, &QPushButton::clicked), chosen(menu.addAction(u"Save"_s), &QAction::triggered);
        remove.setFocus();
        dialog.show();
        const auto send = [](QWidget& window, QEvent::Type type, quint64 time, Qt::Key which) {
            QKeyEvent event(type, which, Qt::NoModifier); // as Qt makes it when the two arrive one by one
            event.setTimestamp(time);
            QApplication::sendEvent(window.windowHandle(), &event);
        };
        send(dialog, QEvent::KeyPress, 1000, key);
        for (const quint64 repeat : {1500, 1540}) {
            send(dialog, QEvent::KeyRelease, repeat, key);
            send(dialog, QEvent::KeyPress, repeat, key);
        }
        menu.popup({});
        menu.setActiveAction(menu.actions().first());
        send(menu, QEvent::KeyRelease, 1580, key);
        send(menu, QEvent::KeyPress, 1580, key);
        EXPECT_EQ(chosen.size(), 0);
        menu.close();
        send(dialog, QEvent::KeyRelease, 1600, key);
        EXPECT_EQ(clicked.size(), 1);
        send(dialog, QEvent::KeyRelease, 1640, Qt::Key_0); // fast typing
        send(dialog, QEvent::KeyPress, 1640, key);
        send(dialog, QEvent::KeyRelease, 1700, key);
        EXPECT_EQ(clicked.size(), 2);
    }
}

TEST_F(Dialogs, ProgressAppearsLateAndCancelWaitsForTheJob)
{
    JobRunner jobs;
    CProgressDlg dialog(nullptr, u"Working..."_s);
    EXPECT_FALSE(dialog.isVisible());
    std::atomic<bool> begun = false, ended = false; // a job that is cancelled before it begins never does
    QObject::connect(&dialog, &CProgressDlg::Polling, [&, isFirst = true]() mutable {
        if (!begun || !dialog.isActiveWindow() || !std::exchange(isFirst, false)) return;
        for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return})
            QTest::keyClick(dialog.windowHandle(), key);
        EXPECT_FALSE(dialog.GetProgress().IsCancelled()) << "these were typed for what was there before";
        ButtonOf(dialog, u"Cancel"_s)->click();
    });
    const auto endless = [&](Progress& progress) {
        begun = true;
        while (!progress.IsCancelled())
            std::this_thread::yield();
        ended = true;
        progress.ThrowIfCancelled();
    };
    EXPECT_THROW(dialog.Run(jobs, endless), Cancelled);
    EXPECT_TRUE(ended);
}

TEST_F(Dialogs, ProgressStaysBehindAMessageThatCameLater)
{
    JobRunner jobs;
    CProgressDlg dialog(nullptr, u"Working..."_s);
    std::atomic<bool> isAnswered = false;
    QTimer::singleShot(0, [&] {
        QMessageBox message;
        QTimer::singleShot(600, &message, &QDialog::accept);
        QObject::connect(&message, &QDialog::finished,
                         [&] { EXPECT_FALSE(dialog.isVisible()) << "it would take the clicks"; });
        message.exec();
        isAnswered = true;
    });
    dialog.Run(jobs, [&](Progress&) {
        while (!isAnswered)
            std::this_thread::yield();
    });
}

TEST_F(Dialogs, ColorButtonOffersAutomaticAndUsualColors)
{
    CColorButton button;
    button.SetColor(QColor(1, 2, 3));
    int changes = 0;
    QObject::connect(&button, &CColorButton::Changed, [&] { ++changes; });
    const auto choose = [&](const auto& pick) {
        emit button.menu()->aboutToShow();
        pick(*button.menu());
    };
    choose([](QMenu& menu) {
        for (auto* swatch : menu.findChildren<QToolButton*>())
            if (swatch->toolTip() == u"#ff0000") return swatch->click();
    });
    EXPECT_EQ(button.Color(), QColor(Qt::red));
    const auto entries = [&] { return button.menu()->actions().size(); };
    const auto withoutAutomatic = entries();
    button.SetAutomatic(Qt::blue);
    choose([](QMenu& menu) { menu.actions().first()->trigger(); });
    EXPECT_EQ(entries(), withoutAutomatic + 1);
    EXPECT_EQ(button.Color(), std::nullopt);
    EXPECT_EQ(changes, 2);

    button.menu()->popup({});
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Right, Qt::Key_Down, Qt::Key_Return})
        QTest::keyClick(button.menu()->windowHandle(), key);
    EXPECT_FALSE(button.menu()->isVisible());
    const auto* second = button.menu()->findChildren<QToolButton*>().value(11); // of the second row
    EXPECT_EQ(button.Color(), QColor(second->toolTip()));
}
