#include "capture/targetpage.h"

#include "base/files.h"
#include "capture/live/livecamera.h"
#include "capture/stilllabels.h"
#include "capture/targetlist.h"
#include "modal.h"
#include "view/fakeshell.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QMessageBox>
#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;

TEST(TargetPage, EditsACopyThatApplyBringsToTheToolbar)
{
    FakeShell shell(true);
    const ProgramPaths& paths = shell.GetServices().paths;
    LiveCamera camera(shell.GetServices(), {});
    CTargetBox box(shell, camera);
    box.setCurrentIndex(1);
    EXPECT_EQ(shell.GetNaming().currentTarget, u"Moon"_s);

    CTargetPage page(shell);
    int refusals = 0;
    const WithDialogs<QMessageBox> messages([&](QMessageBox& message) { ++refusals, message.accept(); });
    for (const QString& name : {u" M 42 "_s, u"M 42"_s, u"m 42"_s}) {
        const WithDialogs<CNameDlg> typing([&](CNameDlg& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            dialog.accept();
        });
        PressButton(page, "add");
    }
    EXPECT_EQ(refusals, 1);
    auto* list = page.findChild<CListCtrlCy*>();
    list->SelectRow(0);
    for (const char* button : {"up", "down", "down"})
        PressButton(page, button);
    list->SelectRow(0);
    PressButton(page, "remove");
    EXPECT_EQ(TargetNameList(paths).size(), 10);

    page.Apply();
    emit shell.Events().PreferencesChanged();
    const QStringList names = TargetNameList(paths);
    EXPECT_EQ(names.first(3) + names.last(2), (QStringList{u"Mercury"_s, u"Sun"_s, u"Venus"_s, u"M 42"_s, u"m 42"_s}));
    EXPECT_EQ(box.count(), 12);
    EXPECT_EQ(box.currentText(), QString()) << "the moon is gone";
    EXPECT_EQ(box.currentIndex(), 11) << "the list opens there";
    EXPECT_EQ(shell.GetNaming().currentTarget, u"NA"_s);
}

TEST(TargetPage, LeavesTheTargetThatWasTyped)
{
    FakeShell shell(true);
    ApplyTargetList(shell, {u"M 31"_s});
    LiveCamera camera(shell.GetServices(), {});
    CTargetBox box(shell, camera);
    box.show();
    box.lineEdit()->selectAll();
    QTest::keyClicks(box.lineEdit(), u"M 3"_s);
    QTest::keyClick(box.lineEdit(), Qt::Key_Return);
    EXPECT_EQ(shell.GetNaming().currentTarget, u"M 3"_s) << "not the one of the list that begins so";

    ApplyTargetList(shell, {u"M 31"_s, u"M 33"_s});
    emit shell.Events().PreferencesChanged();
    EXPECT_EQ(box.currentText() + shell.GetNaming().currentTarget, u"M 3M 3"_s);

    box.setCurrentIndex(1);
    box.lineEdit()->selectAll();
    QTest::keyClick(box.lineEdit(), Qt::Key_Delete);
    QTest::keyClick(box.lineEdit(), Qt::Key_Return);
    EXPECT_EQ(box.currentIndex(), 2) << "the list opens at n/a";
}

TEST(TargetPage, ImportsOnlyWholeFiles)
{
    FakeShell shell(true);
    const QString path = shell.Folder() + u"/mine.tgt"_s;
    CTargetPage page(shell);
    const QSignalSpy modified(&page, &CTargetPage::Modified);
    const auto choosing = ChooseFile(path);
    PressButton(page, "export");
    EXPECT_EQ(LoadTargetFile(path).value(9), u"Pluto"_s);

    ReplaceFile(path, ReadWholeFile(path).replace("Pluto", "Plato"));
    PressButton(page, "import");
    EXPECT_EQ(shell.failures.size(), 1);
    EXPECT_EQ(modified.size(), 0);

    SaveTargetFile(path, {});
    PressButton(page, "import");
    EXPECT_EQ(modified.size(), 1);
    page.Apply();
    EXPECT_TRUE(TargetNameList(shell.GetServices().paths).isEmpty());
    EXPECT_THROW(SaveTargetFile(path + u"/no/folder.tgt"_s, {}), Failure);
}
