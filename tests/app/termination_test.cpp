#include "app/termination.h"

#include <QTest>
#include <csignal>
#include <gtest/gtest.h>

TEST(TerminationWatch, HearsWhenTheSessionEndsUnderTheWindow)
{
    int calls = 0;
    QWidget window;
    const TerminationWatch watch(window, [&] { ++calls; }, {});
    for (const bool isOpen : {true, false}) {
        window.setVisible(isOpen);
        QEvent quit(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &quit);
        EXPECT_EQ(window.isVisible(), isOpen) << "nothing was asked";
        EXPECT_EQ(calls, 1);
    }
}

TEST(TerminationWatch, TurnsSignalsIntoACall)
{
    int calls = 0;
    QWidget window;
    const TerminationWatch watch(window, [&] { ++calls; }, {});
    std::raise(SIGXFSZ);
    for (const int times : {1, 2}) {
        for (const int signal : {SIGHUP, SIGHUP, SIGTERM, SIGTERM})
            std::raise(signal);
        EXPECT_EQ(calls, times - 1) << "not inside the handler";
        EXPECT_TRUE(QTest::qWaitFor([&] { return calls == times; }));
    }
}

TEST(TerminationWatch, HearsWhenSomethingExitsInTheMiddleOfTheProgram)
{
    const auto end = [] {
        QWidget window;
        const TerminationWatch watch(
            window, [] {}, [] { std::_Exit(7); });
        std::exit(1); // as Qt does when the display is gone
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(end(), testing::ExitedWithCode(7), "");
}
