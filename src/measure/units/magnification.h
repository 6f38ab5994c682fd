#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

// One calibration by its name, typically of a magnification of the microscope.
struct MagnificationEntry {
    static constexpr int kLongestName = 31;
    QString name;
    double resolution = 0; // pixels per metre
    QString unit;          // abbreviation of the unit that it was made in; may be empty

    bool operator==(const MagnificationEntry&) const = default;
};

// The user's calibrations. A plain value: the dialog works on a copy. What moves or removes entries keeps the current
// one in force, or none.
struct MagnificationTable {
    static constexpr int kMostEntries = 1024;
    std::vector<MagnificationEntry> entries;
    int currentIndex = -1; // -1: none

    const MagnificationEntry* Current() const;
    int Find(const QString& name) const; // without regard to case; -1 when there is none
    bool IsFull() const { return entries.size() >= size_t(kMostEntries); }

    void Remove(int index);
    void Swap(int a, int b);
    void Replace(std::vector<MagnificationEntry> others); // the current one stays if it is among them
};

// The ".magn" file, read in every layout there ever was. Damaged data throws a Failure.
MagnificationTable ReadMagnFile(const QByteArray& file);
QByteArray WriteMagnFile(const MagnificationTable& table);

// Why a resolution can't be kept: the "ids_" key of what to tell the user, null when it can.
const char* ResolutionProblem(double pixelsPerMetre);

// The name as it is kept: "10" and "10x" become "10X".
QString GetMagnificationName(const QString& typed);
