#include "widgets/plaintexts.h"

#include <QApplication>
#include <QEvent>
#include <QLabel>
#include <QTextBoundaryFinder>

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

// Chinese and Japanese have no spaces, and paths hardly any: lines end wherever they may.
QString WrapTip(const QString& text)
{
    constexpr qsizetype kLineLength = 70;
    QString wrapped;
    QTextBoundaryFinder breaks(QTextBoundaryFinder::Line, text);
    for (qsizetype from = 0, to, column = 0; (to = breaks.toNextBoundary()) > 0; from = to) {
        if (column > 0 && column + to - from > kLineLength) {
            wrapped += u'\n';
            column = 0;
        }
        wrapped += QStringView(text).sliced(from, to - from);
        column = wrapped.endsWith(u'\n') ? 0 : column + to - from;
    }
    return wrapped;
}
