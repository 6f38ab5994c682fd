#pragma once

#include <QDateTimeEdit>

// Takes a date and time as they are written, from the part on in which the cursor stands; a whole date is that date,
// wherever the cursor was. Qt refuses digits in a part that is full. And it goes on to the next one by itself after the
// last digit, and once more at the sign between them: 08:15:40 became another time.
class TimeField : public QDateTimeEdit {
public:
    using QDateTimeEdit::QDateTimeEdit;

    enum class Typed { NoDate, Date, NoSuchDate };
    Typed WhatWasTyped() const; // a date also counts if it was there already; one that doesn't exist, until another is

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void stepBy(int steps) override;

private:
    std::tuple<QString, int, bool> Place() const;
    void Type(QKeyEvent* event);
    void TakeDate();

    QString m_typed;                       // since the user went elsewhere
    QStringList m_before;                  // the text before each letter of it
    std::tuple<QString, int, bool> m_left; // by the last of them
    Typed m_what = Typed::NoDate;
};
