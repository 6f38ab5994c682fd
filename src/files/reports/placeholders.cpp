#include "files/reports/placeholders.h"

#include "base/failure.h"
#include "base/jobs.h"
#include "image/convert.h"
#include "platform/glossan/glossan.h"
#include "platform/sebrinox/resize.h"

#include <QBuffer>
#include <QImage>
#include <QRegularExpression>
#include <cmath>
#include <map>
#include <set>

using namespace Qt::StringLiterals;

namespace {

// The numbers of the images whose measurements the template shows: of those without a scale, and of those with one.
using MeasuredImages = std::map<bool, QStringList>;

MeasuredImages FindMeasuredImages(const ReportData& data, OfficeDocument& document)
{
    static const QRegularExpression kTable(uR"(^\{\{MT(?:N?|\.([1-9]\d*)(?:\..*)?)\}\}$)"_s);
    std::set<int> shown; // 0 stands for all
    document.ReplaceAll([&](const QString& placeholder) -> std::optional<QString> {
        if (const auto match = kTable.match(placeholder); match.hasMatch()) shown.insert(match.captured(1).toInt());
        return {};
    });
    const bool showsAll = shown.empty() || shown.contains(0);
    MeasuredImages images;
    for (int image = 0; const MeasureTable& table : data.tables)
        if (++image; !table.rows.empty() && (showsAll || shown.contains(image)))
            images[table.calibrated] << QString::number(image);
    if (images.empty()) images[!data.tables.empty() && data.tables.front().calibrated] = {};
    return images;
}

// Where some images have a scale and some don't, both units, each with its images.
QString LengthUnits(const UnitTable& units, const MeasuredImages& images, QString LengthUnit::*text,
                    const QString& suffix = {})
{
    QStringList texts;
    for (const auto& [calibrated, numbers] : images) {
        const QString unit = (calibrated ? units.Current() : units.units.front()).*text + suffix;
        const char* key = numbers.size() > 1 ? "ids_reportunits" : "ids_reportunit";
        texts << (images.size() > 1 ? glossan_string(key, {unit, numbers.join(u", "_s)}) : unit);
    }
    return texts.join(u", "_s);
}

QHash<QString, QString> CommonPlaceholders(const ReportData& data, OfficeDocument& document)
{
    constexpr const char* kAngleNames[] = {"ids_angle0", "ids_angle1", "ids_angle2"};
    constexpr const char* kAngleSymbols[] = {"ids_anglesym0", "ids_anglesym1", "ids_anglesym2"};
    const auto twoDigits = [](int number) { return QString::number(number).rightJustified(2, u'0'); };
    const QDate date = data.time.date();
    const QTime time = data.time.time();
    const QString square = glossan_string("ids_square");
    const MeasuredImages images = FindMeasuredImages(data, document);
    return {
        {u"{{YYYY}}"_s, QString::number(date.year())},
        {u"{{YY}}"_s, QString::number(date.year() % 100)},
        {u"{{mm}}"_s, twoDigits(date.month())},
        {u"{{m}}"_s, QString::number(date.month())},
        {u"{{DD}}"_s, twoDigits(date.day())},
        {u"{{D}}"_s, QString::number(date.day())},
        {u"{{SD}}"_s, QLocale().toString(date, QLocale::ShortFormat)},
        {u"{{LD}}"_s, QLocale().toString(date, QLocale::LongFormat)},
        {u"{{HH}}"_s, twoDigits(time.hour())},
        {u"{{MM}}"_s, twoDigits(time.minute())},
        {u"{{SS}}"_s, twoDigits(time.second())},
        {u"{{LU}}"_s, LengthUnits(data.units, images, &LengthUnit::name)},
        {u"{{lu}}"_s, LengthUnits(data.units, images, &LengthUnit::abbreviation)},
        {u"{{SU}}"_s, LengthUnits(data.units, images, &LengthUnit::name, square)},
        {u"{{su}}"_s, LengthUnits(data.units, images, &LengthUnit::abbreviation, square)},
        {u"{{AU}}"_s, glossan_string(kAngleNames[int(data.units.angleUnit)])},
        {u"{{au}}"_s, glossan_string(kAngleSymbols[int(data.units.angleUnit)])},
    };
}

// The element with a number from 1, or from -1 for the last; null when there is none.
template <class List> const typename List::value_type* Numbered(const List& list, const QString& number)
{
    const qsizetype size = qsizetype(list.size()), given = number.toInt();
    const qsizetype index = given < 0 ? size + given : given - 1;
    return index >= 0 && index < size ? &*(list.begin() + index) : nullptr;
}

// Empty for a cell that doesn't exist, nothing for any other placeholder.
std::optional<QString> MeasurementCell(const QString& placeholder, const std::vector<MeasureTable>& tables)
{
    static const QRegularExpression kCell(uR"(^\{\{MT\.([1-9]\d*)\.(-?[1-9]\d*)\.([1-9]\d*)\}\}$)"_s);
    const QRegularExpressionMatch match = kCell.match(placeholder);
    if (!match.hasMatch()) return std::nullopt;
    const MeasureTable* table = Numbered(tables, match.captured(1));
    const QStringList* row = table ? Numbered(table->rows, match.captured(2)) : nullptr;
    const QString* cell = row ? Numbered(*row, match.captured(3)) : nullptr;
    return cell ? *cell : QString();
}

TablePlaceholder RowsFor(const QRegularExpressionMatch& placeholder, const ReportData& data)
{
    using enum TablePlaceholder::Kind;
    if (std::ranges::all_of(data.tables, [](const MeasureTable& table) { return table.rows.empty(); })) return {NoData};
    if (placeholder.captured(0) == u"{{MH}}") return {Captions, {data.captions}};
    const bool hasNames = placeholder.captured(0) == u"{{MTN}}";
    if (hasNames || placeholder.captured(0) == u"{{MT}}") {
        TablePlaceholder all{AllTables, {}};
        for (int image = 0; const MeasureTable& table : data.tables) {
            const QString name = glossan_string("ids_reportimage", {QString::number(++image), table.name});
            if (hasNames && data.tables.size() > 1 && !table.rows.empty()) all.rows.push_back({name});
            all.rows.insert(all.rows.end(), table.rows.begin(), table.rows.end());
        }
        return all;
    }
    const MeasureTable* table = Numbered(data.tables, placeholder.captured(1));
    if (!table || table->rows.empty()) return {NoData};
    if (placeholder.captured(2).isEmpty()) return {Table, table->rows};
    const QStringList* row = Numbered(table->rows, placeholder.captured(2));
    return row ? TablePlaceholder{Row, {*row}} : TablePlaceholder{NoData};
}

// 0 for {{IP}}.
std::optional<int> PictureIndex(const QString& title)
{
    static const QRegularExpression kNumbered(uR"(^\{\{IP\s*\+?(\d+))"_s);
    if (title == u"{{IP}}") return 0;
    bool fits = false;
    const int index = kNumbered.match(title).captured(1).toInt(&fits);
    return fits ? std::optional(index) : std::nullopt;
}

// As many pixels as printers show on a place of that size, in EMU; never more than the image has.
QSize PrintedPixels(const PackedDib& image, QSize place)
{
    constexpr double kEmuPerDot = 914'400 / 300.0;
    const auto dots = [](int length) { return std::max(1, int(std::ceil(length / kEmuPerDot))); };
    return QSize(dots(place.width()), dots(place.height())).boundedTo({image.Width(), image.Height()});
}

QByteArray ReportPng(const PackedDib& image, QSize place, Progress& progress)
{
    constexpr int kFastCompression = 80;
    PackedDib printed = ExpandDibTo24(image);
    DibResize(printed, PrintedPixels(image, place), ResizeMethod::Automatic, progress);
    QBuffer png;
    if (!ImageFromDib(printed).save(&png, "PNG", kFastCompression)) throw Failure("ids_officewrite");
    return png.data();
}

} // namespace

