#include "files/formats/capturedata.h"

#include "files/formats/latlong.h"

#include <QDateTime>

namespace {
using Member = std::variant<QString CaptureInfo::*, int32_t CaptureInfo::*, float CaptureInfo::*>;

// What is known about a capture, by its field in the store, and how FITS files explain it.
constexpr struct {
    const char* field;
    Member member;
    const char* comment;
    bool isNumber = false; // though the capture has it as a text
} kCaptured[] = {
    {"datetimeorg", &CaptureInfo::originalTime, "date of the observation"},
    {"datetimedig", &CaptureInfo::digitisedTime, "date of file creation"},
    {"gain", &CaptureInfo::gain, "Analog Gain"},
    {"xpixsz", &CaptureInfo::pixelWidth, "Pixel Width in microns"},
    {"ypixsz", &CaptureInfo::pixelHeight, "Pixel Height in microns"},
    {"xbinning", &CaptureInfo::binning, "Binning level along the X-axis"},
    {"ybinning", &CaptureInfo::binning, "Binning level along the Y-axis"},
    {"model", &CaptureInfo::model, "Camera Model"},
    {"object", &CaptureInfo::object, "name of observed object"},
    {"ccdtemp", &CaptureInfo::sensorTemperature, "actual measured sensor temperature in degrees C", true},
    {"settemp", &CaptureInfo::targetTemperature, "sensor temperature setpoint in degrees C", true},
    {"imagetype", &CaptureInfo::imageType, "type of image"},
    {"sn", &CaptureInfo::serialNumber, ""},
};

constexpr struct {
    const char* field;
    QString CaptureInfo::*member;
} kUserTexts[] = {
    {"copyright", &CaptureInfo::copyright},
    {"observer", &CaptureInfo::observer},
    {"comment", &CaptureInfo::comment},
    {"description", &CaptureInfo::description},
};

constexpr struct {
    const char* field;
    const char* comment;
} kSoftware[] = {
    {"creator", "the name of the software task that created the file"},
    {"program", "the name of the software task that created the file"},
    {"swcreate", "string indicating the software used to create the file"},
};

constexpr const char* kExposureFields[] = {"exptime", "exposure"};
constexpr const char* kSequence = "SEQUENCE"; // the number of a frame, only beside its time stamp

constexpr const char* kTimeSystem = "TIMESYS"; // of all times in a header

struct FitsTime {
    QString text, scale = QStringLiteral("UTC");
};

// Headers have our times in UTC. What another program wrote there stays as it is.
FitsTime TimeForFits(const QString& time)
{
    if (!time.contains(u'T')) return {time};
    if (time.endsWith(u'Z')) return {time.chopped(1)};
    if (const qsizetype blank = time.lastIndexOf(u' '); blank > 0) return {time.left(blank), time.mid(blank + 1)};
    const QDateTime moment = QDateTime::fromString(time, Qt::ISODateWithMs);
    if (!moment.isValid()) return {time};
    return {moment.toUTC().toString(QStringLiteral("yyyy-MM-ddTHH:mm:ss.zzz"))};
}

// What CaptureInfo has behind a time in this scale.
QString MarkOfScale(const QString& scale)
{
    static const QStringList utc{QString(), QStringLiteral("UTC"), QStringLiteral("UT"), QStringLiteral("GMT")};
    const QString name = scale.section(u' ', 0, 0).toUpper();
    return utc.contains(name) ? QStringLiteral("Z") : u' ' + name;
}

std::optional<FitsValue> NumberOf(const QString& text)
{
    const auto number = ParseReal(text);
    return number ? std::optional<FitsValue>(*number) : std::nullopt;
}

// Nothing for what isn't known.
std::optional<FitsValue> ValueOf(const CaptureInfo& capture, const Member& member, bool isNumber)
{
    return std::visit(
        [&](auto pointer) -> std::optional<FitsValue> {
            const auto value = capture.*pointer;
            using Value = std::remove_cv_t<decltype(value)>;
            if (value == Value()) return std::nullopt;
            if constexpr (std::is_same_v<Value, QString>) {
                if (isNumber) return NumberOf(value);
                return value;
            } else if constexpr (std::is_same_v<Value, float>)
                return NumberOf(QString::number(value)); // 2.9 and not 2.90000009536743
            else
                return int64_t(value);
        },
        member);
}

void Assign(QString& member, const QString& text)
{
    member = text;
}

void Assign(float& member, const QString& text)
{
    member = text.toFloat();
}

void Assign(int32_t& member, const QString& text)
{
    member = int32_t(std::clamp(ParseReal(text).value_or(0), 0.0, double(INT32_MAX)));
}

double ExposureSeconds(const CaptureInfo& capture)
{
    const bool isKnown = capture.exposureNumerator > 0 && capture.exposureDenominator > 0;
    return isKnown ? double(capture.exposureNumerator) / capture.exposureDenominator : 0;
}

void SetExposure(CaptureInfo& capture, double seconds)
{
    for (const int denominator : {1'000'000, 1000, 1}) {
        const double numerator = std::round(seconds * denominator);
        if (!(numerator >= 1 && numerator <= INT32_MAX)) continue;
        capture.exposureNumerator = int32_t(numerator);
        capture.exposureDenominator = denominator;
        return;
    }
}

std::optional<FitsValue> UserValue(MetadataKind kind, const QString& value)
{
    switch (kind) {
    case MetadataKind::Text:
        return value;
    case MetadataKind::Real:
        return NumberOf(value);
    default:
        double degrees = 0;
        if (!ParseLatLong(value, &degrees, kind == MetadataKind::Latitude)) return std::nullopt;
        return degrees;
    }
}

std::optional<FitsValue> UserValue(const TFitsKeyword& keyword)
{
    if (keyword.type == TFitsKeyword::Str) return keyword.value;
    if (keyword.type == TFitsKeyword::Real) return NumberOf(keyword.value);
    bool isNumber = false;
    const int64_t number = keyword.value.toLongLong(&isNumber);
    return isNumber ? std::optional<FitsValue>(number) : std::nullopt;
}

const char* KeywordOf(const char* field)
{
    return std::ranges::find(BuiltinMetadataFields(), std::string_view(field), &MetadataFieldInfo::key)->fitsKeyword;
}
} // namespace

