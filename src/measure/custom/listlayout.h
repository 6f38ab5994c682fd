#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <optional>
#include <span>
#include <vector>

// The columns of the measurement list: which there are, and which are shown in what order.

// How the result of a custom calculation is meant.
enum class CustomValueKind { Real, Length, Angle, Area, Percent, Bool, String };

// A column that the user has added. Whatever refers to it does so by its GUID.
struct CustomColumnType {
    QByteArray guid;
    QString name;
    bool operator==(const CustomColumnType&) const = default;
};

// A built-in column by its number, or a custom one by its GUID.
struct ListColumn {
    enum Number {
        Index,
        Name,
        Center,
        Diameter,
        Area,
        Length,
        Angle,
        FirstPoint,
        SecondPoint,
        Distance,
        Width,
        Height,
        Eccentricity,
        MeanAngle,
        MeanSegment,
        StandardDeviation,
        Radius,
        Hollowness,
        ProfileDegree,
        FlatnessRatio,
        Perimeter,
        CurveLength,
        SegmentCount,
        VertexCount,
        MeanIntensity,
        Ncr,
        Type,
        BuiltInCount,
    };
    int number = 0;
    QByteArray guid{}; // empty: built in
    bool operator==(const ListColumn&) const = default;
};

struct BuiltInColumn {
    const char* captionKey;
    std::optional<CustomValueKind> calculated; // default kind of a custom calculation; empty: it takes none
};
std::span<const BuiltInColumn, ListColumn::BuiltInCount> BuiltInColumns(); // by number

struct ListColumnSetting {
    static constexpr int kDefaultWidth = 96, kMinWidth = 16, kMaxWidth = 512; // pixels
    ListColumn column;
    int width = kDefaultWidth;
    bool visible = true;
    bool operator==(const ListColumnSetting&) const = default;
};

// From left to right: the row number, the name, and the others in any order.
using MeasureListLayout = std::vector<ListColumnSetting>;
constexpr size_t kMaxListColumns = 128;

MeasureListLayout DefaultLayout(const std::vector<CustomColumnType>& columns);

// Removes columns that are gone and adds those that it lacks at the end, as long as there is room: built-in ones
// hidden, custom ones as asked.
void FitLayout(MeasureListLayout& layout, const std::vector<CustomColumnType>& columns, bool showsNew = true);

// As settings and bundles hold it. Custom columns are known there by their index among the definitions.
struct StoredLayout {
    using Numbers = std::array<uint32_t, kMaxListColumns>;
    Numbers order{}, width{}, visible{};
    void CompleteOrder(); // of older versions, which knew fewer built-in columns
};
StoredLayout ToStoredLayout(const MeasureListLayout& layout, const std::vector<CustomColumnType>& columns);
// Nothing for an invalid one. Built-in columns that it lacks are appended hidden.
std::optional<MeasureListLayout> ApplyMeasureListLayout(const StoredLayout& stored,
                                                        const std::vector<CustomColumnType>& columns);
