#include "app/termination.h"

#include <QTest>
#include <csignal>
#include <gtest/gtest.h>

TEST(TerminationWatch, HearsWhenTheSessionEndsUnderTheWindow)
{
    int calls = 0;
    QWidget window;
    const TerminationWatch watch(window, [&] { ++calls; });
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
    const TerminationWatch watch(window, [&] { ++calls; });
    std::raise(SIGXFSZ);
    for (const int times : {1, 2}) {
        std::raise(SIGTERM);
        EXPECT_EQ(calls, times - 1) << "not inside the handler";
        EXPECT_TRUE(QTest::qWaitFor([&] { return calls == times; }));
    }
}
