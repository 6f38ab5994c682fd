/*
 * Turns lists of definition records into tagged JSON and back. A Fields function names the JSON
 * keys of a record once for both directions: Writer and Reader pass themselves to it as the
 * archive. WriteDefinitions enters through Writer::From and ReadDefinitions through Reader::To;
 * both descend through nested lists and records by overload, down to texts, numbers and names.
 * While reading, the order of the calls in Fields matters, because some fields decide how later
 * ones are taken. A Failure outside TryEach leaves ReadDefinitions without a result, so no
 * half-read list gets out.
 */
#include "measure/custom/definitionfiles.h"

#include "base/failure.h"
#include "base/json.h"

namespace {

// A file is the tag of its kind and JSON behind it.
struct Format {
    const char* extension;
    QByteArray tag;
};

// The primary template has no value, so a record type without a line of its own here doesn't
// compile. A tag has to stay as it is: ReadDefinitions looks for the same bytes that
// WriteDefinitions has put in front.
template <class Record> const Format kFormat;
template <> const Format kFormat<LabelDisplayList>{".jdw", QByteArray::fromHex("6f303c67473a814284523ee15c813235")};
template <> const Format kFormat<CustomObjectType>{".joj", QByteArray::fromHex("05eb09c392807c47a2d5e7d19479a288")};
template <> const Format kFormat<CustomColumnType>{".jco", QByteArray::fromHex("dd402b07325c7e4e9bcb3a789dab8bb8")};
template <> const Format kFormat<CustomRowType>{".jro", QByteArray::fromHex("0031cbd111389d4e88b7aecfc849a9f0")};
template <> const Format kFormat<LuaCodeObject>{".jlu", QByteArray::fromHex("716f4297af4d2440a89fce8bfdaecd08")};
template <> const Format kFormat<ColumnPreset>{".jct", QByteArray::fromHex("f9c9e360e3311846bf438d6562f2f2d6")};

// ---- The fields of each record, for reading and for writing

template <class Archive> void Fields(Archive& json, CustomLabelEntry& entry)
{
    json("guid", entry.key);
    json("enable", entry.enable);
}

template <class Archive> void Fields(Archive& json, LabelDisplayList& list)
{
    json("type", list.type);
    json("label", list.label);
}

template <class Archive> void Fields(Archive& json, CustomObjectType& type)
{
    json("guid", type.guid);
    json("name", type.name);
    json("vec", type.members);
    // These two are optional when reading. If the label can't be read, showsublabel isn't tried
    // either, and the type keeps an empty label and showSubLabel = true.
    json.TryEach([&] { json("label", type.label); }, [&] { json("showsublabel", type.showSubLabel); });
}

template <class Archive, class Named>
requires std::same_as<Named, CustomColumnType> || std::same_as<Named, CustomRowType>
void Fields(Archive& json, Named& record)
{
    json("guid", record.guid);
    json("name", record.name);
}

// A GUID that stands in every record but counts only in some.
template <class Archive> void Reference(Archive& json, const char* key, bool counts, QByteArray& guid)
{
    QByteArray none = "null";
    // Writing sets the key in any case, with the text "null" where the GUID doesn't count. Reading
    // skips such a key, so that this text never gets into the record.
    if (counts || !Archive::kReads) json(key, counts ? guid : none);
}

template <class Archive> void Fields(Archive& json, LuaCodeObject& calculation)
{
    json("guid", calculation.guid);
    json("mtype", calculation.column.number);
    json("e", calculation.kind);
    json("draw", calculation.target);
    // The target and the column number have to be read before these three, which depend on them.
    // For a calculation of a custom row, target is None: rguid holds targetGuid, and mguid is
    // "null". For built-in column 3, cguid is "null" and column.guid stays empty.
    Reference(json, "mguid", calculation.target == MeasureMode::CustomObject, calculation.targetGuid);
    Reference(json, "rguid", calculation.target == MeasureMode::None, calculation.targetGuid);
    Reference(json, "cguid", calculation.column.number == 0, calculation.column.guid);
    json("code", calculation.code);
}

// A custom column is written with the number 128 and its GUID, a built-in one with its own number.
// The lines after the json calls matter for reading: mtype 5 drops whatever GUID stands beside it
// and gives column 5, while 128 with a GUID gives number 0 and that GUID, the form in which custom
// columns are compared elsewhere.
template <class Archive> void Fields(Archive& json, ListColumnSetting& setting)
{
    constexpr int kOwn = 128;
    auto& [column, width, visible] = setting;
    int number = column.guid.isEmpty() ? column.number : kOwn, shown = visible;
    json("mtype", number);
    json("width", width);
    json("guid", column.guid);
    json("visible", shown);
    if (number < kOwn) column.guid.clear();
    column.number = column.guid.isEmpty() ? number : 0;
    visible = shown != 0;
}

template <class Archive> void Fields(Archive& json, ColumnPreset& preset)
{
    json("name", preset.name);
    json("vec", preset.columns);
}

// ---- Values

constexpr const char* kKindNames[] = {"real", "length", "angle", "area", "percent", "bool", "string"};
constexpr const char* kNoMode = "NONE"; // stands for modes without a name, too

class Writer {
public:
    static constexpr bool kReads = false;
    template <class Value> void operator()(const char* key, const Value& value) { m_object.Set(key, From(value)); }
    // The comma fold runs the fields from left to right, with no catch: a failure while writing
    // reaches the caller.
    void TryEach(auto... fields) { (fields(), ...); }

