#include "view/clipboard.h"

#include "files/formats/imagefile.h"
#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/stillimage.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {
PackedDib Ramp(int bitCount)
{
    PackedDib image(40, 30, bitCount);
    uint8_t* bits = image.EditBits();
    for (int64_t i = 0; i < image.Stride() * image.Height(); ++i)
        bits[i] = uint8_t(i * 31 % 251) & (i % 2 ? 0x0F : 0xFF); // within 12 bits, too
    return image;
}

void Offer(QMimeData* data)
{
    QGuiApplication::clipboard()->setMimeData(data);
}
} // namespace

TEST(Clipboard, TheSelectedPartComesBackBitForBit)
{
    FakeShell shell;
    for (int bitCount : {1, 8, 12, 24, 36, 48}) {
        SCOPED_TRACE(bitCount);
        CScopeView& view = *shell.OpenImageWindow({.image = Ramp(bitCount)});
        view.SetSelection(QRectF(3, 4, 20, 10));
        Copy(view);
        Paste(shell);
        const StillImage& pasted = *shell.ActiveWindow()->View()->Still();
        EXPECT_TRUE(SameImage(pasted.Image(), DibCopyRect(view.Still()->Image(), {3, 4, 20, 10})));
        EXPECT_TRUE(pasted.IsModified()) << "it exists nowhere else";
    }
}

TEST(Clipboard, APartMeasuresAndSavesLikeTheWhole)
{
    FakeShell shell;
    PackedDib image(3, 1, 12);
    EditRows<uint16_t>(image)[0][1] = 1000;
    const ImageInfo info{.capture = {.exposureNumerator = 1,
                                     .exposureDenominator = 50,
                                     .sensorRatio = 2,
                                     .header = {{u"TELESCOP"_s, u"Newton"_s}}},
                         .storedBits = 16};
    CScopeView& view = *shell.OpenImageWindow({.image = image, .info = info, .scale = 1234567.8});
    view.SetSelection(QRectF(1, 0, 1, 1));
    Copy(view);
    Paste(shell);
    const StillImage& pasted = *shell.ActiveWindow()->View()->Still();
    EXPECT_EQ(pasted.Info(), info);
    EXPECT_EQ(pasted.Scale(), 1234567.8);

    const QString path = shell.Folder() + u"/part.tif"_s;
    SaveImageFile(path, pasted.Image(), pasted.Info(), {});
    EXPECT_EQ(PixelAt(OpenImageFile(path).image, 0, 0).red, 1000);
}

TEST(Clipboard, OtherProgramsGetAndGivePictures)
{
    FakeShell shell;
    CopyToClipboard({.image = Ramp(24)});
    const QMimeData* offered = QGuiApplication::clipboard()->mimeData();
    EXPECT_FALSE(offered->hasImage()) << "desktops would ask for it in every form that Qt has";
    const QImage given = QImage::fromData(offered->data(u"image/png"_s));

    const std::unique_ptr<QMimeData> failing(MimeOfImage({}));
    EXPECT_TRUE(failing->data(u"image/png"_s).isEmpty()) << "an exception would end the program";

    auto* taken = new QMimeData;
    taken->setImageData(given);
    Offer(taken);
    Paste(shell);
    EXPECT_TRUE(SameImage(shell.ActiveWindow()->View()->Still()->Image(), Ramp(24)));
}

TEST(Clipboard, FilesOpenAndAnythingElseIsSaid)
{
    FakeShell shell;
    auto* files = new QMimeData;
    files->setUrls({QUrl::fromLocalFile(u"/a b.tif"_s), QUrl(u"https://example.org/c.png"_s)});
    Offer(files);
    Paste(shell);
    EXPECT_EQ(shell.opened, QStringList(u"/a b.tif"_s));

    auto* text = new QMimeData;
    text->setText(u"words"_s);
    Offer(text);
    EXPECT_EQ(FailureKeyOf([&] { Paste(shell); }), "ids_clipboardempty");

    auto* damaged = new QMimeData;
    damaged->setData(u"application/x-orvalen-image"_s, QByteArray(60, '\x28'));
    Offer(damaged);
    EXPECT_EQ(FailureKeyOf([&] { Paste(shell); }), "ids_errordata");
    EXPECT_TRUE(shell.Windows().isEmpty());
}
