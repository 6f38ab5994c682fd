#pragma once

#include "base/packeddib.h"
#include "platform/sarnix/corrections.h"
#include "platform/sarnix/lightfield.h"

#include <QString>
#include <QTransform>
#include <vector>

// How a picture was read from its sensor. This allows a reference that was measured in one picture to correct any
// other.
struct SensorReadout {
    QTransform toSensor;                  // from its pixels to the unit square
    std::array<double, 3> gains{1, 1, 1}; // of blue, green and red, as far as they are known
    double black = 0;                     // the black level, in parts of white
    double seconds = 0;                   // the exposure; 0: it isn't known
};

// corner: of the region that is read, in pixels of the resolution.
QTransform PictureToSensor(QSize picture, QSize resolution, QPoint corner, int bin, const Orientation& orientation);

// The data of a correction, with 16 bits for each sample: the dark frame in parts of 65535, the fixed pattern likewise
// around kPatternZero, the flat field as factors in parts of kUnitGain.
struct ReferenceFrame {
    static constexpr int kPatternZero = 32768, kUnitGain = 8192;
    PackedDib samples;
    SensorReadout readout;
};

int ChannelsOf(const PackedDib& image);

// Adds up frames of one size and depth.
class FrameSum {
public:
    void Add(const PackedDib& frame, const SensorReadout& readout); // starts again when a frame is read differently
    int Count() const { return m_count; }
    ReferenceFrame Finish(Correction correction) const;

private:
    std::vector<uint32_t> m_sums;
    QSize m_size;
    int m_bitCount = 0, m_channels = 0, m_count = 0;
    SensorReadout m_readout;
};

// Whether a reference can correct such a picture. One without a known exposure fits every other.
CorrectionFit FitOf(const ReferenceFrame& reference, Correction correction, const PackedDib& picture,
                    const SensorReadout& readout);

// Resamples the reference for a picture that it covers.
PackedDib FitReference(const ReferenceFrame& reference, const PackedDib& picture, const QTransform& toSensor);

// The file of a correction names its kind and the camera model, and has a digest. One with the extension ".bmp" begins
// with a bitmap to look at. Both throw a Failure: "ids_othermodel" for the file of another model.
void WriteReference(const QString& path, const ReferenceFrame& reference, Correction correction, const QString& model);
ReferenceFrame ReadReference(const QString& path, Correction correction, const QString& model);
