#include "base/capturetime.h"

QString CaptureTimeOf(const QDateTime& time)
{
    const int minutes = time.offsetFromUtc() / 60;
    const QTime offset = QTime(0, 0).addSecs(std::abs(minutes) * 60);
    return time.toString(QStringLiteral("yyyy-MM-ddTHH:mm:ss.zzz")) + QLatin1Char(minutes < 0 ? '-' : '+') +
           offset.toString(QStringLiteral("HH:mm"));
}
