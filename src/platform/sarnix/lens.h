#pragma once

#include <QStringList>

enum class LensAfMode { Calibrate, Manual, Once, Auto };

// The distances in centimetres between which the autofocus searches.
struct WorkingDistance {
    bool limited = false;
    int near = 0, far = 0;
};

struct LensStatus {
    QString name;
    bool manualFocus = false; // by the switch on the lens
    int focalLength = 0;      // millimetres
    int focusMin = 0, focusMax = 0, focus = 0;
    QStringList fNumbers; // that it can take, from the widest on
    int fNumber = 0;      // index into them
    bool operator==(const LensStatus&) const = default;
};

// The F-numbers in thirds of a stop, for lenses that tell their range by two indexes into that series. The highest
// itself isn't among them. Empty for what is no range.
QStringList FNumbersBetween(int lowest, int highest);

// A lens that reports itself. Any thread; what fails throws a Failure.
class ILens {
public:
    virtual ~ILens() = default;
    virtual LensStatus get_LensStatus() = 0;
    virtual LensAfMode get_LensAfMode() = 0;
    virtual void put_LensAfMode(LensAfMode mode, const WorkingDistance& distance) = 0;
    virtual void put_LensFocus(int position) = 0;
    virtual void put_LensFNumber(int index) = 0;
};
