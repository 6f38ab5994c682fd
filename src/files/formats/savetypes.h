#pragma once

#include "base/profile.h"
#include "platform/quandril/quandril.h"

#include <QString>
#include <QStringList>

// The file types that dialogs offer, as "jpg (JPEG)", and the numbers under which settings keep them: those of the
// image file library, and two for what the program writes itself. RAW is only for raw frames, so its format
// says that other pictures can't be written in it.
constexpr int kFitsFileType = 65;
constexpr int kRawFileType = 66;

const FormatInfo* GetFormatInfo(int fileType); // null for a number that is none

QStringList ImageSaveFormats(const Profile& profile, bool astronomy); // of captured images
QStringList RawSaveFormats(bool astronomy);                           // of raw ones
QList<const FormatInfo*> RawFormats(bool astronomy);                  // the same
QString StripFormatDescription(const QString& entry);                 // "jpg (JPEG)" gives "jpg"
int GetFileTypeCode(const QString& entryOrExtension, bool astronomy);
bool IsValidSaveExtension(const QString& extension, bool astronomy);

// Whether the user wants files with this extension opened and shown by the program (preferences, file types).
bool GetExtensionFlag(const Profile& profile, const QString& extension, bool astronomy);
QStringList OpenableExtensions(bool astronomy);
QStringList VideoExtensions(); // those among them that are played
QStringList KnownExtensions(); // of all files that open when they are named, whichever of them an edition lists
