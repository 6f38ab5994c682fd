#pragma once

#include "base/packeddib.h"

#include <QByteArray>
#include <QMap>
#include <QString>
#include <algorithm>
#include <cstdint>
#include <optional>

// What is known about how a picture was taken. Empty texts and zeros mean unknown.
struct CaptureInfo {
    int32_t exposureNumerator = 0; // exposure time in seconds = numerator / denominator
    int32_t exposureDenominator = 0;
    int32_t gain = 0; // in the camera's own units
    int32_t binning = 0;
    float pixelWidth = 0; // of the sensor below one pixel of the picture, in micrometres; binning isn't counted
    float pixelHeight = 0;
    int32_t latitude = 0; // degrees x 1000000
    int32_t longitude = 0;
    uint64_t timestamp = 0;
    uint32_t frameNumber = 0;
    bool writeImageId = false;
    QString originalTime; // when the exposure began; base/capturetime.h tells its form
    QString digitisedTime;
    QString model;
    QString serialNumber;
    QString copyright;
    QString observer;
    QString comment;
    QString description;
    QString sensorTemperature;
    QString targetTemperature;
    QString object;
    QString imageType;
    bool monochrome = false;
    bool raw = false;                    // unprocessed sensor data
    std::optional<MosaicPattern> mosaic; // the colour filters of a raw picture
    double sensorRatio = 0;              // sensor pixels across one pixel of the picture; 0: unknown
    // Of a picture from a FITS file: the texts of its header, by keyword. Saving writes again what its user had entered
    // there; for other pictures, it writes what the user enters now.
    QMap<QString, QString> header{};

    double SensorRatio() const { return sensorRatio > 0 ? sensorRatio : std::max(1, binning); } // as far as is known

    bool operator==(const CaptureInfo&) const = default;
};

// What a file holds beyond the image that was read from it. Such a file is never overwritten without asking.
struct ReadLosses {
    bool morePages = false;    // only the first of its images was read
    bool moreChannels = false; // beyond grey, or beyond red, green and blue
    bool scaled = false;       // the samples were mapped to another range, or rounded
    bool clipped = false;      // some were out of range
    bool converted = false;    // from another sample type or colour space, from alpha, from a Bayer mosaic
    bool metadata = false;     // tags, chunks or header cards that saving wouldn't write again

    bool Any() const { return *this != ReadLosses(); }
    bool operator==(const ReadLosses&) const = default;
};

// What travels with an image besides its pixels.
struct ImageInfo {
    CaptureInfo capture;
    QByteArray measurementBlob;        // kept as it is: layers and calibration in the program's own format
    bool onlyScale = false;            // nothing was drawn: a format that can't hold the blob loses little
    bool hasDrawnMeasurements = false; // in its pixels, which every format keeps
    ReadLosses losses;
    // If not 0: how many bits a sample had in the file. The samples still have the file's values, though the image's
    // bit count may be lower. Saving writes the same values again, where it would otherwise scale them up to 16 bits.
    int storedBits = 0;

    bool operator==(const ImageInfo&) const = default;
};