    template <class Item> static Json From(const std::vector<Item>& items)
    {
        return Json::Array(items, [](const Item& item) { return From(item); });
    }

private:
    static Json From(const QString& text) { return text; }
    static Json From(const QByteArray& text) { return QString::fromUtf8(text); }
    static Json From(bool value) { return value; }
    static Json From(int value) { return value; }
    static Json From(CustomValueKind kind) { return kKindNames[size_t(kind)]; }
    static Json From(MeasureMode mode)
    {
        const char* name = KindOf(mode).jsonName;
        return *name ? name : kNoMode;
    }
    // Takes a copy, because Fields wants a reference that it may change, and the one for
    // ListColumnSetting does assign to its record.
    template <class Record> static Json From(Record record)
    {
        Writer json;
        Fields(json, record);
        return json.m_object;
    }

    Json m_object = Json::Object();
};

class Reader {
public:
    static constexpr bool kReads = true;
    explicit Reader(const Json& object) : m_object(object) {}
    template <class Value> void operator()(const char* key, Value& value) { To(value, m_object[key]); }
    // Fields that older files lack. After the first that can't be read, the others keep their values as well.
    void TryEach(auto... fields)
    {
        try {
            (fields(), ...);
        } catch (const Failure&) { // as good as missing
        }
    }

    template <class Item> static void To(std::vector<Item>& items, const Json& value)
    {
        // Filled aside and moved at the end: if an item throws, the caller's list is unchanged.
        // TryEach relies on this to keep the old value of a field.
        std::vector<Item> all;
        for (const Json& each : value.Items())
            To(all.emplace_back(), each);
        items = std::move(all);
    }

private:
    static void To(QString& text, const Json& value) { text = value.ToString(); }
    static void To(QByteArray& text, const Json& value) { text = value.ToString().toUtf8(); }
    static void To(bool& yes, const Json& value) { yes = value.ToBool(); }
    static void To(int& number, const Json& value) { number = value.ToInt(); }
    // A name that is missing is an error; one of another type is only unknown.
    static auto Equals(const Json& value)
    {
        if (value.IsNull()) throw Failure("ids_errordata");
        const QString name = value.IsString() ? value.ToString() : QString();
        return [name](const char* each) { return name == QLatin1String(each); };
    }
    static void To(CustomValueKind& kind, const Json& value)
    {
        const auto name = std::ranges::find_if(kKindNames, Equals(value));
        // The position in kKindNames is the value of the enum, here as in Writer, so both have to
        // keep the same order. An unknown name becomes Real.
        kind = name == std::end(kKindNames) ? CustomValueKind::Real : CustomValueKind(name - kKindNames);
    }
    static void To(MeasureMode& mode, const Json& value)
    {
        const auto kind = std::ranges::find_if(MobjKinds(), Equals(value), &MobjKind::jsonName);
        // Modes without a name have an empty jsonName, which an empty or non-text value would
        // match; that counts as None too. "NONE" ends up here as long as no kind bears that name.
        mode = kind == MobjKinds().end() || !*kind->jsonName ? MeasureMode::None : kind->mode;
    }
    template <class Record> static void To(Record& record, const Json& value)
    {
        Reader json(value);
        Fields(json, record);
    }

    Json m_object;
};

// Normalize creates a list for a look even when no calculation belongs to it, so a vector that
// isn't empty may still have nothing to save. Being no template, this overload wins over the
// general one below.
bool HoldsNothing(const std::vector<LabelDisplayList>& lists)
{
    return std::ranges::all_of(lists, [](const LabelDisplayList& list) { return list.label.empty(); });
}

template <class Record> bool HoldsNothing(const std::vector<Record>& list)
{
    return list.empty();
}

} // namespace

template <class Record> const char* DefinitionExtension()
{
    return kFormat<Record>.extension;
}

template <class Record> QByteArray WriteDefinitions(const std::vector<Record>& list)
{
    return HoldsNothing(list) ? QByteArray() : WriteTaggedJson(kFormat<Record>.tag, Writer::From(list));
}

template <class Record> std::vector<Record> ReadDefinitions(const QByteArray& file)
{
    const QByteArray& tag = kFormat<Record>.tag;
    std::vector<Record> list;
    // The tag alone stands for an empty list. There is no JSON behind it to parse, so the reader
    // is skipped.
    if (file != tag) Reader::To(list, ReadTaggedJson(tag, file));
    return list;
}

// The templates are defined in this file, so other files can link only to what is instantiated
// here. A new kind of record needs a line below as well as its format and Fields.
#define DEFINITIONS(Record)                                                                                            \
    template const char* DefinitionExtension<Record>();                                                                \
    template QByteArray WriteDefinitions(const std::vector<Record>&);                                                  \
    template std::vector<Record> ReadDefinitions(const QByteArray&)

DEFINITIONS(LabelDisplayList);
DEFINITIONS(CustomObjectType);
DEFINITIONS(CustomColumnType);
DEFINITIONS(CustomRowType);
DEFINITIONS(LuaCodeObject);
DEFINITIONS(ColumnPreset);
