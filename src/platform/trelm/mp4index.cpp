#include "platform/trelm/mp4index.h"

#include "base/bytes.h"

namespace {
constexpr int kBoxHead = 8; // the size of an MP4 box and its name

AVIOContext* OpenNowhere()
{
    constexpr int kBuffer = 1 << 16;
    const auto seek = [](void*, int64_t position, int) { return position; };
    auto* buffer = static_cast<uint8_t*>(CheckAlloc(av_malloc(kBuffer)));
    return CheckAlloc(avio_alloc_context(buffer, kBuffer, 1, nullptr, nullptr, nullptr, seek));
}
} // namespace

Mp4Index::Mp4Index(RecordFile& file, const AVFormatContext& fragments)
    : m_file(file), m_muxer(MakeMuxer("mp4")), m_end(file.Size())
{
    m_muxer->pb = OpenNowhere();
    const AVStream& written = *fragments.streams[0];
    AVStream* stream = CheckAlloc(avformat_new_stream(m_muxer.get(), nullptr));
    CheckWritten(avcodec_parameters_copy(stream->codecpar, written.codecpar));
    stream->time_base = written.time_base;
    CheckWritten(av_dict_copy(&m_muxer->metadata, fragments.metadata, 0));
    CheckWritten(avformat_write_header(m_muxer.get(), nullptr));
}

void Mp4Index::Add(const AVPacket& packet)
{
    Place();
    m_held.emplace_back(CheckAlloc(av_packet_clone(&packet)));
}

// A fragment is written when the first frame of the next one comes.
void Mp4Index::Place()
{
    if (m_file.Size() == m_end) return;
    avio_seek(m_muxer->pb, BoxEnd(m_end) + kBoxHead, SEEK_SET); // its frames, one behind the other
    for (const Packet& packet : m_held)
        CheckWritten(av_write_frame(m_muxer.get(), packet.get()));
    m_held.clear();
    m_end = m_file.Size();
    m_file.BeginSync();
}

int64_t Mp4Index::BoxEnd(int64_t start) const
{
    uint8_t size[4];
    m_file.Read(start, size);
    return start + ByteReader(size, ByteOrder::Big).Read<uint32_t>();
}

// Behind the fragments. The muxer also completes the head of its own file: in memory, the index comes to lie over that.
void Mp4Index::WriteIndex()
{
    AVIOContext* memory = nullptr;
    CheckWritten(avio_open_dyn_buf(&memory));
    std::swap(m_muxer->pb, memory);
    const int result = av_write_trailer(m_muxer.get());
    std::swap(m_muxer->pb, memory);
    uint8_t* bytes = nullptr;
    const int size = avio_close_dyn_buf(memory, &bytes);
    const std::unique_ptr<uint8_t, FreeWith<av_freep>> owner(bytes);
    CheckWritten(result);
    m_file.Seek(m_file.Size());
    m_file.Write({bytes, size_t(size)});
}

// The file begins with its type and the index of the fragments, which names no frame. That one becomes the head of a
// single block of data, which reaches up to the new index.
void Mp4Index::Finish()
{
    Place();
    const int64_t start = BoxEnd(0), end = m_file.Size();
    WriteIndex();
    m_file.Sync(); // or a disk that is pulled out may hold the new head without the new index
    ByteWriter head(ByteOrder::Big);
    head.Write(uint32_t(1));          // the size stands behind the name
    head.Write(uint32_t(0x6D646174)); // "mdat"
    head.Write(end - start);
    m_file.Seek(start);
    m_file.Write({reinterpret_cast<const uint8_t*>(head.Bytes().data()), head.Size()});
}
