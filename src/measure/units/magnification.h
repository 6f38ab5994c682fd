#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

// One calibration by its name, typically of a magnification of the microscope.
struct MagnificationEntry {
    static constexpr int kMaxNameLength = 31;
    QString name;
    double resolution = 0; // pixels per metre
    QString unit;          // abbreviation of the unit that it was made in; may be empty

    bool operator==(const MagnificationEntry&) const = default;
};

// The user's calibrations. A plain value: the dialog works on a copy. What moves or removes entries keeps the current
// one in force, or none.
struct MagnificationTable {
    static constexpr int kMaxEntries = 1024;
    std::vector<MagnificationEntry> entries;
    int currentIndex = -1; // -1: none

    const MagnificationEntry* Current() const;
    int Find(const QString& name) const; // case-insensitive; -1 when there is none
    bool CalibrationNameExists(const QString& name) const { return Find(name) >= 0; }
    bool IsFull() const { return entries.size() >= size_t(kMaxEntries); }

    void Remove(int index);
    void SwapRecords(int a, int b);
    void Replace(std::vector<MagnificationEntry> others); // the current one stays if it is among them
};

// The ".magn" file, read in every layout there ever was. Damaged data throws a Failure.
MagnificationTable LoadCalibrationTable(const QByteArray& file);
QByteArray SaveCalibrationTable(const MagnificationTable& table);

// The "ids_" key of the error message for a resolution that is out of range; null for a valid one.
const char* ResolutionError(double pixelsPerMetre);

// The normalised name: "10" and "10x" become "10X".
QString GetMagnificationName(const QString& typed);
