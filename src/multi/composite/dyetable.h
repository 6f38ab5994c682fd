#pragma once

#include <QByteArrayList>
#include <QRgb>
#include <QString>
#include <map>
#include <vector>

class ProgramPaths;

// The table of fluorescence dyes: a text file with a header line, then for each dye its emission and excitation in
// nanometres, red, green, blue and its name, and last a line of -1.

inline constexpr int kMinWavelength = 300, kMaxWavelength = 800;

struct DyeRecord {
    int excitation = 546;
    int emission = 647;
    QRgb color = qRgb(255, 0, 0);
    QString name{};
    bool operator==(const DyeRecord&) const = default;
};

struct DyeTable {
    QByteArray header;
    std::vector<DyeRecord> dyes;       // in the order of the file
    std::vector<DyeRecord> outOfRange; // such as infrared ones: their colours can be chosen, but they can't be edited
    QByteArrayList keptLines;          // of those, and what isn't a dye: written back as they are
};

DyeTable ParseDyeTable(const QByteArray& text);
QByteArray SerializeDyeTable(DyeTable table); // sorts the dyes
void SortByName(std::vector<DyeRecord>& dyes);

// The user's table takes the place of the one that comes with the program.
struct DyeFiles {
    QString user, shipped;
    static DyeFiles Of(const ProgramPaths& paths);
};

DyeTable ReadDyeTable(const DyeFiles& files); // throws a Failure when neither opens
DyeTable ReadDyeTableOrNone(const DyeFiles& files);

using DyeNameMap = std::map<QRgb, QString>; // the first dye of each colour
DyeNameMap ReadDyeList(const DyeFiles& files);
