#include "camera/trigger/sequence.h"

#include "base/bytes.h"
#include "base/md5.h"
#include "base/text.h"
#include "platform/sarnix/camera.h"
#include "platform/sarnix/iolines.h"

#include <QRegularExpression>
#include <QUrl>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

constexpr uint8_t kTag[] = {0xB0, 0xB8, 0x8C, 0xC3, 0x47, 0xC4, 0xF7, 0x4A,
                            0x81, 0x54, 0x68, 0x9C, 0x4E, 0xFD, 0x0F, 0x61};
constexpr qsizetype kHeaderSize = sizeof kTag + sizeof(Md5Digest);
constexpr size_t kStepSize = 12;
constexpr QLatin1StringView kSection("Sequencer"), kSavedName("save");

Md5Digest DigestOf(QByteArrayView bytes)
{
    Md5Context context;
    md5_init(context);
    md5_update(context, bytes.data(), size_t(bytes.size()));
    return md5_final(context);
}

// None when the bytes that are left can't hold so many.
std::optional<size_t> ReadCount(ByteReader& reader, size_t itemSize)
{
    if (reader.Left() < sizeof(uint32_t)) return std::nullopt;
    const size_t count = reader.Read<uint32_t>();
    return count <= reader.Left() / itemSize ? std::optional(count) : std::nullopt;
}

// A model's name comes from the device: it must neither open a section nor be taken for the saved list.
QString KeyOfModel(const QString& model)
{
    const bool isTaken = model.compare(kSavedName, Qt::CaseInsensitive) == 0;
    return QString::fromLatin1(QUrl::toPercentEncoding(model, " ,()+")) + (isTaken ? u"%"_s : QString());
}

std::optional<SequenceStep> ParseStep(const QString& line)
{
    static const QRegularExpression separators(u"[;, \t]"_s);
    const QStringList pieces = line.split(separators, Qt::SkipEmptyParts);
    if (pieces.size() != 3) return std::nullopt;
    uint32_t values[3];
    for (int i = 0; i < 3; ++i) {
        bool isNumber = false;
        values[i] = pieces[i].toUInt(&isNumber);
        if (!isNumber || !pieces[i].front().isDigit()) return std::nullopt;
    }
    return SequenceStep{values[0], values[1], values[2]};
}

QString DecodeText(const QByteArray& bytes)
{
    if (bytes.isValidUtf8()) return QString::fromUtf8(bytes);
    return FromWindows1252({reinterpret_cast<const uint8_t*>(bytes.data()), size_t(bytes.size())});
}

} // namespace

TriggerOutputMode GetTriggerOutputMode(const Profile& profile)
{
    const auto mode = TriggerOutputMode(profile.Get(TriggerOptions::kOutputMode));
    const bool isHidden = mode == TriggerOutputMode::NewWindow && !profile.Get(TriggerOptions::kSeqNew);
    return isHidden ? TriggerOutputMode::VideoWindow : mode;
}

QByteArray BuildSequenceBlob(const std::vector<SequenceRecord>& records)
{
    ByteWriter body;
    body.Write(uint32_t(records.size()));
    for (const SequenceRecord& record : records) {
        body.Write(uint32_t(record.name.size()));
        for (const QChar unit : record.name)
            body.Write(unit.unicode());
        body.Write(uint32_t(record.steps.size()));
        for (const SequenceStep& step : record.steps)
            for (const uint32_t value : {step.exposureTime, step.gain, step.delay})
                body.Write(value);
    }
    ByteWriter header;
    header.Append(kTag);
    header.Append(DigestOf(body.Bytes()));
    return header.Bytes() + body.Bytes();
}

std::vector<SequenceRecord> ParseSequenceBlob(const QByteArray& blob)
{
    if (blob.size() < kHeaderSize + qsizetype(sizeof(uint32_t))) return {};
    ByteReader reader(blob);
    if (!std::ranges::equal(reader.Take(sizeof kTag), kTag)) return {};
    if (!std::ranges::equal(reader.Take(sizeof(Md5Digest)), DigestOf(blob.sliced(kHeaderSize)))) return {};

    std::vector<SequenceRecord> records;
    for (auto left = reader.Read<uint32_t>(); left > 0; --left) {
        const auto length = ReadCount(reader, sizeof(char16_t));
        if (!length) break;
        SequenceRecord& record = records.emplace_back();
        record.name = reader.TakeText16(*length);
        const auto count = ReadCount(reader, kStepSize);
        if (!count) break;
        record.steps.resize(*count);
        for (SequenceStep& step : record.steps)
            step = {reader.Read<uint32_t>(), reader.Read<uint32_t>(), reader.Read<uint32_t>()};
    }
    return records;
}

std::vector<SequenceRecord> LoadSavedSequences(const Profile& profile)
{
    return ParseSequenceBlob(profile.GetProfileBinary(kSection, kSavedName));
}

void StoreSavedSequences(Profile& profile, const std::vector<SequenceRecord>& records)
{
    profile.WriteProfileBinary(kSection, kSavedName, BuildSequenceBlob(records));
}

SequenceRecord LoadModelSequence(const Profile& profile, const QString& model)
{
    const auto records = ParseSequenceBlob(profile.GetProfileBinary(kSection, KeyOfModel(model)));
    return records.size() == 1 ? records.front() : SequenceRecord();
}

void StoreModelSequence(Profile& profile, const QString& model, const SequenceRecord& record)
{
    profile.WriteProfileBinary(kSection, KeyOfModel(model),
                               record.steps.empty() ? QByteArray() : BuildSequenceBlob({record}));
}

QByteArray SequenceToText(const SequenceRecord& record)
{
    QString text = record.name + u"\r\n"_s;
    for (const SequenceStep& step : record.steps)
        text += QString::asprintf("%u,\t%u,\t%u\r\n", step.exposureTime, step.gain, step.delay);
    return text.toUtf8();
}

SequenceRecord ParseSequenceText(const QByteArray& text)
{
    SequenceRecord record;
    int number = 0;
    for (QString line : DecodeText(text.startsWith("\xEF\xBB\xBF") ? text.sliced(3) : text).split(u'\n')) {
        while (line.endsWith(u'\r'))
            line.chop(1);
        if (line.isEmpty()) continue;
        ++number;
        line = line.trimmed();
        if (line.isEmpty()) continue;
        if (const auto step = ParseStep(line))
            record.steps.push_back(*step);
        else if (number == 1)
            record.name = line;
        else
            throw Failure("ids_linerr", {QString::number(number)});
    }
    return record;
}

void LoadHardwareSequence(ISarnixCamera& camera, const LiveSequence& sequence)
{
    ISequencer* sequencer = camera.Query<ISequencer>();
    if (!sequencer) return;
    std::vector<SequencerStep> steps;
    if (sequence.type == SequenceType::Hardware) {
        SequencerStep last{0, 0}; // what a step doesn't set, it takes from the one before
        for (const SequenceStep& step : sequence.current.steps) {
            if (step.exposureTime) last.exposureTime = step.exposureTime;
            if (step.gain) last.gain = int(step.gain);
            steps.push_back(last);
        }
    }
    sequencer->put_Sequence(steps);
}
