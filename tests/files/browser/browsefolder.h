#pragma once

#include "platform/quandril/quandril.h"
#include "view/fakeshell.h"

#include <QDir>
#include <QFile>
#include <gtest/gtest.h>

inline PackedDib FlatImage(int width, int height, int bitCount = 24, uint8_t value = 100)
{
    PackedDib image(width, height, bitCount);
    std::fill_n(image.EditBits(), image.Stride() * height, value);
    return image;
}

// A folder to browse, and the program around it.
class BrowsedFolder : public testing::Test {
protected:
    BrowsedFolder() { QDir().mkpath(folder); }

    QString PathOf(const char* name) const { return folder + u'/' + QString::fromUtf8(name); }

    // Written an hour ago, and so older than any thumbnail.
    QString AddImage(const char* name, int width = 40, int height = 30, int bitCount = 24) const
    {
        Quandril_Save(PathOf(name), FlatImage(width, height, bitCount), {}, {});
        QFile file(PathOf(name));
        file.open(QIODevice::Append);
        file.setFileTime(QDateTime::currentDateTime().addSecs(-3600), QFile::FileModificationTime);
        return PathOf(name);
    }

    QString AddFile(const char* name, const QByteArray& content = "text") const
    {
        QDir().mkpath(QFileInfo(PathOf(name)).path());
        QFile file(PathOf(name));
        file.open(QIODevice::WriteOnly);
        file.write(content);
        return PathOf(name);
    }

    FakeShell shell;
    const QString folder = QDir(shell.Folder()).canonicalPath() + QStringLiteral("/images");
};
