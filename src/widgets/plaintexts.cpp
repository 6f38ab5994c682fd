#include "widgets/plaintexts.h"

#include <QApplication>
#include <QEvent>
#include <QLabel>

PlainTexts::PlainTexts()
{
    qApp->installEventFilter(this);
}

// Before a label is polished, it lays out nothing. Message boxes and tips are made of labels, too.
bool PlainTexts::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Polish) return false;
    if (auto* label = qobject_cast<QLabel*>(watched)) label->setTextFormat(Qt::PlainText);
    return false;
}

QString WrapTip(QString text)
{
    constexpr int kLineLength = 70;
    for (int column = 0; QChar & letter : text) {
        if (++column > kLineLength && letter.isSpace()) letter = u'\n';
        if (letter == u'\n') column = 0;
    }
    return text;
}
