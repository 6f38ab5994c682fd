#include "measure/panes/layerpane.h"
#include "measure/panes/measuretest.h"

#include <QTreeWidget>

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
    EXPECT_EQ(shell.failures, QStringList(QStringLiteral("ids_removecurrent")));

    view.Still()->MarkSaved();
    shell.CloseWindow(shell.ActiveWindow());
    EXPECT_EQ(list->topLevelItemCount(), 0);
}
