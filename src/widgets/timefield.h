#pragma once

#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLineEdit>

// Takes a date and time as they are written, from the part on in which the cursor stands. Qt refuses digits in a part
// that is full. And it goes on to the next one by itself after the last digit, and once more at the sign between them:
// 08:15:40 became another time.
class TimeField : public QDateTimeEdit {
public:
    using QDateTimeEdit::QDateTimeEdit;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const QChar key = event->text().isEmpty() ? QChar() : event->text()[0];
        const bool isFull = text().size() == displayFormat().size(); // else a part has been begun
        if (isFull && key.isPrint() && !key.isLetterOrNumber()) return;
        if (isFull && key.isDigit())
            setSelectedSection(lineEdit()->selectedText() == text() ? sectionAt(0) : currentSection());
        QDateTimeEdit::keyPressEvent(event);
    }
};
