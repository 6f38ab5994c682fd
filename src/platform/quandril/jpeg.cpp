/*
 * Decodes JPEG into a packed DIB, at full size or down to an eighth, and encodes a DIB as JPEG,
 * both through libjpeg. Reader and Writer wrap the library's struct, and Run turns a jump out of
 * the library into an exception. Full and reduced reading share one path: save the markers, read
 * the header, check the sizes, then read rows straight into the DIB, or by way of a buffer for
 * CMYK. Private data is joined from its segments on reading and split into them on writing.
 */
#include "platform/quandril/codec.h"

#include "base/files.h"
#include "platform/quandril/orientation.h"
#include "platform/quandril/reduced.h"

#include <QFile>
#include <csetjmp>
#include <cstdio>

#include <jerror.h>
#include <jpeglib.h>

namespace {

// Private data lies in numbered segments of at most 64 KB with a name in front. Longer data goes on in the next segment
// of the same name.
struct SegmentKind {
    int marker;
    QByteArrayView name;
};
// The lengths are given because the zero bytes belong to the names.
constexpr SegmentKind kExif{JPEG_APP0 + 1, QByteArrayView("Exif\0\0", 6)};
constexpr SegmentKind kBlob{JPEG_APP0 + 9, QByteArrayView("Orvalen\0", 8)};

// Damage that the library only warns of: it would go on with grey where the picture is missing.
constexpr int kDamage[] = {JWRN_JPEG_EOF, JWRN_HIT_MARKER, JWRN_HUFF_BAD_CODE, JWRN_MUST_RESYNC};

// A progressive JPEG has about ten scans. A hostile one has thousands, each worked on for seconds.
constexpr int kMaxScans = 100;

// The library's side of one file, for reading or writing. A failing call does a longjmp; Run turns that into
// a Failure.
template <class Info> struct JpegHandle {
    // None must be 0, which setjmp returns when it is first passed; a jump brings one of the
    // others.
    enum Jump { None, Damaged, Stopped };

    JpegHandle()
    {
        // The error handler has to be in place before the library's create call, which can already
        // fail.
        info.err = jpeg_std_error(&errors);
        info.client_data = this;
        errors.error_exit = [](j_common_ptr common) { Of(common)->JumpOut(Damaged); };
        errors.emit_message = [](j_common_ptr common, int level) {
            // A negative level is a warning. One that isn't in kDamage is dropped, and decoding
            // goes on.
            if (level < 0 && std::ranges::count(kDamage, common->err->msg_code)) Of(common)->JumpOut(Damaged);
        };
    }
    ~JpegHandle() { jpeg_destroy(Common()); }
    JpegHandle(const JpegHandle&) = delete;

    // What the calls own would be lost by a jump, so they may own nothing that needs a destructor.
    template <class Calls> void Run(Calls calls)
    {
        // The target of the jump lasts as long as this call of Run, so a library call that can
        // fail belongs inside one. Exceptions are thrown here, once the jump has left the
        // library's C code, and not in the callbacks.
        switch (setjmp(jump)) {
        case None:
            calls();
            return;
        case Damaged: {
            if (errors.msg_code == JERR_BAD_PRECISION)
                ThrowUnsupported(QStringLiteral("JPEG, %1-bit").arg(info.data_precision));
            if (errors.msg_code == JERR_SOF_UNSUPPORTED)
                ThrowUnsupported(QStringLiteral("JPEG, lossless or hierarchical"));
            char text[JMSG_LENGTH_MAX];
            errors.format_message(Common(), text);
            ThrowDamaged(QString::fromLatin1(text));
        }
        default:
            // Stopped has two causes: the user cancelled, or there were too many scans, which
            // counts as damage.
            if (progress) progress->ThrowIfCancelled();
            ThrowDamaged();
        }
    }

    // The library calls this again and again while it reads.
    void Watch(Progress* newProgress)
    {
        progress = newProgress;
        monitor.progress_monitor = [](j_common_ptr common) {
            auto* handle = Of(common);
            // While the scans of a progressive file are read, output_scanline is still 0; the
            // report moves on once rows come out.
            if (handle->progress) handle->progress->Report(handle->info.output_scanline, handle->info.output_height);
            if (handle->info.input_scan_number > kMaxScans || (handle->progress && handle->progress->IsCancelled()))
                handle->JumpOut(Stopped);
        };
        // To be set after the create call, which clears the struct but for err and client_data.
        info.progress = &monitor;
    }

    [[noreturn]] void JumpOut(Jump reason) { std::longjmp(jump, reason); }
    static JpegHandle* Of(j_common_ptr common) { return static_cast<JpegHandle*>(common->client_data); }
    j_common_ptr Common() { return reinterpret_cast<j_common_ptr>(&info); }

    Info info{};
    jpeg_error_mgr errors{};
    jpeg_progress_mgr monitor{};
    Progress* progress = nullptr;
    std::jmp_buf jump;
};
using Reader = JpegHandle<jpeg_decompress_struct>;
using Writer = JpegHandle<jpeg_compress_struct>;

bool IsOfKind(const jpeg_marker_struct& segment, const SegmentKind& kind)
{
    return segment.marker == kind.marker && QByteArrayView(segment.data, segment.data_length).startsWith(kind.name);
}

// Comments and application segments. APP0 and APP14 are the library's own matter: resolution and colour transform.
void SaveMarkers(jpeg_decompress_struct& info)
{
    // One byte is enough for a segment to appear in the list that HasForeignSegments goes through.
    // The markers of kExif and kBlob are kept whole, since TakeSegments needs their content.
    jpeg_save_markers(&info, JPEG_COM, 1);
    for (int marker = JPEG_APP0 + 1; marker <= JPEG_APP0 + 15; ++marker)
        if (marker != JPEG_APP0 + 14)
            jpeg_save_markers(&info, marker, marker == kExif.marker || marker == kBlob.marker ? 0xFFFF : 1);
}

bool HasForeignSegments(const Reader& reader)
{
    for (auto* segment = reader.info.marker_list; segment; segment = segment->next)
        if (!IsOfKind(*segment, kExif) && !IsOfKind(*segment, kBlob)) return true;
    return false;
}

QByteArray TakeSegments(const Reader& reader, const SegmentKind& kind)
{
    QByteArray data;
    for (auto* segment = reader.info.marker_list; segment; segment = segment->next)
        if (IsOfKind(*segment, kind))
            data.append(QByteArrayView(segment->data, segment->data_length).sliced(kind.name.size()));
    return data;
}

void WriteSegments(Writer& writer, const SegmentKind& kind, const QByteArray& data)
{
    // The length field of a segment counts its own 2 bytes, which leaves 65533. With the 6 of the
    // EXIF name 65527 remain, so 70000 bytes are split into 65527 and 4473.
    const qsizetype room = 65533 - kind.name.size();
    for (qsizetype done = 0; done < data.size(); done += room) {
        // Built outside Run, so that a jump skips no destructor.
        const QByteArray segment = kind.name.toByteArray() + data.mid(done, room);
        writer.Run(
            [&] { jpeg_write_marker(&writer.info, kind.marker, SpanOf(segment).data(), unsigned(segment.size())); });
    }
}

// What EXIF says is more exact and counts first.
void ReadResolution(const jpeg_decompress_struct& info, PackedDib& image)
{
    // 72 dots per inch become 72 / 0.0254 = 2835 per metre. Without a unit the numbers are mere
    // proportions, so the resolution is set to 0.
    const double unit = info.density_unit == 1 ? 1 / 0.0254 : info.density_unit == 2 ? 100 : 0; // inches, centimetres
    image.SetResolution(int(std::lround(info.X_density * unit)), int(std::lround(info.Y_density * unit)));
}

void WriteResolution(const PackedDib& image, jpeg_compress_struct& info)
{
    const long x = std::lround(image.Header().biXPelsPerMeter * 0.0254);
    const long y = std::lround(image.Header().biYPelsPerMeter * 0.0254);
    // The fields have 16 bits. Outside of that range the library's defaults stay.
    if (std::min(x, y) < 1 || std::max(x, y) > 65535) return;
    info.density_unit = 1;
    info.X_density = UINT16(x);
    info.Y_density = UINT16(y);
}

// CMYK to BGR. The usual writers store it inverted.
void StoreCmyk(const uint8_t* cmyk, int width, bool isInverted, uint8_t* row)
{
    // Inverted values are already light and not ink, so they are multiplied as they are: 200 with
    // a black of 128 gives (200 * 128 + 127) / 255 = 100. Others are turned round first, as v ^
    // 255 is 255 - v.
    const int flip = isInverted ? 0 : 255;
    for (int x = 0; x < width; ++x, cmyk += 4, row += 3)
        for (int i = 0; i < 3; ++i)
            row[i] = uint8_t(((cmyk[2 - i] ^ flip) * (cmyk[3] ^ flip) + 127) / 255);
}

void ReadCmykRows(Reader& reader, PackedDib& image)
{
    const auto rows = EditRows<uint8_t>(image);
    const int width = int(reader.info.output_width);
    std::vector<uint8_t> cmyk(size_t(width) * 4);
    uint8_t* in = cmyk.data();
    // Leaves output_scanline at the end, so the row loop in DecodeReduced finds nothing to do and
    // just finishes.
    for (int64_t y = 0; y < reader.info.output_height; ++y) {
        reader.Run([&] { jpeg_read_scanlines(&reader.info, &in, 1); });
        StoreCmyk(in, width, reader.info.saw_Adobe_marker, rows[y]);
    }
}

std::vector<uint8_t*> RowPointers(PackedDib& image)
{
    const auto rows = EditRows<uint8_t>(image);
    std::vector<uint8_t*> pointers(static_cast<size_t>(image.Height()));
    for (int y = 0; y < image.Height(); ++y)
        pointers[size_t(y)] = rows[y];
    return pointers;
}

// As Quandril_OpenReducedJpeg says.
void ChooseReduction(jpeg_decompress_struct& info, unsigned minSide)
{
    // Halves as long as the longer side doesn't fall below minSide: 4000 with a minSide of 900
    // goes to 2000 and 1000, but not to 500, so the denominator is 4.
    const unsigned side = std::max(info.image_width, info.image_height);
    info.scale_num = info.scale_denom = 1;
    while (info.scale_denom < 8 && side / (2 * info.scale_denom) >= minSide)
        info.scale_denom *= 2;
    jpeg_calc_output_dimensions(&info);
}

Codec::Decoded DecodeReduced(std::span<const uint8_t> bytes, Progress* progress, unsigned minSide, QSize* fullSize)
{
    Reader reader;
    jpeg_decompress_struct& info = reader.info;
    reader.Run([&] {
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, bytes.data(), bytes.size());
        // Before the header is read, or the segments in front of the picture would be skipped.
        SaveMarkers(info);
        jpeg_read_header(&info, TRUE);
    });
    reader.Watch(progress);
    QByteArray exif = TakeSegments(reader, kExif), blob = TakeSegments(reader, kBlob);

