#pragma once

#include "database/core/columns.h"

#include <QDateTime>

class Profile;

// How the user wants dates and floating-point numbers shown.
struct DbFormats {
    int dbDateFormat = 0; // 0..8
    int decimals = 2;

    static DbFormats Of(const Profile& profile);
    QString DatePattern() const; // for Qt, such as "yyyy-MM-dd"
    bool MonthFirst() const;
    bool operator==(const DbFormats&) const = default;
};

QString FormatDbDate(const QDate& date, const DbFormats& formats); // empty when it isn't valid
QString FormatDbDateTime(const QDateTime& time, const DbFormats& formats);

// What the list shows of a value: of CIMAGE the number of images, of a file its name.
QString GetDbCellText(const ColumnConfig& column, const QVariant& value, const DbFormats& formats);
// A text or a number for an editor, with all its digits.
QString GetDbEditText(ColumnKind kind, const QVariant& value);
// What was typed, as it is kept: it may be read where the language has another decimal separator.
QString WithPoint(ColumnKind kind, QString text);

// The ids in TBIMGTX that a value names: the images of CIMAGE, or the one file of a file column.
QStringList StoredFileIds(const ColumnConfig& column, const QVariant& value);
