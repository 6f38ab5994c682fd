#pragma once

#include "base/profile.h"
#include "platform/sebrinox/segmentation.h"

// What the user defines for the automatic count.

inline constexpr QRgb kDefaultCategoryColor = qRgb(255, 0, 0);
inline constexpr QRgb kDefaultLabelColor = qRgb(0, 255, 0);

// The palette of categories and classes.
const QList<QColor>& CountColorPopupColors();

// The limits of an area or a perimeter, in pixels. They are kept as they were typed, but with "." as their decimal
// separator; an empty one doesn't limit.
struct CountLimits {
    bool enable = false;
    QString minimum{}, maximum{};

    static std::optional<QString> Normalized(const QString& typed); // nothing: it is no number
    std::pair<double, double> Range() const;                        // in ascending order
    bool operator==(const CountLimits&) const = default;
};

struct CountObjectFilter {
    QRgb labelcolor = kDefaultLabelColor;
    CountLimits area{}, perimeter{};
    bool operator==(const CountObjectFilter&) const = default;
};

struct CountCategory {
    QString name{};
    QRgb color = kDefaultCategoryColor;
    CountMethodParam param{};
    CountObjectFilter filter{};
    bool operator==(const CountCategory&) const = default;
};

CountFilterParam MakeCountFilterParam(QRgb color, const CountObjectFilter& filter);

// A new category begins with the colours and the switches that were last accepted for any.
CountCategory NewCategory(const Profile& profile, CountMethod method);
void RememberForNewCategories(Profile& profile, const CountCategory& category);

enum class LabelMethod {
    Inverted,
    Colored,     // in the label colour of the category
    Highlighted, // only the ids of the objects that are selected in the list
};
enum class LabelType { Index, Area, Perimeter };

struct CountGlobalSettings {
    SegmentationSettings segmentation;
    LabelMethod label = LabelMethod::Inverted;
    LabelType labeltype = LabelType::Index;

    static CountGlobalSettings Read(const Profile& profile);
    void Write(Profile& profile) const;
};