    const bool isGray = info.jpeg_color_space == JCS_GRAYSCALE;
    const bool isCmyk = info.num_components == 4;
    const ReadLosses losses{.converted = isCmyk, .metadata = HasForeignSegments(reader)};
    const int bitCount = isGray ? 8 : 24;
    // The library holds a coefficient of 16 bits per sample, so three components add 48 bits a
    // pixel to the 24 of the DIB.
    const int kept = jpeg_has_multiple_scans(&info) ? 16 * info.num_components : 0; // until the last scan is in
    CheckPictureSize(info.image_width, info.image_height, bitCount + kept);
    CheckPixelsPerByte(info.image_width, info.image_height, bytes.size());
    info.out_color_space = isGray ? JCS_GRAYSCALE : isCmyk ? JCS_CMYK : JCS_EXT_BGR;
    reader.Run([&] { ChooseReduction(info, minSide); });
    if (fullSize) *fullSize = {int(info.image_width), int(info.image_height)};
    PackedDib image(int(info.output_width), int(info.output_height), bitCount);

    std::vector<uint8_t*> pointers = RowPointers(image);
    reader.Run([&] { jpeg_start_decompress(&info); });
    if (isCmyk) ReadCmykRows(reader, image);
    reader.Run([&] {
        // The library may deliver fewer rows than asked for, so output_scanline says where to go
        // on.
        while (info.output_scanline < info.output_height)
            jpeg_read_scanlines(&info, &pointers[info.output_scanline], info.output_height - info.output_scanline);
        jpeg_finish_decompress(&info);
    });
    ReadResolution(info, image);
    return {.image = std::move(image), .exif = std::move(exif), .blob = std::move(blob), .losses = losses};
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress* progress)
{
    // No side reaches UINT_MAX when halved, so the picture keeps its full size.
    return DecodeReduced(bytes, progress, UINT_MAX, nullptr);
}

