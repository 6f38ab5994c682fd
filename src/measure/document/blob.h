#pragma once

#include "measure/document/measuredoc.h"

// Measurements as bytes: in files of their own (".msm"), attached to saved images, and on the clipboard.
enum class BlobContent { All, Calibration };
QByteArray WriteBlob(const CMeasureDoc& doc, BlobContent content = BlobContent::All);

// Of a picture without measurements; empty for a scale of 0. Any thread may call it.
QByteArray WriteScaleBlob(double pixelsPerMetre, const QString& calibrationName = {});
double ReadScaleBlob(const QByteArray& bytes); // the scale in any blob; 0 without one, and when it is damaged

// Reads every version there ever was. Throws a Failure for a damaged blob; the document is then as before. False: all
// objects were read, but a group names one that isn't there, and its layer has only the groups before it.
bool ParseBlob(CMeasureDoc& doc, const QByteArray& bytes);

// The selected objects, or all of the current layer when none is; with the groups that are among them.
QByteArray CopyToClipboard(const CMeasureDoc& doc);
void PasteFromClipboard(CMeasureDoc& doc, const QByteArray& bytes); // selects them; ignores damaged data
inline constexpr const char* kObjectsMimeType = "application/x-orvalen-measurements";
