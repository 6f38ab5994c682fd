#include "view/losses.h"

#include "modal.h"
#include "view/fakeshell.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

// One question for all that closing would end. It follows what goes on, and goes with the last reason to ask.
TEST(Losses, AreAskedAboutOnceAndOnlyWhileThereAreAny)
{
    FakeShell shell;
    QStringList running{u"a runs"_s, u"b runs"_s};
    QList<CScopeView*> views;
    for (const int index : {0, 1}) {
        views << shell.OpenImageWindow({.image = PackedDib(4, 4, 24), .unsaved = false});
        views.last()->AddLayer<WorkLayer>([&running, index] { return running[index]; });
    }
    const auto close = [&](ViewEnd end) { return MayLose(shell, views, end); };

    QStringList questions;
    auto answer = QMessageBox::Yes;
    {
        const WithDialogs<QMessageBox> user([&](QMessageBox& box) {
            questions << box.text();
            EXPECT_EQ(box.defaultButton(), box.button(QMessageBox::No));
            box.button(answer)->click();
        });
        EXPECT_TRUE(close(ViewEnd::Closed));
        answer = QMessageBox::No;
        EXPECT_FALSE(close(ViewEnd::Closed));
        EXPECT_EQ(questions, QStringList(2, u"a runs\n\nb runs\n\nClose all the same?"_s));
        EXPECT_TRUE(close(ViewEnd::ClosedByLogout));
    }
    questions.clear();
    const WithDialogs<QMessageBox> watcher([&](QMessageBox& box) {
        if (!questions.contains(box.text())) questions << box.text();
        running[box.text().startsWith(u'a') ? 0 : 1].clear(); // they end one after the other
    });
    EXPECT_FALSE(close(ViewEnd::Closed)) << "nobody has said yes";
    EXPECT_EQ(questions.value(1), u"b runs\n\nClose all the same?"_s);
    EXPECT_TRUE(close(ViewEnd::Closed));
}

TEST(Losses, AreNotMoreThanFitOnTheScreen)
{
    FakeShell shell;
    CScopeView* view = shell.OpenImageWindow({.image = PackedDib(4, 4, 24), .unsaved = false});
    for (int index = 1; index <= 40; ++index)
        view->AddLayer<WorkLayer>([index] { return u"%1 runs"_s.arg(index); });
    QStringList lines;
    const WithDialogs<QMessageBox> user([&](QMessageBox& box) {
        lines = box.text().split(u"\n\n"_s);
        box.reject();
    });
    EXPECT_FALSE(MayLose(shell, {view}, ViewEnd::Closed));
    EXPECT_EQ(lines.mid(9), (QStringList{u"10 runs"_s, u"and 30 more"_s, u"Close all the same?"_s}));
}
