#pragma once

#include "database/core/columns.h"

class QWidget;

// The field in which a value of a column is entered, in the record list and in the record dialog: a date picker, a
// choice or a line of text. Not for file columns.
//
// value: a text for text and numbers, else as the cell has it. Without a date the picker shows the present; a value
// that an exclusive list lacks leaves nothing chosen. datePattern is for Qt, such as "yyyy-MM-dd".
QWidget* MakeCellEditor(const ColumnConfig& column, const QVariant& value, const QString& datePattern);

// The field's content in the same form. Invalid for a boolean without a choice and an emptied date; its text for a date
// that is none.
QVariant GetEditorValue(QWidget& editor, ColumnKind kind);

bool IsNoDate(ColumnKind kind, const QVariant& entered); // in the field of a date

// The cell's value for what the field holds. Throws as ParseCellValue does, also for such a date.
QVariant ParseEditorValue(ColumnKind kind, const QVariant& entered);
