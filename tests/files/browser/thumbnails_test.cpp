#include "browsefolder.h"

#include "base/files.h"
#include "base/memory.h"
#include "files/browser/thumbnailloader.h"
#include "image/convert.h"
#include "platform/quandril/reduced.h"
#include "waituntil.h"

#include <future>

using namespace Qt::StringLiterals;

namespace {
class ThumbnailFiles : public BrowsedFolder {
protected:
    std::optional<Thumbnails> Cached(const QString& path) const
    {
        return cache.ReadThumbnailCache(path, LastWriteTime(path), {});
    }
    TBrowseItem Load(const QString& path) { return WithThumbnails({path, {}}, cache, {}, progress); }

    const ThumbnailCache cache{shell.Folder() + u"/cache"_s, [](const QString&) { return true; }};
    Progress progress;
};

TEST_F(ThumbnailFiles, FitTheirBoxesAndTellOfTheirSource)
{
    const struct {
        const char* name;
        QSize size;
        int bitCount;
        QSize large, small;
    } rows[] = {{"square.png", {400, 400}, 24, {96, 96}, {32, 32}}, {"grey.png", {400, 200}, 8, {96, 48}, {32, 16}},
                {"little.bmp", {50, 30}, 24, {50, 30}, {32, 19}},   {"line.tif", {2000, 1}, 24, {96, 1}, {32, 1}},
                {"tall.jpg", {401, 1603}, 24, {24, 96}, {8, 32}},   {"grey.jpg", {800, 200}, 8, {96, 24}, {32, 8}}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        const QString path = AddImage(row.name, row.size.width(), row.size.height(), row.bitCount);
        const Thumbnails made = Load(path).thumbnails;
        EXPECT_EQ(QSize(made.large.Width(), made.large.Height()), row.large);
        EXPECT_EQ(QSize(made.small.Width(), made.small.Height()), row.small);
        EXPECT_NEAR(PixelAt(made.small, row.small.width() - 1, 0).green, 100, 1);

        const Thumbnails kept = Cached(path).value();
        EXPECT_TRUE(SameImage(kept.large, made.large) && SameImage(kept.small, made.small));
        EXPECT_EQ(kept.imageSize, row.size);
        EXPECT_EQ(kept.bitCount, row.bitCount);
        EXPECT_EQ(kept.isGray, row.bitCount == 8);
    }
    EXPECT_EQ(Quandril_OpenReducedJpeg(PathOf("tall.jpg"), 192)->image.Height(), 201) << "an eighth is enough";
}

TEST_F(ThumbnailFiles, LargePicturesTakeLittleMemoryOrNone)
{
    const QString tiff = PathOf("large.tif"), png = PathOf("large.png");
    const PackedDib image = FlatImage(2000, 4096, 48, 100);
    for (const QString& path : {tiff, png})
        Quandril_Save(path, image, {}, {});
    const auto real = qScopeGuard([] { SimulateAvailableMemory({}); });
    SimulateAvailableMemory(136 << 20); // of which most are for the rest of the program
    const Thumbnails made = Load(tiff).thumbnails;
    EXPECT_EQ(made.imageSize, QSize(2000, 4096));
    EXPECT_EQ(made.bitCount, 48);
    ASSERT_EQ(made.large.Height(), 96);
    EXPECT_EQ(PixelAt(made.large, 20, 50).green, 100);
    EXPECT_FALSE(Load(png).thumbnails.large);
}

TEST(ResampleRgb24, WeighsPixelsByTheAreaThatIsCovered)
{
    PackedDib source = FlatImage(3, 2, 24, 0), target(2, 1, 24);
    source.EditBits()[3] = 240; // blue of the middle pixel of one row: half of it goes to each side
    source.EditBits()[8] = 90;  // red of the last
    ResampleRgb24(target, source);
    EXPECT_EQ(PixelAt(target, 0, 0).blue, 40);
    EXPECT_EQ(PixelAt(target, 1, 0).blue, 40);
    EXPECT_EQ(PixelAt(target, 0, 0).red, 0);
    EXPECT_EQ(PixelAt(target, 1, 0).red, 30);
}

TEST_F(ThumbnailFiles, ACacheFileThatIsWrongIsDeleted)
{
    const QString path = AddImage("a.png", 400, 200);
    Load(path);
    const QString file = cache.GetThumbnailCachePath(path);
    const QByteArray sound = ReadWholeFile(file);
    ASSERT_EQ(sound.size(), 608 + 288 * 48 + 96 * 16);
    const std::pair<const char*, QByteArray> rows[] = {
        {"cut short", sound.chopped(1)},
        {"of another file", QByteArray(sound).replace(2, 1, "#")},
        {"wider than its box", QByteArray(sound).replace(533, 1, "\x01") + QByteArray(1 << 16, 0)},
        {"negative height", QByteArray(sound).replace(539, 1, "\xFF")}};
    for (const auto& [what, bytes] : rows) {
        ReplaceFile(file, bytes);
        EXPECT_FALSE(Cached(path)) << what;
        EXPECT_FALSE(QFile::exists(file)) << what;
    }
    ReplaceFile(file, sound);
    EXPECT_FALSE(cache.ReadThumbnailCache(path, LastWriteTime(path) - 1, {})) << "of another file that had its name";
    EXPECT_EQ(MakeThumbnailCacheName(u"a"_s), u"41/44e195f46de78a3623da7364d04f11"_s);
}

TEST_F(ThumbnailFiles, TheSweepTakesOrphansAndClearingTakesAll)
{
    const QString kept = AddImage("kept.png"), gone = AddImage("gone.png");
    Load(kept);
    Load(gone);
    QFile::remove(gone);
    for (int each = 0; each < ThumbnailCache::kFolders; ++each)
        cache.SweepThumbnailCache(each);
    EXPECT_FALSE(QFile::exists(cache.GetThumbnailCachePath(gone)));
    EXPECT_TRUE(Cached(kept));
    Progress progress;
    cache.ClearThumbnailCache(progress);
    EXPECT_FALSE(Cached(kept));
}

// Holds the loader in its first item until the test has changed what it should do next.
struct HeldLoader {
    std::promise<void> hasBegun, mayGoOn;
    QString order;
    bool wasCancelled = false;
    ThumbnailLoader loader{[this](TBrowseItem item, Progress& progress) {
                               if (order.isEmpty()) {
                                   hasBegun.set_value();
                                   mayGoOn.get_future().wait();
                                   wasCancelled = progress.IsCancelled();
                               }
                               order += item.path;
                               return item;
                           },
                           1};

