#include "harduse/markupname.h"

#include <QFile>
#include <QTemporaryDir>
#include <stdexcept>
#include <sys/inotify.h>
#include <unistd.h>

namespace {
// In a folder of its own, where no file dialog looks. The homes of the tests come and go.
struct Trap {
    Trap()
    {
        if (!QFile(path).open(QIODevice::WriteOnly) || inotify_add_watch(watch, QFile::encodeName(path), IN_OPEN) < 0)
            throw std::runtime_error("no file to watch");
    }
    ~Trap() { close(watch); }

    const QTemporaryDir folder{QStringLiteral("/tmp/markup-XXXXXX")};
    const QString path = folder.filePath(QStringLiteral("picture"));
    const int watch = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
};

Trap& TheTrap()
{
    static Trap trap;
    return trap;
}
} // namespace

QString MarkupName::Of(const QString& name)
{
    return QStringLiteral("<img src=file:") + QString(TheTrap().path).replace(u'/', QStringLiteral("%2F")) + u'>' +
           name;
}

bool MarkupName::WasRead()
{
    char events[4096];
    return read(TheTrap().watch, events, sizeof events) > 0;
}