QByteArray FitsText(const QString& text)
{
    static constexpr const char* kGreek[] = {"alpha",   "beta", "gamma", "delta",  "epsilon", "zeta", "eta",
                                             "theta",   "iota", "kappa", "lambda", "mu",      "nu",   "xi",
                                             "omicron", "pi",   "rho",   "sigma",  "sigma",   "tau",  "upsilon",
                                             "phi",     "chi",  "psi",   "omega"};
    QByteArray ascii;
    for (const QChar character : text.normalized(QString::NormalizationForm_KD)) {
        const char16_t code = character.unicode(), lower = character.toLower().unicode();
        if (code >= ' ' && code <= '~') {
            ascii += char(code);
        } else if (lower >= u'α' && lower <= u'ω') {
            const QByteArray name = kGreek[lower - u'α'];
            ascii += code == lower ? name : name.first(1).toUpper() + name.sliced(1);
        } else if (!character.isMark()) {
            ascii += character.isSpace() ? ' ' : '?';
        }
    }
    return ascii;
}

void FillCaptureInfo(CaptureInfo& capture, const CMetadataStore& metadata)
{
    const auto field = [&](const char* key) -> const TMetadataField& {
        return metadata.FindMetadataField(QLatin1String(key));
    };
    const auto position = [&](const char* key, bool latitude) -> std::optional<double> {
        double degrees = 0;
        if (!field(key).enabled || !ParseLatLong(field(key).value, &degrees, latitude)) return std::nullopt;
        return degrees;
    };
    for (const auto& row : kCaptured)
        if (!field(row.field).enabled)
            std::visit([&](auto member) { capture.*member = std::decay_t<decltype(capture.*member)>(); }, row.member);
    if (!field("xpixsz").enabled || !field("ypixsz").enabled) capture.pixelWidth = capture.pixelHeight = 0;
    if (!field("exptime").enabled) capture.exposureNumerator = capture.exposureDenominator = 0;
    for (const auto& row : kUserTexts)
        if (field(row.field).enabled) capture.*row.member = field(row.field).value;
    capture.writeImageId = !metadata.astronomy && field("imageid").enabled;

    const auto latitude = position("latitude", true), longitude = position("longitude", false);
    if (!latitude || !longitude) return;
    capture.latitude = int32_t(*latitude * 1'000'000);
    capture.longitude = int32_t(*longitude * 1'000'000);
}