    void Resume(const QString& names)
    {
        BrowseItemList items;
        for (const QChar name : names)
            items.push_back({.path = name, .target = {}, .isDone = name.isUpper()});
        loader.ResumeThumbnailLoader(items);
    }
    QString Finish() // what has come of it
    {
        mayGoOn.set_value();
        std::map<int, TBrowseItem> all;
        EXPECT_TRUE(WaitUntil([&] {
            auto results = loader.TakeResults();
            all.merge(results.items);
            return results.isComplete;
        }));
        QString names;
        for (const auto& [index, item] : all)
            names += item.path;
        return names;
    }
};

TEST(ThumbnailLoader, GoesOnWhereTheUserHasScrolledTo)
{
    HeldLoader held;
    const auto begun = held.hasBegun.get_future();
    held.Resume(u"abCdef"_s);
    begun.wait();
    held.loader.SetFirstVisibleIndex(4);
    EXPECT_EQ(held.Finish(), u"abdef"_s);
    EXPECT_EQ(held.order, u"aefbd"_s);
}

TEST(ThumbnailLoader, AnotherListCancelsTheItemInHandWithoutWaitingForIt)
{
    HeldLoader held;
    const auto begun = held.hasBegun.get_future();
    held.Resume(u"abc"_s);
    begun.wait();
    held.Resume(u"Xyz"_s);
    EXPECT_EQ(held.Finish(), u"yz"_s);
    EXPECT_EQ(held.order, u"ayz"_s);
    EXPECT_TRUE(held.wasCancelled);
}
} // namespace
