#include "widgets/listctrlcy.h"

#include <QHeaderView>
#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ListCtrlCy, TheArrowsGoFromOneVisibleColumnToTheNext)
{
    CListCtrlCy list({u"Index"_s, u"Exposure"_s, u"Gain"_s, u"Delay"_s, u"Note"_s});
    new QTreeWidgetItem(&list);
    list.SelectRow(0);
    list.setColumnHidden(2, true);
    list.setColumnHidden(4, true);
    QList<int> columns;
    for (const Qt::Key key : {Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Left, Qt::Key_Left, Qt::Key_Left}) {
        QTest::keyClick(&list, key);
        columns << list.currentColumn();
    }
    EXPECT_EQ(columns, QList<int>({1, 3, 3, 1, 0, 0}));
}

TEST(ListCtrlCy, RowsAreCopiedAsTheirColumnsAreSeen)
{
    CListCtrlCy list({u"a"_s, u"b"_s, u"c"_s});
    new QTreeWidgetItem(&list, {u"1"_s, u"2"_s, u"3"_s});
    list.header()->moveSection(2, 0);
    EXPECT_EQ(SelectedRowsAsText(list, true), u"c\ta\tb\r\n3\t1\t2"_s);
}
