#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <optional>
#include <span>
#include <vector>

// The columns of the measurement list: which there are, and which are shown in what order.

// How the result of an own measure is meant.
enum class CustomValueKind { Real, Length, Angle, Area, Percent, Bool, String };

// A column that the user has added. Whatever refers to it does so by its GUID.
struct CustomColumnType {
    QByteArray guid;
    QString name;
    bool operator==(const CustomColumnType&) const = default;
};

// A column by its number, or one of the user's by its GUID.
struct ListColumn {
    enum Number { Index = 0, Name = 1, MeanIntensity = 24, BuiltInCount = 27 };
    int number = 0;
    QByteArray guid{}; // empty: built in
    bool operator==(const ListColumn&) const = default;
};

struct BuiltInColumn {
    const char* captionKey;
    std::optional<CustomValueKind> calculated; // what own measures usually put there; empty: they can't
};
std::span<const BuiltInColumn, ListColumn::BuiltInCount> BuiltInColumns(); // by number

struct ListColumnSetting {
    static constexpr int kDefaultWidth = 96, Narrowest = 16, Widest = 512; // pixels
    ListColumn column;
    int width = kDefaultWidth;
    bool visible = true;
    bool operator==(const ListColumnSetting&) const = default;
};

// From left to right: the row number, the name, and the others in any order.
using ListLayout = std::vector<ListColumnSetting>;
constexpr size_t kMaxListColumns = 128;

ListLayout StandardLayout(const std::vector<CustomColumnType>& columns);

// Removes columns that are gone and adds those that it lacks at the end, as long as there is room: built-in ones
// hidden, the user's as asked.
void FitLayout(ListLayout& layout, const std::vector<CustomColumnType>& columns, bool showsNew = true);

// As settings and bundles hold it. The user's columns are known there by their place among the definitions.
struct StoredLayout {
    using Numbers = std::array<uint32_t, kMaxListColumns>;
    Numbers order{}, width{}, visible{};
};
StoredLayout WriteLayout(const ListLayout& layout, const std::vector<CustomColumnType>& columns);
// Nothing for what can't be. Older programs knew fewer columns.
std::optional<ListLayout> ReadLayout(const StoredLayout& stored, const std::vector<CustomColumnType>& columns);