QByteArray Encode(const PackedDib& original, const Codec::Extras& extras, const SaveOptions& options)
{
    const bool isGray = IsGrayscaleDib(original);
    const bool isBgrx = original.Kind() == PixelKind::Bgrx32;
    const PackedDib image = isGray || isBgrx ? original : ExpandDibTo24(original);

    // An upper bound of the file size. What isn't used is never touched, so it costs nothing.
    const size_t blocks = size_t(image.Width() / 8 + 1) * size_t(image.Height() / 8 + 1);
    // Room for 6 bytes a pixel: 100 x 80 gives 13 * 11 blocks and so 54912 bytes, plus the extras
    // twice and 4096.
    unsigned long size = 64 * 6 * blocks + 2 * size_t(extras.exif.size() + extras.blob.size()) + 4096;
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(size);
    uint8_t* file = buffer.get();

    Writer writer;
    jpeg_compress_struct& info = writer.info;
    writer.Run([&] {
        jpeg_create_compress(&info);
        // The library writes into the buffer and on finishing sets size to the bytes used.
        jpeg_mem_dest(&info, &file, &size);
        info.image_width = JDIMENSION(image.Width());
        info.image_height = JDIMENSION(image.Height());
        info.input_components = isGray ? 1 : isBgrx ? 4 : 3;
        info.in_color_space = isGray ? JCS_GRAYSCALE : isBgrx ? JCS_EXT_BGRX : JCS_EXT_BGR;
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, options.quality, TRUE);
        // Chroma subsampling doesn't show in photos, but in fine coloured structures.
        if (options.quality >= 90) info.comp_info[0].h_samp_factor = info.comp_info[0].v_samp_factor = 1;
        // After jpeg_set_defaults, which resets the density.
        WriteResolution(image, info);
        jpeg_start_compress(&info, TRUE);
    });
    // The library accepts markers between the start and the first row.
    WriteSegments(writer, kExif, extras.exif);
    WriteSegments(writer, kBlob, extras.blob);
    writer.Run([&] {
        while (info.next_scanline < info.image_height) {
            auto* row = const_cast<uint8_t*>(image.Row(int(info.next_scanline))); // the library only reads it
            jpeg_write_scanlines(&info, &row, 1);
        }
        jpeg_finish_compress(&info);
    });
    return CopyOf(file, size);
}

bool Matches(std::span<const uint8_t> bytes)
{
    return bytes.size() > 2 && bytes[0] == 0xFF && bytes[1] == 0xD8 && bytes[2] == 0xFF;
}

} // namespace

const Codec JpegCodec = {Matches, Decode, Encode};

std::optional<ReducedImage> Quandril_OpenReducedJpeg(const QString& path, int minSide, Progress* progress)
{
    QFile start(path);
    OpenForReading(start);
    // Three bytes are enough to turn away other formats before the FileBlock is made.
    if (!JpegCodec.matches(SpanOf(start.read(3)))) return std::nullopt;
    const FileBlock file(path, INT_MAX);
    return ForFile(path, [&] {
        QSize size;
        // As unsigned, a negative minSide is larger than any side, so nothing is reduced; 0 always
        // gives an eighth.
        Codec::Decoded decoded = DecodeReduced(file.Bytes(), progress, unsigned(minSide), &size);
        const int orientation = ParseExif(decoded.exif).orientation;
        // The full size is turned like the picture, so the two still match.
        return ReducedImage{ApplyExifOrientation(std::move(decoded.image), orientation),
                            ApplyExifOrientation(size, orientation)};
    });
}
