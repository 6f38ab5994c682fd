/*
 * Checks how TerminationWatch turns the end of a session, a signal or an exit from the middle of
 * the program into its two callbacks, and how EndWatch ends a program that hangs. The first
 * callback gets true for the session's Quit event and false for signals; the second is the rescue
 * that runs when the process exits while the watch lives. Tests that end the process do so in a
 * death test, where the exit code tells which path was taken.
 */
#include "app/termination.h"

#include "base/diskwatch.h"
#include "waituntil.h"

#include <QDialog>
#include <QTest>
#include <csignal>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

TEST(TerminationWatch, HearsWhenTheSessionEndsUnderTheWindow)
{
    int calls = 0;
    QWidget window;
    const TerminationWatch watch(window, [&](bool isLogout) { calls += isLogout; }, {});
    for (const bool isOpen : {true, false}) {
        window.setVisible(isOpen);
        QEvent quit(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &quit);
        EXPECT_EQ(window.isVisible(), isOpen) << "nothing was asked";
        // The count stays 1 in the second round: with the window hidden, the event leads to no
        // further call.
        EXPECT_EQ(calls, 1);
    }
}

TEST(TerminationWatch, TurnsSignalsIntoACall)
{
    int calls = 0;
    QWidget window;
    const TerminationWatch watch(window, [&](bool isLogout) { calls += !isLogout; }, {});
    // By default either of these two signals ends the process; under the watch the test has to go
    // on.
    std::raise(SIGXFSZ);
    std::raise(SIGPIPE);
    // Four signals in a row make one call, which comes later from the event loop: the count is 0
    // after the first burst and then 1. The second burst, from 1 to 2, shows that the watch still
    // listens after a call.
    for (const int times : {1, 2}) {
        for (const int signal : {SIGHUP, SIGHUP, SIGTERM, SIGTERM})
            std::raise(signal);
        EXPECT_EQ(calls, times - 1) << "not inside the handler";
        EXPECT_TRUE(WaitUntil([&] { return calls == times; }));
    }
}

TEST(TerminationWatch, EndsTheLoopOfADialogThatTheDesktopShows)
{
    QWidget window;
    QDialog dialog;
    dialog.setAttribute(Qt::WA_DontShowOnScreen); // as Qt marks one that the desktop shows instead
    dialog.show();
    // The callback has to come before the dialog is closed, as it may still want to ask something
    // over it.
    const TerminationWatch watch(window, [&](bool) { EXPECT_TRUE(dialog.isVisible()); }, {});
    std::raise(SIGTERM);
    EXPECT_TRUE(WaitUntil([&] { return !dialog.isVisible(); }));
    dialog.show(); // after a question about the chosen file
    // No second signal is raised: the first one goes on closing the dialog when it is shown again.
    EXPECT_TRUE(WaitUntil([&] { return !dialog.isVisible(); }));
}

TEST(TerminationWatch, HearsWhenSomethingExitsInTheMiddleOfTheProgram)
{
    const auto end = [] {
        QWidget window;
        const TerminationWatch watch(
            window, [](bool) {}, [] { std::_Exit(7); });
        // std::exit doesn't destroy local objects, so the watch is still alive and its rescue can
        // end the process with 7. Without the rescue the code would be 1.
        std::exit(1); // as Qt does when the display is gone
    };
    // This style starts the test program anew for the child instead of going on in a fork, which
    // is unreliable once there are other threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(end(), testing::ExitedWithCode(7), "");
}

TEST(TerminationWatch, LaterSignalsDontCutARescue)
{
    const auto end = [] {
        QWidget window;
        const TerminationWatch watch(
            window, [](bool) {},
            [] {
                // One signal comes at the start of the rescue and one after six seconds. If either
                // ended the process, the code would not be 7.
                std::raise(SIGTERM);
                std::this_thread::sleep_for(std::chrono::seconds(6)); // a slow disk
                std::raise(SIGHUP);
                std::_Exit(7);
            });
        std::exit(1);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(end(), testing::ExitedWithCode(7), "");
}

TEST(TerminationWatch, HearsFromGtkAndWaylandThatTheDisplayIsGone)
{
    const auto end = [](bool isOnOtherThread) {
        QWidget window;
        const auto save = [] {
            // A second _exit during the rescue has to be held back for these 200 ms, or the
            // process would end with 1 before the rescue is through.
            const std::jthread another([] { _exit(1); });
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            std::_Exit(7);
        };
        const TerminationWatch watch(
            window, [](bool) {}, save);
        if (!isOnOtherThread) _exit(1);              // as GTK does
        const std::jthread thread([] { _exit(1); }); // as Qt does under Wayland
        QTest::qWait(10000);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    for (const bool isOnOtherThread : {false, true})
        EXPECT_EXIT(end(isOnOtherThread), testing::ExitedWithCode(7), "") << isOnOtherThread;
}

TEST(TerminationWatch, ALostDisplayDoesNotHoldAProgramThatIsEnding)
{
    const auto end = [] {
        QWidget window;
        std::optional<TerminationWatch> watch(
            std::in_place, window, [](bool) {}, [] {});
        // The rescue is empty, so the 7 can come only from this thread's own _exit. If that were
        // held after the watch is gone, the join at the end of the lambda would wait without end.
        const std::jthread display([] { _exit(7); });
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        watch.reset(); // and Qt waits for its thread
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(end(), testing::ExitedWithCode(7), "");
}

TEST(EndWatch, GivesUpOnlyWhenNothingGoesOn)
{
    static constexpr std::chrono::milliseconds kTimeout(2000);
    static constexpr int kSteps = 30; // half as long again as the timeout
    static const auto waitForDrive = [] { std::this_thread::sleep_for(kTimeout / 20); };
    const struct {
        const char* what;
        void (*end)();
        int code;
    } rows[] = {
        {"a drive that doesn't answer", [] { std::this_thread::sleep_for(kTimeout * kSteps); }, 7},
        {"a slow one",
         [] {
             // 30 pauses of 100 ms make 3 s, more than the timeout of 2 s, but each pause ends
             // long before it. The row above sleeps 60 s in one piece.
             for (int step = 0; step < kSteps; ++step)
                 waitForDrive();
         },
         0},
        {"another thread writes to it",
         [] {
             // The thread that ends the program is blocked in join for the whole 3 s, so CountPart
             // on the other thread has to count as progress.
             std::jthread([] {
                 for (int step = 0; step < kSteps; ++step) {
                     waitForDrive();
                     DiskWatch::CountPart();
                 }
             }).join();
         },
         0},
        {"a message that the user reads", [] { QTest::qWait(int(kTimeout.count()) * 3 / 2); }, 0},
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    for (const auto& row : rows) {
        const auto end = [&] {
            const EndWatch watch([] { std::_Exit(7); }, kTimeout);
            row.end();
            std::_Exit(0);
        };
        EXPECT_EXIT(end(), testing::ExitedWithCode(row.code), "") << row.what;
    }
}
