#include "measure/panes/layerpane.h"

#include "measure/panes/layerdlgs.h"
#include "measure/panes/measuretest.h"
#include "modal.h"

#include <QComboBox>
#include <QMessageBox>

TEST_F(MeasureTest, TheLayerPaneFollowsAndChangesTheImageInFront)
{
    CLayerPane pane(shell);
    auto* list = pane.findChild<QTreeWidget*>();
    EXPECT_EQ(list->topLevelItemCount(), 0);
    CScopeView& view = Open({.image = PackedDib(100, 80, 8)});
    shell.GetFrontView().Set(nullptr); // the layer came after the window
    shell.GetFrontView().Set(&view);
    CMeasureDoc& doc = DocOf(view);
    for (const char* name : {"a", "b", "c"})
        doc.AddLayer(QString::fromLatin1(name));
    ASSERT_EQ(list->topLevelItemCount(), 4) << "the image and three layers";
    EXPECT_EQ(list->topLevelItem(3)->checkState(1), Qt::Checked);

    list->topLevelItem(1)->setCheckState(1, Qt::Checked);
    EXPECT_EQ(doc.CurrentIndex(), 0);
    EXPECT_EQ(list->topLevelItem(3)->checkState(1), Qt::Unchecked);
    list->topLevelItem(1)->setCheckState(0, Qt::Unchecked);
    EXPECT_TRUE(doc.Layers()[0]->IsVisible()) << "the current one is always shown";
    EXPECT_EQ(list->topLevelItem(1)->checkState(0), Qt::Checked);
    list->topLevelItem(2)->setCheckState(0, Qt::Unchecked);
    EXPECT_FALSE(doc.Layers()[1]->IsVisible());

    list->setCurrentItem(list->topLevelItem(2));
    QTest::keyClick(list, Qt::Key_Delete, Qt::ShiftModifier);
    EXPECT_EQ(doc.Layers().size(), 2u);
    list->setCurrentItem(list->topLevelItem(1));
    QTest::keyClick(list, Qt::Key_Delete, Qt::ShiftModifier);
    EXPECT_TRUE(shell.failures.isEmpty());
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(shell.failures, QStringList(QStringLiteral("ids_removecurrent")));
    EXPECT_EQ(doc.Layers().size(), 2u);

    view.Still()->MarkSaved();
    shell.CloseWindow(shell.ActiveWindow());
    EXPECT_EQ(list->topLevelItemCount(), 0);
}

TEST_F(MeasureTest, ANewLayerMayHaveNoNameButAsksAboutOneInUse)
{
    constexpr int kNewLayer = 30505;
    CMeasureDoc& doc = DocOf(Open({.image = PackedDib(100, 80, 8)}));
    const struct {
        const char* name;
        std::optional<QMessageBox::StandardButton> answer;
        size_t layers;
    } rows[] = {{"", {}, 1}, {"", {}, 2}, {"a", {}, 3}, {"a", QMessageBox::No, 3}, {"Background", QMessageBox::Yes, 4}};
    for (const auto& row : rows) {
        const WithDialogs<CLayerNameDlg> user([&](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(QLatin1String(row.name));
            dialog.accept();
        });
        bool wasAsked = false;
        const WithDialogs<QMessageBox> question([&](QMessageBox& box) {
            wasAsked = true;
            EXPECT_EQ(box.defaultButton(), box.button(QMessageBox::No));
            box.done(row.answer.value_or(QMessageBox::No));
        });
        Start(kNewLayer);
        EXPECT_EQ(doc.Layers().size(), row.layers) << row.name;
        EXPECT_EQ(wasAsked, row.answer.has_value()) << row.name;
    }
}

TEST_F(MeasureTest, TheLayerMenuOpensItsDialogs)
{
    constexpr int kShowHide = 31104, kRemove = 31105, kCurrent = 31106;
    CMeasureDoc& doc = DocOf(Open({.image = PackedDib(100, 80, 8)}));
    for (const char* name : {"a", "b", "c"})
        doc.AddLayer(QString::fromLatin1(name));
    for (const bool confirms : {false, true}) {
        const WithDialogs<CLayerManageDlg> user([=](QDialog& dialog) {
            for (int row : {0, 2})
                dialog.findChild<QTreeWidget*>()->topLevelItem(row)->setCheckState(1, Qt::Unchecked);
            confirms ? dialog.accept() : dialog.reject();
        });
        Start(kShowHide);
        EXPECT_EQ(doc.Layers()[0]->IsVisible(), !confirms);
        EXPECT_TRUE(doc.Layers()[1]->IsVisible() && doc.Layers()[2]->IsVisible());
    }

    const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.done(QMessageBox::Yes); });
    const auto choose = [&](int command, const char* first, const char* chosen) {
        const WithDialogs<CLayerChoiceDlg> user([=](QDialog& dialog) {
            EXPECT_EQ(dialog.findChild<QComboBox*>()->currentText(), QLatin1String(first));
            dialog.findChild<QComboBox*>()->setCurrentText(QLatin1String(chosen));
            dialog.accept();
        });
        Start(command);
    };
    choose(kRemove, "a", "c");
    EXPECT_EQ(shell.failures, QStringList(QStringLiteral("ids_removecurrent")));
    choose(kCurrent, "c", "Background");
    EXPECT_EQ(doc.CurrentIndex(), -1);
    choose(kRemove, "a", "b");
    ASSERT_EQ(doc.Layers().size(), 2u);
    EXPECT_EQ(doc.Layers()[1]->Name(), u"c");
}
