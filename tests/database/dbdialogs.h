#pragma once

#include "database/dbcolumndlg.h"
#include "modal.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"
#include "widgets/timefield.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>

// Working the database's dialogs as a user does.

template <class Widget> Widget& FieldOf(const QWidget& parent, const QString& name = {})
{
    auto* field = parent.findChild<Widget*>(name);
    if (!field) throw std::runtime_error("there is no field " + name.toStdString());
    return *field;
}

inline QPushButton& OkOf(const QDialog& dialog)
{
    return *FieldOf<QDialogButtonBox>(dialog).button(QDialogButtonBox::Ok);
}

// A dialog that refuses is cancelled, or the test would wait for it for ever.
inline void ConfirmOrCancel(QDialog& dialog)
{
    OkOf(dialog).click();
    if (dialog.isVisible()) dialog.reject();
}

// Into a field of any kind.
inline void EnterValue(QWidget& field, const QVariant& value)
{
    if (auto* path = qobject_cast<CPathEdit*>(&field)) return path->SetPath(value.toString());
    if (auto* picker = qobject_cast<TimeField*>(&field)) return picker->SetTime(value.toDateTime());
    if (auto* choice = qobject_cast<QComboBox*>(&field)) return choice->setCurrentText(value.toString());
    qobject_cast<QLineEdit*>(&field)->setText(value.toString());
}

inline void EnterColumn(CDbColumnDlg& dialog, const ColumnConfig& column)
{
    FieldOf<QLineEdit>(dialog, QStringLiteral("id")).setText(column.id);
    FieldOf<QLineEdit>(dialog, QStringLiteral("caption")).setText(column.caption);
    FieldOf<QComboBox>(dialog, QStringLiteral("kind")).setCurrentText(GetColumnKindText(column.kind));
    FieldOf<CNumEdit>(dialog, QStringLiteral("decimals")).SetText(QString::number(column.decimals));
    FieldOf<QComboBox>(dialog, QStringLiteral("default")).setEditText(column.defaultText);
    FieldOf<QCheckBox>(dialog, QStringLiteral("indexed")).setChecked(column.indexed);
}
