#include "view/commands.h"

#include "view/fakeshell.h"

#include <QMenu>
#include <QSet>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {
Command Row(int number, const char* menu, int order)
{
    return {.id = {CommandOwner::View, number},
            .text = "ids_menufile",
            .menu = menu,
            .order = order,
            .run = [](const Target&) {},
            .label = [number](const Target&) { return QString::number(number); }};
}

// "1 2 | more(3)"
QString Shown(const QMenu& menu)
{
    QStringList items;
    for (const QAction* action : menu.actions())
        if (action->isVisible())
            items += action->isSeparator() ? u"|"_s
                     : action->menu()      ? action->text() + u'(' + Shown(*action->menu()) + u')'
                                           : action->text();
    return items.join(u' ');
}
} // namespace

TEST(Commands, AMenuHoldsItsRowsInOrder)
{
    FakeShell shell;
    CommandTable table(false);
    table.Add(MenuRow{"more", "ids_menuview", 120, "image"});
    table.Add(MenuRow{"empty", "ids_menuhelp", 130, "image"});
    table.Add(Row(4, "image", 200));
    table.Add(Row(2, "image", 110));
    table.Add(Row(1, "image", 100));
    table.Add(Row(3, "more", 100));
    table.Add(Row(5, "file", 100));
    Command shared = Row(7, "file", 300);
    shared.alsoIn = {{"image", 115}};
    table.Add(shared);
    Command astronomy = Row(6, "image", 100);
    astronomy.editions = Editions::Astronomy;
    table.Add(astronomy);

    QMenu menu;
    FillMenu(menu, table, "image", {shell});
    EXPECT_EQ(Shown(menu).toStdString(), "1 2 7 &View(3) | 4");
}

TEST(Commands, RunsOnlyWhatIsEnabled)
{
    FakeShell shell;
    ChildWindow browser(WindowKind::Browser);
    int runs = 0;
    bool enabled = true;
    Command command = Row(1, "file", 100);
    command.windows = {WindowKind::Browser};
    command.run = [&](const Target&) { ++runs; };
    command.enabled = [&](const Target&) { return enabled; };

    EXPECT_FALSE(::Run(command, {shell})) << "no window of its kind";
    EXPECT_TRUE(::Run(command, {shell, &browser}));
    enabled = false;
    EXPECT_FALSE(::Run(command, {shell, &browser}));
    EXPECT_EQ(runs, 1);

    command.enabled = nullptr;
    command.run = [](const Target&) { throw Failure("ids_memory"); };
    EXPECT_FALSE(::Run(command, {shell, &browser}));
    EXPECT_EQ(shell.failures, QStringList(u"ids_memory"_s));
}
