#include "count/category.h"

#include "measure/objects/look.h"

using namespace Qt::StringLiterals;

namespace {
constexpr IntSetting kCategoryColor{"CountOption", "ocolor", 0x0000FF};
constexpr IntSetting kLabelColor{"CountOption", "color", 0x00FF00};
constexpr BoolSetting kFilterArea{"CountOption", "area", true};
constexpr BoolSetting kFilterPerimeter{"CountOption", "perimeter"};

constexpr IntSetting kScene{"CountGlobal", "scene", 0, 0, 2};
constexpr IntSetting kOutlineStyle{"CountGlobal", "os", 1, 0, 2};
constexpr BoolSetting kFillHoles{"CountGlobal", "withholes"};
constexpr BoolSetting kCleanBorders{"CountGlobal", "border"};
constexpr IntSetting kLabelMethod{"CountGlobal", "label", 0, 0, 2};
constexpr IntSetting kLabelType{"CountGlobal", "labeltype", 0, 0, 2};
} // namespace

const QList<QColor>& CountColorPopupColors()
{
    static const QList<QColor> colors{0xFF0000, 0x00FF00, 0x0000FF, 0x800000, 0x00FFFF, 0x008000, 0xFF00FF,
                                      0x808000, 0x000080, 0xFFFF00, 0x800080, 0x008080, 0xC0DCC0, 0xA6CAF0,
                                      0xC08080, 0xC08000, 0xC00080, 0x00C080, 0x00C0FF, 0xA8C000};
    return colors;
}

std::optional<QString> CountLimits::Normalized(const QString& typed)
{
    const QString text = typed.trimmed().replace(u',', u'.');
    bool isNumber = false;
    const double value = text.toDouble(&isNumber);
    return text.isEmpty() || (isNumber && !std::isnan(value)) ? std::optional(text) : std::nullopt;
}

std::pair<double, double> CountLimits::Range() const
{
    const double low = enable && !minimum.isEmpty() ? minimum.toDouble() : 0;
    const double high = enable && !maximum.isEmpty() ? maximum.toDouble() : FLT_MAX;
    return std::minmax(low, high);
}

CountFilterParam MakeCountFilterParam(QRgb color, const CountObjectFilter& filter)
{
    const auto [minArea, maxArea] = filter.area.Range();
    const auto [minPerimeter, maxPerimeter] = filter.perimeter.Range();
    return {color, minArea, maxArea, minPerimeter, maxPerimeter};
}

CountCategory NewCategory(const Profile& profile, CountMethod method)
{
    return {.color = FromColorRef(uint32_t(profile.Get(kCategoryColor))),
            .param = {.method = method},
            .filter = {.labelcolor = FromColorRef(uint32_t(profile.Get(kLabelColor))),
                       .area = {profile.Get(kFilterArea), u"10"_s},
                       .perimeter = {profile.Get(kFilterPerimeter)}}};
}

void RememberForNewCategories(Profile& profile, const CountCategory& category)
{
    profile.Set(kCategoryColor, int(ToColorRef(category.color)));
    profile.Set(kLabelColor, int(ToColorRef(category.filter.labelcolor)));
    profile.Set(kFilterArea, category.filter.area.enable);
    profile.Set(kFilterPerimeter, category.filter.perimeter.enable);
}

CountGlobalSettings CountGlobalSettings::Read(const Profile& profile)
{
    return {{CountScene(profile.Get(kScene)), OutlineStyle(profile.Get(kOutlineStyle)), profile.Get(kFillHoles),
             profile.Get(kCleanBorders)},
            LabelMethod(profile.Get(kLabelMethod)),
            LabelType(profile.Get(kLabelType))};
}

void CountGlobalSettings::Write(Profile& profile) const
{
    profile.Set(kScene, int(segmentation.scene));
    profile.Set(kOutlineStyle, int(segmentation.outline));
    profile.Set(kFillHoles, segmentation.fillHoles);
    profile.Set(kCleanBorders, segmentation.cleanBorders);
    profile.Set(kLabelMethod, int(label));
    profile.Set(kLabelType, int(labeltype));
}
