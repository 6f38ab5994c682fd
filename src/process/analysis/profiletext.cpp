#include "process/analysis/profiletext.h"

#include "measure/results/sheet.h"

using namespace Qt::StringLiterals;

namespace {

constexpr ProfileColumns kGrayColumns{false, false, false, true};

int GrayOf(COLORREF16 sample, const GraphData& profile)
{
    return std::min(sample.Gray(), profile.maximum);
}

template <class Cell, class EndRow>
void WriteTable(const GraphData& profile, ProfileColumns columns, Cell cell, EndRow endRow)
{
    if (IsGrayProfile(profile.samples)) columns = kGrayColumns;
    for (const COLORREF16 sample : profile.samples) {
        if (columns.red) cell(sample.red);
        if (columns.green) cell(sample.green);
        if (columns.blue) cell(sample.blue);
        if (columns.brightness) cell(GrayOf(sample, profile));
        endRow();
    }
}

} // namespace

QByteArray ProfileAsText(const GraphData& profile, ProfileColumns columns)
{
    QByteArray text;
    QByteArrayList row;
    WriteTable(
        profile, columns, [&](int value) { row << QByteArray::number(value); },
        [&] { text += std::exchange(row, {}).join('\t') + "\r\n"; });
    return text;
}

QByteArray ProfileAsSheet(const GraphData& profile)
{
    Sheet sheet;
    WriteTable(
        profile, {}, [&](int value) { sheet.AddCount(value); }, [&] { sheet.NextRow(); });
    return sheet.Finish();
}

QByteArray ProfileAsRecord(const GraphData& profile, const QDateTime& time)
{
    QByteArray text = time.toString(u"yyyyMMdd'T'HH:mm:ss.zzz"_s).toLatin1() + "\r\n";
    if (profile.extra != 0) text += ", " + QByteArray::number(qulonglong(profile.extra));
    const char* separator = ": ";
    for (const COLORREF16 sample : profile.samples)
        text += std::exchange(separator, ",") + QByteArray::number(GrayOf(sample, profile));
    return text + "\r\n";
}
