#pragma once

#include "base/imageinfo.h"
#include "base/packeddib.h"

#include <QDateTime>
#include <QFile>
#include <QString>
#include <atomic>
#include <mutex>
#include <vector>

// An SER sequence: the uncompressed frames of a planetary or solar recording.
struct SerHeader {
    int colorId = 0;
    bool bigEndian = false; // of samples with more than 8 bits
    int width = 0;
    int height = 0;
    int depth = 8; // significant bits of a sample
    int frameCount = 0;
    QString observer, instrument, telescope;
    double sensorRatio = 1; // sensor pixels across one of a frame's, where the program has recorded it
    QDateTime time;         // of the beginning; invalid when not given
    int channels = 1;
    bool bayer = false;
    double frameRate = 0; // frames a second, by the time stamps behind the frames; 0 when there are none
};

CaptureInfo CaptureOfSer(const SerHeader& header); // as a picture made of its frames tells it

// Reads single frames. Any thread may ask; one frame is read at a time.
class SerReader {
public:
    // Of a file that was cut off, such as by a full disk, the frames that are whole. Throws a Failure for a file that
    // is no SER or holds no whole frame.
    explicit SerReader(const QString& path);
    const SerHeader& Header() const { return m_header; }

    // Bayer frames are demosaiced. The index is clamped.
    PackedDib ReadFrame(int index);
    QDateTime TimeOf(int index); // that of the recording, where the file has none for its frames
    // The same for display: see FitDisplayDepth. Frames have the same depth, unless a later one needs more.
    PackedDib ReadFrameForDisplay(int index);

private:
    void AlignSamples();

    QFile m_file;
    SerHeader m_header;
    std::mutex m_mutex;
    std::vector<uint16_t> m_frame; // as it is in the file
    bool m_highAligned = false;
    std::atomic<int> m_displayBits = 0; // of a sample; 0: not known yet
};

PackedDib LoadSerFirstFrame(const QString& path);
