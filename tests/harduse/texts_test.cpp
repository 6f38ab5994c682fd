#include "harduse/madeup.h"
#include "harduse/tour.h"
#include "sourcepath.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QMenu>
#include <QTabBar>

using namespace Qt::StringLiterals;

namespace {

void CollectFrom(const QAbstractItemModel& model, const QModelIndex& parent, QSet<QString>& texts)
{
    constexpr int kRows = 100; // more are data
    for (int column = 0; column < model.columnCount(parent); ++column) {
        texts << model.headerData(column, Qt::Horizontal).toString();
        for (int row = 0; row < std::min(model.rowCount(parent), kRows); ++row) {
            const QModelIndex index = model.index(row, column, parent);
            texts << index.data().toString() << index.data(Qt::ToolTipRole).toString();
            if (column == 0) CollectFrom(model, index, texts);
        }
    }
}

void CollectFrom(const QWidget& widget, QSet<QString>& texts)
{
    for (const char* property :
         {"windowTitle", "toolTip", "statusTip", "text", "title", "placeholderText", "accessibleName", "suffix"})
        if (!widget.inherits("QLineEdit") || std::string_view(property) != "text") // which the user types
            texts << widget.property(property).toString();
    for (const QAction* action : widget.actions())
        texts << action->text() << action->toolTip();
    if (auto* tabs = qobject_cast<const QTabBar*>(&widget))
        for (int i = 0; i < tabs->count(); ++i)
            texts << tabs->tabText(i) << tabs->tabToolTip(i);
    if (auto* choice = qobject_cast<const QComboBox*>(&widget)) CollectFrom(*choice->model(), {}, texts);
    auto* view = qobject_cast<const QAbstractItemView*>(&widget);
    if (view && view->model()) CollectFrom(*view->model(), {}, texts);
}

// All that a window tells, also by tips.
QSet<QString> TextsIn(const QWidget& window)
{
    QSet<QString> texts;
    CollectFrom(window, texts);
    for (const QWidget* widget : window.findChildren<QWidget*>())
        if (widget->isVisibleTo(&window)) CollectFrom(*widget, texts);
    return texts;
}

} // namespace

// Translators find every text in lang/en: those with a key are written there by hand, the words of the dialogs by this
// test.
TEST(Texts, AllOfTheDialogsAreListed)
{
    MadeUpLanguage language;
    QSet<QString> seen;
    for (const bool astronomy : {false, true})
        for (const InFront& front : kFronts) {
            if (astronomy && front.with != Workplace::With::Nothing) continue;
            Workplace place(astronomy, front.with);
            TourWindows(place, front, [&](const QWidget& window) { seen += TextsIn(window); });
        }
    const QByteArray renewed = language.ListOfTexts(seen);
    QFile list(SourcePath("lang/en/dialogs.txt"));
    const QByteArray listed = list.open(QIODevice::ReadOnly) ? list.readAll() : QByteArray();
    list.close();
    if (qEnvironmentVariableIsSet("ORVALEN_RENEW_TEXTS")) {
        ASSERT_TRUE(list.open(QIODevice::WriteOnly) && list.write(renewed) == renewed.size());
        return;
    }
    EXPECT_TRUE(listed == renewed) << "lang/en/dialogs.txt is out of date. Renew it, with tools/db-servers running:\n"
                                      "ORVALEN_RENEW_TEXTS=1 build/release/bin/test_harduse --gtest_filter=Texts.*";
}
