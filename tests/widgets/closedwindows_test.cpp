/*
 * Checks that a window given to deleteLater lives on while a modal dialog is shown and goes once
 * that is hidden.
 */
#include "waituntil.h"
#include "widgets/closedwindows.h"

#include <QDialog>
#include <QTest>
#include <gtest/gtest.h>

TEST(ClosedWindows, StayBelowADialogThatTheDesktopShows)
{
    const ClosedWindows closed;
    QDialog dialog;
    dialog.setAttribute(Qt::WA_DontShowOnScreen); // as Qt marks one that the desktop shows instead
    dialog.setModal(true);
    dialog.show();
    const QPointer<QWidget> window(new QWidget);
    window->deleteLater();
    // Runs the event loop, where the deletion would normally happen.
    QTest::qWait(50);
    EXPECT_TRUE(window);
    dialog.hide();
    EXPECT_TRUE(WaitUntil([&] { return !window; }));
}
