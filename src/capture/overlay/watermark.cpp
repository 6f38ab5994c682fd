#include "capture/overlay/watermark.h"

#include "base/bytes.h"
#include "base/files.h"
#include "capture/overlay/markerfigure.h"
#include "capture/overlay/stamp.h"
#include "platform/quandril/bitfields.h"

#include <QPainter>
#include <QtEndian>

using namespace Qt::StringLiterals;

namespace {

constexpr int64_t kMaxFileBytes = int64_t(256) << 20;

// The pixels of an uncompressed bitmap file, all of which are there.
struct BitmapRows {
    explicit BitmapRows(const QByteArray& file);
    const uint8_t* Row(int y) const { return bits + (topDown ? y : height - 1 - y) * RowBytes(width, bitCount); }

    int width, height, bitCount;
    bool topDown;
    BitFields fields{0xFF0000, 0xFF00, 0xFF, 0xFF000000}; // of pixels of 32 bits
    const uint8_t* bits;
};

BitmapRows::BitmapRows(const QByteArray& file)
{
    constexpr qsizetype kHeaders = 14 + sizeof(BitmapInfoHeader);
    if (file.size() < kHeaders || !file.startsWith("BM")) throw Failure("ids_erropenfile");
    ByteReader reader(file);
    reader.Seek(6);
    const auto reserved = reader.Read<uint32_t>();
    const int64_t offset = reader.Read<uint32_t>();
    BitmapInfoHeader header;
    std::memcpy(&header, reader.Take(sizeof header).data(), sizeof header);
    constexpr uint32_t kBitFields = 3, kSizeWithAlpha = 56;
    if (reserved != 0 || header.biSize < sizeof header ||
        (header.biCompression != 0 && header.biCompression != kBitFields))
        throw Failure("ids_erropenfile");
    if (header.biBitCount != 24 && header.biBitCount != 32) throw Failure("ids_watermarkdlg24bit");

    const int64_t rows = std::abs(int64_t(header.biHeight));
    if (header.biWidth <= 0 || rows == 0 || offset < kHeaders ||
        (file.size() - offset) / RowBytes(header.biWidth, header.biBitCount) < rows)
        throw Failure("ids_erropenfile");
    width = header.biWidth;
    height = int(rows);
    bitCount = header.biBitCount;
    topDown = header.biHeight < 0;
    if (header.biCompression == kBitFields) fields = BitFields::Read(reader, header.biSize >= kSizeWithAlpha);
    bits = reinterpret_cast<const uint8_t*>(file.constData()) + offset;
}

void PaintDrawing(QPainter& painter, const Drawing& drawing, QSize size, double scale)
{
    constexpr double kFitted = 0.9;
    const QRectF bounds = drawing.Bounds();
    const double pixels = scale > 0
                              ? scale * drawing.metresPerUnit
                              : kFitted / std::max(bounds.width() / size.width(), bounds.height() / size.height());
    painter.scale(pixels, -pixels);
    painter.translate(-bounds.center());
    for (const auto& [color, path] : drawing.fills)
        painter.fillPath(path, QColor(color));
    for (const auto& [color, path] : drawing.paths) {
        QPen pen(QColor(color), OverlayLineWidth(size));
        pen.setCosmetic(true);
        painter.strokePath(path, pen);
    }
}

} // namespace

QImage PrepareWatermarkBitmap(const QByteArray& file, int transparency)
{
    const BitmapRows bitmap(file);
    const auto colorAt = [](const uint8_t* pixel) { return qRgb(pixel[2], pixel[1], pixel[0]); };
    const QRgb key = colorAt(bitmap.Row(0));
    const int alpha = 255 - transparency * 255 / 100;
    const auto prepared = [&](const uint8_t* pixel) -> QRgb {
        if (bitmap.bitCount == 32) {
            const RgbQuad color = bitmap.fields.ColorOf(qFromLittleEndian<uint32_t>(pixel));
            return qPremultiply(qRgba(color.red, color.green, color.blue, color.reserved));
        }
        if (transparency == 0 && colorAt(pixel) == key) return 0;
        return qRgba(pixel[2] * alpha / 255, pixel[1] * alpha / 255, pixel[0] * alpha / 255, alpha);
    };
    QImage picture = TransparentImage({bitmap.width, bitmap.height});
    for (int y = 0; y < bitmap.height; ++y) {
        const uint8_t* pixels = bitmap.Row(y);
        auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
        for (int x = 0; x < bitmap.width; ++x)
            row[x] = prepared(pixels + x * (bitmap.bitCount / 8));
    }
    return picture;
}

bool IsDrawingPath(const QString& path)
{
    return path.endsWith(".dxf"_L1, Qt::CaseInsensitive) || path.endsWith(".dwg"_L1, Qt::CaseInsensitive);
}

WatermarkSource ReadWatermark(const QString& path, int transparency)
{
    if (path.endsWith(".dwg"_L1, Qt::CaseInsensitive)) throw Failure("ids_watermarkdwg");
    const QByteArray file = ReadWholeFile(path, kMaxFileBytes);
    return ForFile(path, [&]() -> WatermarkSource {
        if (IsDrawingPath(path)) return {path, {}, ReadDxf(file)};
        return {path, PrepareWatermarkBitmap(file, transparency), {}};
    });
}

void PaintWatermark(QPainter& painter, const Watermark& watermark, QSize size, double scale)
{
    if (!watermark.source) return;
    const auto longerSide = [](QSize of) { return std::max({1, of.width(), of.height()}); };
    const double zoom = double(longerSide(size)) / longerSide(watermark.liveSize);
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.translate(QPointF(size.width() / 2, size.height() / 2) + QPointF(watermark.offset) * zoom);
    painter.rotate(watermark.angle / 1000.0);
    if (const QImage& picture = watermark.source->picture; !picture.isNull()) {
        painter.scale(zoom, zoom);
        painter.drawImage(-picture.width() / 2, -picture.height() / 2, picture);
    } else {
        PaintDrawing(painter, watermark.source->drawing, size, scale);
    }
    painter.restore();
}
