#pragma once

#include <QString>
#include <optional>

// Reads a latitude or longitude in any of the usual spellings: -12.5, 12.5S, 12.30.00, 12º30'15"S, N12º30.15'. Gives
// degrees, negative in the south and west; false for anything else.
bool ParseLatLong(const QString& text, double* degrees, bool latitude);
std::optional<double> ReadDegrees(const QString& text, bool latitude); // likewise, but also beyond MaxDegrees
constexpr int MaxDegrees(bool latitude)
{
    return latitude ? 90 : 180;
}

// Makes degrees negative for the letter of the south or west. False for a letter that doesn't belong to the axis.
bool ApplyHemisphereSign(double& degrees, QChar letter, bool latitude);
