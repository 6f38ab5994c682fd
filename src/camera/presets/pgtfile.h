#pragma once

#include "platform/sarnix/presets.h"

// The ".pgt" file of the cameras that keep their presets themselves: the id of its layout, the model's name, the
// records and a CRC-32. Every layout there ever was is read, and its records are brought into the present one. Reading
// throws a Failure for a damaged file and for that of another camera.
std::vector<SarnixPresetRecord> ReadPgtParameterFile(const QByteArray& file, const QString& model);
QByteArray WritePgtParameterFile(const QString& model, const std::vector<SarnixPresetRecord>& records);

QString NameOfRecord(const SarnixPresetRecord& record);
SarnixPresetRecord RenamedRecord(SarnixPresetRecord record, const QString& name);
