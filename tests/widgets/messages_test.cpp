#include "widgets/messages.h"

#include "modal.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "waituntil.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QTest>
#include <gtest/gtest.h>
#include <thread>

using namespace Qt::StringLiterals;

namespace {
class Messages : public testing::Test {
protected:
    void SetUp() override { glossan_init(SourcePath("lang"), u"en"_s); }
    void TearDown() override { SetFailureReporter({}); }
};
} // namespace

TEST_F(Messages, EqualFailuresOfOtherThreadsShareOne)
{
    InstallFailureMessages(nullptr);
    const Failure memory("ids_memory");
    const Failure data("ids_errordata", {u"a.tif"_s}, u"bad <b>marker</b>"_s);
    std::thread([&] {
        for (const Failure& failure : {memory, data, memory})
            ReportFailure(failure);
    }).join();

    QStringList shown;
    QList<QMessageBox::Icon> icons;
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
        if (shown.isEmpty()) ReportFailure(memory); // again, while it is on the screen
        shown += box.text() + u'|' + box.informativeText();
        icons += box.icon();
        box.accept();
    });
    ASSERT_TRUE(WaitUntil([&] { return shown.size() >= 2; }));
    ProcessPostedEvents();
    ASSERT_EQ(shown.size(), 2);
    EXPECT_EQ(shown[0], FailureText(memory) + u'|' + glossan_string("ids_failurerepeated", {u"3"_s}));
    EXPECT_EQ(shown[1], FailureText(data) + u'|');
    EXPECT_EQ(icons, QList({QMessageBox::Warning, QMessageBox::Critical}));
    EXPECT_TRUE(shown[1].contains(u"a.tif"_s) && shown[1].contains(data.Detail()));
}

TEST_F(Messages, WhatGoesOnFailingLeavesTimeToEndIt)
{
    InstallFailureMessages(nullptr);
    const Failure lost("ids_errordata", {u"frame"_s});
    int shown = 0;
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
        if (++shown == 1)
            for (int frame = 0; frame < 20; ++frame)
                ReportFailure(lost);
        box.accept();
    });
    ReportFailure(lost);
    ReportFailure(lost);
    std::thread([&] { ReportFailure(lost); }).join();
    ProcessPostedEvents();
    EXPECT_EQ(shown, 1);
    ReportFailure(Failure("ids_errorfile", {u"other"_s}));
    EXPECT_EQ(shown, 2) << "others aren't held back";
    ShowAllFailures();
    EXPECT_EQ(shown, 3) << "at the end, what was held back is told, too";
}

TEST_F(Messages, ThoseOfTheStartWaitForTheWindow)
{
    QStringList shown;
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
        shown += box.text();
        box.accept();
    });
    DelayFailureMessages();
    ReportFailure(Failure("ids_memory"));
    EXPECT_TRUE(shown.isEmpty());
    InstallFailureMessages(nullptr);
    EXPECT_TRUE(WaitUntil([&] { return shown == QStringList(glossan_string("ids_memory")); }));
}

TEST_F(Messages, TheLastOfOtherThreadsAreShownWithoutAnEventLoop)
{
    InstallFailureMessages(nullptr);
    std::thread([] { ReportFailure(Failure("ids_memory")); }).join();
    int shown = 0;
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
        ++shown;
        box.accept();
    });
    ShowAllFailures();
    EXPECT_EQ(shown, 1);
}

// Any window that is shown then would keep the program running without one, or hold up its next start.
TEST_F(Messages, ThoseOfTheEndWaitUntilItHasEnded)
{
    auto frame = std::make_unique<QWidget>();
    frame->show();
    InstallFailureMessages(frame.get());
    int shown = 0;
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
        ++shown;
        box.accept();
    });
    bool isLate = false;
    QTimer::singleShot(0, frame.get(), [&] {
        frame->close();
        ReportFailure(Failure("ids_memory"));
        std::thread([] { ReportFailure(Failure("ids_errordata", {u"frame"_s})); }).join();
    });
    QTimer::singleShot(5000, frame.get(), [&] {
        isLate = true;
        QApplication::exit();
    });
    QApplication::exec();
    EXPECT_FALSE(isLate);
    frame.reset();
    ReportFailure(Failure("ids_errorfile", {u"settings"_s}));
    EXPECT_EQ(shown, 0);
    ShowAllFailures();
    EXPECT_EQ(shown, 3);
}

// One may be on the screen already, below the desktop's own question.
TEST_F(Messages, ALogoutWaitsUntilTheyAreRead)
{
    InstallFailureMessages(nullptr);
    const QStringList texts{FailureText(Failure("ids_memory")), FailureText(Failure("ids_errorfile", {u"a.avi"_s}))};
    QStringList read;
    const auto logOut = [&] {
        std::thread([] { ReportFailure(Failure("ids_errorfile", {u"a.avi"_s})); }).join();
        const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
            read << box.text();
            box.accept();
        });
        ShowAllFailures();
        EXPECT_EQ(read, texts);
    };
    QTimer::singleShot(0, [&] { QTimer::singleShot(0, QApplication::activeModalWidget(), logOut); });
    ReportFailure(Failure("ids_memory"));
    ProcessPostedEvents();
    EXPECT_EQ(read, texts) << "each once";
}

TEST_F(Messages, ModelessDialogStaysInFront)
{
    QWidget frame;
    QDialog modeless(&frame);
    const auto isInFront = [&] { return QApplication::activeWindow() == &modeless; };
    frame.show();
    modeless.show();
    modeless.activateWindow();
    ASSERT_TRUE(WaitUntil(isInFront));
    InstallFailureMessages(&frame);
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
        box.accept();
        frame.activateWindow(); // as window managers do, since the message belongs to it
    });
    ReportFailure(Failure("ids_memory"));
    EXPECT_TRUE(WaitUntil(isInFront));
}

TEST_F(Messages, EscapeNeverLosesAnything)
{
    const WithDialogs<QMessageBox> escape([](QMessageBox& box) { QTest::keyClick(&box, Qt::Key_Escape); });
    EXPECT_FALSE(AskYesNo(nullptr, u"Delete it?"_s));
    EXPECT_EQ(AskToSave(nullptr, u"Save it?"_s), SaveAnswer::Cancel);
}
