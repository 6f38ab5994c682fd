#include "measure/custom/measuretablebundle.h"

#include "base/files.h"
#include "measure/custom/definitionfiles.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

const QByteArray kTag = QByteArray::fromHex("80a590162db6cc439a646f2b5330f766");

// The lists in it are the bytes of their files, number by number.
constexpr struct {
    QLatin1String key;
    StoredLayout::Numbers StoredLayout::*numbers;
} kLayoutKeys[] = {
    {"order"_L1, &StoredLayout::order},
    {"visible"_L1, &StoredLayout::visible},
    {"width"_L1, &StoredLayout::width},
};

template <class Numbers> QJsonArray ToArray(const Numbers& numbers)
{
    QJsonArray array;
    for (auto number : numbers)
        array.append(qint64(number));
    return array;
}

template <class Record> QJsonArray ListToArray(const std::vector<Record>& list)
{
    const QByteArray bytes = WriteDefinitions(list);
    return ToArray(std::span(reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())));
}

std::vector<uint32_t> ToNumbers(const QJsonObject& bundle, QLatin1String key, double largest)
{
    if (!bundle.value(key).isArray()) throw Failure("ids_errordata");
    std::vector<uint32_t> numbers;
    for (const QJsonValue& value : bundle.value(key).toArray()) {
        const double number = value.toDouble(-1);
        if (!(number >= 0 && number <= largest)) throw Failure("ids_errordata");
        numbers.push_back(uint32_t(number));
    }
    return numbers;
}

template <class Record> void ReadList(std::vector<Record>& list, const QJsonObject& bundle, QLatin1String key)
{
    QByteArray bytes;
    for (uint32_t number : ToNumbers(bundle, key, UINT8_MAX))
        bytes.append(char(number));
    list = bytes.isEmpty() ? std::vector<Record>() : ReadDefinitions<Record>(bytes);
}

StoredLayout ReadLayoutOf(const QJsonObject& bundle)
{
    StoredLayout layout;
    for (const auto& [key, numbers] : kLayoutKeys) {
        const std::vector<uint32_t> all = ToNumbers(bundle, key, UINT32_MAX);
        if (all.size() != kMaxListColumns) throw Failure("ids_errordata");
        std::ranges::copy(all, (layout.*numbers).begin());
    }
    return layout;
}

DefinitionSet ReadBundle(DefinitionSet set, const QByteArray& file)
{
    if (!file.startsWith(kTag)) throw Failure("ids_errordata");
    const QJsonObject bundle = QJsonDocument::fromJson(file.mid(kTag.size())).object();
    ReadList(set.objectTypes, bundle, "meatype"_L1);
    ReadList(set.columns, bundle, "coltype"_L1);
    ReadList(set.rows, bundle, "rowtype"_L1);
    ReadList(set.calculations, bundle, "luaobj"_L1);
    ReadList(set.presets, bundle, "colpreset"_L1);
    const StoredLayout layout = ReadLayoutOf(bundle);

    set.statistics.fill(false);
    for (const CustomRowType& row : set.rows)
        if (const auto statistic = FindStatistic(row.guid)) set.statistics[size_t(*statistic)] = true;
    set.Tidy();
    set.layout = ReadLayout(layout, set.columns).value_or(set.layout);
    return set;
}

} // namespace

void ExportMeasureTable(const DefinitionSet& set, const QString& path)
{
    const StoredLayout layout = WriteLayout(set.layout, set.columns);
    QJsonObject bundle{
        {"meatype"_L1, ListToArray(set.objectTypes)}, {"coltype"_L1, ListToArray(set.columns)},
        {"rowtype"_L1, ListToArray(set.ListRows())},  {"luaobj"_L1, ListToArray(set.calculations)},
        {"colpreset"_L1, ListToArray(set.presets)},
    };
    for (const auto& [key, numbers] : kLayoutKeys)
        bundle.insert(key, ToArray(layout.*numbers));
    ReplaceFile(path, kTag + QJsonDocument(bundle).toJson(QJsonDocument::Compact));
}

DefinitionSet ImportMeasureTable(const DefinitionSet& current, const QString& path)
{
    constexpr int64_t kLargest = 1 << 26;
    return ForFile(path, [&] { return ReadBundle(current, ReadWholeFile(path, kLargest)); });
}
