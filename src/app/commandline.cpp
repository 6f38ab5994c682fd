#include "app/commandline.h"

#include <QDir>
#include <QUrl>

bool IsWebAddress(const QString& text)
{
    const QUrl url(text, QUrl::StrictMode);
    return url.isValid() && !url.host().isEmpty() &&
           (url.scheme() == QLatin1String("http") || url.scheme() == QLatin1String("https"));
}

QString AbsolutePath(const QString& pathOrUrl)
{
    if (IsWebAddress(pathOrUrl)) return pathOrUrl;
    const QUrl url(pathOrUrl);
    return QDir::cleanPath(QDir::current().absoluteFilePath(url.isLocalFile() ? url.toLocalFile() : pathOrUrl));
}

CommandLine CommandLine::Parse(const QStringList& arguments)
{
    CommandLine line;
    bool onlyFiles = false;
    for (const QString& argument : arguments) {
        if (argument.isEmpty()) continue;
        if (onlyFiles || !argument.startsWith(u'-'))
            line.files += AbsolutePath(argument);
        else if (argument == QLatin1String("--"))
            onlyFiles = true;
        else if (argument == QLatin1String("--help") || argument == QLatin1String("-h"))
            line.help = true;
        else if (argument == QLatin1String("--version") || argument == QLatin1String("-v"))
            line.version = true;
        else if (line.unknown.isEmpty())
            line.unknown = argument;
    }
    return line;
}
