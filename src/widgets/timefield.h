#pragma once

#include <QDateTimeEdit>
#include <QKeyEvent>

// Takes a date and time as they are written. Qt goes on to the next part by itself once one is full, and once more at
// the sign between them: 08:15:40 became another time.
class TimeField : public QDateTimeEdit {
public:
    using QDateTimeEdit::QDateTimeEdit;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const QString text = event->text();
        const Section before = currentSection();
        const bool isSign = !text.isEmpty() && text[0].isPrint() && !text[0].isDigit();
        if (!(isSign && m_hasGoneOn)) QDateTimeEdit::keyPressEvent(event);
        if (!text.isEmpty()) m_hasGoneOn = text[0].isDigit() && currentSection() != before; // Shift has none
    }

private:
    bool m_hasGoneOn = false; // by itself, at the last digit
};
