#pragma once

#include <QString>
#include <vector>

// How lengths and angles are shown. Lengths are kept in metres, or in pixels where an image has no calibration; angles
// in radians.

struct LengthUnit {
    bool builtIn = false; // its texts follow the language, and it can't be deleted
    double factor = -1;   // units per metre; of the pixel, which has no fixed length, -1
    QString name;
    QString abbreviation; // stands after numbers

    bool operator==(const LengthUnit&) const = default;
};

enum class AngleUnit { Radians, Degrees, Pi };

// A plain value: dialogs work on a copy.
struct UnitTable {
    static constexpr int kMaxUnits = 24;
    UnitTable(); // the built-in units, pixels first

    std::vector<LengthUnit> units;
    int currentUnit = 0;
    AngleUnit angleUnit = AngleUnit::Degrees;
    int decimals = 2;         // 0 to 6
    bool showUnit = true;     // after numbers
    bool unitSpacing = false; // a blank before it

    const LengthUnit& Current() const { return units[size_t(currentUnit)]; }
    bool IsCalibrated() const { return Current().factor > 0; } // a unit with a length is chosen
    double AngleFactor() const;                                // angle units per radian

    // Numbers as the user reads them, with the chosen decimals and the locale's decimal separator.
    QString FormatNumber(double value) const;
    QString FormatPoint(double x, double y) const; // "(1.00, 2.00)"

    // A length in a unit, or in the current one; small ones keep their digits. Empty for a length that isn't above 0
    // and for pixels.
    QString FormatUnitValue(double metres, int unit = -1) const;

    // A number with its unit: the current one, or the pixel for an image without calibration. Nothing is appended
    // while showUnit is off.
    QString AppendUnitLabel(const QString& text, bool calibrated) const;
    QString AppendAreaUnitLabel(const QString& text, bool calibrated) const;
    QString AppendAngleUnitSymbol(const QString& text) const;
};
