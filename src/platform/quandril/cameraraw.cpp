/*
 * Develops camera RAW data with LibRaw into a picture of 16 bits per channel and carries the
 * details of the shot over as EXIF. The data is opened, checked for size, unpacked, developed and
 * copied out, in the order LibRaw needs. Each result goes through Check, which turns error codes
 * into exceptions; a callback reports progress and passes on cancelling.
 */
#include "platform/quandril/cameraraw.h"

#include <QDateTime>
#include <libraw/libraw.h>

namespace {

void Check(int result, const Progress* progress)
{
    if (result == LIBRAW_SUCCESS) return;
    // Cancelling makes LibRaw fail as well. Asking first keeps that from being reported as a
    // damaged file.
    if (progress) progress->ThrowIfCancelled();
    if (result == LIBRAW_UNSUFFICIENT_MEMORY) throw Failure("ids_memory");
    ThrowDamaged(QString::fromLatin1(LibRaw::strerror(result)));
}

int ReportStage(void* data, LibRaw_progress stage, int, int)
{
    // Each stage has a bit of its own.
    auto* progress = static_cast<Progress*>(data);
    // The position of the bit serves as the step: stage 1 << 4 is step 4.
    progress->Report(std::countr_zero(unsigned(stage)), std::countr_zero(unsigned(LIBRAW_PROGRESS_STRETCH)));
    // Anything but zero makes LibRaw stop.
    return progress->IsCancelled();
}

// 48 degrees, 30 minutes and 36 seconds are 48.51 degrees, so 48510000, negative for the given
// reference. Values over 180 or not a number become 0.
int32_t Microdegrees(const float (&parts)[3], char reference, char negative)
{
    const double degrees = double(parts[0]) + double(parts[1]) / 60 + double(parts[2]) / 3600;
    return degrees <= 180 ? int32_t(std::lround(degrees * 1e6)) * (reference == negative ? -1 : 1) : 0;
}

CaptureInfo CaptureOf(const libraw_data_t& raw)
{
    CaptureInfo capture;
    capture.model = QString::fromUtf8(raw.idata.model);
    capture.serialNumber = QString::fromUtf8(raw.shootinginfo.BodySerial);
    capture.observer = QString::fromUtf8(raw.other.artist);
    capture.description = QString::fromUtf8(raw.other.desc).trimmed();
    // Limited before the cast, which is undefined for values outside the range of the integer.
    capture.gain = int32_t(std::clamp(raw.other.iso_speed, 0.f, 1e9f));
    // In millionths, 1/250 s becomes 4000/1000000. Just under 2000 s still fits into 32 bits.
    if (const double seconds = raw.other.shutter; seconds > 0 && seconds < 2000) {
        capture.exposureNumerator = int32_t(std::lround(seconds * 1e6));
        capture.exposureDenominator = 1'000'000;
    }
    if (raw.other.timestamp > 0)
        capture.originalTime =
            QDateTime::fromSecsSinceEpoch(raw.other.timestamp).toString(QStringLiteral("yyyy-MM-ddTHH:mm:ss"));
    if (const libraw_gps_info_t& gps = raw.other.parsed_gps; gps.gpsparsed) {
        capture.latitude = Microdegrees(gps.latitude, gps.latref, 'S');
        capture.longitude = Microdegrees(gps.longitude, gps.longref, 'W');
    }
    return capture;
}

// There are too many cameras to know the marks of their files, so the library is asked.
bool Matches(std::span<const uint8_t> bytes)
{
    const auto raw = std::make_unique<LibRaw>(LIBRAW_OPIONS_NO_DATAERR_CALLBACK);
    return raw->open_buffer(const_cast<uint8_t*>(bytes.data()), bytes.size()) == LIBRAW_SUCCESS;
}

} // namespace

Codec::Decoded ReadCameraRaw(std::span<const uint8_t> bytes, Progress* progress)
{
    const auto raw = std::make_unique<LibRaw>(); // far too large for the stack
    bool isDamaged = false;
    // Damaged data is reported through this handler, so the flag must be looked at after
    // unpacking, even if that succeeded.
    raw->set_dataerror_handler([](void* flag, const char*, int) { *static_cast<bool*>(flag) = true; }, &isDamaged);
    if (progress) raw->set_progress_handler(ReportStage, progress);
    Check(raw->open_buffer(const_cast<uint8_t*>(bytes.data()), bytes.size()), progress); // it is only read
    const libraw_image_sizes_t& sizes = raw->imgdata.sizes;
    CheckPictureSize(sizes.raw_width, sizes.raw_height, 16 + 64 + 48); // as read, while it is developed, and the result

    libraw_output_params_t& parameters = raw->imgdata.params;
    parameters.output_bps = 16;
    parameters.gamm[0] = 1 / 2.4; // sRGB
    parameters.gamm[1] = 12.92;
    parameters.use_camera_wb = 1;
    parameters.no_auto_bright = 1;
    Check(raw->unpack(), progress);
    if (isDamaged) ThrowDamaged();
    Check(raw->dcraw_process(), progress);

    int width = 0, height = 0, colors = 0, bits = 0;
    raw->get_mem_image_format(&width, &height, &colors, &bits);
    if (colors != 1 && colors != 3) ThrowUnsupported(QStringLiteral("Camera RAW, %1 colours").arg(colors));
    PackedDib image(width, height, colors * 16);
    const auto rows = EditRows<uint8_t>(image);
    // Rows lie bottom-up in memory: LibRaw starts at the top one and steps backwards by the
    // negative stride. The 1 asks for blue first.
    Check(raw->copy_mem_image(rows[0], -int(image.Stride()), 1), progress);
    // Needs the picture, so it comes before the move below.
    QByteArray exif = BuildExif(CaptureOf(raw->imgdata), image);
    return {.image = std::move(image), .exif = std::move(exif), .losses = {.converted = true}};
}

const Codec CameraRawCodec = {Matches, ReadCameraRaw, nullptr};
