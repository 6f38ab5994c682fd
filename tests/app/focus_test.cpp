#include "app/focus.h"

#include <QLineEdit>
#include <QTest>
#include <gtest/gtest.h>

// A part that only takes clicks, such as a panel of the camera pane, may have had the keys last.
TEST(Focus, GoesOnWhereTheUserWasInThatPartOfTheWindow)
{
    QWidget window;
    QLineEdit elsewhere(&window);
    QWidget part(&window);
    const QLineEdit first(&part);
    QWidget panel(&part);
    const QLineEdit inPanel(&panel);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    GiveFocusTo(part);
    EXPECT_TRUE(first.hasFocus());
    panel.setFocus();
    elsewhere.setFocus(); // the part still knows its own
    GiveFocusTo(part);
    EXPECT_TRUE(inPanel.hasFocus());
}
