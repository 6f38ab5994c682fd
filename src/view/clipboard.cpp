#include "view/clipboard.h"

#include "base/bytes.h"
#include "base/failure.h"
#include "image/convert.h"
#include "image/dib.h"
#include "platform/quandril/codec.h"
#include "view/scopeview.h"
#include "view/stillimage.h"

#include <QClipboard>
#include <QDataStream>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

namespace {

const QString kExact = QStringLiteral("application/x-orvalen-image");    // the image block as it is
const QString kInfo = QStringLiteral("application/x-orvalen-imageinfo"); // what is known about it
const QString kPicture = QStringLiteral("application/x-qt-image");       // Qt offers it as PNG, BMP and so on

QByteArray PackInfo(const NewImage& picture)
{
    QByteArray bytes;
    QDataStream(&bytes, QIODevice::WriteOnly) << picture.scale << picture.info.storedBits << picture.info.capture.header
                                              << BuildExif(picture.info.capture, picture.image);
    return bytes;
}

void UnpackInfo(const QByteArray& bytes, NewImage& picture)
{
    QMap<QString, QString> header;
    QByteArray exifBytes;
    QDataStream(bytes) >> picture.scale >> picture.info.storedBits >> header >> exifBytes;
    const ExifData exif = ParseExif(exifBytes);
    picture.info.capture = exif.capture;
    picture.info.capture.header = header;
    picture.info.hasCapture = exif.hasCapture;
}

class ImageMime : public QMimeData {
public:
    explicit ImageMime(const NewImage& picture) : m_picture(picture) {}
    QStringList formats() const override { return {kExact, kInfo, kPicture}; }
    bool hasFormat(const QString& type) const override { return formats().contains(type); }

protected:
    QVariant retrieveData(const QString& type, QMetaType) const override
    {
        if (type == kPicture) return ImageFromDib(m_picture.image);
        if (type == kInfo) return PackInfo(m_picture);
        if (type != kExact) return {};
        const auto bytes = m_picture.image.Bytes();
        return QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
    }

private:
    NewImage m_picture;
};

} // namespace

QMimeData* MimeOfImage(const NewImage& picture)
{
    return new ImageMime(picture);
}

void CopyToClipboard(const NewImage& picture)
{
    if (picture.image.IsNull()) throw Failure("ids_noimage");
    QGuiApplication::clipboard()->setMimeData(MimeOfImage(picture));
}

void Copy(const CScopeView& view)
{
    NewImage copy{.scale = view.Source().Scale()};
    copy.image = view.Source().Copy(&copy.info.capture);
    if (const StillImage* still = view.Still()) copy.info.storedBits = still->Info().storedBits;
    if (const std::optional<QRect> selected = view.SelectedPixels()) copy.image = DibCopyRect(copy.image, *selected);
    CopyToClipboard(copy);
}

NewImage ImageFromMime(const QMimeData& data)
{
    NewImage picture;
    if (const QByteArray block = data.data(kExact); !block.isEmpty()) {
        picture.image = PackedDib::FromBlock(SpanOf(block));
        if (const QByteArray info = data.data(kInfo); !info.isEmpty()) UnpackInfo(info, picture);
    } else if (const auto image = data.imageData().value<QImage>(); !image.isNull()) {
        picture.image = DibFromImage(image);
    }
    return picture;
}

void Paste(Shell& shell)
{
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    if (!data) throw Failure("ids_clipboardempty");
    if (NewImage picture = ImageFromMime(*data); picture.image) {
        shell.OpenImageWindow(std::move(picture));
        return;
    }
    bool opened = false;
    for (const QUrl& url : data->urls()) {
        if (!url.isLocalFile()) continue;
        shell.OpenPath(url.toLocalFile());
        opened = true;
    }
    if (!opened) throw Failure("ids_clipboardempty");
}
