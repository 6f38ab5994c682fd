/*
 * Asks Qt's accessibility interfaces what a screen reader would be told about the controls of the
 * camera pane: name, role, state and the label that belongs to a control.
 */
#include "camera/panecamera.h"
#include "camera/panelgroup.h"
#include "camera/panels/choicelist.h"
#include "widgets/controlnames.h"

#include <QAccessible>
#include <QComboBox>

using namespace Qt::StringLiterals;

// What screen readers tell of the camera pane.

TEST(SpokenPane, AGroupIsOpenOrClosedButNotChecked)
{
    CPanelGroup group(u"Flip"_s, {});
    group.SetContent(new QWidget);
    QAccessibleInterface* heading = QAccessible::queryAccessibleInterface(group.findChild<QAbstractButton*>());
    EXPECT_EQ(heading->text(QAccessible::Name), u"Flip"_s);
    EXPECT_EQ(heading->role(), QAccessible::Button);
    // The group starts closed, so the first press opens it and the second closes it again.
    for (const bool open : {true, false}) {
        heading->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
        EXPECT_EQ(group.IsOpen(), open);
        EXPECT_EQ(heading->state().expanded, open);
    }
    // Moving the focus to the heading must not toggle the group.
    heading->actionInterface()->doAction(QAccessibleActionInterface::setFocusAction());
    EXPECT_FALSE(group.IsOpen());
}

TEST(SpokenPane, AListIsCalledByTheLabelBesideIt)
{
    const ControlNames names;
    CChoiceList list(u"Tail Light:"_s, {{0, u"Off"_s}}, [](int) {});
    list.show();
    // Asks for the objects that label the combo box; exactly one may answer, or the name would be
    // ambiguous.
    const auto labels =
        QAccessible::queryAccessibleInterface(list.findChild<QComboBox*>())->relations(QAccessible::Label);
    ASSERT_EQ(labels.size(), 1);
    EXPECT_EQ(labels.first().first->text(QAccessible::Name), u"Tail Light:"_s);
}
