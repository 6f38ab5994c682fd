/*
 * Turns the objects of a count into a table with one of three layouts: objects, categories or area
 * shares. The constructor sums up the objects, computes category statistics or shares where the
 * layout needs them, and sorts m_order, which maps each row to its object or category. At then
 * asks the cell method of the layout for a value in pixels and scales it to the current unit in
 * one place; Text formats what At returns. Rows past the entries hold the remainder, or the total
 * and the average.
 */
#include "count/counttable.h"

#include "platform/glossan/glossan.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// The power tells At how often to apply the length of a pixel: 1 for lengths, 2 for areas, 0 for
// values without a unit.
struct Column {
    const char* title;
    const char* detail = nullptr; // stands in brackets
    int power = 0;                // of the length unit in its values
};

// The order must match ObjectColumn.
constexpr Column kObjectColumns[] = {
    {"ids_index"},
    {"ids_cate"},
    {"ids_sheet2", nullptr, 1},
    {"ids_perimeter", nullptr, 1},
    {"ids_sheet4", nullptr, 2},
    {"ids_perct"},
    {"ids_meanintensity"},
};
// The order must match CategoryColumn and the array in ValueOf for categories.
constexpr Column kCategoryColumns[] = {
    {"ids_cate"},
    {"ids_count"},
    {"ids_count", "ids_perct"},
    {"ids_intensity", "ids_mean"},
    {"ids_intensity", "ids_sstd"},
    {"ids_sheet4", "ids_mean", 2},
    {"ids_sheet4", "ids_sstd", 2},
    {"ids_sheet4", "ids_perct"},
    {"ids_perimeter", "ids_mean", 1},
    {"ids_perimeter", "ids_sstd", 1},
};
constexpr Column kShareColumns[] = {{"ids_cate"}, {"ids_sheet4", nullptr, 2}, {"ids_perct"}};

enum ObjectColumn { Id, Category, Centre, Perimeter, Area, AreaPercent, Intensity };
// The seven columns before it include means and deviations that need no name here, hence the
// explicit 7.
enum CategoryColumn { Name, Count, CountPercent, CategoryAreaPercent = 7 };

std::span<const Column> ColumnsOf(CountResultDisplay display)
{
    // Indexed by the enum's value, so the order must be that of CountResultDisplay.
    const std::span<const Column> columns[] = {kObjectColumns, kCategoryColumns, kShareColumns};
    return columns[int(display)];
}

// What a column of numbers shows, before it is scaled or made a percentage.
double ValueOf(const CountResultRecord& object, int column)
{
    // Area and AreaPercent both get the area; the caller makes the percentage.
    return column == Perimeter ? object.perimeter : column == Intensity ? object.intensity : object.area;
}

double ValueOf(const CountCategoryStats& stats, int column)
{
    const double count = stats.count;
    // One entry for each category column. The name has no number and gets 0. Both count columns
    // give the count, which sorts them alike, and count times mean area restores the category's
    // total area.
    return std::array{0.0,
                      count,
                      count,
                      stats.intensity.mean,
                      stats.intensity.deviation,
                      stats.area.mean,
                      stats.area.deviation,
                      count * stats.area.mean,
                      stats.perimeter.mean,
                      stats.perimeter.deviation}[size_t(column)];
}

} // namespace

// Works in three passes, as the means need the counts and the deviations need the means. Areas 2
// and 4 give a count of 2, a mean of 1 + 2 = 3, and a deviation of the root of 0.5 + 0.5, which is
// 1. A category without objects keeps zeros, and nothing is divided by its count.
std::vector<CountCategoryStats> CategoryStatistics(std::span<const CountResultRecord> objects, size_t categories)
{
    std::vector<CountCategoryStats> all(categories);
    const auto forEachValue = [&](auto add) {
        for (const CountResultRecord& object : objects) {
            // Also skips negative categories, which become huge as size_t.
            if (size_t(object.category) >= categories) continue;
            CountCategoryStats& stats = all[size_t(object.category)];
            add(stats.intensity, object.intensity, stats.count);
            add(stats.area, object.area, stats.count);
            add(stats.perimeter, object.perimeter, stats.count);
        }
    };
    for (const CountResultRecord& object : objects)
        if (size_t(object.category) < categories) ++all[size_t(object.category)].count;
    forEachValue([](auto& spread, double value, int count) { spread.mean += value / count; });
    forEachValue(
        [](auto& spread, double value, int count) { spread.deviation += std::pow(value - spread.mean, 2) / count; });
    for (CountCategoryStats& stats : all)
        for (auto* spread : {&stats.intensity, &stats.area, &stats.perimeter})
            spread->deviation = std::sqrt(spread->deviation);
    return all;
}

