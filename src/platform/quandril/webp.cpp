/*
 * Reads and writes WebP pictures, using libwebp for the pixels and its mux for the container
 * around them. Decode opens the container, decodes the first frame, puts it on a white canvas and
 * collects the EXIF and private chunks along with a note of what was lost. Encode goes the other
 * way: it compresses the picture, wraps the result in a mux, adds the chunks that aren't empty and
 * assembles the file. Both muxes refer to their input without copying it, so those bytes must
 * outlive them.
 */
#include "platform/quandril/codec.h"

#include "base/memory.h"

#include <cstring>
#include <webp/decode.h>
#include <webp/encode.h>
#include <webp/mux.h>

namespace {

constexpr char kBlobChunk[] = "meas";
constexpr char kExifChunk[] = "EXIF";

using Mux = std::unique_ptr<WebPMux, decltype(&WebPMuxDelete)>;

// A missing chunk gives an empty array. The data belongs to the mux, so it is copied to outlast
// it.
QByteArray TakeChunk(const Mux& mux, const char* name)
{
    WebPData data{};
    if (WebPMuxGetChunk(mux.get(), name, &data) != WEBP_MUX_OK) return {};
    return CopyOf(data.bytes, data.size);
}

PackedDib DecodeFrame(const WebPData& data)
{
    WebPDecoderConfig config;
    if (!WebPInitDecoderConfig(&config) || WebPGetFeatures(data.bytes, data.size, &config.input) != VP8_STATUS_OK)
        ThrowDamaged();
    const bool hasAlpha = config.input.has_alpha;
    // The size comes from the file, so it is checked before memory is allocated for it.
    CheckPictureSize(config.input.width, config.input.height, 32);
    PackedDib frame(config.input.width, config.input.height, hasAlpha ? 32 : 24);
    config.options.use_threads = 1;
    // The rows of a DIB are stored from the bottom up, so the decoder writes them in reverse.
    config.options.flip = 1;
    config.output.colorspace = hasAlpha ? MODE_BGRA : MODE_BGR;
    // The decoder writes straight into the frame's own bits, which leaves no output buffer to
    // free.
    config.output.is_external_memory = 1;
    config.output.u.RGBA = {frame.EditBits(), int(frame.Stride()), size_t(frame.Stride() * frame.Height())};
    if (WebPDecode(data.bytes, data.size, &config) != VP8_STATUS_OK) ThrowDamaged();
    return hasAlpha ? BlendOnWhite(frame, EmptyAlpha::IsTransparent) : frame;
}

// The first frame of an animation may cover only a part of the picture.
PackedDib PlaceOnWhite(const PackedDib& frame, int left, int top, int width, int height)
{
    if (frame.Width() == width && frame.Height() == height) return frame;
    // The copy below relies on this check to stay within the picture.
    if (left < 0 || top < 0 || left + frame.Width() > width || top + frame.Height() > height) ThrowDamaged();
    PackedDib picture(width, height, 24);
    const auto rows = EditRows<uint8_t>(picture);
    for (int y = 0; y < height; ++y)
        std::memset(rows[y], 255, size_t(width) * 3);
    // Both pictures must have 3 bytes a pixel here. A frame of 100 x 80 at left 20, top 10 fills
    // rows 10 to 89, from byte 60 of each.
    for (int y = 0; y < frame.Height(); ++y)
        std::memcpy(rows[top + y] + int64_t(left) * 3, frame.Row(y), size_t(frame.Width()) * 3);
    return picture;
}

ReadLosses LossesOf(const Mux& mux)
{
    uint32_t features = 0;
    int frames = 0;
    WebPMuxGetFeatures(mux.get(), &features);
    // Only animations have ANMF chunks; a plain picture counts 0 and so has no more pages.
    WebPMuxNumChunks(mux.get(), WEBP_CHUNK_ANMF, &frames);
    return {.morePages = frames > 1,
            .converted = bool(features & ALPHA_FLAG),
            .metadata = bool(features & (ICCP_FLAG | XMP_FLAG))};
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress*)
{
    const WebPData file{bytes.data(), bytes.size()};
    const Mux mux(WebPMuxCreate(&file, 0), WebPMuxDelete);
    int width = 0, height = 0;
    WebPMuxFrameInfo info{};
    if (!mux || WebPMuxGetCanvasSize(mux.get(), &width, &height) != WEBP_MUX_OK ||
        WebPMuxGetFrame(mux.get(), 1, &info) != WEBP_MUX_OK)
        ThrowDamaged();
    // WebPMuxGetFrame allocates the bitstream for its caller, so it needs an owner before anything
    // below can throw.
    const std::unique_ptr<WebPData, decltype(&WebPDataClear)> frame(&info.bitstream, WebPDataClear);
    CheckPictureSize(width, height, 24);
    CheckPixelsPerByte(width, height, bytes.size());
    PackedDib image = PlaceOnWhite(DecodeFrame(*frame), info.x_offset, info.y_offset, width, height);
    return {.image = std::move(image),
            .exif = TakeChunk(mux, kExifChunk),
            .blob = TakeChunk(mux, kBlobChunk),
            .losses = LossesOf(mux)};
}

struct Picture : WebPPicture {
    Picture()
    {
        if (!WebPPictureInit(this)) throw std::bad_alloc();
    }
    ~Picture() { WebPPictureFree(this); }
    // A copy would free the same buffers a second time.
    Picture(const Picture&) = delete;
};

QByteArray EncodeFrame(const PackedDib& image, const SaveOptions& options)
{
    WebPConfig config;
    if (!WebPConfigInit(&config)) throw std::bad_alloc();
    config.quality = float(options.quality);
    config.method = 2; // higher ones take three times as long and save nothing on camera pictures
    // The preset replaces the quality and method set above, so it must come after them.
    if (options.lossless) WebPConfigLosslessPreset(&config, 1);
    config.thread_level = 1;

    constexpr int kLossless = 29, kLossy = 2; // bytes for each pixel, as measured
    // For 4000 x 3000 pixels this asks for 348 million bytes when lossless, 24 million otherwise.
    // The cast keeps the product from overflowing an int.
    CheckMemory(int64_t(image.Width()) * image.Height() * (options.lossless ? kLossless : kLossy));

    QByteArray bytes;
    Picture picture;
    // This decides whether the import fills ARGB or YUV planes, so it must be set before it.
    picture.use_argb = options.lossless;
    picture.width = image.Width();
    picture.height = image.Height();
    picture.custom_ptr = &bytes;
    // The encoder calls this repeatedly with successive pieces; returning 1 lets it go on.
    picture.writer = [](const uint8_t* data, size_t size, const WebPPicture* target) {
        static_cast<QByteArray*>(target->custom_ptr)->append(QByteArrayView(data, qsizetype(size)));
        return 1;
    };
    // Starting at the top row, the negative stride walks back through the bottom-up memory.
    if (!WebPPictureImportBGR(&picture, image.Row(0), -int(image.Stride()))) throw std::bad_alloc();
    if (!WebPEncode(&config, &picture))
        throw Failure(picture.error_code == VP8_ENC_ERROR_OUT_OF_MEMORY ? "ids_memory" : "ids_toobigforformat");
    return bytes;
}

QByteArray Encode(const PackedDib& image, const Codec::Extras& extras, const SaveOptions& options)
{
    CheckSides(image, WEBP_MAX_DIMENSION);
    const QByteArray frame = EncodeFrame(ExpandDibTo24(image), options);
    const WebPData file{SpanOf(frame).data(), size_t(frame.size())};
    const Mux mux(WebPMuxCreate(&file, 0), WebPMuxDelete);
    const auto addChunk = [&](const char* name, const QByteArray& bytes) {
        const WebPData data{SpanOf(bytes).data(), size_t(bytes.size())};
        // An empty extra leaves its chunk out. The mux only refers to the bytes, which the
        // caller's extras keep alive until the file is assembled.
        if (data.size > 0 && WebPMuxSetChunk(mux.get(), name, &data, 0) != WEBP_MUX_OK) throw std::bad_alloc();
    };
    addChunk(kExifChunk, extras.exif);
    addChunk(kBlobChunk, extras.blob);
    WebPData whole{};
    if (WebPMuxAssemble(mux.get(), &whole) != WEBP_MUX_OK) throw std::bad_alloc();
    // The assembled file is libwebp's memory and is freed even if copying it throws.
    const std::unique_ptr<WebPData, decltype(&WebPDataClear)> owner(&whole, WebPDataClear);
    return CopyOf(whole.bytes, whole.size);
}

bool Matches(std::span<const uint8_t> bytes)
{
    // Bytes 4 to 7 hold the RIFF size, which differs from file to file, so they aren't compared.
    // The length is tested first, so short input isn't read past its end.
    return bytes.size() > 12 && std::memcmp(bytes.data(), "RIFF", 4) == 0 && std::memcmp(&bytes[8], "WEBP", 4) == 0;
}

} // namespace

const Codec WebPCodec = {Matches, Decode, Encode};
