#pragma once

#include <QDateTimeEdit>

// Takes a date and time as they are written, from the part on in which the cursor stands; a whole date is that date,
// wherever the cursor was. Qt refuses digits in a part that is full. And it goes on to the next one by itself after the
// last digit, and once more at the sign between them: 08:15:40 became another time.
class TimeField : public QDateTimeEdit {
public:
    using QDateTimeEdit::QDateTimeEdit;

    bool IsEntered() const { return m_isEntered; } // a whole date, or one in the calendar; also if it was there already
    // The date typed last doesn't exist, and the one before is still there. It tells that once: then that one counts.
    bool TakeNoSuchDate();
    void TakeChosenDate(); // in the calendar

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    bool IsFull() const;
    std::tuple<QString, int, bool> Place() const;
    void Type(QKeyEvent* event);
    void TakeDate();

    QString m_typed;                       // since the user went elsewhere
    QStringList m_before;                  // the text before each letter of it, with all parts whole
    std::tuple<QString, int, bool> m_left; // by the last of them
    bool m_isEntered = false;
    QString m_kept; // the date that is there in place of one that doesn't exist
};
