/*
 * Turns the nosepiece setup into tagged JSON and back. A resolution travels as the hex text of its
 * eight memory bytes, so it returns bit for bit, without rounding to decimals. Both directions
 * share the tag and the keys, so a change to one needs the same change in the other. Reading ends
 * with SetCount, which names the nameless.
 */
#include "measure/units/objectives.h"

#include "base/failure.h"
#include "base/json.h"

#include <bit>

namespace {

// {5D9E8E87-903F-41D4-B8B8-4FD6C20758C1}
const QByteArray kTag = QByteArray::fromHex("878e9e5d3f90d441b8b84fd6c20758c1");

// The bytes of the number, as they lie in memory.
QString HexOf(double number)
{
    return QString::fromLatin1(QByteArray(reinterpret_cast<const char*>(&number), sizeof number).toHex());
}

// Text that isn't 16 characters long, infinity and NaN give 0, which stands for not calibrated.
// Since fromHex skips what isn't a hex digit, 16 characters can still yield too few bytes; that
// throws instead.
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

QString DefaultObjectiveName(int index)
{
    return u'#' + QString::number(index + 1);
}

void NosepieceConfig::SetCount(int count)
{
    objectives.resize(size_t(count));
    for (int i = 0; i < count; ++i)
        if (QString& name = objectives[size_t(i)].name; name.isEmpty()) name = DefaultObjectiveName(i);
}

NosepieceConfig ParseNosepieceFile(const QByteArray& file)
{
    const Json root = ReadTaggedJson(kTag, file), electric = root["electric"];
    // Only an explicit false makes "electric" false; a missing key counts as true, unlike the
    // default of a new config.
    NosepieceConfig config{.port = root["com"].ToString(),
                           .vendor = root["vendor"].ToString(),
                           .electric = !electric.IsBool() || electric.ToBool()};
    for (const Json& entry : root["vec"].Items())
        config.objectives.push_back(
            {entry["name"].ToString(), FromHex(entry["xy"].ToString()), entry["unit"].ToString()});
    config.SetCount(int(config.objectives.size())); // names those without a name
    return config;
}

QByteArray WriteNosepieceFile(const NosepieceConfig& config)
{
    const Json objectives = Json::Array(config.objectives, [](const auto& entry) {
        return Json::Object({{"xy", HexOf(entry.resolution)}, {"name", entry.name}, {"unit", entry.unit}});
    });
    const Json root = Json::Object(
        {{"com", config.port}, {"vendor", config.vendor}, {"electric", config.electric}, {"vec", objectives}});
    return WriteTaggedJson(kTag, root);
}
