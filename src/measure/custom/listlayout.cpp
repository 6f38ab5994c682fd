/*
 * Converts the columns of the measurement list between a MeasureListLayout, which names custom
 * columns by GUID, and a StoredLayout of plain numbers, and fills up layouts that lack columns. A
 * stored custom column is its index in the vector of custom columns, so ToStoredLayout and
 * ApplyMeasureListLayout have to be given the same columns in the same order. Reading is strict
 * and gives nullopt for an order that doesn't fit; FitLayout then adds what is missing.
 */
#include "measure/custom/listlayout.h"

#include <unordered_set>

namespace {

using enum CustomValueKind;

// The position is the column's number: ids_index is 0, ids_sheet3 is 3. Layouts and definition
// files store these numbers, so a new column belongs at the end.
constexpr BuiltInColumn kListColumnCaptions[] = {
    {"ids_index", {}},         {"ids_name", {}},       {"ids_sheet2", {}},
    {"ids_sheet3", Length},    {"ids_sheet4", Area},   {"ids_sheet5", Length},
    {"ids_angle", Angle},      {"ids_sheet7", {}},     {"ids_sheet8", {}},
    {"ids_sheet9", Length},    {"ids_width", Length},  {"ids_height", Length},
    {"ids_ecce", Real},        {"ids_avgang", Angle},  {"ids_avglength", Length},
    {"ids_starddev", Real},    {"ids_radius", Length}, {"ids_hollowness", Percent},
    {"ids_pdegree", Real},     {"ids_fratio", Real},   {"ids_perimeter", Length},
    {"ids_ttllength", Length}, {"ids_segts", {}},      {"ids_edges", {}},
    {"ids_meanintensity", {}}, {"ids_ncr", {}},        {"ids_type", {}},
};

constexpr uint32_t kCustomFlag = 0x80000000; // marks custom columns in stored layouts

bool Has(const MeasureListLayout& layout, const ListColumn& column)
{
    return std::ranges::find(layout, column, &ListColumnSetting::column) != layout.end();
}

bool Has(const std::vector<CustomColumnType>& columns, const QByteArray& guid)
{
    return std::ranges::find(columns, guid, &CustomColumnType::guid) != columns.end();
}

std::optional<ListColumn> ReadColumn(uint32_t stored, const std::vector<CustomColumnType>& columns)
{
    if (stored < ListColumn::BuiltInCount) return ListColumn{int(stored)};
    // Wraps around for values below the flag, which the next line rejects before the index is
    // used. With two custom columns, 0x80000001 is the second, while 0x80000002 and 30 give
    // nullopt.
    const uint32_t index = stored - kCustomFlag;
    if (stored < kCustomFlag || index >= columns.size()) return std::nullopt;
    return ListColumn{0, columns[index].guid};
}

uint32_t WriteColumn(const ListColumn& column, const std::vector<CustomColumnType>& columns)
{
    if (column.guid.isEmpty()) return uint32_t(column.number);
    const auto found = std::ranges::find(columns, column.guid, &CustomColumnType::guid);
    // An unknown GUID gives 0, which reads as the end of the order, so a layout should go through
    // FitLayout before it is stored.
    return found == columns.end() ? 0 : kCustomFlag + uint32_t(found - columns.begin());
}

int ReadWidth(uint32_t stored)
{
    using Setting = ListColumnSetting;
    if (stored == 0) return Setting::kDefaultWidth;
    // Clamped while still unsigned: 0xFFFFFFFF becomes the maximum width, where a cast first would
    // make it negative.
    return int(std::clamp(stored, uint32_t(Setting::kMinWidth), uint32_t(Setting::kMaxWidth)));
}

} // namespace

std::span<const BuiltInColumn, ListColumn::BuiltInCount> BuiltInColumns()
{
    return kListColumnCaptions;
}

MeasureListLayout DefaultLayout(const std::vector<CustomColumnType>& columns)
{
    constexpr int kShown = 13;
    MeasureListLayout layout;
    // Columns 0 to 12, up to ids_ecce, are visible; the rest start hidden.
    for (int i = 0; i < ListColumn::BuiltInCount; ++i)
        layout.push_back({{i}, ListColumnSetting::kDefaultWidth, i < kShown});
    FitLayout(layout, columns);
    return layout;
}

void FitLayout(MeasureListLayout& layout, const std::vector<CustomColumnType>& columns, bool showsNew)
{
    std::erase_if(layout, [&](const ListColumnSetting& each) {
        return !each.column.guid.isEmpty() && !Has(columns, each.column.guid);
    });
    // Existing columns keep their place, width and visibility. Once kMaxListColumns is reached,
    // further ones are left out; built-in columns are added first and so have precedence over
    // custom ones.
    const auto need = [&](const ListColumn& column, bool visible) {
        if (layout.size() < kMaxListColumns && !Has(layout, column))
            layout.push_back({column, ListColumnSetting::kDefaultWidth, visible});
    };
    for (int i = 0; i < ListColumn::BuiltInCount; ++i)
        need({i}, false);
    for (const CustomColumnType& column : columns)
        need({0, column.guid}, showsNew);
}

// A 0 is a gap everywhere but in the first place, where it is column 0. [0, 1, 2, 0, 0] becomes
// [0, 1, 2, 3, 4]. A gap in a rearranged order can produce a duplicate, as [0, 1, 3, 0] gives 3
// twice, and ApplyMeasureListLayout refuses that.
void StoredLayout::CompleteOrder()
{
    for (uint32_t i = 1; i < ListColumn::BuiltInCount; ++i)
        if (order[i] == 0) order[i] = i;
}

StoredLayout ToStoredLayout(const MeasureListLayout& layout, const std::vector<CustomColumnType>& columns)
{
    StoredLayout stored;
    for (size_t i = 0; i < std::min(layout.size(), kMaxListColumns); ++i) {
        stored.order[i] = WriteColumn(layout[i].column, columns);
        stored.width[i] = uint32_t(layout[i].width);
        stored.visible[i] = layout[i].visible;
    }
    return stored;
}

std::optional<MeasureListLayout> ApplyMeasureListLayout(const StoredLayout& stored,
                                                        const std::vector<CustomColumnType>& columns)
{
    const auto& order = stored.order;
    if (order[0] != ListColumn::Index || order[1] != ListColumn::Name) return std::nullopt;
    // Starts at the second place because the first rightly holds 0. From the first gap on,
    // everything has to be 0.
    const auto end = std::find(order.begin() + 1, order.end(), 0u);
    if (std::any_of(end, order.end(), [](uint32_t each) { return each != 0; })) return std::nullopt;
    const auto count = size_t(end - order.begin());
    if (std::unordered_set(order.begin(), end).size() != count) return std::nullopt;

    MeasureListLayout layout;
    for (size_t i = 0; i < count; ++i) {
        const auto column = ReadColumn(order[i], columns);
        if (!column) return std::nullopt;
        layout.push_back({*column, ReadWidth(stored.width[i]), stored.visible[i] != 0});
    }
    const auto isListed = [&](const CustomColumnType& column) { return Has(layout, {0, column.guid}); };
    // If there was room and a custom column is still not listed, the layout belongs to other
    // columns and is refused. A full layout may lack some. So FitLayout has at most built-in
    // columns to add here, and those hidden.
    if (count < kMaxListColumns && !std::ranges::all_of(columns, isListed)) return std::nullopt;
    FitLayout(layout, columns);
    return layout;
}
