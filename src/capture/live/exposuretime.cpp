#include "capture/live/exposuretime.h"

#include "base/text.h"

using namespace Qt::StringLiterals;

QString FormatExposureTime(int64_t time)
{
    const int seconds = time / 1'000'000;
    const int milliseconds = time / 1000 % 1000;
    QString rest = u"%1"_s.arg(time % 1000, 3, 10, QChar(u'0'));
    while (rest.endsWith(u'0'))
        rest.chop(1);

    QString text = seconds > 0 ? u"%1s"_s.arg(seconds) : QString();
    if (milliseconds > 0 || seconds == 0) text += QString::number(milliseconds);
    if (!rest.isEmpty()) text += DecimalSeparator() + rest;
    return text.endsWith(u's') ? text : text + u"ms"_s;
}
