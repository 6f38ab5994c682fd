#include "platform/v4l2/jpegframes.h"

#include <csetjmp>
#include <cstdio>

#include <jerror.h>
#include <jpeglib.h>

// The library leaves an unreadable frame by longjmp. Damage that it only warns of counts as well: it would go on with
// grey where the picture is missing.
struct JpegFrames::Reader {
    Reader()
    {
        info.err = jpeg_std_error(&errors);
        info.client_data = this;
        errors.error_exit = [](j_common_ptr common) { JumpOut(common); };
        errors.emit_message = [](j_common_ptr common, int level) {
            constexpr int kDamage[] = {JWRN_JPEG_EOF, JWRN_HIT_MARKER, JWRN_HUFF_BAD_CODE, JWRN_MUST_RESYNC};
            if (level < 0 && std::ranges::count(kDamage, common->err->msg_code)) JumpOut(common);
        };
    }
    ~Reader() { jpeg_destroy_decompress(&info); }
    Reader(const Reader&) = delete;

    [[noreturn]] static void JumpOut(j_common_ptr common)
    {
        std::longjmp(static_cast<Reader*>(common->client_data)->jump, 1);
    }

    // Whatever the calls own would be lost by a jump, so they own nothing.
    template <class Calls> bool Run(Calls calls)
    {
        if (setjmp(jump)) {
            jpeg_abort_decompress(&info);
            return false;
        }
        calls();
        return true;
    }

    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    std::jmp_buf jump;
};

JpegFrames::JpegFrames() : m_reader(std::make_unique<Reader>())
{
    m_reader->Run([this] { jpeg_create_decompress(&m_reader->info); });
}

JpegFrames::~JpegFrames() = default;

PackedDib JpegFrames::Decode(std::span<const uint8_t> bytes, QSize size)
{
    jpeg_decompress_struct& info = m_reader->info;
    const bool isRead = m_reader->Run([&] {
        jpeg_mem_src(&info, bytes.data(), bytes.size());
        jpeg_read_header(&info, TRUE);
    });
    // Some cameras fill the last blocks with rows that aren't part of the picture.
    const auto width = JDIMENSION(size.width()), height = JDIMENSION(size.height());
    if (!isRead || info.image_width != width || info.image_height < height) return {};

    const bool isGray = info.jpeg_color_space == JCS_GRAYSCALE;
    info.out_color_space = isGray ? JCS_GRAYSCALE : JCS_EXT_BGR;
    PackedDib image(size.width(), size.height(), isGray ? 8 : 24);
    uint8_t* const top = image.EditBits() + (image.Height() - 1) * image.Stride();
    const int64_t stride = image.Stride();
    const bool isWhole = m_reader->Run([&] {
        jpeg_start_decompress(&info);
        while (info.output_scanline < height) {
            uint8_t* row = top - info.output_scanline * stride;
            jpeg_read_scanlines(&info, &row, 1);
        }
        jpeg_abort_decompress(&info);
    });
    return isWhole ? image : PackedDib();
}
