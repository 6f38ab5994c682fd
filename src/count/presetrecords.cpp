/*
 * Converts the preset records of the category dialogs to JSON and back, and stores lists of them
 * in the profile or in files. The records build on each other: the options hold the colours and
 * the filter, the Otsu record adds the name, and the colour cube and histogram records add their
 * parameters to that. Each CountPresetKind ties a file extension and a place in the profile to a
 * pair of functions for whole lists. Parsing reports bad data with a Failure, which Storage and
 * FromFile turn into an empty list.
 */
#include "count/presetrecords.h"

#include "base/bytes.h"
#include "measure/objects/look.h"

namespace {

// ---- What several records share

QRgb ReadColor(const Json& json)
{
    return FromColorRef(uint32_t(json.ToInt64()));
}

// The call on the array itself is only there for its type and is never evaluated.
template <class Read> auto ReadArray(const Json& array, Read read)
{
    std::vector<decltype(read(array))> items;
    for (const Json& item : array.Items())
        items.push_back(read(item));
    return items;
}

Json WriteBox(const CountColorBox& box)
{
    return Json::Object({{"rmin", box.rmin},
                         {"rmax", box.rmax},
                         {"gmin", box.gmin},
                         {"gmax", box.gmax},
                         {"bmin", box.bmin},
                         {"bmax", box.bmax}});
}

CountColorBox ReadBox(const Json& json)
{
    // The values are matched by position, so their order must be that of the members of
    // CountColorBox: minimum before maximum, for red, green and blue.
    return {json["rmin"].ToInt(), json["rmax"].ToInt(), json["gmin"].ToInt(),
            json["gmax"].ToInt(), json["bmin"].ToInt(), json["bmax"].ToInt()};
}

Json WriteSample(const CountColorSample& sample)
{
    return Json::Object({{"r", WriteBox(sample.box)}, {"invert", int(sample.invert)}});
}

CountColorSample ReadSample(const Json& json)
{
    return {ReadBox(json["r"]), json["invert"].ToInt() != 0};
}

Json WriteFilter(const CountObjectFilter& filter)
{
    return Json::Object({{"labelcolor", ToColorRef(filter.labelcolor)},
                         {"bEnableArea", int(filter.area.enable)},
                         {"strminArea", filter.area.minimum},
                         {"strmaxArea", filter.area.maximum},
                         {"bEnablePerimeter", int(filter.perimeter.enable)},
                         {"strminPerimeter", filter.perimeter.minimum},
                         {"strmaxPerimeter", filter.perimeter.maximum}});
}

// The texts of a disabled limit are neither checked nor kept. Those of an enabled one are
// normalized, and one that can't be makes the whole record fail.
CountLimits ReadLimits(const Json& enable, const Json& minimum, const Json& maximum)
{
    if (enable.ToInt() == 0) return {};
    const auto low = CountLimits::Normalized(minimum.ToString()), high = CountLimits::Normalized(maximum.ToString());
    if (!low || !high) throw Failure("ids_errordata", {}, QStringLiteral("bad format"));
    return {true, *low, *high};
}

CountObjectFilter ReadFilter(const Json& json)
{
    return {ReadColor(json["labelcolor"]), ReadLimits(json["bEnableArea"], json["strminArea"], json["strmaxArea"]),
            ReadLimits(json["bEnablePerimeter"], json["strminPerimeter"], json["strmaxPerimeter"])};
}

Json WriteCategory(const CountCategory& category)
{
    const CountMethodParam& param = category.param;
    // The colour, the filter and the name come from the Otsu record; only the method and its
    // parameters are added here.
    Json json = CountOtsuSave{category}.ToJson();
    json.Set("param", Json::Object({{"enable", int(param.enable)},
                                    {"method", int(param.method)},
                                    {"r", WriteBox(param.box)},
                                    {"v", Json::Array(param.samples, WriteSample)}}));
    return json;
}

CountCategory ReadCategory(const Json& json)
{
    const Json param = json["param"];
    // A method that is missing or not a number becomes -1 and is rejected with those out of range.
    // The check takes OtsuBright as the highest value, so a method added after it would be refused
    // here until the bound is raised.
    const int method = param["method"].IsNumber() ? param["method"].ToInt() : -1;
    if (method < 0 || method > int(CountMethod::OtsuBright)) throw Failure("ids_errordata");
    CountCategory category = CountOtsuSave::FromJson(json).category;
    category.param = {param["enable"].ToInt() != 0, CountMethod(method), ReadBox(param["r"]),
                      ReadArray(param["v"], ReadSample)};
    return category;
}

// ---- Lists

QByteArray SerializePresets(const QList<Preset>& presets)
{
    // The data of a preset is the JSON text of its record. Its name in the list goes into the same
    // object as "name", apart from the category's own name under "category".
    return WriteDigestedJson(Json::Array(presets, [](const Preset& preset) {
        Json json = Json::Parse(preset.data);
        json.Set("name", preset.name);
        return json;
    }));
}

template <class Record> QList<Preset> ParsePresets(const QByteArray& blob)
{
    QList<Preset> presets;
    // Going through the record checks the entry and drops keys the record doesn't know, "name"
    // among them, so the data holds the record alone. One bad entry throws and with it the whole
    // list is lost.
    for (const Json& json : ReadDigestedJson(blob).Items())
        presets.append({json["name"].ToString(), Record::FromJson(json).ToJson().Dump()});
    return presets;
}

// Only a Failure counts as having no presets; other exceptions pass through.
QList<Preset> ParseOrEmpty(const CountPresetKind& kind, const QByteArray& blob)
{
    try {
        return kind.parse(blob);
    } catch (const Failure&) {
        return {};
    }
}

// Each letter of the extension takes two bytes and no terminator follows, so ".capst" gives a
// signature of 12 bytes.
QByteArray Signature(const CountPresetKind& kind)
{
    ByteWriter writer;
    for (const char letter : std::string_view(kind.extension))
        writer.Write(uint16_t(letter));
    return writer.Bytes();
}

} // namespace

