#include "platform/trelm/videowriter.h"

#include "base/bytes.h"
#include "base/failure.h"
#include "base/recordingcomment.h"

#include <QtEndian>

namespace {
constexpr int kMono = 0, kFirstBayer = 8, kFirstComplementary = 16, kBgr = 101; // kinds of colours
constexpr int64_t kHeaderBytes = 178, kFrameCountAt = 38;
constexpr size_t kChunk = 1 << 18; // small enough to stay in the cache between copying and writing

// Times are counted in ticks of 100 ns from the beginning of the year 1.
int64_t TicksOf(const QDateTime& time)
{
    const int64_t days = QDate(1, 1, 1).daysTo(time.date());
    return (days * 24 * 3600 * 1000 + time.time().msecsSinceStartOfDay()) * 10'000;
}

int ColorsOf(const CameraFrame& frame)
{
    if (frame.image.BitCount() >= 24) return kBgr;
    if (!frame.mosaic) return kMono;
    const int pattern = int(*frame.mosaic), complementary = int(MosaicPattern::Cyym);
    return pattern < complementary ? kFirstBayer + pattern : kFirstComplementary + pattern - complementary;
}

std::span<const uint8_t> BytesOf(const auto& values)
{
    return {reinterpret_cast<const uint8_t*>(values.data()), size_t(values.size()) * sizeof(values[0])};
}

// The frames as the camera gave them, and behind them the time of each.
class SerWriter : public VideoWriter {
public:
    SerWriter(RecordFile& file, const CameraFrame& first, const RecordParams& params)
        : m_file(file), m_firstStamp(first.timestamp), m_bitCount(first.image.BitCount()), m_colors(ColorsOf(first))
    {
        const PackedDib& image = first.image;
        const bool color = image.Kind() == PixelKind::Bgr24 || image.Kind() == PixelKind::Bgr48;
        if (!color && image.Kind() != PixelKind::Indexed8 && image.Kind() != PixelKind::Gray16)
            throw Failure("ids_unsupportformat");
        const int channels = color ? 3 : 1, depth = image.BitCount() / channels;
        m_rowBytes = size_t(image.Width()) * size_t(channels) * (depth > 8 ? 2 : 1);
        m_bigEndian = depth > 8 && params.options.ser.bigEndian;
        m_shift = depth > 8 && params.options.ser.stretch ? 16 - depth : 0;

        m_start = TicksOf(params.start.toUTC());
        ByteWriter header;
        header.Append(BytesOf(std::string_view("LUCAM-RECORDER"))); // the mark of the format
        // The number after the colours is 0 for samples that begin with their low byte, as astronomers' programs take
        // it. The format's description has it the other way round, and so has ffmpeg.
        for (const int32_t value : {0, m_colors, int(m_bigEndian), image.Width(), image.Height(), depth + m_shift, 0})
            header.Write(value);
        // Observer, instrument and telescope. There is no field for a comment.
        for (const QString& text : {QString(), params.camera, SensorRatioComment(params.options.sensorRatio)})
            header.AppendText8(text, 40);
        header.Write(TicksOf(params.start));
        header.Write(m_start);
        m_file.Reserve(kHeaderBytes);
        m_file.Write(BytesOf(header.Bytes()));
    }

    void Write(const CameraFrame& frame) override
    {
        const PackedDib& image = frame.image;
        if (image.BitCount() != m_bitCount || ColorsOf(frame) != m_colors) throw Failure("ids_recorddepth");
        m_frameBytes = int64_t(m_rowBytes) * image.Height();
        m_file.Reserve(m_frameBytes + int64_t(m_stamps.size() + 1) * 8);
        m_chunk.clear();
        for (int y = 0; y < image.Height(); ++y) {
            m_chunk.insert(m_chunk.end(), image.Row(y), image.Row(y) + m_rowBytes);
            if (m_chunk.size() < kChunk && y + 1 < image.Height()) continue;
            if (m_bigEndian || m_shift > 0) LayOutChunk();
            m_file.Write(m_chunk);
            m_chunk.clear();
        }
        m_stamps.push_back(m_start + int64_t(frame.timestamp - m_firstStamp) * 10);
        WriteFrameCount(); // so that the file stays valid if the program is killed
    }

    void Finish() override
    {
        WriteFrameCount();
        m_file.Write(BytesOf(m_stamps));
    }

    int Frames() const override { return int(m_stamps.size()); }

private:
    void LayOutChunk()
    {
        const int shift = m_shift; // copies, so that the loop is vectorised
        const bool bigEndian = m_bigEndian;
        uint8_t* const bytes = m_chunk.data();
        for (size_t at = 0, end = m_chunk.size(); at < end; at += 2) {
            const auto sample = uint16_t(qFromUnaligned<uint16_t>(bytes + at) << shift);
            qToUnaligned(bigEndian ? qToBigEndian(sample) : qToLittleEndian(sample), bytes + at);
        }
    }

    // Leaves the position behind the last whole frame.
    void WriteFrameCount()
    {
        m_file.Seek(kFrameCountAt);
        m_file.Write(BytesOf(std::array{int32_t(Frames())}));
        m_file.Seek(kHeaderBytes + m_frameBytes * Frames());
    }

    RecordFile& m_file;
    const uint64_t m_firstStamp;
    const int m_bitCount, m_colors;
    int64_t m_start = 0;
    bool m_bigEndian = false;
    int m_shift = 0;
    size_t m_rowBytes = 0;
    int64_t m_frameBytes = 0;
    std::vector<int64_t> m_stamps;
    std::vector<uint8_t> m_chunk;
};
} // namespace

std::unique_ptr<VideoWriter> MakeSerWriter(RecordFile& file, const CameraFrame& first, const RecordParams& params)
{
    return std::make_unique<SerWriter>(file, first, params);
}
