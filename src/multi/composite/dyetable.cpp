/*
 * Turns the text of a dye table into records and back, and finds which file to read. Reading goes
 * line by line until one has a -1 among its five numbers. Lines that don't give an editable dye
 * are kept as bytes, and writing puts them after the sorted dyes. The user's file is tried before
 * the shipped one; when neither can be read, the caller gets a Failure or an empty table,
 * depending on the function it calls.
 */
#include "multi/composite/dyetable.h"

#include "base/files.h"
#include "base/paths.h"
#include "base/text.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace {

constexpr char kDefaultHeader[] = "Emission\tExcitation\tRed\tGreen\tBlue\tName";
constexpr char kLastLine[] = "-1\t-1\t-1\t-1\t-1";
constexpr int64_t kMaxFileSize = 1 << 24;

// Tables that come from other systems aren't in UTF-8.
QString TextOf(const QByteArray& line)
{
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(line);
    // One bad sequence sends the whole line to Windows-1252, so a line isn't read in two
    // encodings.
    if (!utf8.hasError()) return text;
    return FromWindows1252({reinterpret_cast<const uint8_t*>(line.constData()), size_t(line.size())});
}

bool IsInRange(int wavelength)
{
    return wavelength >= kMinWavelength && wavelength <= kMaxWavelength;
}

// False at the end of the table.
bool ReadLine(DyeTable& table, const QByteArray& line)
{
    static const QRegularExpression form(
        uR"(^\s*([-+]?\d+)\s+([-+]?\d+)\s+([-+]?\d+)\s+([-+]?\d+)\s+([-+]?\d+)(.*)$)"_s);
    const QRegularExpressionMatch fields = form.match(TextOf(line));
    std::array<int, 5> numbers{};
    for (int field = 0; int& number : numbers)
        number = fields.captured(++field).toInt();
    // A line that doesn't match the form has five zeros and no name, so it doesn't end the table
    // but goes on to the kept lines.
    if (std::ranges::count(numbers, -1) > 0) return false;

    // The file has emission first: "520 490 0 255 0 X" gives excitation 490 and emission 520.
    const DyeRecord dye{numbers[1], numbers[0], qRgb(numbers[2], numbers[3], numbers[4]), fields.captured(6).trimmed()};
    if (!dye.name.isEmpty() && IsInRange(dye.excitation) && IsInRange(dye.emission)) {
        table.dyes.push_back(dye);
        return true;
    }
    if (!dye.name.isEmpty()) table.outOfRange.push_back(dye);
    if (!line.trimmed().isEmpty()) table.keptLines << line;
    return true;
}

} // namespace

DyeTable ParseDyeTable(const QByteArray& text)
{
    // The line ends are cut off here and put back as "\r\n" by SerializeDyeTable. An empty text
    // still gives one empty line, thus an empty header.
    const QByteArrayList lines = QByteArray(text).replace("\r\n", "\n").split('\n');
    DyeTable table{.header = lines.value(0)};
    for (const QByteArray& line : lines.mid(1))
        if (!ReadLine(table, line)) break;
    return table;
}

QByteArray SerializeDyeTable(DyeTable table)
{
    SortByName(table.dyes);
    QByteArrayList lines{table.header.isEmpty() ? QByteArray(kDefaultHeader) : table.header};
    for (const DyeRecord& dye : table.dyes) {
        QByteArray line;
        for (int number : {dye.emission, dye.excitation, qRed(dye.color), qGreen(dye.color), qBlue(dye.color)})
            line += QByteArray::number(number) + '\t';
        lines << line + dye.name.toUtf8();
    }
    // The kept lines must come before the line of -1, because reading stops there.
    lines << table.keptLines << QByteArray(kLastLine);
    return lines.join("\r\n");
}

void SortByName(std::vector<DyeRecord>& dyes)
{
    std::ranges::stable_sort(
        dyes, [](const DyeRecord& a, const DyeRecord& b) { return a.name.compare(b.name, Qt::CaseInsensitive) < 0; });
}

DyeFiles DyeFiles::Of(const ProgramPaths& paths)
{
    const QString extension = u".dye"_s;
    return {paths.GetUserDataFilePath(extension),
            FindModuleDataFile(QCoreApplication::applicationFilePath(), extension)};
}

DyeTable ReadDyeTable(const DyeFiles& files)
{
    // A user's table that opens is taken even if it holds no dyes; only an empty path or a Failure
    // leads on to the shipped one.
    for (const QString& path : {files.user, files.shipped}) {
        try {
            if (!path.isEmpty()) return ParseDyeTable(ReadWholeFile(path, kMaxFileSize));
        } catch (const Failure&) { // there is the other one
        }
    }
    throw Failure("ids_extraopenfail");
}

DyeTable ReadDyeTableOrNone(const DyeFiles& files)
{
    try {
        return ReadDyeTable(files);
    } catch (const Failure&) {
        return {};
    }
}

DyeNameMap ReadDyeList(const DyeFiles& files)
{
    DyeNameMap names;
    for (const DyeRecord& dye : ReadDyeTableOrNone(files).dyes)
        names.emplace(dye.color, dye.name);
    return names;
}
