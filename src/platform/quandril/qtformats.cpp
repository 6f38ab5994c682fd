#include "platform/quandril/codec.h"

#include <QBuffer>
#include <QImageReader>

namespace {

constexpr int kDrawingSide = 1024; // drawings have no pixels of their own: small ones are drawn at this size
constexpr int kLargestSide = 8192;

QSize DrawingSize(const QSize& size)
{
    const int side = std::max(size.width(), size.height());
    if (side >= kDrawingSide && side <= kLargestSide) return size;
    const int wanted = std::clamp(side, kDrawingSide, kLargestSide);
    return size.scaled(wanted, wanted, Qt::KeepAspectRatio).expandedTo({1, 1});
}

// Rare formats are left to Qt. It finds out itself what it has before it.
Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress*)
{
    QByteArray source = QByteArray::fromRawData(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
    QBuffer buffer(&source);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer);
    const QSize size = reader.size();
    if (size.isValid()) CheckPictureSize(size.width(), size.height(), 32);
    if (reader.format().startsWith("svg") && size.isValid()) reader.setScaledSize(DrawingSize(size));
    const ReadLosses losses{.morePages = reader.imageCount() > 1, .converted = true};
    QImage image;
    if (!reader.read(&image)) ThrowDamaged(reader.errorString());
    return {.image = PictureFromQt(image), .losses = losses};
}

bool Matches(std::span<const uint8_t> bytes)
{
    return !bytes.empty();
}

} // namespace

const Codec QtCodec = {Matches, Decode, nullptr};
