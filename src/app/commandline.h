#pragma once

#include <QString>
#include <QStringList>

// The parsed command line.
struct CommandLine {
    QStringList files; // absolute paths, and addresses as they are
    bool help = false;
    bool version = false;
    QString unknown; // the first option that doesn't exist

    // Without the program's own name. What follows "--" is a file even if it looks like an option.
    static CommandLine Parse(const QStringList& arguments);
};

// Whether a text is an address to fetch a file from, as opposed to a path.
bool IsWebAddress(const QString& text);

// The absolute path that a path or a "file:" address means. Other addresses stay as they are.
QString AbsolutePath(const QString& pathOrUrl);
