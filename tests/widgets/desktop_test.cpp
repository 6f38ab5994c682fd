/*
 * Starts the command "false", which fails at once, as an opener: with a limit of zero seconds its
 * failure goes unreported, with the default limit it is reported with the file.
 */
#include "widgets/desktop.h"

#include "base/failure.h"
#include "waituntil.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

using namespace Qt::StringLiterals;

TEST(Desktop, AnOpenerThatFailsIsReportedWithTheFile)
{
    QStringList reported;
    SetFailureReporter([&](const Failure& failure) {
        reported << QLatin1String(failure.Key()) + u' ' + failure.Arguments().value(0);
    });
    RunOpener(u"false"_s, u"/reports/late.docx"_s, "ids_noword", std::chrono::seconds(0));
    // waitid fails only when no child is left, and WNOWAIT leaves an ended one for its owner to
    // collect.
    const auto hasEnded = [] { return waitid(P_ALL, 0, nullptr, WEXITED | WNOHANG | WNOWAIT) != 0; };
    ASSERT_TRUE(WaitUntil(hasEnded)); // there is no other child process
    RunOpener(u"false"_s, u"/reports/a.docx"_s, "ids_noword");
    EXPECT_TRUE(WaitUntil([&] { return !reported.isEmpty(); }));
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    // The reporter refers to a local list, so it is removed before that goes.
    SetFailureReporter({});
    EXPECT_EQ(reported.join(u';'), u"ids_noword /reports/a.docx"_s);
}
