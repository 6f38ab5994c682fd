/*
 * Splits the text of a DXF file into records and looks values up in them by group code. The text
 * is pairs of lines, a code and its value; code 0 starts a new record, and the others add to the
 * latest. Lookups give the first match, or a default.
 */
#include "capture/overlay/dxfrecord.h"

#include "base/failure.h"

#include <cmath>

double DxfRecord::Group::Number() const
{
    const double number = value.toDouble();
    return std::isfinite(number) ? number : 0;
}

QByteArray DxfRecord::Text(int code) const
{
    const auto group = std::ranges::find(groups, code, &Group::code);
    return group == groups.end() ? QByteArray() : group->value.trimmed();
}

double DxfRecord::Number(int code, double defaultValue) const
{
    const auto group = std::ranges::find(groups, code, &Group::code);
    return group == groups.end() ? defaultValue : group->Number();
}

int DxfRecord::Integer(int code, int defaultValue) const
{
    bool isNumber = false;
    // A value with a decimal point, such as 3.0, isn't taken as an integer and gives the default.
    const int number = Text(code).toInt(&isNumber);
    return isNumber ? number : defaultValue;
}

std::vector<DxfRecord> SplitDxf(const QByteArray& bytes)
{
    const QByteArrayList lines = bytes.split('\n');
    std::vector<DxfRecord> records;
    for (qsizetype index = 0; index + 1 < lines.size(); index += 2) {
        bool isCode = false;
        const int code = lines[index].trimmed().toInt(&isCode);
        if (!isCode) throw Failure("ids_erropenfile");
        // Kept with its spaces, which may belong to a text; just the carriage return is cut off.
        const QByteArray& value = lines[index + 1];
        if (code == 0 && value.trimmed() == "EOF") return records;
        // Groups before the first record are dropped.
        if (code == 0)
            records.push_back({value.trimmed(), {}});
        else if (!records.empty())
            records.back().groups.push_back({code, value.endsWith('\r') ? value.chopped(1) : value});
    }
    throw Failure("ids_erropenfile"); // its end is missing
}

DxfShape SolidShape(const DxfRecord& solid)
{
    // Without a fourth corner the third is used twice, which makes a triangle.
    const QPointF fourth = solid.Point(solid.Text(13).isEmpty() ? 12 : 13);
    QPainterPath path;
    path.addPolygon({solid.Point(10), solid.Point(11), fourth, solid.Point(12)}); // its corners come in a zigzag
    return {path, true};
}
