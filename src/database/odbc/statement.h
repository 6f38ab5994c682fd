#pragma once

#include <QString>
#include <QVariant>

// SQL with a "?" for each value. Values are bound, so nothing in them can change what the statement does.
// They are QString, int, qlonglong, double, bool, QDate, QDateTime, QByteArray, SqlDecimal, or invalid for NULL.
struct Statement {
    QString text;
    QVariantList values{};

    Statement& operator+=(const Statement& more)
    {
        text += more.text;
        values += more.values;
        return *this;
    }
};

// A number with more digits than a double has, such as "-12.50".
struct SqlDecimal {
    QString digits;
};
Q_DECLARE_METATYPE(SqlDecimal)
