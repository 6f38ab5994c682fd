#include "measure/units/objectives.h"

#include "base/failure.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <bit>

using namespace Qt::StringLiterals;

namespace {

// {5D9E8E87-903F-41D4-B8B8-4FD6C20758C1}
constexpr char kTag[] = "\x87\x8E\x9E\x5D\x3F\x90\xD4\x41\xB8\xB8\x4F\xD6\xC2\x07\x58\xC1";
constexpr qsizetype kTagSize = 16;

constexpr struct {
    const char* key;
    const char* name;
    const char* company; // whose edition offers nothing else
} kVendors[] = {
    {"generic", "Generic", nullptr},
    {"kirvel", "KIRVEL", "KIRVEL"},
    {"sunny2", "SunnyOptical", nullptr},
    {"yongxin", "Yongxin", nullptr},
};

QString TextIn(const QJsonObject& object, QLatin1String key)
{
    const QJsonValue value = object[key];
    if (!value.isString()) throw Failure("ids_errordata");
    return value.toString();
}

// The bytes of the number, as they lie in memory.
QString HexOf(double number)
{
    return QString::fromLatin1(QByteArray(reinterpret_cast<const char*>(&number), sizeof number).toHex());
}

double FromHex(const QString& text)
{
    constexpr qsizetype kDigits = 2 * sizeof(double);
    if (text.size() != kDigits) return 0;
    const QByteArray bytes = QByteArray::fromHex(text.toLatin1());
    double number = 0;
    if (bytes.size() != sizeof number) throw Failure("ids_errordata");
    std::memcpy(&number, bytes.constData(), sizeof number);
    return std::isfinite(number) ? number : 0;
}

} // namespace

QString StandardObjectiveName(int index)
{
    return u'#' + QString::number(index + 1);
}

void NosepieceConfig::SetCount(int count)
{
    objectives.resize(size_t(count));
    for (int i = 0; i < count; ++i)
        if (QString& name = objectives[size_t(i)].name; name.isEmpty()) name = StandardObjectiveName(i);
}

NosepieceConfig ParseNosepieceFile(const QByteArray& file)
{
    const QJsonDocument json = QJsonDocument::fromJson(file.mid(kTagSize));
    const QJsonObject root = json.object();
    if (!file.startsWith(QByteArray::fromRawData(kTag, kTagSize)) || !root["vec"_L1].isArray())
        throw Failure("ids_errordata");
    NosepieceConfig config{.port = TextIn(root, "com"_L1),
                           .vendor = TextIn(root, "vendor"_L1),
                           .electric = root["electric"_L1].toBool(true)};
    for (const QJsonValue& value : root["vec"_L1].toArray()) {
        const QJsonObject entry = value.toObject();
        config.objectives.push_back(
            {TextIn(entry, "name"_L1), FromHex(TextIn(entry, "xy"_L1)), TextIn(entry, "unit"_L1)});
    }
    config.SetCount(int(config.objectives.size())); // names those without a name
    return config;
}

QByteArray WriteNosepieceFile(const NosepieceConfig& config)
{
    QJsonArray objectives;
    for (const MagnificationEntry& entry : config.objectives)
        objectives += QJsonObject{{u"xy"_s, HexOf(entry.resolution)}, {u"name"_s, entry.name}, {u"unit"_s, entry.unit}};
    const QJsonObject root{{u"com"_s, config.port},
                           {u"vendor"_s, config.vendor},
                           {u"electric"_s, config.electric},
                           {u"vec"_s, objectives}};
    return QByteArray(kTag, kTagSize) + QJsonDocument(root).toJson();
}

std::vector<NosepieceVendor> NosepieceVendors(const QString& company)
{
    std::vector<NosepieceVendor> vendors;
    for (const auto& row : kVendors) {
        const NosepieceVendor vendor{QLatin1String(row.key), QLatin1String(row.name)};
        if (row.company && company == QLatin1String(row.company)) return {vendor};
        vendors.push_back(vendor);
    }
    return vendors;
}
