#include "platform/sarnix/lens.h"

QStringList FNumbersBetween(int lowest, int highest)
{
    static const QStringList thirdStops =
        QStringLiteral(
            "1.2 1.4 1.6 1.8 2 2.2 2.5 2.8 3.2 3.5 4 4.5 5 5.6 6.3 7.1 8 9 10 11 13 14 16 18 20 22 25 29 32 36")
            .split(u' ');
    const bool isValid = lowest >= 0 && lowest < highest && highest < thirdStops.size();
    return isValid ? thirdStops.mid(lowest, highest - lowest) : QStringList();
}