std::optional<double> UnitsPerPixel(const UnitTable& units, double pixelsPerMetre)
{
    if (!units.IsCalibrated() || pixelsPerMetre <= 0) return std::nullopt;
    // The factor is the number of units in a metre: with 1000000 units and 2000000 pixels to the
    // metre, a pixel is 0.5 units long.
    return units.Current().factor / pixelsPerMetre;
}

CountTable::CountTable(CountResultDisplay display, CountResult result, UnitTable units, double pixelsPerMetre,
                       CountSort sort)
    : m_display(display), m_result(std::move(result)), m_units(std::move(units)),
      m_unitsPerPixel(UnitsPerPixel(m_units, pixelsPerMetre))
{
    // Without objects m_order stays empty, so the table has no rows, not even for the categories.
    if (!m_result.segmentation || m_result.segmentation->objects.empty()) return;
    const std::vector<CountResultRecord>& objects = m_result.segmentation->objects;
    for (const CountResultRecord& object : objects) {
        m_total.intensity += object.intensity;
        m_total.area += object.area;
        m_total.perimeter += object.perimeter;
    }
    if (display == CountResultDisplay::Categories)
        m_categoryStats = CategoryStatistics(objects, m_result.categories.size());
    // Sets only the number of entries; Sort fills them in. Categories without objects get a row
    // too.
    m_order.resize(display == CountResultDisplay::Categories ? m_categoryStats.size() : objects.size());
    Sort(sort);

    // The whole area is a divisor below. Without shares, ShareCell leaves the percentages empty.
    if (display != CountResultDisplay::AreaShares || m_result.segmentation->totalArea <= 0) return;
    PercentShares shares(100, m_units.decimals);
    // Must follow the sorting, because m_shares is looked up by row. The remainder comes last, at
    // index EntryCount().
    for (int row = 0; row < EntryCount(); ++row)
        m_shares.push_back(shares.Take(std::get<double>(PercentOfArea(ObjectAt(row).area))));
    m_shares.push_back(shares.Remainder());
}

void CountTable::Sort(CountSort sort)
{
    std::iota(m_order.begin(), m_order.end(), 0);
    // Columns before this one have no key: sorting by them keeps the order of the objects or
    // categories, or reverses it.
    const int firstWithKey = m_display == CountResultDisplay::Objects ? Centre : 1;
    if (sort.column >= firstWithKey && sort.column < int(ColumnsOf(m_display).size())) {
        std::vector<std::pair<double, double>> keys;
        // m_order still counts up from 0 here, so the key at position i belongs to entry i.
        for (int entry : m_order)
            keys.push_back(SortKey(entry, sort.column));
        // The comparator holds a pointer, so that copying it doesn't copy the keys.
        std::stable_sort(m_order.begin(), m_order.end(), [key = keys.data()](int a, int b) { return key[a] < key[b]; });
    }
    // Reversing also turns equal entries round: areas 5, 3, 5 give the entries 1, 0, 2 ascending
    // and 2, 0, 1 descending.
    if (!sort.ascending) std::ranges::reverse(m_order);
}

// The second number breaks ties between centres with the same x; elsewhere it is 0. Keys stay in
// pixels, as scaling wouldn't change their order.
std::pair<double, double> CountTable::SortKey(int entry, int column) const
{
    if (m_display == CountResultDisplay::Categories) return {ValueOf(m_categoryStats[size_t(entry)], column), 0};
    const CountResultRecord& object = m_result.segmentation->objects[size_t(entry)];
    if (m_display == CountResultDisplay::AreaShares) return {object.area, 0};
    return column == Centre ? std::pair(object.centre.x(), object.centre.y()) : std::pair(ValueOf(object, column), 0.0);
}

QStringList CountTable::Titles() const
{
    QStringList titles;
    for (const Column& column : ColumnsOf(m_display)) {
        const QString title = glossan_string(column.title);
        titles << (column.detail ? u"%1 (%2)"_s.arg(title, glossan_string(column.detail)) : title);
    }
    return titles;
}

QString CountTable::UnitOf(int column) const
{
    const int power = ColumnsOf(m_display)[size_t(column)].power;
    if (power == 0) return {};
    // Without a scale At leaves the values in pixels, so the current unit would be wrong for them.
    const QString unit = (m_unitsPerPixel ? m_units.Current() : m_units.units[0]).abbreviation;
    return power == 2 ? unit + u'²' : unit;
}

int CountTable::ExportedRowCount() const
{
    // The extra row is the area that belongs to no object.
    return EntryCount() + (m_display == CountResultDisplay::AreaShares && EntryCount() > 0 ? 1 : 0);
}

