#include "base/files.h"
#include "filekind.h"
#include "files/browser/thumbnailcache.h"
#include "files/formats/fits.h"
#include "files/formats/imagefile.h"
#include "files/formats/metadatastore.h"
#include "files/formats/ser.h"
#include "measure/document/blob.h"
#include "platform/quandril/codec.h"
#include "platform/quandril/pictures.h"
#include "platform/trelm/samplevideo.h"
#include "platform/trelm/videofile.h"

#include <QImage>
#include <QtEndian>
#include <zlib.h>

using namespace Qt::StringLiterals;

namespace {

ImageInfo AllThatIsKnown()
{
    return {.capture = {.exposureNumerator = 1,
                        .exposureDenominator = 50,
                        .gain = 120,
                        .binning = 2,
                        .pixelWidth = 2.4f,
                        .pixelHeight = 2.4f,
                        .latitude = 48'100'000,
                        .longitude = -11'500'000,
                        .originalTime = u"2024-03-05T07:04:09"_s,
                        .model = u"Model 5"_s,
                        .comment = u"Blatt, grün"_s,
                        .description = u"Leaf"_s,
                        .sensorTemperature = u"-10.5"_s},
            .measurementBlob = WriteScaleBlob(2e6, u"10X"_s)};
}

// As a window opens it, and as the browser does.
void OpenAndPreview(const QString& path, const QByteArray&)
{
    ReadScaleBlob(OpenImageForDisplay(path).info.measurementBlob);
    LoadThumbnails(path, {.large = 8, .small = 4});
}

// A sample for each bit count and each way to save it.
auto PicturesAs(const char* extension, std::vector<int> bitCounts, std::vector<SaveOptions> ways = {{}},
                std::function<QByteArray(QByteArray)> seal = std::identity())
{
    return [=](const QDir& folder) {
        FileTrial trial{{}, OpenAndPreview, seal};
        const CMetadataStore metadata(Edition{.features = {.astronomy = true}});
        for (const int bitCount : bitCounts)
            for (const SaveOptions& options : ways) {
                ImageInfo info = AllThatIsKnown();
                if (bitCount == 12) info.capture.mosaic = MosaicPattern::Grbg;
                const PackedDib image = TestPalettePicture(34, 26, bitCount);
                trial.samples.push_back(WrittenBy(folder, u"a."_s + QLatin1String(extension), [&](const QString& path) {
                    SaveImageFile(path, image, info, options, nullptr, &metadata);
                }));
            }
        return trial;
    };
}

QByteArray WithChunkChecksums(QByteArray png)
{
    for (qsizetype chunk = 8, size; chunk + 12 <= png.size(); chunk += 12 + size) {
        size = qFromBigEndian<uint32_t>(png.constData() + chunk);
        if (size > png.size() - chunk - 12) break;
        auto* name = reinterpret_cast<Bytef*>(png.data() + chunk + 4);
        qToBigEndian(uint32_t(crc32_z(0, name, size_t(4 + size))), name + 4 + size);
    }
    return png;
}

FileTrial RarePictures(const QDir& folder)
{
    QImage icon(16, 16, QImage::Format_ARGB32);
    icon.fill(0x80102030);
    FileTrial trial{{}, OpenAndPreview};
    for (const QString& name : {u"a.ico"_s, u"a.xpm"_s, u"a.xbm"_s})
        trial.samples.push_back(WrittenBy(folder, name, [&](const QString& path) { icon.save(path); }));
    return trial;
}

FileTrial BitmapStreams(const QDir&)
{
    FileTrial trial{{}, OpenAndPreview};
    for (const int bitCount : {4, 12, 24}) {
        const QByteArray block = QByteArrayView(TestPicture(34, 26, bitCount).Bytes()).toByteArray();
        trial.samples.push_back({u"a.tft"_s, block});
        trial.samples.push_back({u"a.tft"_s, qCompress(block).mid(4)}); // without Qt's own header
    }
    return trial;
}

SampleFile SampleRecording(const QDir& folder, const QString& name)
{
    return WrittenBy(folder, name, [](const QString& path) { MakeSampleVideo(path, 5, 40'000); });
}

FileTrial SerSequences(const QDir& folder)
{
    return {{SampleRecording(folder, u"a.ser"_s)}, [](const QString& path, const QByteArray& bytes) {
                OpenAndPreview(path, bytes);
                SerReader reader(path);
                reader.ReadFrame(reader.Header().frameCount);
            }};
}

FileTrial Videos(const QDir& folder)
{
    return {{SampleRecording(folder, u"a.avi"_s), SampleRecording(folder, u"a.mp4"_s)},
            [](const QString& path, const QByteArray&) {
                VideoFile video(path);
                while (video.Next()) {
                }
                for (const int64_t time : {video.Duration() / 2, video.Duration()}) {
                    video.Seek(time);
                    video.Next();
                }
            }};
}

FileTrial CachedThumbnails(const QDir& folder)
{
    const ThumbnailCache cache(folder.path(), [](const QString&) { return true; });
    const QString source = u"/a.png"_s, entry = cache.GetThumbnailCachePath(source);
    cache.WriteThumbnailCache(source, 0, {TestPicture(8, 4, 24), TestPicture(4, 2, 24), {800, 400}, 24});
    return {{{u"cache"_s, ReadWholeFile(entry)}}, [=](const QString&, const QByteArray& bytes) {
                PutBytes(entry, bytes);
                if (!cache.ReadThumbnailCache(source, 0, {8, 4})) throw Failure("ids_errordata");
            }};
}

} // namespace

std::vector<FileKind> PictureKinds()
{
    const std::vector<SaveOptions> lossy{{}, {.lossless = false}};
    return {
        {"Bmp", 150, PicturesAs("bmp", {1, 4, 8, 24, 32})},
        {"Jpeg", 120, PicturesAs("jpg", {8, 24})},
        {"Png", 150, PicturesAs("png", {1, 8, 16, 24, 48}, {{}}, WithChunkChecksums)},
        {"Tiff", 150,
         PicturesAs("tif", {4, 16, 24}, {{}, {.tiff = TiffCompression::None}, {.tiff = TiffCompression::Deflate}})},
        {"Gif", 80, PicturesAs("gif", {1, 8})},
        {"WebP", 120, PicturesAs("webp", {24}, lossy)},
        {"Jpeg2000", 120, PicturesAs("jp2", {8, 16, 24}, lossy)},
        {"Tga", 120, PicturesAs("tga", {8, 24})},
        {"Pnm", 120, PicturesAs("pnm", {1, 16, 24})},
        {"Dng", 60, PicturesAs("dng", {12, 16, 24})},
        {"RarePictures", 30, RarePictures},
        {"BitmapStreams", 120, BitmapStreams},
        {"Fits", 100, PicturesAs("fits", {12, 16, 24})},
        {"PackedFits", 15,
         PicturesAs(
             "fits", {16, 24},
             {{.fits = FitsCompression::Gzip}, {.fits = FitsCompression::Rice}, {.fits = FitsCompression::Hcompress}})},
        {"Ser", 150, SerSequences},
        {"Videos", 10, Videos},
        {"Thumbnails", 150, CachedThumbnails},
    };
}
