/*
 * Puts the folder compiled in as SOURCE_FOLDER before a Latin-1 relative path.
 */
#include "sourcepath.h"

QString SourcePath(const char* relative)
{
    return QStringLiteral(SOURCE_FOLDER "/") + QLatin1String(relative);
}
