#pragma once

#include <QByteArray>
#include <QDir>
#include <functional>
#include <vector>

struct SampleFile {
    QString name; // some readers go by its extension
    QByteArray bytes;
};

// How files of one kind are made and read.
struct FileTrial {
    std::vector<SampleFile> samples;
    // Reads the file, which holds these bytes, and uses what it gives. It may throw a Failure, and nothing else.
    std::function<void(const QString& path, const QByteArray& bytes)> read;
    // Makes the file of a sample. Digests are put right here, as in a hostile file: else no damage would get past them.
    std::function<QByteArray(QByteArray)> seal = std::identity();
};

struct FileKind {
    const char* name;
    int cases; // of the short round
    std::function<FileTrial(const QDir& folder)> prepare;
};

std::vector<FileKind> PictureKinds();
std::vector<FileKind> MeasureKinds();
std::vector<FileKind> PresetKinds();
std::vector<FileKind> DocumentKinds();

// What a writer that takes a path has made.
SampleFile WrittenBy(const QDir& folder, const QString& name, const std::function<void(const QString& path)>& write);
void PutBytes(const QString& path, const QByteArray& bytes); // without waiting for the disk

// Seals: the MD5 of all that follows stands at that place; that of all before stands at the end.
std::function<QByteArray(QByteArray)> DigestAt(qsizetype place);
QByteArray DigestAtEnd(QByteArray bytes);
