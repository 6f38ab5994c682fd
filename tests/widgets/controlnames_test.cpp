/*
 * Builds a window with the usual ways of labelling a control and asks Qt's accessibility interface
 * what a screen reader would be told. Names are expected from form labels, tool tips, group
 * titles, a label above the control or the window title. The window is shown before the names are
 * read, and one label is changed afterwards to see that the name follows.
 */
#include "widgets/controlnames.h"

#include "testprogram.h"

#include <QAccessible>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QSlider>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

std::string SpokenName(QWidget& control)
{
    return QAccessible::queryAccessibleInterface(&control)->text(QAccessible::Name).toStdString();
}

QGroupBox* AddGroup(QLayout& layout, const QString& title)
{
    auto* group = new QGroupBox(title);
    layout.addWidget(group);
    return group;
}

} // namespace

TEST(ControlNames, AreFoundAroundTheControls)
{
    const ControlNames names;
    QWidget window;
    window.setWindowTitle(u"Camera"_s);
    auto* column = new QVBoxLayout(&window);

    auto* form = new QFormLayout(AddGroup(*column, u"Capture"_s));
    auto *size = new QSlider, *inner = new QSlider;
    auto* button = new QToolButton;
    // Only the first line of the tool tip is expected as the name.
    button->setToolTip(u"Browse\nfor a folder"_s);
    auto* row = new QHBoxLayout;
    row->addWidget(size);
    row->addWidget(button);
    form->addRow(u"Size:"_s, row);
    // The slider sits one level deeper than the form's field, and the row's label is a check box
    // whose "&" must not be spoken.
    auto* composite = new QWidget;
    (new QHBoxLayout(composite))->addWidget(inner);
    auto* limit = new QCheckBox(u"&Limit to"_s);
    form->addRow(limit, composite);

    auto* grid = new QGridLayout(AddGroup(*column, u"Fan"_s));
    auto* speed = new QSlider;
    // These two labels name the ends of the slider, so the title of the group is expected instead.
    grid->addWidget(new QLabel(u"Off"_s), 0, 0);
    grid->addWidget(new QLabel(u"High"_s), 0, 1);
    grid->addWidget(speed, 1, 0, 1, 2);

    column->addWidget(new QLabel(u"Layers"_s));
    auto* list = new QListWidget;
    column->addWidget(list);
    auto* zoom = new QComboBox;
    zoom->addItem(u"100%"_s);
    zoom->setToolTip(u"Zoom"_s);
    column->addWidget(zoom);
    auto* plus = new QToolButton;
    // A bare sign says little, so the window title is expected in front of it.
    plus->setText(u"+"_s);
    column->addWidget(plus);
    window.show();

    const std::pair<QWidget*, const char*> rows[] = {{size, "Size:"}, {button, "Browse"}, {inner, "Limit to"},
                                                     {speed, "Fan"},  {list, "Layers"},   {plus, "Camera +"}};
    for (const auto& [control, name] : rows)
        EXPECT_EQ(SpokenName(*control), name);
    const auto labels = QAccessible::queryAccessibleInterface(zoom)->relations(QAccessible::Label);
    ASSERT_EQ(labels.size(), 1) << "Qt gives the value of a combo box as its name";
    EXPECT_EQ(labels.first().first->text(QAccessible::Name).toStdString(), "Zoom");

    limit->setText(u"&Frames"_s);
    // The event is sent straight to the slider, so the test doesn't depend on the desktop giving
    // the window the focus.
    QFocusEvent focus(QEvent::FocusIn);
    QApplication::sendEvent(inner, &focus);
    EXPECT_EQ(SpokenName(*inner), "Frames") << "the user comes back";
}
