/*
 * Builds size texts from numbers and a looked-up sign; Unicode isolates go round them only when
 * the application's layout runs right to left.
 */
#include "platform/glossan/sizetext.h"

#include "platform/glossan/glossan.h"

#include <QGuiApplication>

QString LeftToRight(const QString& text)
{
    constexpr char16_t kIsolate = 0x2066, kEnd = 0x2069;
    return QGuiApplication::isRightToLeft() ? kIsolate + text + kEnd : text;
}

QString SizeText(QSize pixels)
{
    return LeftToRight(
        QStringLiteral("%1 %2 %3").arg(pixels.width()).arg(glossan_string("ids_mul")).arg(pixels.height()));
}
