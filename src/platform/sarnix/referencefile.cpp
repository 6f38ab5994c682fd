#include "base/bytes.h"
#include "base/files.h"
#include "base/md5.h"
#include "image/convert.h"
#include "platform/sarnix/referenceframe.h"

#include <cmath>

// The file, in little-endian order: the tag, the correction (1 byte), the length of the model's name (4) and the name
// in UTF-8, the readout as eleven doubles, the samples as a bitmap block, and the MD5 of all that stands before, the
// picture of a ".bmp" included. Files of the first version lack the last double, the exposure.

namespace {

constexpr char kTag[] = "CORRECT2", kFirstTag[] = "CORRECT1";
constexpr size_t kTagBytes = 8, kDigestBytes = 16, kBitmapHeaderBytes = 14;

void AppendBitmap(ByteWriter& file, const PackedDib& picture)
{
    file.Write('B');
    file.Write('M');
    file.Write(uint32_t(kBitmapHeaderBytes + picture.Bytes().size()));
    file.Write(uint32_t(0));
    file.Write(uint32_t(kBitmapHeaderBytes + size_t(picture.Bits() - picture.Bytes().data())));
    file.Append(picture.Bytes());
}

SensorReadout TakeReadout(ByteReader& file, bool hasExposure)
{
    std::array<double, 11> n{};
    for (double& number : std::span(n).first(hasExposure ? 11 : 10))
        if (number = file.Read<double>(); !std::isfinite(number) || std::abs(number) > 1e6)
            throw Failure("ids_errordata");
    const SensorReadout readout{{n[0], n[1], n[2], n[3], n[4], n[5]}, {n[6], n[7], n[8]}, n[9], n[10]};
    if (!readout.toSensor.isInvertible() || std::ranges::min(readout.gains) < 1e-6) throw Failure("ids_errordata");
    return readout;
}

} // namespace

void WriteReference(const QString& path, const ReferenceFrame& reference, Correction correction, const QString& model)
{
    ByteWriter file;
    if (path.endsWith(QLatin1String(".bmp"), Qt::CaseInsensitive)) AppendBitmap(file, WithEightBits(reference.samples));
    for (const char letter : std::string_view(kTag))
        file.Write(letter);
    file.Write(uint8_t(correction));
    const size_t nameBytes = size_t(model.toUtf8().size()) + 1;
    file.Write(uint32_t(nameBytes));
    file.AppendText8(model, nameBytes);
    const auto& [t, gains, black, seconds] = reference.readout;
    for (const double number :
         {t.m11(), t.m12(), t.m21(), t.m22(), t.dx(), t.dy(), gains[0], gains[1], gains[2], black, seconds})
        file.Write(number);
    file.Append(reference.samples.Bytes());
    ReplaceFile(path, file.Bytes() + Md5Of(file.Bytes()));
}

ReferenceFrame ReadReference(const QString& path, Correction correction, const QString& model)
{
    const QByteArray bytes = ReadWholeFile(path);
    return ForFile(path, [&] {
        const QByteArrayView content = QByteArrayView(bytes).first(std::max<qsizetype>(0, bytes.size() - kDigestBytes));
        if (!bytes.endsWith(Md5Of(content))) throw Failure("ids_errordata");
        ByteReader file({reinterpret_cast<const uint8_t*>(content.data()), size_t(content.size())});
        if (bytes.startsWith("BM")) {
            file.Skip(2);
            file.Seek(file.Read<uint32_t>());
        }
        const QString tag = file.TakeText8(kTagBytes);
        const bool hasExposure = tag == QLatin1String(kTag);
        if ((!hasExposure && tag != QLatin1String(kFirstTag)) || file.Read<uint8_t>() != uint8_t(correction))
            throw Failure("ids_errordata");
        if (const QString other = file.TakeText8(file.Read<uint32_t>()); other != model)
            throw Failure("ids_othermodel", {path, other});
        const SensorReadout readout = TakeReadout(file, hasExposure);
        const PackedDib samples = PackedDib::FromBlock(file.Take(file.Left()));
        if (samples.BitCount() != 16 * ChannelsOf(samples)) throw Failure("ids_errordata");
        return ReferenceFrame{samples, readout};
    });
}
