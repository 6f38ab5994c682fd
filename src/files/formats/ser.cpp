#include "files/formats/ser.h"

#include "base/bytes.h"
#include "base/capturetime.h"
#include "base/files.h"
#include "base/recordingcomment.h"
#include "files/formats/storeddepth.h"
#include "image/demosaic.h"
#include "image/pixels.h"
#include "platform/quandril/codec.h"

#include <QTimeZone>
#include <QtEndian>
#include <cstring>

namespace {
constexpr int64_t kHeaderBytes = 178;
constexpr int64_t kTicksASecond = 10'000'000;

enum ColorId { kMono = 0, kFirstBayer = 8, kFirstComplementary = 16, kRgb = 100, kBgr = 101 };

// Times are counted in ticks of 100 ns from the beginning of the year 1.
QDateTime TimeOfTicks(int64_t ticks, bool isLocal = false)
{
    if (ticks <= 0) return {};
    constexpr int64_t kTicksADay = 24 * 3600 * kTicksASecond;
    const QDate date = QDate(1, 1, 1).addDays(ticks / kTicksADay);
    const QTime time = QTime::fromMSecsSinceStartOfDay(int(ticks % kTicksADay / 10'000));
    return isLocal ? QDateTime(date, time) : QDateTime(date, time, QTimeZone::utc()).toLocalTime();
}

SerHeader ReadHeader(ByteReader reader)
{
    SerHeader header;
    reader.Skip(14 + sizeof(int32_t)); // the writer's name and a number of its own
    header.colorId = reader.Read<int32_t>();
    // The field is named for the opposite, but most writers have agreed on this reading.
    header.bigEndian = reader.Read<int32_t>() != 0;
    header.width = reader.Read<int32_t>();
    header.height = reader.Read<int32_t>();
    header.depth = reader.Read<int32_t>();
    header.frameCount = reader.Read<int32_t>();
    header.observer = reader.TakeText8(40).trimmed();
    header.instrument = reader.TakeText8(40).trimmed();
    header.telescope = reader.TakeText8(40).trimmed();
    header.sensorRatio = ReadSensorRatioComment(header.telescope);
    if (header.sensorRatio > 1) header.telescope.clear(); // it stood in for a comment
    const auto local = reader.Read<int64_t>(), utc = reader.Read<int64_t>();
    // The local time is that of the machine which has recorded it.
    header.time = utc > 0 ? TimeOfTicks(utc) : TimeOfTicks(local, true);
    header.channels = header.colorId == kRgb || header.colorId == kBgr ? 3 : 1;
    header.bayer = (header.colorId & ~3) == kFirstBayer || (header.colorId & ~3) == kFirstComplementary;
    return header;
}

int64_t SampleCount(const SerHeader& header)
{
    return int64_t(header.width) * header.height * header.channels;
}

int64_t FrameBytes(const SerHeader& header)
{
    return SampleCount(header) * (header.depth > 8 ? 2 : 1);
}

// There is no mark by which such a file could be told: that its numbers fit together must do.
void CheckHeader(const SerHeader& header, int64_t fileBytes)
{
    if (header.colorId != kMono && header.channels == 1 && !header.bayer) ThrowDamaged();
    if (header.depth < 1 || header.depth > 16) ThrowDamaged();
    CheckPictureSize(header.width, header.height, 48);
    if (header.bayer && (header.width < 2 || header.height < 2)) ThrowDamaged();
    if (FrameBytes(header) > fileBytes - kHeaderBytes) ThrowDamaged();
}

// The bits of a sample in the picture: of colour, the next that a picture can have.
int PictureDepth(const SerHeader& header)
{
    return header.channels == 3 || header.bayer ? BitCountFor(3, header.depth) / 3 : std::max(8, header.depth);
}

// The time of a frame, in UTC. They stand behind the last one; 0 when there are none.
int64_t StampOf(QFile& file, const SerHeader& header, int index)
{
    file.seek(kHeaderBytes + FrameBytes(header) * header.frameCount + int64_t(8) * index);
    const QByteArray bytes = file.read(8);
    return bytes.size() == 8 ? qFromLittleEndian<int64_t>(bytes.constData()) : 0;
}

// By the time stamps of the first and the last frame.
double FrameRate(QFile& file, const SerHeader& header)
{
    const int64_t first = StampOf(file, header, 0), last = StampOf(file, header, header.frameCount - 1);
    // Where a recording was broken off, a part of a frame stands in their place.
    constexpr int kSecondsADay = 24 * 3600;
    if (first <= 0 || last <= first || double(last - first) / header.frameCount > kTicksASecond * double(kSecondsADay))
        return 0;
    return double(header.frameCount - 1) * kTicksASecond / double(last - first);
}
} // namespace

CaptureInfo CaptureOfSer(const SerHeader& header)
{
    CaptureInfo capture;
    capture.observer = header.observer;
    capture.model = header.instrument;
    capture.description = header.telescope;
    capture.sensorRatio = header.sensorRatio;
    if (header.time.isValid()) capture.originalTime = CaptureTimeOf(header.time);
    return capture;
}

SerReader::SerReader(const QString& path) : m_file(path)
{
    OpenForReading(m_file);
    ForFile(path, [&] {
        m_header = ReadHeader(ByteReader(m_file.read(kHeaderBytes)));
        CheckHeader(m_header, m_file.size());
    });
    // Many programs write the number of frames last: where a recording was broken off it is missing.
    const int64_t whole = std::min<int64_t>((m_file.size() - kHeaderBytes) / FrameBytes(m_header), INT32_MAX);
    if (m_header.frameCount <= 0 || m_header.frameCount > whole) m_header.frameCount = int(whole);
    m_header.frameRate = FrameRate(m_file, m_header);
}

// Brings samples of two bytes into this machine's order and the picture's range. Some writers put the significant bits
// at the top of the two bytes, whatever depth they give: that shows as soon as one is too large for it.
void SerReader::AlignSamples()
{
    uint16_t used = 0;
    for (uint16_t& sample : m_frame) {
        sample = m_header.bigEndian ? qFromBigEndian(sample) : qFromLittleEndian(sample);
        used |= sample;
    }
    m_highAligned = m_highAligned || used >> m_header.depth != 0;
    const int down = m_highAligned ? 16 - m_header.depth : 0, up = PictureDepth(m_header) - m_header.depth;
    if (down == 0 && up == 0) return;
    for (uint16_t& sample : m_frame)
        sample = uint16_t(sample >> down << up);
}

PackedDib SerReader::ReadFrame(int index)
{
    std::lock_guard lock(m_mutex);
    const int64_t bytes = FrameBytes(m_header);
    m_frame.resize(size_t((bytes + 1) / 2));
    m_file.seek(kHeaderBytes + bytes * std::clamp(index, 0, m_header.frameCount - 1));
    if (m_file.read(reinterpret_cast<char*>(m_frame.data()), bytes) != bytes)
        throw Failure("ids_errordata", {m_file.fileName()}, m_file.errorString());
    if (m_header.depth > 8) AlignSamples();

    PackedDib image(m_header.width, m_header.height, PictureDepth(m_header) * m_header.channels);
    const auto rows = EditRows<uint8_t>(image);
    const int64_t rowBytes = bytes / m_header.height;
    for (int y = 0; y < m_header.height; ++y)
        std::memcpy(rows[y], reinterpret_cast<const uint8_t*>(m_frame.data()) + y * rowBytes, size_t(rowBytes));

    if (m_header.colorId == kRgb)
        MapColors(image, [](auto color) {
            std::swap(color.red, color.blue);
            return color;
        });
    if (!m_header.bayer) return image;
    const int complementary = m_header.colorId >= kFirstComplementary ? int(MosaicPattern::Cyym) : 0;
    return Demosaic(image, MosaicPattern(complementary + m_header.colorId % 4));
}

QDateTime SerReader::TimeOf(int index)
{
    if (m_header.frameRate <= 0) return m_header.time;
    std::lock_guard lock(m_mutex);
    return TimeOfTicks(StampOf(m_file, m_header, std::clamp(index, 0, m_header.frameCount - 1)));
}

PackedDib SerReader::ReadFrameForDisplay(int index)
{
    const auto read = [this](int frame) {
        PackedDib image = ReadFrame(frame);
        ImageInfo info;
        info.storedBits = m_displayBits;
        FitDisplayDepth(image, info);
        m_displayBits = SampleBits(image);
        return image;
    };
    if (m_displayBits == 0 && m_header.depth == 16) // the first frames may be dark
        for (const int frame : {m_header.frameCount / 2, m_header.frameCount - 1})
            read(frame);
    return read(index);
}

PackedDib LoadSerFirstFrame(const QString& path)
{
    return SerReader(path).ReadFrame(0);
}
