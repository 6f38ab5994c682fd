#pragma once

#include "measure/units/magnification.h"

// The nosepiece of the microscope and its objectives, in the order of its positions. A plain value: the dialog works on
// a copy.
struct NosepieceConfig {
    static constexpr int kMinSlots = 2, kMaxSlots = 9, kDefaultSlots = 5;
    static constexpr int kMaxNameLength = 127;
    QString port;   // the serial port that it is connected to
    QString vendor; // key of its maker, see nosevendors.h
    bool electric = false;
    std::vector<MagnificationEntry> objectives; // a resolution of 0: not calibrated yet

    // Without port and vendor there is no nosepiece, and the calibration table alone counts.
    bool IsActive() const { return !port.isEmpty() && !vendor.isEmpty() && !objectives.empty(); }
    void SetCount(int count); // new objectives are called "#1" and so on
    bool operator==(const NosepieceConfig&) const = default;
};

QString DefaultObjectiveName(int index);

// The ".jnose" file. Damaged data throws a Failure.
NosepieceConfig ParseNosepieceFile(const QByteArray& file);
QByteArray WriteNosepieceFile(const NosepieceConfig& config);
