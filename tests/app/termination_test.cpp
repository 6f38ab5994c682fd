#include "app/termination.h"

#include <QTest>
#include <csignal>
#include <gtest/gtest.h>

TEST(TerminationWatch, TurnsSignalsIntoACall)
{
    int calls = 0;
    const TerminationWatch watch([&] { ++calls; });
    std::raise(SIGXFSZ);
    std::raise(SIGTERM);
    EXPECT_EQ(calls, 0) << "not inside the handler";
    EXPECT_TRUE(QTest::qWaitFor([&] { return calls == 1; }));
}
