#include "view/clipboard.h"

#include "base/failure.h"
#include "image/convert.h"
#include "image/dib.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

namespace {

const QString kExact = QStringLiteral("application/x-orvalen-image"); // the image block as it is
const QString kPicture = QStringLiteral("application/x-qt-image");    // Qt offers it as PNG, BMP and so on

class ImageMime : public QMimeData {
public:
    explicit ImageMime(const PackedDib& image) : m_image(image) {}
    QStringList formats() const override { return {kExact, kPicture}; }
    bool hasFormat(const QString& type) const override { return formats().contains(type); }

protected:
    QVariant retrieveData(const QString& type, QMetaType) const override
    {
        if (type == kPicture) return ImageFromDib(m_image);
        if (type != kExact) return {};
        const auto bytes = m_image.Bytes();
        return QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
    }

private:
    PackedDib m_image;
};

} // namespace

QMimeData* MimeOfImage(const PackedDib& image)
{
    return new ImageMime(image);
}

void CopyToClipboard(const PackedDib& image)
{
    if (image.IsNull()) throw Failure("ids_noimage");
    QGuiApplication::clipboard()->setMimeData(MimeOfImage(image));
}

void Copy(const CScopeView& view)
{
    const PackedDib image = view.Source().Copy();
    const std::optional<QRect> selected = view.SelectedPixels();
    CopyToClipboard(selected ? DibCopyRect(image, *selected) : image);
}

PackedDib ImageFromMime(const QMimeData& data)
{
    const QByteArray block = data.data(kExact);
    if (!block.isEmpty())
        return PackedDib::FromBlock({reinterpret_cast<const uint8_t*>(block.data()), size_t(block.size())});
    const auto picture = data.imageData().value<QImage>();
    return picture.isNull() ? PackedDib() : DibFromImage(picture);
}

void Paste(Shell& shell)
{
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    if (!data) throw Failure("ids_clipboardempty");
    if (const PackedDib image = ImageFromMime(*data)) {
        shell.OpenImageWindow({.image = image});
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
