/*
 * Turns a camera's settings into text with a digest, and such text back into values, refusing what
 * is damaged or belongs to another model. Export reads the camera, adds the digest and writes INI
 * or JSON. Import parses either into the same SettingsFile, checks it and returns the values
 * without setting them; that is left to ApplyOptionValues. The digest is taken from the values and
 * not from the text, so both formats share it.
 */
#include "platform/sarnix/settingsfile.h"

#include "base/files.h"
#include "base/json.h"
#include "base/md5.h"

#include <QUrl>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

const std::set kActions{TriggerMode, FocusMode, FocusDistance, MechanicalShutter, TestPattern};
const std::set kAutomatics{AutoExposure, AutoWhiteBalance, AutoFocus}; // setting a value by hand may end them

struct SettingsFile {
    QString model;
    OptionValues values;
    QByteArray digest;
};

QByteArray Lines(const OptionValues& values)
{
    QByteArrayList lines;
    for (const auto& [option, value] : values)
        lines << CameraOptionName(option) + ('=' + QByteArray::number(qlonglong(value)) + '\n');
    std::ranges::sort(lines); // by name, so that the digest doesn't depend on the order of the options
    return lines.join();
}

// Leaves out file.digest itself, so the result is the same before that is set and after it was
// read.
QByteArray DigestOf(const SettingsFile& file)
{
    return Md5Of(file.model.toUtf8() + '\n' + Lines(file.values)).toHex();
}

QByteArray ToIni(const SettingsFile& file)
{
    // A line break in the model's name is percent-encoded and can't split the line; spaces and
    // commas stay readable.
    return "[Camera]\nModel=" + QUrl::toPercentEncoding(file.model, " ,") + "\nDigest=" + file.digest +
           "\n\n[Settings]\n" + Lines(file.values);
}

SettingsFile FromIni(const QByteArray& text)
{
    QHash<QByteArray, QByteArray> entries;
    // Headings and blank lines have no '=' and are skipped. Carriage returns are dropped, so they
    // don't alter the digest.
    for (const QByteArray& line : text.split('\n'))
        if (const qsizetype sign = line.indexOf('='); sign > 0)
            entries.insert(line.left(sign), line.mid(sign + 1).replace('\r', ""));
    SettingsFile file{QUrl::fromPercentEncoding(entries.value("Model")), {}, entries.value("Digest")};
    // An entry with an unknown name is dropped, and the digest no longer fits if it was counted
    // in.
    for (const CameraOptionCode option : AllCameraOptions())
        if (entries.contains(CameraOptionName(option)))
            file.values[option] = entries[CameraOptionName(option)].toLongLong();
    return file;
}

QByteArray ToJson(const SettingsFile& file)
{
    Json values = Json::Object();
    for (const auto& [option, value] : file.values)
        values.Set(CameraOptionName(option), value);
    return Json::Object({{"model", file.model}, {"digest", file.digest.constData()}, {"settings", values}}).Dump();
}

SettingsFile FromJson(const QByteArray& text)
{
    const Json json = Json::Parse(text), values = json["settings"];
    SettingsFile file{json["model"].ToString(), {}, json["digest"].ToString().toLatin1()};
    for (const CameraOptionCode option : AllCameraOptions())
        if (const Json value = values[CameraOptionName(option)]; !value.IsNull()) file.values[option] = value.ToInt64();
    return file;
}

bool IsSetting(const ISarnixCamera& camera, CameraOptionCode option)
{
    const auto range = camera.range_Option(option);
    return range && !range->readOnly && !kActions.contains(option);
}

} // namespace

OptionValues ReadOptionValues(const ISarnixCamera& camera)
{
    OptionValues values;
    for (const CameraOptionCode option : AllCameraOptions())
        if (IsSetting(camera, option)) values[option] = camera.get_Option(option);
    return values;
}

// Sets the values in two passes, since ranges depend on other settings and may clamp a value at first. An automatic
// function is switched off before the values that it would change, and on after them.
void ApplyOptionValues(ISarnixCamera& camera, const OptionValues& values)
{
    enum Turn { EndAutomatics, Values, BeginAutomatics };
    const auto turnOf = [](CameraOptionCode option, OptionValue value) {
        // AutoExposure = 0 has its turn first, Gain = 200 in the middle and AutoExposure = 1 last.
        return !kAutomatics.contains(option) ? Values : value ? BeginAutomatics : EndAutomatics;
    };
    // A black level of 1000 doesn't fit while BitDepth is 8 and white is 255, but does in the
    // second pass, once BitDepth is 12. Values that already hold aren't put again.
    for (const Turn now : {EndAutomatics, Values, Values, BeginAutomatics})
        for (const auto& [option, value] : values)
            if (turnOf(option, value) == now && IsSetting(camera, option) && camera.get_Option(option) != value)
                camera.put_Option(option, value);
}

QByteArray ExportCameraSettings(const ISarnixCamera& camera, const QString& path)
{
    SettingsFile file{camera.Model().name, ReadOptionValues(camera), {}};
    file.digest = DigestOf(file);
    return path.endsWith(".json"_L1, Qt::CaseInsensitive) ? ToJson(file) : ToIni(file);
}

OptionValues ImportCameraSettings(const ISarnixCamera& camera, const QString& path, const QByteArray& text)
{
    // The first character decides the format, not the extension, so a renamed file can still be
    // read.
    SettingsFile file = ForFile(path, [&] { return text.startsWith('{') ? FromJson(text) : FromIni(text); });
    // Comes before the check of the model, whose name may itself be damaged.
    if (file.digest != DigestOf(file)) throw Failure("ids_errordata", {path});
    if (file.model != camera.Model().name) throw Failure("ids_othermodel", {path, file.model});
    return file.values;
}
