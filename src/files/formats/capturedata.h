#pragma once

#include "base/imageinfo.h"
#include "files/formats/metadatastore.h"

#include <variant>

// The metadata of a capture, filtered by the user's settings.

// Takes out of a new capture's data what the user doesn't want in files, and adds the user's own texts.
void FillCaptureInfo(CaptureInfo& capture, const CMetadataStore& metadata);

// The keywords in the header of a FITS file, besides those that say how the picture is stored.

// The names of the Bayer patterns, by their MosaicPattern.
inline constexpr const char* kFitsPatterns[] = {"RGGB", "GRBG", "GBRG", "BGGR"};

// How many of the 16 bits of a sample are in use.
inline constexpr const char* kFitsUsedBits = "USEDBITS";

// A text in the ASCII of FITS headers: accents are dropped, Greek letters spelt out, and the rest becomes "?".
QByteArray FitsText(const QString& text);

using FitsValue = std::variant<QString, double, int64_t>;

struct FitsKeyword {
    QString name;
    FitsValue value;
    const char* comment = "";
};

// Everything that is known about a capture, and that the user wants written.
std::vector<FitsKeyword> FitsKeywordsOf(const CaptureInfo& capture, const CMetadataStore& metadata);

// The reverse. The header has the texts of the keywords.
CaptureInfo CaptureOfFits(const QMap<QString, QString>& header);

// Whether saving would write a card of a header again, with the same value, from the capture data that was read.
bool IsKeptInCapture(const QString& keyword, const QString& value, const CaptureInfo& capture);
