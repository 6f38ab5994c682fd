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
// For others. If Qt knew it as a picture, it would offer 15 more forms, and desktops ask for all of them at the exit.
const QString kPng = QStringLiteral("image/png");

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
}

// A picture for this program, or something else in its place, and one for others.
class CopiedMime : public QMimeData {
public:
    CopiedMime(NewImage own, PackedDib forOthers) : m_own(std::move(own)), m_forOthers(std::move(forOthers)) {}
    QStringList formats() const override
    {
        const QStringList own = m_own.image ? QStringList{kExact, kInfo} : QMimeData::formats();
        return own + QStringList{kPng};
    }

protected:
    QVariant retrieveData(const QString& type, QMetaType wanted) const override
    {
        if (type == kPng) return ForOthers();
        if (type == kInfo) return PackInfo(m_own);
        if (type != kExact) return QMimeData::retrieveData(type, wanted);
        const auto bytes = m_own.image.Bytes();
        return QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
    }

private:
    // Called while the window waits, in GNOME as soon as something is copied. Qt's own PNG takes eight times as long.
    QVariant ForOthers() const
    {
        try {
            return Quandril_SaveMemory(ImageFormat::Png, m_forOthers, {}, {});
        } catch (const std::exception&) { // would end the program: Qt calls this
            return {};
        }
    }

    NewImage m_own;
    PackedDib m_forOthers;
};

NewImage SelectedPart(const CScopeView& view)
{
    NewImage part{.scale = view.Source().Scale()};
    part.image = view.Source().Copy(&part.info.capture);
    if (const StillImage* still = view.Still()) part.info.storedBits = still->Info().storedBits;
    if (const std::optional<QRect> selected = view.SelectedPixels()) part.image = DibCopyRect(part.image, *selected);
    return part;
}

PackedDib WithMeasurements(const CScopeView& view, const PackedDib& part)
{
    if (!view.HasMeasurements()) return part;
    const ExportOptions options{.layers = {LayerOrder::Measurements}, .isForPage = true, .asSeen = true};
    return view.BurnMeasurements(part, options, {.origin = -view.SelectedPixels().value_or(QRect()).topLeft()});
}

} // namespace

QMimeData* MimeOfImage(const NewImage& picture)
{
    return new CopiedMime(picture, picture.image);
}

void CopyToClipboard(const NewImage& picture)
{
    if (picture.image.IsNull()) throw Failure("ids_noimage");
    QGuiApplication::clipboard()->setMimeData(MimeOfImage(picture));
}

void Copy(const CScopeView& view)
{
    const NewImage part = SelectedPart(view);
    if (part.image.IsNull()) throw Failure("ids_noimage");
    QGuiApplication::clipboard()->setMimeData(new CopiedMime(part, WithMeasurements(view, part.image)));
}

void Copy(const CScopeView& view, const QString& format, const QByteArray& data)
{
    auto* copied = new CopiedMime({}, WithMeasurements(view, SelectedPart(view).image));
    copied->setData(format, data);
    QGuiApplication::clipboard()->setMimeData(copied);
}

bool HasCopied(const QString& format)
{
    const auto* data = dynamic_cast<const CopiedMime*>(QGuiApplication::clipboard()->mimeData());
    return data && data->hasFormat(format);
}

NewImage ImageFromMime(const QMimeData& data)
{
    NewImage picture;
    if (const QByteArray block = data.data(kExact); !block.isEmpty()) {
        picture.image = PackedDib::FromBlock(SpanOf(block));
        if (const QByteArray info = data.data(kInfo); !info.isEmpty()) UnpackInfo(info, picture);
    } else if (!dynamic_cast<const CopiedMime*>(&data)) { // its other picture isn't for this program
        picture.image = DibFromImage(data.imageData().value<QImage>());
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
