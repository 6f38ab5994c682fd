/*
 * Clicks into a list cell at its middle and near its left edge, to find where a check box reacts
 * with and without a text beside it.
 */
#include "widgets/listctrlcy.h"

#include <QHeaderView>
#include <QTest>
#include <gtest/gtest.h>

TEST(CheckBoxes, AreSetWhereTheyStand)
{
    const struct {
        const char* what;
        QString text;
        bool atMiddle, atStart; // clicks that count
    } rows[] = {{"alone, in the middle", {}, true, false}, {"before a text", QStringLiteral("Axon"), false, true}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        CListCtrlCy list(QStringList(2));
        list.resize(400, 100);
        auto* item = new QTreeWidgetItem(&list, {row.text});
        item->setCheckState(0, Qt::Unchecked);
        list.show();
        const QRect cell = list.visualRect(list.model()->index(0, 0));
        // In a narrow cell the two click positions would fall on the same box.
        ASSERT_GT(cell.width(), 100);
        // Compares with the state just before the click, so the second click may start from a
        // checked box.
        const auto counts = [&](int x) {
            const Qt::CheckState before = item->checkState(0);
            QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {x, cell.center().y()});
            return item->checkState(0) != before;
        };
        EXPECT_EQ(counts(cell.center().x()), row.atMiddle);
        EXPECT_EQ(counts(cell.left() + 8), row.atStart);
    }
}
