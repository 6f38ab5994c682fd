/*
 * Chooses the function that makes a video writer by the path's last suffix in lower case; a suffix
 * outside the table, or none, throws a Failure.
 */
#include "platform/trelm/videowriter.h"

#include "base/failure.h"

#include <QFileInfo>

MakeVideoWriter FindVideoWriter(const QString& path)
{
    static const struct {
        const char* extension;
        MakeVideoWriter make;
    } rows[] = {{"mp4", MakeMp4Writer}, {"avi", MakeAviWriter}, {"ser", MakeSerWriter}};
    const QString extension = QFileInfo(path).suffix().toLower();
    for (const auto& row : rows)
        if (extension == QLatin1String(row.extension)) return row.make;
    throw Failure("ids_recordformat", {path});
}
