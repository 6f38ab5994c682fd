#include "base/capturetime.h"
#include "base/json.h"
#include "platform/quandril/codec.h"
#include "platform/quandril/tiffstructure.h"

#include <QRegularExpression>
#include <QUuid>
#include <limits>
#include <tiff.h>

namespace {

namespace Tag {
enum : uint16_t {
    // first directory
    ImageDescription = 0x010E,
    Model = 0x0110,
    Orientation = 0x0112,
    XResolution = 0x011A,
    YResolution = 0x011B,
    ResolutionUnit = 0x0128,
    Artist = 0x013B,
    Copyright = 0x8298,
    ExifDirectory = 0x8769,
    GpsDirectory = 0x8825,
    // EXIF directory
    ExposureTime = 0x829A,
    IsoSpeed = 0x8827,
    ExifVersion = 0x9000,
    OriginalTime = 0x9003,
    DigitisedTime = 0x9004,
    OriginalOffset = 0x9011,
    DigitisedOffset = 0x9012,
    MakerNote = 0x927C,
    UserComment = 0x9286,
    OriginalFraction = 0x9291,
    DigitisedFraction = 0x9292,
    ColorSpace = 0xA001,
    PixelWidth = 0xA002,
    PixelHeight = 0xA003,
    ExposureIndex = 0xA215,
    ImageUniqueId = 0xA420,
    SerialNumber = 0xA431,
    // GPS directory
    GpsVersion = 0,
    GpsLatitude = 2, // the letter of the hemisphere is the entry before
    GpsLongitude = 4,
};
}

constexpr int kNoUnit = 1, kCentimetres = 3;
const QByteArray kNoteTag("Orvalen", 8); // with its NUL; JSON follows
constexpr const char* kUsedBits = "usedBits";
constexpr const char *kOwnResolutionX = "xPelsPerMeter", *kOwnResolutionY = "yPelsPerMeter"; // beside a scale
const QByteArray kScaleUnit("ImageJ=\nunit=micron\n");                                       // a description

// Tags that are written again, and those that only say how, and by which program, the pixels were stored.
constexpr uint16_t kOwnTags[] = {Tag::ImageDescription, Tag::Model,
                                 Tag::Orientation,      Tag::XResolution,
                                 Tag::YResolution,      Tag::ResolutionUnit,
                                 Tag::Artist,           Tag::Copyright,
                                 Tag::ExifDirectory,    Tag::GpsDirectory,
                                 Tag::ExposureTime,     Tag::ExifVersion,
                                 Tag::OriginalTime,     Tag::DigitisedTime,
                                 Tag::OriginalOffset,   Tag::DigitisedOffset,
                                 Tag::OriginalFraction, Tag::DigitisedFraction,
                                 Tag::MakerNote,        Tag::UserComment,
                                 Tag::ColorSpace,       Tag::PixelWidth,
                                 Tag::PixelHeight,      Tag::ExposureIndex,
                                 Tag::ImageUniqueId,    Tag::SerialNumber};
constexpr uint16_t kLayoutTags[] = {
    TIFFTAG_SUBFILETYPE,     TIFFTAG_IMAGEWIDTH,       TIFFTAG_IMAGELENGTH,     TIFFTAG_BITSPERSAMPLE,
    TIFFTAG_COMPRESSION,     TIFFTAG_PHOTOMETRIC,      TIFFTAG_FILLORDER,       TIFFTAG_STRIPOFFSETS,
    TIFFTAG_SAMPLESPERPIXEL, TIFFTAG_ROWSPERSTRIP,     TIFFTAG_STRIPBYTECOUNTS, TIFFTAG_PLANARCONFIG,
    TIFFTAG_PAGENUMBER,      TIFFTAG_SOFTWARE,         TIFFTAG_PREDICTOR,       TIFFTAG_COLORMAP,
    TIFFTAG_TILEWIDTH,       TIFFTAG_TILELENGTH,       TIFFTAG_TILEOFFSETS,     TIFFTAG_TILEBYTECOUNTS,
    TIFFTAG_SAMPLEFORMAT,    TIFFTAG_YCBCRPOSITIONING, TIFFTAG_PHOTOSHOP};

struct TextTag {
    uint16_t tag;
    QString CaptureInfo::*text;
};
constexpr TextTag kImageTexts[] = {{Tag::ImageDescription, &CaptureInfo::description},
                                   {Tag::Model, &CaptureInfo::model},
                                   {Tag::Artist, &CaptureInfo::observer},
                                   {Tag::Copyright, &CaptureInfo::copyright}};

// A time has its fraction of a second and its offset to UTC in entries of their own.
struct TimeTags {
    uint16_t time, fraction, offset;
    QString CaptureInfo::*text;
};
constexpr TimeTags kTimes[] = {
    {Tag::OriginalTime, Tag::OriginalFraction, Tag::OriginalOffset, &CaptureInfo::originalTime},
    {Tag::DigitisedTime, Tag::DigitisedFraction, Tag::DigitisedOffset, &CaptureInfo::digitisedTime}};

// What no standard entry holds, by its name in the note.
template <class Info, class Action> void ForEachNoteField(Info& capture, Action action)
{
    action("gain", capture.gain); // the exposure index can't be negative
    action("binning", capture.binning);
    action("sensorRatio", capture.sensorRatio);
    action("pixelWidth", capture.pixelWidth);
    action("pixelHeight", capture.pixelHeight);
    action("timestamp", capture.timestamp);
    action("frameNumber", capture.frameNumber);
    action("sensorTemperature", capture.sensorTemperature);
    action("targetTemperature", capture.targetTemperature);
    action("object", capture.object);
    action("imageType", capture.imageType);
    action("monochrome", capture.monochrome);
}

template <class T> void FromJson(const Json& json, T& value)
{
    if (json.IsNull()) return;
    if constexpr (std::is_same_v<T, QString>)
        value = json.ToString();
    else if constexpr (std::is_integral_v<T>)
        value = T(json.ToInt64());
    else
        value = T(json.ToDouble());
}

// ---- writing

void AddText(std::vector<TiffEntry>& entries, uint16_t tag, const QString& text)
{
    if (!text.isEmpty()) entries.push_back(TiffText(tag, text));
}

// Between "2024-05-06T07:08:09" and EXIF's "2024:05:06 07:08:09". Cameras without a clock write blanks or zeros.
QString WithSeparators(QString time, const char* separators)
{
    if (time.size() < 19 || !time[0].isDigit() || time.startsWith(QLatin1String("0000"))) return {};
    for (const int offset : {4, 7, 10})
        time[offset] = QLatin1Char(*separators++);
    return time.left(19);
}

// What follows the seconds in "2024-05-06T07:08:09.25+02:00".
const QRegularExpression& TimeRest()
{
    static const QRegularExpression rest(QStringLiteral("^(?:\\.(\\d+))?([+-]\\d\\d:\\d\\d)?$"));
    return rest;
}

void AddTime(std::vector<TiffEntry>& entries, const TimeTags& tags, QString time)
{
    if (time.endsWith(u'Z')) time = CaptureTimeOf(QDateTime::fromString(time, Qt::ISODateWithMs).toLocalTime());
    const QRegularExpressionMatch rest = TimeRest().match(time.mid(19));
    if (!rest.hasMatch()) return; // in a time scale that EXIF can't name
    AddText(entries, tags.time, WithSeparators(time, ":: "));
    AddText(entries, tags.fraction, rest.captured(1));
    AddText(entries, tags.offset, rest.captured(2));
}

QByteArray PackComment(const QString& comment)
{
    if (std::ranges::all_of(comment, [](QChar c) { return c.unicode() < 128; }))
        return QByteArray("ASCII\0\0\0", 8) + comment.toLatin1();
    return QByteArray("UNICODE\0", 8) + QByteArray(reinterpret_cast<const char*>(comment.utf16()), 2 * comment.size());
}

std::vector<TiffEntry> ExifEntries(const CaptureInfo& capture, const PackedDib& image, int usedBits, double scale)
{
    std::vector<TiffEntry> entries = {
        {Tag::ExifVersion, TiffType::Undefined, "0232"},
        TiffShorts(Tag::ColorSpace, {1}), // sRGB
        TiffLongs(Tag::PixelWidth, {uint32_t(image.Width())}),
        TiffLongs(Tag::PixelHeight, {uint32_t(image.Height())}),
    };
    if (capture.exposureNumerator > 0 && capture.exposureDenominator > 0)
        entries.push_back(TiffRationals(Tag::ExposureTime,
                                        {uint32_t(capture.exposureNumerator), uint32_t(capture.exposureDenominator)}));
    if (capture.gain > 0) entries.push_back(TiffRationals(Tag::ExposureIndex, {uint32_t(capture.gain), 1}));
    for (const TimeTags& tags : kTimes)
        AddTime(entries, tags, capture.*tags.text);
    AddText(entries, Tag::SerialNumber, capture.serialNumber);
    if (!capture.comment.isEmpty())
        entries.push_back({Tag::UserComment, TiffType::Undefined, PackComment(capture.comment)});
    if (capture.writeImageId) AddText(entries, Tag::ImageUniqueId, QUuid::createUuid().toString(QUuid::Id128));

    Json note;
    ForEachNoteField(capture, [&note](const char* name, const auto& value) {
        if (value != std::remove_cvref_t<decltype(value)>()) note.Set(name, value);
    });
    if (usedBits > 0) note.Set(kUsedBits, usedBits);
    if (scale > 0) {
        note.Set(kOwnResolutionX, image.Header().biXPelsPerMeter);
        note.Set(kOwnResolutionY, image.Header().biYPelsPerMeter);
    }
    if (!note.IsNull())
        entries.push_back(
            {Tag::MakerNote, TiffType::Undefined, WriteTaggedJson(kNoteTag, note, Json::Layout::Compact)});
    return entries;
}

// Degrees, minutes and seconds hold a millionth of a degree exactly.
void AddCoordinate(std::vector<TiffEntry>& entries, uint16_t tag, int64_t microdegrees, const char* hemispheres)
{
    const auto rest = uint32_t(std::abs(microdegrees) % 1'000'000) * 60u;
    entries.push_back({uint16_t(tag - 1), TiffType::Ascii, QByteArray(&hemispheres[microdegrees < 0], 1) + '\0'});
    entries.push_back(TiffRationals(
        tag, {uint32_t(std::abs(microdegrees) / 1'000'000), 1, rest / 1'000'000, 1, rest % 1'000'000 * 60, 1'000'000}));
}

std::vector<TiffEntry> GpsEntries(const CaptureInfo& capture)
{
    if (capture.latitude == 0 && capture.longitude == 0) return {};
    std::vector<TiffEntry> entries = {TiffNumbers<uint8_t>(Tag::GpsVersion, TiffType::Byte, {2, 3, 0, 0})};
    AddCoordinate(entries, Tag::GpsLatitude, capture.latitude, "NS");
    AddCoordinate(entries, Tag::GpsLongitude, capture.longitude, "EW");
    return entries;
}

// With as many digits as fit.
TiffEntry Resolution(uint16_t tag, double perUnit)
{
    constexpr double kLargest = std::numeric_limits<uint32_t>::max();
    uint32_t denominator = 1;
    while (denominator < 1'000'000'000 && perUnit * 10 * denominator < kLargest)
        denominator *= 10;
    const double numerator = std::round(perUnit * denominator);
    return TiffRationals(tag, {uint32_t(std::min(numerator, kLargest)), denominator});
}

// A scale stands there as ImageJ has it, in pixels per micrometre. With a unit that TIFF knows, text documents would
// show the picture at the size of the specimen.
std::vector<TiffEntry> ImageEntries(const CaptureInfo& capture, const PackedDib& image, double scale)
{
    std::vector<TiffEntry> entries;
    for (const auto& [tag, text] : kImageTexts)
        AddText(entries, tag, capture.*text);
    if (scale > 0 && capture.description.isEmpty())
        entries.push_back({Tag::ImageDescription, TiffType::Ascii, kScaleUnit + '\0'});
    const BitmapInfoHeader& header = image.Header();
    const double x = scale > 0 ? scale / 1e6 : header.biXPelsPerMeter / 100.0;
    const double y = scale > 0 || header.biYPelsPerMeter <= 0 ? x : header.biYPelsPerMeter / 100.0;
    if (x > 0) {
        entries.push_back(Resolution(Tag::XResolution, x));
        entries.push_back(Resolution(Tag::YResolution, y));
        entries.push_back(TiffShorts(Tag::ResolutionUnit, {uint16_t(scale > 0 ? kNoUnit : kCentimetres)}));
    }
    return entries;
}

// ---- reading

QString UnpackComment(const QByteArray& bytes, ByteOrder order)
{
    const QByteArray text = bytes.mid(8);
    if (!bytes.startsWith("UNICODE"))
        return QString::fromUtf8(text.constData(), qstrnlen(text.constData(), size_t(text.size()))).trimmed();
    return ByteReader(text, order).TakeText16(size_t(text.size()) / 2).trimmed();
}

int32_t ReadCoordinate(const TiffDirectory& gps, uint16_t tag, char negative)
{
    const double degrees = gps.Number(tag, 0) + gps.Number(tag, 1) / 60 + gps.Number(tag, 2) / 3600;
    if (!(degrees <= 180)) return 0;
    return int32_t(std::lround(degrees * 1e6)) * (gps.Bytes(tag - 1).startsWith(negative) ? -1 : 1);
}

void ReadExposure(const TiffDirectory& exif, CaptureInfo& capture)
{
    auto [numerator, denominator] = exif.Rational(Tag::ExposureTime);
    while (std::max(numerator, denominator) > uint32_t(std::numeric_limits<int32_t>::max())) {
        numerator /= 2;
        denominator /= 2;
    }
    if (numerator == 0 || denominator == 0) return;
    capture.exposureNumerator = int32_t(numerator);
    capture.exposureDenominator = int32_t(denominator);
}

int ReadResolution(const TiffDirectory& image, uint16_t tag)
{
    const double unit = image.Number(Tag::ResolutionUnit); // inches where it isn't said
    const double perMetre = image.Number(tag) * (unit == kCentimetres ? 100 : unit == kNoUnit ? 0 : 1 / 0.0254);
    return perMetre < std::numeric_limits<int>::max() ? int(std::lround(perMetre)) : 0;
}

QString ReadTime(const TiffDirectory& exif, const TimeTags& tags)
{
    const QString time = WithSeparators(exif.Text(tags.time), "--T"), fraction = exif.Text(tags.fraction);
    if (time.isEmpty()) return {};
    const QString rest = (fraction.isEmpty() ? QString() : u'.' + fraction) + exif.Text(tags.offset);
    return TimeRest().match(rest).hasMatch() ? time + rest : time;
}

void ReadExifDirectory(const TiffDirectory& exif, ExifData& data)
{
    CaptureInfo& capture = data.capture;
    ReadExposure(exif, capture);
    for (const TimeTags& tags : kTimes)
        capture.*tags.text = ReadTime(exif, tags);
    capture.serialNumber = exif.Text(Tag::SerialNumber);
    capture.comment = UnpackComment(exif.Bytes(Tag::UserComment), exif.order);
    capture.writeImageId = !exif.Bytes(Tag::ImageUniqueId).isEmpty();

    // A photo camera's gain is its ISO speed.
    const double gain = exif.Number(Tag::ExposureIndex);
    capture.gain = int32_t(std::min(gain > 0 ? gain : exif.Number(Tag::IsoSpeed), 1e9));

    const QByteArray note = exif.Bytes(Tag::MakerNote);
    if (!note.startsWith(kNoteTag)) return;
    try {
        const Json json = ReadTaggedJson(kNoteTag, note);
        ForEachNoteField(capture, [&json](const char* name, auto& value) { FromJson(json[name], value); });
        FromJson(json[kUsedBits], data.usedBits);
        if (json[kOwnResolutionX].IsNull()) return;
        data.xPelsPerMeter = std::max(0, json[kOwnResolutionX].ToInt());
        data.yPelsPerMeter = std::max(0, json[kOwnResolutionY].ToInt());
    } catch (const Failure&) { // a damaged note is no reason to refuse the picture
    }
}

// Of the samples of a 16-bit file. Microscopes often write OME-TIFF, which tells it in the description; 16 stands there
// also when nobody knows.
int ReadUsedBits(const TiffDirectory& image, int noted)
{
    static const QRegularExpression significant(QStringLiteral("\\bSignificantBits=\"(9|1[0-5])\""));
    const int named = noted ? noted : significant.match(image.Text(Tag::ImageDescription)).captured(1).toInt();
    return UsedBitsOf(named, image.Number(TIFFTAG_MAXSAMPLEVALUE));
}

bool HasForeignTags(const TiffDirectory& image, const TiffDirectory& exif, const TiffDirectory& gps)
{
    const auto isForeign = [](const TiffEntry& entry) {
        if (entry.tag == Tag::MakerNote) return !entry.values.startsWith(kNoteTag);
        return !std::ranges::count(kOwnTags, entry.tag) && !std::ranges::count(kLayoutTags, entry.tag);
    };
    const auto isForeignGps = [](const TiffEntry& entry) { return entry.tag > Tag::GpsLongitude; };
    // A resolution without a unit, or too fine for the bitmap header. 1 : 1 says nothing.
    const auto isDropped = [&image](uint16_t tag) {
        return image.Number(tag) != 0 && image.Number(tag) != 1 && ReadResolution(image, tag) == 0;
    };
    return std::ranges::any_of(image.entries, isForeign) || std::ranges::any_of(exif.entries, isForeign) ||
           std::ranges::any_of(gps.entries, isForeignGps) || isDropped(Tag::XResolution) || isDropped(Tag::YResolution);
}

// Some programs keep the layout of a stack and the unit of the resolution in the description. In a file of ours that
// would be untrue.
bool DescribesLayout(const QString& description)
{
    static const QRegularExpression layout(QStringLiteral("^(images|unit)=|<OME\\b|^\\{\"shape\":"),
                                           QRegularExpression::MultilineOption);
    return description.contains(layout);
}

} // namespace

QByteArray BuildExif(const CaptureInfo& capture, const PackedDib& image, int usedBits, double scale)
{
    ByteWriter block;
    const auto add = [&block](const std::vector<TiffEntry>& entries) {
        const auto offset = uint32_t(block.Size());
        const QByteArray directory = WriteTiffDirectory(entries, offset);
        block.Append(SpanOf(directory));
        return offset;
    };
    block.Write(uint32_t(0x002A4949)); // "II" and 42
    block.Write(uint32_t(0));          // where the first directory is

    std::vector<TiffEntry> entries = ImageEntries(capture, image, scale);
    entries.push_back(TiffLongs(Tag::ExifDirectory, {add(ExifEntries(capture, image, usedBits, scale))}));
    if (const std::vector<TiffEntry> gps = GpsEntries(capture); !gps.empty())
        entries.push_back(TiffLongs(Tag::GpsDirectory, {add(gps)}));
    block.Patch(4, add(entries));
    return block.Bytes();
}

ExifData ParseExif(const QByteArray& block)
{
    const TiffStructure structure(block);
    TiffDirectory image = structure.First();
    const TiffDirectory exif = structure.At(uint64_t(image.Number(Tag::ExifDirectory)));
    if (exif.Bytes(Tag::MakerNote).contains(kOwnResolutionX)) // the others only tell the scale
        std::erase_if(image.entries, [](const TiffEntry& entry) {
            return entry.tag == Tag::XResolution || entry.tag == Tag::YResolution ||
                   entry.values.startsWith(kScaleUnit);
        });
    ExifData data;
    for (const auto& [tag, text] : kImageTexts)
        data.capture.*text = image.Text(tag);
    data.xPelsPerMeter = ReadResolution(image, Tag::XResolution);
    data.yPelsPerMeter = ReadResolution(image, Tag::YResolution);
    ReadExifDirectory(exif, data);
    data.usedBits = ReadUsedBits(image, data.usedBits);

    const TiffDirectory gps = structure.At(uint64_t(image.Number(Tag::GpsDirectory)));
    data.capture.latitude = ReadCoordinate(gps, Tag::GpsLatitude, 'S');
    data.capture.longitude = ReadCoordinate(gps, Tag::GpsLongitude, 'W');

    data.hasForeignTags = HasForeignTags(image, exif, gps);
    if (DescribesLayout(data.capture.description)) {
        data.capture.description.clear();
        data.hasForeignTags = true;
    }
    data.orientation = int(image.Number(Tag::Orientation));
    return data;
}
