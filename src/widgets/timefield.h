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
        const QChar key = event->text().isEmpty() ? QChar() : event->text()[0]; // Shift has none
        const bool hasBegun = !lineEdit()->hasSelectedText() && lineEdit()->cursorPosition() == m_typedUpTo;
        if (!hasBegun && key.isPrint() && !key.isLetterOrNumber()) return;
        if (!hasBegun && key.isDigit())
            setSelectedSection(lineEdit()->selectedText() == text() ? sectionAt(0) : currentSection());
        const Section part = currentSection();
        QDateTimeEdit::keyPressEvent(event);
        const bool types = key.isDigit() || event->key() == Qt::Key_Backspace;
        if (!key.isNull()) m_typedUpTo = types && currentSection() == part ? lineEdit()->cursorPosition() : -1;
    }

private:
    int m_typedUpTo = -1; // the cursor behind the digits of a part that isn't full yet
};
