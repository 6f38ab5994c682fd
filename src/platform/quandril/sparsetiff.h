#pragma once

#include "platform/quandril/tiffhandle.h"

#include <QFile>
#include <memory>

// A TIFF file of which only the first directory is in memory, so that the first page of a stack of gigabytes opens as
// fast as a single image. The pixels are read from the file when they are decoded.
class SparseTiff {
public:
    // Null for every other file, and where the first page is more than this part of the file: then reading all of it
    // costs little more.
    static std::unique_ptr<SparseTiff> Open(const QString& path, double maxPart = 0.5);
    ~SparseTiff();

    TiffSource Source() const { return {m_block, m_file.handle()}; }

private:
    explicit SparseTiff(const QString& path) : m_file(path) {}
    bool Reserve();
    bool Load(uint64_t offset, uint64_t size);
    bool LoadDirectory(uint64_t offset);
    bool LoadFirstPage(double maxPart);

    QFile m_file;
    std::span<uint8_t> m_block; // as large as the file; what was never loaded is zero and takes no memory
    uint64_t m_loaded = 0;
};
