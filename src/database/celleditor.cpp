#include "database/celleditor.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/timefield.h"

#include <QCalendarWidget>
#include <QComboBox>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

QWidget* MakeDateEditor(ColumnKind kind, const QVariant& value, const QString& datePattern)
{
    const QDateTime time =
        value.isValid() ? value.toDateTime() : QDateTime::fromSecsSinceEpoch(QDateTime::currentSecsSinceEpoch());
    auto* editor = new TimeField;
    // As stored times are read: they have no zone. As a property: later versions of Qt call the function deprecated.
    editor->setProperty("timeSpec", Qt::UTC);
    editor->setCalendarPopup(true);
    editor->setMinimumDate({100, 1, 1});
    editor->setDate(time.date()); // apart, or the present would be converted
    editor->setTime(time.time());
    editor->setDisplayFormat(kind == KindDate ? datePattern : datePattern + " HH:mm:ss"_L1);
    for (const auto chosen : {&QCalendarWidget::clicked, &QCalendarWidget::activated})
        QObject::connect(editor->calendarWidget(), chosen, editor, &TimeField::TakeChosenDate);
    return editor;
}

QWidget* MakeBoolEditor(const QVariant& value)
{
    auto* editor = new QComboBox;
    editor->addItem(glossan_string("ids_true"), true);
    editor->addItem(glossan_string("ids_false"), false);
    editor->setCurrentIndex(value.isValid() ? editor->findData(value.toBool()) : -1);
    return editor;
}

// Numbers by their value: the server writes 1.5 as 1.500, and some languages as 1,5.
int FindItem(const QStringList& items, ColumnKind kind, const QString& text)
{
    const auto isSame = [=](const QString& item) {
        return item == text ||
               (IsNumericKind(kind) && !text.isEmpty() && PlainNumber(kind, item) == PlainNumber(kind, text));
    };
    const auto found = std::ranges::find_if(items, isSame);
    return found == items.end() ? -1 : int(found - items.begin());
}

QWidget* MakeChoiceEditor(const ColumnConfig& column, const QString& text)
{
    auto* editor = new QComboBox;
    const QStringList items = SplitValueList(column.valueList);
    editor->addItems(items);
    editor->setCurrentIndex(FindItem(items, column.kind, text));
    if (column.valueListOnly) return editor;
    editor->setEditable(true);
    editor->setInsertPolicy(QComboBox::NoInsert);
    editor->setCompleter(nullptr); // it would turn "Re" into "red"
    editor->setEditText(text);
    return editor;
}

} // namespace

QWidget* MakeCellEditor(const ColumnConfig& column, const QVariant& value, const QString& datePattern)
{
    if (IsDateKind(column.kind)) return MakeDateEditor(column.kind, value, datePattern);
    if (column.kind == KindBool) return MakeBoolEditor(value);
    if (!column.valueList.isEmpty()) return MakeChoiceEditor(column, value.toString());
    return new QLineEdit(value.toString());
}

QVariant GetEditorValue(QWidget& editor, ColumnKind kind)
{
    if (IsDateKind(kind)) {
        auto* picker = static_cast<TimeField*>(&editor);
        picker->interpretText();
        if (picker->TakeNoSuchDate()) return QDate();
        return kind == KindDate ? QVariant(picker->date()) : QVariant(picker->dateTime());
    }
    if (const auto* choice = qobject_cast<QComboBox*>(&editor))
        return kind == KindBool ? choice->currentData() : choice->currentText();
    return static_cast<QLineEdit&>(editor).text();
}

QVariant ParseEditorValue(ColumnKind kind, const QVariant& entered)
{
    if (entered == QDate()) throw Failure("ids_inputv");
    return IsTypedKind(kind) ? ParseCellValue(kind, entered.toString()) : entered;
}