Json CountOptionsSave::ToJson() const
{
    return Json::Object({{"color", ToColorRef(category.color)}, {"extra", WriteFilter(category.filter)}});
}

CountOptionsSave CountOptionsSave::FromJson(const Json& json)
{
    // The name and the method parameters keep their defaults, which is why those who apply such a
    // preset copy only the colours and the filter.
    return {{.color = ReadColor(json["color"]), .filter = ReadFilter(json["extra"])}};
}

Json CountOtsuSave::ToJson() const
{
    Json json = CountOptionsSave{category}.ToJson();
    json.Set("category", category.name);
    return json;
}

CountOtsuSave CountOtsuSave::FromJson(const Json& json)
{
    CountCategory category = CountOptionsSave::FromJson(json).category;
    category.name = json["category"].ToString();
    return {category};
}

Json CountColorCubeSave::ToJson() const
{
    Json json = CountOtsuSave{category}.ToJson();
    json.Set("bits", bits);
    json.Set("vec", Json::Array(category.param.samples, WriteSample));
    return json;
}

CountColorCubeSave CountColorCubeSave::FromJson(const Json& json)
{
    CountCategory category = CountOtsuSave::FromJson(json).category;
    // The samples are under "vec" here, but under "v" within "param" in the categories of an
    // automatic count.
    category.param.samples = ReadArray(json["vec"], ReadSample);
    return {json["bits"].ToInt(), category};
}

Json CountHistogramSave::ToJson() const
{
    const CountColorBox& box = category.param.box;
    Json json = CountOtsuSave{category}.ToJson();
    json.Set("bits", bits);
    // The bounds are stored as blue, green, red, the reverse of the order in CountColorBox. Reader
    // and writer have to agree on this.
    json.Set("low", Json::Array(std::array{box.bmin, box.gmin, box.rmin}));
    json.Set("high", Json::Array(std::array{box.bmax, box.gmax, box.rmax}));
    return json;
}

CountHistogramSave CountHistogramSave::FromJson(const Json& json)
{
    // Bounds are cut to 16 bits, so a stored 65537 would be read as 1.
    const auto readBound = [](const Json& bound) { return uint16_t(bound.ToInt64()); };
    const std::vector<uint16_t> low = ReadArray(json["low"], readBound), high = ReadArray(json["high"], readBound);
    // The three channels are accessed by index below, so shorter arrays must be refused first.
    // Further elements are ignored.
    if (low.size() < 3 || high.size() < 3) throw Failure("ids_errordata");
    CountCategory category = CountOtsuSave::FromJson(json).category;
    // With a low array of 10, 20, 30, rmin becomes 30, gmin 20 and bmin 10.
    category.param.box = {low[2], high[2], low[1], high[1], low[0], high[0]};
    return {json["bits"].ToInt(), category};
}

Json CountAutoSave::ToJson() const
{
    return Json::Object({{"bits", bits}, {"vec", Json::Array(categories, WriteCategory)}});
}

CountAutoSave CountAutoSave::FromJson(const Json& json)
{
    // Here "vec" holds whole categories, each with its own method, and one that is invalid makes
    // the record fail.
    return {json["bits"].ToInt(), ReadArray(json["vec"], ReadCategory)};
}

PresetStorage CountPresetKind::Storage(Profile& profile) const
{
    const QString group = QLatin1String(section), key = QLatin1String(name);
    // Both functions keep a pointer to this kind and a reference to the profile, so the two must
    // outlive the storage. The group and the key are copied.
    return {[=, this, &profile] { return ParseOrEmpty(*this, profile.GetProfileBinary(group, key)); },
            [=, this, &profile](const QList<Preset>& all) { profile.WriteProfileBinary(group, key, serialize(all)); }};
}

QByteArray CountPresetKind::ToFile(const QList<Preset>& presets) const
{
    return Signature(*this) + serialize(presets);
}

QList<Preset> CountPresetKind::FromFile(const QByteArray& file) const
{
    const QByteArray signature = Signature(*this);
    // The signature isn't part of the digested blob, so it is cut off before parsing. A file with
    // another signature gives an empty list rather than an error.
    return file.startsWith(signature) ? ParseOrEmpty(*this, file.mid(signature.size())) : QList<Preset>();
}

const CountPresetKind kAutoPresets{".capst", "CountAutoDlg", "preset1", SerializePresets, ParsePresets<CountAutoSave>};
const CountPresetKind kColorCubePresets{".ccpst", "CountColorCubeDlg", "preset1", SerializePresets,
                                        ParsePresets<CountColorCubeSave>};
// This kind has the extension of the colour cube presets, so the signature of a file doesn't tell
// the two apart. In the profile their sections do.
const CountPresetKind kOtsuPresets{".ccpst", "CountOtsuDlg", "preset1", SerializePresets, ParsePresets<CountOtsuSave>};
// The RGB and HSV kinds share the extension and the record, and nothing in a file says which of
// them it was saved from.
const CountPresetKind kRgbPresets{".chpst", "CountHistogramRGBDlg", "preset1", SerializePresets,
                                  ParsePresets<CountHistogramSave>};
const CountPresetKind kHsvPresets{".chpst", "CountHistogramHSVDlg", "preset1", SerializePresets,
                                  ParsePresets<CountHistogramSave>};
const CountPresetKind kOptionPresets{".copst", "CountOption", "preset", SerializePresets,
                                     ParsePresets<CountOptionsSave>};
