/*
 * Writes the user's definitions and list layout into one tagged JSON file and reads them back.
 * Each definition list goes through its binary form and is stored as an array of byte values,
 * while the layout's arrays hold plain numbers. Import works on a copy of the current set and
 * returns it only when every part has been read, so a failure leaves the caller's set as it was.
 */
#include "measure/custom/measuretablebundle.h"

#include "base/files.h"
#include "base/json.h"
#include "measure/custom/definitionfiles.h"

namespace {

const QByteArray kTag = QByteArray::fromHex("80a590162db6cc439a646f2b5330f766");

// The lists in it are the bytes of their files, number by number.
constexpr struct {
    const char* key;
    StoredLayout::Numbers StoredLayout::*numbers;
} kLayoutKeys[] = {
    {"order", &StoredLayout::order},
    {"visible", &StoredLayout::visible},
    {"width", &StoredLayout::width},
};

template <class Record> Json ListToArray(const std::vector<Record>& list)
{
    const QByteArray bytes = WriteDefinitions(list);
    return Json::Array(std::span(reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())));
}

std::vector<uint32_t> ToNumbers(const Json& bundle, const char* key, double maximum)
{
    std::vector<uint32_t> numbers;
    for (const Json& value : bundle[key].Items()) {
        const double number = value.ToDouble();
        // Written as a negation so that NaN fails as well. With a maximum of 255, 256 throws; a
        // fraction such as 2.7 passes and becomes 2.
        if (!(number >= 0 && number <= maximum)) throw Failure("ids_errordata");
        numbers.push_back(uint32_t(number));
    }
    return numbers;
}

template <class Record> void ReadList(std::vector<Record>& list, const Json& bundle, const char* key)
{
    QByteArray bytes;
    for (uint32_t number : ToNumbers(bundle, key, UINT8_MAX))
        bytes.append(char(number));
    // No bytes mean an empty list, without asking ReadDefinitions.
    list = bytes.isEmpty() ? std::vector<Record>() : ReadDefinitions<Record>(bytes);
}

StoredLayout ReadLayoutOf(const Json& bundle)
{
    StoredLayout layout;
    for (const auto& [key, numbers] : kLayoutKeys) {
        const std::vector<uint32_t> all = ToNumbers(bundle, key, UINT32_MAX);
        // The target has a fixed size, so the count must match exactly before the copy.
        if (all.size() != kMaxListColumns) throw Failure("ids_errordata");
        std::ranges::copy(all, (layout.*numbers).begin());
    }
    layout.CompleteOrder();
    return layout;
}

DefinitionSet ReadBundle(DefinitionSet set, const QByteArray& file)
{
    const Json bundle = ReadTaggedJson(kTag, file);
    ReadList(set.objectTypes, bundle, "meatype");
    ReadList(set.columns, bundle, "coltype");
    ReadList(set.rows, bundle, "rowtype");
    ReadList(set.calculations, bundle, "luaobj");
    ReadList(set.presets, bundle, "colpreset");
    const StoredLayout layout = ReadLayoutOf(bundle);

    // The flags have no entry of their own in the bundle: a statistic is switched on if a row with
    // its guid was read.
    set.statistics.fill(false);
    for (const CustomRowType& row : set.rows)
        if (const auto statistic = FindStatistic(row.guid)) set.statistics[size_t(*statistic)] = true;
    set.Normalize();
    // Needs the imported columns. If the stored layout can't be applied to them, the current one
    // stays.
    set.layout = ApplyMeasureListLayout(layout, set.columns).value_or(set.layout);
    return set;
}

} // namespace

void ExportMeasureTable(const DefinitionSet& set, const QString& path)
{
    const StoredLayout layout = ToStoredLayout(set.layout, set.columns);
    Json bundle = Json::Object({
        {"meatype", ListToArray(set.objectTypes)},
        {"coltype", ListToArray(set.columns)},
        {"rowtype", ListToArray(set.AllRowTypes())},
        {"luaobj", ListToArray(set.calculations)},
        {"colpreset", ListToArray(set.presets)},
    });
    for (const auto& [key, numbers] : kLayoutKeys)
        bundle.Set(key, Json::Array(layout.*numbers));
    ReplaceFile(path, WriteTaggedJson(kTag, bundle, Json::Layout::Compact));
}

DefinitionSet ImportMeasureTable(const DefinitionSet& current, const QString& path)
{
    constexpr int64_t kMaxFileSize = 1 << 26;
    return ForFile(path, [&] { return ReadBundle(current, ReadWholeFile(path, kMaxFileSize)); });
}
