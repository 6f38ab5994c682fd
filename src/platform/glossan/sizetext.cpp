#include "platform/glossan/sizetext.h"

#include "platform/glossan/glossan.h"

QString SizeText(QSize pixels)
{
    return QStringLiteral("%1 %2 %3").arg(pixels.width()).arg(glossan_string("ids_mul")).arg(pixels.height());
}
