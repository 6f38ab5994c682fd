#pragma once

#include "base/packeddib.h"

#include <QDateTime>
#include <QFile>
#include <QString>
#include <mutex>

// An SER sequence: the uncompressed frames of a planetary or solar recording.
struct SerHeader {
    int colorId = 0;
    bool bigEndian = false; // of samples with more than 8 bits
    int width = 0;
    int height = 0;
    int depth = 8; // significant bits of a sample
    int frameCount = 0;
    QString observer, instrument, telescope;
    QDateTime time; // local; invalid when not given
    int channels = 1;
    bool bayer = false;
};

// Reads single frames. Any thread may ask; one frame is read at a time.
class SerReader {
public:
    explicit SerReader(const QString& path); // throws a Failure for a file that is no SER or is cut off
    const SerHeader& Header() const { return m_header; }

    // Colour patterns are shown in colour. The index is brought into the range of frames.
    PackedDib ReadFrame(int index);

private:
    QFile m_file;
    SerHeader m_header;
    std::mutex m_mutex;
};

PackedDib LoadSerFirstFrame(const QString& path);
