#include "app/dropfiles.h"

#include "app/commandline.h"
#include "files/formats/savetypes.h"

#include <QFileInfo>
#include <QMimeData>
#include <QUrl>

QStringList DroppedFiles(const QMimeData& data)
{
    const QStringList extensions = KnownExtensions();
    QStringList files;
    for (const QUrl& url : data.urls()) {
        const QString path = url.toLocalFile();
        if (extensions.contains(QFileInfo(path).suffix(), Qt::CaseInsensitive))
            files += path;
        else if (IsWebAddress(url.toString()))
            files += url.toString();
    }
    return files;
}