PlaceholderValues TextPlaceholders(const ReportData& data, OfficeDocument& document)
{
    return [&data, common = CommonPlaceholders(data, document)](const QString& placeholder) {
        return common.contains(placeholder) ? common[placeholder] : MeasurementCell(placeholder, data.tables);
    };
}

std::optional<TablePlaceholder> FindTablePlaceholder(const QString& text, const ReportData& data)
{
    static const QRegularExpression kRows(uR"(^\{\{M(?:H|TN|T(?:\.([1-9]\d*)(?:\.([1-9]\d*))?)?)\}\}\z)"_s);
    const QRegularExpressionMatch match = kRows.match(text);
    if (!match.hasMatch()) return {};
    TablePlaceholder found = RowsFor(match, data);
    if (found.kind == TablePlaceholder::Kind::NoData) found.rows = {QStringList{QString()}};
    return found;
}

std::vector<PicturePlaceholder> CollectPicturePlaceholders(OfficeDocument& document)
{
    std::vector<PicturePlaceholder> placeholders;
    for (const OfficePicture& picture : document.Pictures())
        if (const auto index = PictureIndex(picture.title); index && !picture.size.isEmpty())
            placeholders.push_back({picture, *index});
    // One without a number, and all go by their order.
    if (std::ranges::count(placeholders, 0, &PicturePlaceholder::index) > 0)
        for (int index = 0; PicturePlaceholder & placeholder : placeholders)
            placeholder.index = ++index;
    return placeholders;
}

void AssignReportPictures(OfficeDocument& document, const std::vector<PackedDib>& images, Progress& progress)
{
    const std::vector<PicturePlaceholder> placeholders = CollectPicturePlaceholders(document);
    for (size_t done = 0; const auto& [picture, index] : placeholders) {
        progress.ThrowIfCancelled();
        progress.Report(double(done++), double(placeholders.size()));
        if (size_t(index) > images.size()) continue;
        const PackedDib& image = images[size_t(index) - 1];
        const QSize size = QSize(image.Width(), image.Height()).scaled(picture.size, Qt::KeepAspectRatio);
        document.ReplacePicture(picture, ReportPng(image, size, progress), size);
    }
}