int CountTable::RowCount() const
{
    // For a single object, total and average would only repeat it. Five objects give rows 0 to 4,
    // the total in row 5 and the average in row 6.
    return ExportedRowCount() + (m_display == CountResultDisplay::Objects && EntryCount() > 1 ? 2 : 0);
}

const CountResultRecord& CountTable::ObjectAt(int row) const
{
    // The row must be an entry, and the table must not be one of categories, whose m_order holds
    // category indices.
    return m_result.segmentation->objects[size_t(m_order[size_t(row)])];
}

int CountTable::IdAt(int row) const
{
    return m_display != CountResultDisplay::Categories && row < EntryCount() ? ObjectAt(row).id : -1;
}

CountTable::Cell CountTable::At(int row, int column) const
{
    Cell cell = m_display == CountResultDisplay::Categories   ? CategoryCell(m_order[size_t(row)], column)
                : m_display == CountResultDisplay::AreaShares ? ShareCell(row, column)
                : row < EntryCount()                          ? ObjectCell(ObjectAt(row), column)
                                                              : SummaryCell(row > EntryCount(), column);
    // At 0.5 units per pixel, an area of 100 becomes 100 * 0.25 = 25. A power of 0 gives the
    // factor 1, so percentages and intensities pass unchanged.
    const double scale = std::pow(m_unitsPerPixel.value_or(1), ColumnsOf(m_display)[size_t(column)].power);
    // Counts and ids are int and shares FixedDecimal, so neither is touched here.
    if (auto* number = std::get_if<double>(&cell)) *number *= scale;
    if (auto* point = std::get_if<QPointF>(&cell)) *point *= scale;
    return cell;
}

QString CountTable::Text(int row, int column) const
{
    const Cell cell = At(row, column);
    if (const auto* text = std::get_if<QString>(&cell)) return *text;
    if (const auto* whole = std::get_if<int>(&cell)) return QString::number(*whole);
    if (const auto* number = std::get_if<double>(&cell)) return m_units.FormatNumber(*number);
    if (const auto* point = std::get_if<QPointF>(&cell)) return m_units.FormatPoint(point->x(), point->y());
    if (const auto* share = std::get_if<FixedDecimal>(&cell)) return share->ToText();
    // An empty cell gives an empty text.
    return {};
}

QString CountTable::NameOf(int category) const
{
    return size_t(category) < m_result.categories.size() ? m_result.categories[size_t(category)].name : QString();
}

CountTable::Cell CountTable::PercentOfArea(double area) const
{
    const double whole = m_result.segmentation->totalArea;
    // An empty cell, not 0, where there is no area to compare with.
    return whole > 0 ? Cell(area * 100 / whole) : Cell();
}

CountTable::Cell CountTable::ObjectCell(const CountResultRecord& object, int column) const
{
    if (column == Id) return object.id;
    if (column == Category) return NameOf(object.category);
    if (column == Centre) return object.centre;
    return column == AreaPercent ? PercentOfArea(object.area) : ValueOf(object, column);
}

CountTable::Cell CountTable::SummaryCell(bool average, int column) const
{
    if (column == Id) return glossan_string(average ? "ids_avg" : "ids_total");
    // Categories and centres can't be added up.
    if (column < Perimeter) return {};
    // Summary rows exist only with two or more objects, so the divisor isn't 0. Areas of 10 and 30
    // in a whole of 400 give a total of 10 percent and an average of 5.
    const double value = ValueOf(m_total, column) / (average ? EntryCount() : 1);
    return column == AreaPercent ? PercentOfArea(value) : value;
}

CountTable::Cell CountTable::CategoryCell(int category, int column) const
{
    const CountCategoryStats& stats = m_categoryStats[size_t(category)];
    if (column == Name) return NameOf(category);
    if (column == Count) return stats.count;
    // The divisor is the number of all objects, including any that belong to none of the
    // categories. It isn't 0, as a table without objects has no rows.
    if (column == CountPercent) return stats.count * 100.0 / double(m_result.segmentation->objects.size());
    // The count and its percentage show 0 for an empty category, but means and deviations don't
    // exist there.
    if (stats.count == 0) return {};
    return column == CategoryAreaPercent ? PercentOfArea(ValueOf(stats, column)) : ValueOf(stats, column);
}

CountTable::Cell CountTable::ShareCell(int row, int column) const
{
    const bool isRemainder = row == EntryCount();
    if (column == 0) return isRemainder ? glossan_string("ids_oth") : NameOf(ObjectAt(row).category);
    // These were fixed in the constructor, row by row, and are already percentages.
    if (column == 2) return m_shares.empty() ? Cell() : m_shares[size_t(row)];
    // The objects' areas may add up to slightly more than the whole, which must not show as a
    // negative remainder.
    return isRemainder ? std::max(0.0, m_result.segmentation->totalArea - m_total.area) : ObjectAt(row).area;
}
