/*
 * Stores lists of sensor regions as JSON behind a binary header, with the same bytes for files and
 * settings. The header names the model and resolution, and parsing compares it with the current
 * mode before it reads any region. Regions that don't fit the mode are then dropped. In the
 * settings each list has its own value name, which also contains the binning.
 */
#include "capture/live/roipresets.h"

#include "base/bytes.h"
#include "base/json.h"
#include "capture/live/devicesettings.h"

using namespace Qt::StringLiterals;

namespace {

// {80E5E669-DFD8-4B2F-A880-D473AB58DA2E}
const QByteArray kTag = QByteArray::fromHex("69e6e580d8df2f4ba880d473ab58da2e");
const QString kSection = u"Roi"_s;

// The resolution must stay the last field, as ParseRoiPresets cuts off its four bytes to compare
// tag and model alone. Binning isn't part of it: a list made with another binning is accepted, and
// only its fitting regions remain.
QByteArray HeaderOf(const RoiMode& mode)
{
    ByteWriter fields;
    fields.AppendText16(mode.model, size_t(mode.model.size()) + 1);
    fields.Write<int32_t>(mode.resolution);
    return kTag + fields.Bytes();
}

// Right and bottom lie one past the last pixel, unlike QRect::right(): x 10 and width 100 give
// 110, not 109.
Json RoiPresetToJson(const RoiPreset& preset)
{
    const QRect& rect = preset.rect;
    return Json::Object({{"left", rect.x()},
                         {"top", rect.y()},
                         {"right", rect.x() + rect.width()},
                         {"bottom", rect.y() + rect.height()},
                         {"def", preset.def},
                         {"name", preset.name}});
}

RoiPreset RoiPresetFromJson(const Json& json)
{
    // Negative edges end up as -1, so the check for invalid regions still finds them outside the
    // frame.
    const auto edge = [&](const char* key) { return std::clamp(json[key].ToInt(), -1, INT_MAX / 2); }; // no overflow
    const int left = edge("left"), top = edge("top");
    return {{left, top, edge("right") - left, edge("bottom") - top}, json["def"].ToBool(), json["name"].ToString()};
}

bool IsInvalidRoiPreset(const RoiPreset& preset, const RoiMode& mode)
{
    const QRect& rect = preset.rect;
    // The all-zero rectangle stands for the whole frame and has to pass before the minimum size
    // would reject it.
    if (rect == QRect()) return false;
    // Division comes before the mask: 1942 at binning 2 gives 971, then 970. Without binning an
    // odd length stays. The binning must not be 0.
    const auto limit = [&](int length) { return mode.bin == 1 ? length : length / mode.bin & ~1; };
    const QRect whole(0, 0, limit(mode.size.width()), limit(mode.size.height()));
    return rect.width() < kMinRoiSize || rect.height() < kMinRoiSize || !whole.contains(rect);
}

QString ValueName(const RoiMode& mode)
{
    // Resolution 1 adds "1" to the model's name, and with binning 2 "122".
    const QString name = ToSettingName(mode.model) + QString::number(mode.resolution);
    return mode.bin == 1 ? name : name + QString::number(mode.bin).repeated(2);
}

} // namespace

QRect RoiMode::FromVideo(const QRect& video) const
{
    // Each number is rounded down to an even one, so the way back through ToVideo can lose pixels:
    // 1006 at binning 2 becomes 502, and that 1004.
    const auto length = [this](int pixels) { return bin == 1 ? pixels : pixels / bin & ~1; };
    return {length(video.x()), length(video.y()), length(video.width()), length(video.height())};
}

QByteArray SerializeRoiPresets(const RoiPresets& presets, const RoiMode& mode)
{
    return WriteTaggedJson(HeaderOf(mode), Json::Array(presets, RoiPresetToJson));
}

RoiPresets ParseRoiPresets(const QByteArray& blob, const RoiMode& mode)
{
    const QByteArray header = HeaderOf(mode);
    // The three checks compare ever more of the header, so each error names the first thing that
    // differs: the format, the model, then the resolution. Data that ends with the header is
    // refused too.
    if (blob.size() <= header.size() || !blob.startsWith(kTag)) throw Failure("ids_errfileformat");
    if (!blob.startsWith(header.chopped(sizeof(int32_t)))) throw Failure("ids_errmsgproduct");
    if (!blob.startsWith(header)) throw Failure("ids_errmode");
    RoiPresets presets;
    try {
        for (const Json& item : ReadTaggedJson(header, blob).Items())
            presets.push_back(RoiPresetFromJson(item));
    } catch (const Failure&) {
        // One unreadable region rejects the whole list, whereas a readable one that doesn't fit is
        // just dropped below.
        throw Failure("ids_errfileformat");
    }
    std::erase_if(presets, [&](const RoiPreset& preset) { return IsInvalidRoiPreset(preset, mode); });
    return presets;
}

RoiPresets LoadRoiPresets(const Profile& profile, const RoiMode& mode)
{
    try {
        return ParseRoiPresets(profile.GetProfileBinary(kSection, ValueName(mode)), mode);
    } catch (const Failure&) {
        return {};
    }
}

void SaveRoiPresets(Profile& profile, const RoiPresets& presets, const RoiMode& mode)
{
    profile.WriteProfileBinary(kSection, ValueName(mode), SerializeRoiPresets(presets, mode));
}

QRect LoadDefaultRoi(const Profile& profile, const RoiMode& mode)
{
    const RoiPresets presets = LoadRoiPresets(profile, mode);
    // The first flagged region wins if several are. One for the whole frame stays all zero in
    // ToVideo, so the caller can't tell it from having none.
    const auto found = std::ranges::find_if(presets, &RoiPreset::def);
    return found == presets.end() ? QRect() : mode.ToVideo(found->rect);
}
