#pragma once

#include "platform/trelm/avtypes.h"
#include "platform/trelm/recordfile.h"

#include <vector>

// Turns a complete fragmented MP4 file into a plain one, with its length and one index of all frames, as many players
// and editors expect. No frame is moved or copied, and up to the last step the fragments can be played.
class Mp4Index {
public:
    Mp4Index(RecordFile& file, const AVFormatContext& fragments); // whose header is written
    void Add(const AVPacket& packet); // call it for each packet that was given to the writer of the fragments
    void Finish();                    // when the last fragment is in the file

private:
    void Place();
    int64_t BoxEnd(int64_t start) const;
    void WriteIndex();

    RecordFile& m_file;
    Muxer m_muxer;              // of the plain file; only the index of its output is used
    std::vector<Packet> m_held; // of the fragment that is still to be written
    int64_t m_end;              // of the last one
};
