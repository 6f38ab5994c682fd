/*
 * Turns colour presets into bytes and back, singly for the preset store and as whole lists for the
 * profile and files. A list may arrive in one of three layouts, but each preset is rewritten in
 * the newest as soon as it is read, so FromBytes has to know only that one. Sizes and order of the
 * fields must stay the same in the writing and the reading functions.
 */
#include "multi/composite/compositepresets.h"

#include "base/bytes.h"
#include "base/md5.h"
#include "base/profile.h"
#include "measure/objects/look.h"

using namespace Qt::StringLiterals;

namespace {

struct Version {
    const char* tag;
    bool hasExposure, hasDyeName;
    // 28 is the colour (4), the adjustment (5 times 4) and the background flag (4). The exposure
    // record adds three values, and an empty dye name still has its length, so the newest layout
    // needs at least 44.
    size_t LeastChannelBytes() const { return 28 + (hasExposure ? 12 : 0) + (hasDyeName ? 4 : 0); }
};
constexpr Version kVersions[] = {
    {"9caf1ab67dee464cab568588795790b2", true, true},
    {"50addb63a3e8bb479c49c7e1ac688770", true, false},
    {"24882e524228634ab219951607885df9", false, false},
};
constexpr const Version& kWritten = kVersions[0];
constexpr qsizetype kTagBytes = 16, kHeadBytes = 32;
// An empty name's length (4), the global adjustment (20) and a channel count of zero (4).
constexpr size_t kLeastPresetBytes = 28;
constexpr int kMaxOffset = 1 << 29; // beyond every image, and two of them can be added

// The length counts UTF-16 units, not characters, and no terminator follows.
void WriteText(ByteWriter& out, const QString& text)
{
    out.Write(uint32_t(text.size()));
    for (QChar unit : text)
        out.Write(unit.unicode());
}

void WriteAdjustment(ByteWriter& out, const CompositeAdjustment& adjustment)
{
    const CompositeLevels& levels = adjustment.levels;
    for (int32_t value :
         {levels.brightness, levels.contrast, levels.gamma, adjustment.offset.x(), adjustment.offset.y()})
        out.Write(value);
}

// Of things that follow, each of so many bytes at least.
size_t ReadCount(ByteReader& in, size_t leastBytes)
{
    const size_t count = in.Read<uint32_t>();
    // Checked before anything is allocated, since a damaged count could otherwise ask for
    // gigabytes. With 100 bytes left and 44 for each channel, 2 passes and 3 throws.
    if (count > in.Left() / leastBytes) throw Failure("ids_errordata");
    return count;
}

QString ReadText(ByteReader& in)
{
    return in.TakeText16(ReadCount(in, sizeof(char16_t)));
}

CompositeAdjustment ReadAdjustment(ByteReader& in)
{
    const auto level = [&] { return std::clamp(in.Read<int32_t>(), 0, 100); };
    const auto offset = [&] { return std::clamp(in.Read<int32_t>(), -kMaxOffset, kMaxOffset); };
    // Braces evaluate from left to right, so the reads follow the order of WriteAdjustment. As
    // arguments of a function call they could run in any order.
    return {{level(), level(), level()}, {offset(), offset()}};
}

CompositePreset ReadPreset(ByteReader& in, const Version& version)
{
    CompositePreset preset{ReadAdjustment(in)};
    preset.channels.resize(ReadCount(in, version.LeastChannelBytes()));
    for (CompositePresetChannel& channel : preset.channels) {
        // This also resets the record and the dye name, which therefore stay at their defaults
        // when the layout lacks them.
        channel = {FromColorRef(in.Read<uint32_t>()), ReadAdjustment(in), in.Read<int32_t>() != 0};
        if (version.hasExposure) channel.record = {in.Read<uint32_t>() != 0, in.Read<int32_t>(), in.Read<int32_t>()};
        if (version.hasDyeName) channel.dyeName = ReadText(in);
    }
    return preset;
}

} // namespace

// The fields must come in the order in which ReadPreset takes them when both flags of the version
// are set.
QByteArray CompositePreset::ToBytes() const
{
    ByteWriter out;
    WriteAdjustment(out, global);
    out.Write(uint32_t(channels.size()));
    for (const CompositePresetChannel& channel : channels) {
        out.Write(ToColorRef(channel.color));
        WriteAdjustment(out, channel.adjustment);
        const ExposureRecord& record = channel.record;
        for (int32_t value : {int(channel.background), int(record.autoExposure), record.exposure, record.gain})
            out.Write(value);
        WriteText(out, channel.dyeName);
    }
    return out.Bytes();
}

// The data carries no tag, so it must be in the newest layout. A count that is too large for it
// throws Failure.
CompositePreset CompositePreset::FromBytes(const QByteArray& data)
{
    ByteReader in(data);
    return ReadPreset(in, kWritten);
}

QByteArray SerializeCompositePresets(const QList<Preset>& presets)
{
    ByteWriter out;
    out.Write(uint32_t(presets.size()));
    for (const Preset& preset : presets) {
        WriteText(out, preset.name);
        // No length is written, because the reader finds the end of a preset by reading through
        // its channels.
        out.Append({reinterpret_cast<const uint8_t*>(preset.data.constData()), size_t(preset.data.size())});
    }
    return QByteArray::fromHex(kWritten.tag) + Md5Of(out.Bytes()) + out.Bytes();
}

QList<Preset> ParseCompositePresets(const QByteArray& blob)
{
    // A blob that is too short needs no test of its own: its tag or its digest comes out shorter
    // and matches nothing.
    const QByteArray tag = blob.left(kTagBytes).toHex(), body = blob.mid(kHeadBytes);
    const auto version = std::ranges::find_if(kVersions, [&](const Version& known) { return tag == known.tag; });
    if (version == std::end(kVersions) || blob.mid(kTagBytes, kHeadBytes - kTagBytes) != Md5Of(body)) return {};

    QList<Preset> presets;
    try {
        ByteReader in(body);
        // The name is read before the preset, which the braces guarantee. ToBytes then brings
        // older layouts up to the newest.
        for (size_t left = ReadCount(in, kLeastPresetBytes); left > 0; --left)
            presets << Preset{ReadText(in), ReadPreset(in, *version).ToBytes()};
    } catch (const Failure&) { // those before the damage are good
    }
    return presets;
}

PresetStorage CompositePresetStorage(Profile& profile)
{
    const QString section = u"ColorComposite"_s, name = u"save"_s;
    // The names are captured by value but the profile by reference, so it must outlive the
    // storage.
    return {[=, &profile] { return ParseCompositePresets(profile.GetProfileBinary(section, name)); },
            [=, &profile](const QList<Preset>& presets) {
                profile.WriteProfileBinary(section, name, SerializeCompositePresets(presets));
            }};
}
