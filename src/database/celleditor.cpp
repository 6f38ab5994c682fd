#include "database/celleditor.h"

#include "base/failure.h"
#include "database/core/timerange.h"
#include "platform/glossan/glossan.h"
#include "widgets/numedit.h"
#include "widgets/steadylist.h"
#include "widgets/timefield.h"

#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

// An empty one proposes the present. Who only types a day there means its midnight.
QWidget* MakeDateEditor(ColumnKind kind, const QVariant& value, const QString& datePattern)
{
    const QDateTime now = QDateTime::currentDateTime();
    const QString pattern = kind == KindDate ? datePattern : datePattern + " HH:mm:ss"_L1;
    const QDateTime day = ClockReading(value.isValid() ? value.toDate() : now.date());
    auto* editor = new TimeField(pattern, value.isValid() && kind != KindDate ? value.toDateTime() : day);
    if (!value.isValid()) editor->setText(now.toString(pattern));
    return editor;
}

QWidget* MakeBoolEditor(const QVariant& value)
{
    auto* editor = new SteadyList;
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
    auto* editor = new SteadyList;
    const QStringList items = SplitValueList(column.valueList);
    editor->addItems(items);
    editor->setCurrentIndex(FindItem(items, column.kind, text));
    if (column.valueListOnly) return editor;
    editor->setEditable(true);
    editor->setInsertPolicy(QComboBox::NoInsert);
    editor->setCompleter(nullptr); // it would turn "Re" into "red"
    editor->setEditText(text);
    if (IsNumericKind(column.kind)) SelectAllByDoubleClick(editor->lineEdit());
    return editor;
}

} // namespace

QWidget* MakeCellEditor(const ColumnConfig& column, const QVariant& value, const QString& datePattern)
{
    if (IsDateKind(column.kind)) return MakeDateEditor(column.kind, value, datePattern);
    if (column.kind == KindBool) return MakeBoolEditor(value);
    if (!column.valueList.isEmpty()) return MakeChoiceEditor(column, value.toString());
    auto* editor = new QLineEdit(value.toString());
    if (IsNumericKind(column.kind)) SelectAllByDoubleClick(editor);
    return editor;
}

QVariant GetEditorValue(QWidget& editor, ColumnKind kind)
{
    if (IsDateKind(kind)) {
        auto& field = static_cast<TimeField&>(editor);
        if (!field.Read()) return field.text().isEmpty() ? QVariant() : field.text();
        return kind == KindDate ? QVariant(field.Time().date()) : QVariant(field.Time());
    }
    if (const auto* choice = qobject_cast<QComboBox*>(&editor))
        return kind == KindBool ? choice->currentData() : choice->currentText();
    return static_cast<QLineEdit&>(editor).text();
}

bool IsNoDate(ColumnKind kind, const QVariant& entered)
{
    return IsDateKind(kind) && (!entered.isValid() || entered.typeId() == QMetaType::QString);
}

QVariant ParseEditorValue(ColumnKind kind, const QVariant& entered)
{
    if (IsNoDate(kind, entered)) throw Failure("ids_inputv");
    return IsTypedKind(kind) ? ParseCellValue(kind, entered.toString()) : entered;
}
