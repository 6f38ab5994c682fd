#pragma once

#include "count/category.h"
#include "count/percentshares.h"
#include "measure/units/units.h"

#include <variant>

// The result of a count as rows and columns, for the list and for exports.

// The objects that a count has found, with the categories as they were then.
struct CountResult {
    SharedSegmentation segmentation; // null: nothing was counted
    std::vector<CountCategory> categories{};
};

// In pixels, with the standard deviation of the population.
struct CountCategoryStats {
    struct Spread {
        double mean = 0, deviation = 0;
    };
    int count = 0;
    Spread intensity, area, perimeter;
};
std::vector<CountCategoryStats> CategoryStatistics(std::span<const CountResultRecord> objects, size_t categories);

// The length of a pixel in the current unit; nothing where lengths stay in pixels.
std::optional<double> UnitsPerPixel(const UnitTable& units, double pixelsPerMetre);

enum class CountResultDisplay { Objects, Categories, AreaShares };

struct CountSort {
    int column = -1; // none
    bool ascending = true;
};

class CountTable {
public:
    using Cell = std::variant<std::monostate, QString, int, double, QPointF, FixedDecimal>;

    CountTable() = default;
    CountTable(CountResultDisplay display, CountResult result, UnitTable units, double pixelsPerMetre, CountSort sort);

    CountResultDisplay Display() const { return m_display; }
    const UnitTable& Units() const { return m_units; }
    QStringList Titles() const;
    QString UnitOf(int column) const; // empty for columns without lengths or areas

    int RowCount() const;
    int ExportedRowCount() const; // without total and average, which come last
    Cell At(int row, int column) const;
    QString Text(int row, int column) const;
    int IdAt(int row) const; // of the row's object; -1 for other rows

private:
    int EntryCount() const { return int(m_order.size()); }
    void Sort(CountSort sort);
    std::pair<double, double> SortKey(int entry, int column) const;
    Cell ObjectCell(const CountResultRecord& object, int column) const;
    Cell SummaryCell(bool average, int column) const;
    Cell CategoryCell(int category, int column) const;
    Cell ShareCell(int row, int column) const;
    QString NameOf(int category) const;
    Cell PercentOfArea(double area) const;
    const CountResultRecord& ObjectAt(int row) const;

    CountResultDisplay m_display = CountResultDisplay::Objects;
    CountResult m_result;
    UnitTable m_units;
    std::optional<double> m_unitsPerPixel;
    std::vector<int> m_order; // for each row its object or category
    CountResultRecord m_total{};
    std::vector<CountCategoryStats> m_categoryStats;
    std::vector<FixedDecimal> m_shares; // of the rows, with the remainder
};