std::vector<FitsKeyword> FitsKeywordsOf(const CaptureInfo& capture, const CMetadataStore& metadata)
{
    CaptureInfo described = capture;
    const FitsTime observed = TimeForFits(capture.originalTime);
    described.originalTime = observed.text;
    if (!capture.digitisedTime.isEmpty()) // the file is made now
        described.digitisedTime = QDateTime::currentDateTimeUtc().toString(QStringLiteral("yyyy-MM-ddTHH:mm:ss"));
    std::vector<FitsKeyword> keywords;
    // What a file had stays there, also where new captures don't get it.
    const auto isWanted = [&](bool enabled, const QString& keyword) {
        return enabled || capture.header.contains(keyword.toUpper());
    };
    const auto add = [&](const char* key, const std::optional<FitsValue>& value, const char* comment) {
        const TMetadataField& field = metadata.FindMetadataField(QLatin1String(key));
        const QString keyword = QLatin1String(field.fitsKeyword);
        const bool isWritten = value && !keyword.isEmpty() && isWanted(field.enabled, keyword);
        if (isWritten) keywords.push_back({keyword, *value, comment});
        return isWritten;
    };
    if (const double seconds = ExposureSeconds(capture); seconds > 0)
        for (const char* field : kExposureFields)
            add(field, seconds, "Exposure time in seconds");
    for (const auto& row : kCaptured)
        add(row.field, ValueOf(described, row.member, row.isNumber), row.comment);
    const auto isTime = [](const FitsKeyword& keyword) { return keyword.name.startsWith(QLatin1String("DATE")); };
    if (std::ranges::any_of(keywords, isTime))
        keywords.push_back({QLatin1String(kTimeSystem), observed.scale, "time system of the dates"});
    if (capture.timestamp != 0 && add("timestamp", int64_t(capture.timestamp), "timestamp in microseconds"))
        keywords.push_back({QLatin1String(kSequence), int64_t(capture.frameNumber), "sequence number"});
    for (const auto& row : kSoftware)
        add(row.field, metadata.software, row.comment);

    const auto entered = [&](const QString& keyword, const QString& now) {
        return capture.header.isEmpty() ? now : capture.header.value(keyword.toUpper());
    };
    for (const TMetadataField& field : metadata.fields) {
        if (field.Is(MetadataFieldInfo::Automatic)) continue;
        const QString value = entered(QLatin1String(field.fitsKeyword), field.value);
        if (!value.isEmpty()) add(field.key, UserValue(field.kind, value), "");
    }
    for (TFitsKeyword keyword : metadata.keywords) {
        keyword.value = entered(keyword.keyword, keyword.value);
        const bool isWritten = isWanted(keyword.enabled, keyword.keyword) && !keyword.value.isEmpty();
        if (const auto value = UserValue(keyword); value && isWritten) keywords.push_back({keyword.keyword, *value});
    }
    return keywords;
}

// Older versions of this program wrote the local time, and no time system.
static bool HasLocalTimes(const QMap<QString, QString>& header)
{
    return !header.contains(QLatin1String(kTimeSystem)) && std::ranges::any_of(kSoftware, [&](const auto& row) {
        return header.value(QLatin1String(KeywordOf(row.field))).startsWith(QLatin1String("Orvalen"));
    });
}

CaptureInfo CaptureOfFits(const QMap<QString, QString>& header)
{
    const auto value = [&](const char* keyword) { return header.value(QLatin1String(keyword)); };
    CaptureInfo capture{.header = header};
    for (const auto& row : kCaptured) {
        const char* keyword = KeywordOf(row.field);
        if (!*keyword) continue;
        QString text = value(keyword);
        if (row.isNumber && !text.isEmpty()) text = QString::number(text.toDouble(), 'f', 1);
        std::visit([&](auto member) { Assign(capture.*member, text); }, row.member);
    }
    for (const char* field : kExposureFields)
        SetExposure(capture, value(KeywordOf(field)).toDouble());
    if (!HasLocalTimes(header))
        for (const auto& [time, scale] : {std::pair(&CaptureInfo::originalTime, value(kTimeSystem)),
                                          std::pair(&CaptureInfo::digitisedTime, QString())}) // always in UTC
            if (QString& text = capture.*time; text.contains(u'T') && !text.endsWith(u'Z')) text += MarkOfScale(scale);
    capture.timestamp = value(KeywordOf("timestamp")).toULongLong();
    if (capture.timestamp != 0) capture.frameNumber = value(kSequence).toUInt();
    return capture;
}

bool IsKeptInCapture(const QString& keyword, const QString& value, const CaptureInfo& capture)
{
    static const CMetadataStore allFields(Edition{.features = {.astronomy = true}});
    const auto namesSoftware = [&](const auto& row) { return keyword == QLatin1String(KeywordOf(row.field)); };
    if (std::ranges::any_of(kSoftware, namesSoftware)) return true;
    if (keyword == QLatin1String(KeywordOf("datetimedig"))) return true; // each file has its own
    if (keyword == QLatin1String(KeywordOf("datetimeorg")) && value == capture.originalTime) return true;
    const std::vector<FitsKeyword> written = FitsKeywordsOf(capture, allFields);
    const auto card = std::ranges::find(written, keyword, &FitsKeyword::name);
    if (card == written.end()) return false;
    if (const auto* text = std::get_if<QString>(&card->value)) return *text == value;
    if (const auto* integer = std::get_if<int64_t>(&card->value)) return double(*integer) == value.toDouble();
    return qFuzzyCompare(float(std::get<double>(card->value)), value.toFloat());
}
