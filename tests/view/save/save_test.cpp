#include "view/save/save.h"

#include "base/audit.h"
#include "base/files.h"
#include "base/memory.h"
#include "files/formats/fits.h"
#include "files/formats/imagefile.h"
#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "modal.h"
#include "platform/quandril/tiffstructure.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/save/batchsavedlg.h"
#include "view/save/renamedlg.h"
#include "view/save/rescuefolders.h"
#include "view/save/savedlg.h"
#include "view/settings.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/progressdlg.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <dlfcn.h>
#include <fcntl.h>
#include <latch>
#include <random>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <tiff.h>
#include <unistd.h>
#include <zlib.h>

using namespace Qt::StringLiterals;

static std::atomic<bool> isDriveAway = false;    // whoever looks for a file on it waits
static std::atomic<bool> isFolderCached = false; // only who opens one waits

static std::atomic<bool> isDiskSlow = false; // it takes some at once, then four seconds for a megabyte
static std::atomic<useconds_t> compressingTakes = 0;
static std::atomic<size_t> longestName = 255; // that the disk takes, in bytes

static const char* WaitForDrive(const char* path)
{
    const bool isOnDrive = path && std::strstr(path, "/drive");
    for (int i = 0; isOnDrive && isDriveAway; ++i) {
        usleep(10'000);
        if (i == 10'000) isDriveAway = false; // a test that fails comes to its end, too
    }
    return path;
}

// The ways in which Qt goes to the disk.
int OpenFile(const char* path, int flags, ...) __asm__("open64");
int OpenFile(const char* path, int flags, ...)
{
    const char* name = std::strrchr(path, '/');
    if (name && std::strlen(name + 1) > longestName) return errno = ENAMETOOLONG, -1;
    return int(syscall(SYS_openat, AT_FDCWD, WaitForDrive(path), flags, 0600));
}
int access(const char* path, int mode) noexcept
{
    return int(syscall(SYS_access, isFolderCached ? path : WaitForDrive(path), mode));
}
int statx(int folder, const char* path, int flags, unsigned mask, struct statx* result) noexcept
{
    return int(syscall(SYS_statx, folder, isFolderCached ? path : WaitForDrive(path), flags, mask, result));
}

// The real disk isn't waited for: beside other work, it may need longer than the tests of silent disks allow.
int fsync(int)
{
    return 0;
}
int fdatasync(int)
{
    return 0;
}
int sync_file_range(int file, off64_t from, off64_t count, unsigned)
{
    constexpr off64_t kCached = 768 << 10;
    struct stat now {};
    if (!isDiskSlow || fstat(file, &now) != 0) return 0;
    const off64_t slow = std::min<off64_t>(now.st_size, from + count) - std::max(from, kCached);
    usleep(useconds_t(std::max<off64_t>(slow, 0) * 4));
    return 0;
}
int deflate(z_streamp stream, int flush)
{
    static const auto compress = reinterpret_cast<decltype(&deflate)>(dlsym(RTLD_NEXT, "deflate"));
    usleep(compressingTakes.exchange(0));
    return compress(stream, flush);
}

namespace {

PackedDib Pattern(int bitCount, int seed = 0)
{
    PackedDib image(17, 11, bitCount);
    const int64_t bytes = image.Stride() * image.Height();
    uint8_t* bits = image.EditBits();
    const int most = SampleMax(bitCount);
    for (int64_t i = 0; i < bytes; ++i)
        bits[i] = uint8_t(i * 7 + seed);
    if (most > 255)
        for (int64_t i = 1; i < bytes; i += 2)
            bits[i] &= uint8_t(most >> 8);
    return image;
}

class Saving : public testing::Test {
protected:
    Saving()
    {
        for (const QString& section : {u"QuickSave"_s, u"Auto"_s})
            m_shell.GetServices().profile.WriteProfileString(section, u"Path"_s, m_shell.Folder());
    }

    // An unsaved change of an image that came from a file, or one that was never saved.
    CScopeView& Open(const QString& name, int bitCount = 24)
    {
        const QString path = name.isEmpty() ? QString() : PathOf(name);
        return *m_shell.OpenImageWindow({.image = Pattern(bitCount, int(m_shell.Windows().size())), .path = path});
    }
    // As the main window opens a file; then the user flips it.
    static CScopeView& OpenAndEdit(FakeShell& shell, const QString& path)
    {
        const OpenedImage opened = OpenImageForDisplay(path);
        CScopeView& view = *shell.OpenImageWindow({opened.image, opened.info, path});
        view.Still()->Edit({}, [](PackedDib& image) {
            image = MovePixels(image, image.Width(), image.Height(), {{image.Width() - 1, 0}, {-1, 0}, {0, 1}});
            return true;
        });
        return view;
    }
    QString PathOf(const QString& name) const { return m_shell.Folder() + u'/' + name; }
    static bool IsOnDisk(const CScopeView& view, const QString& path)
    {
        return SameImage(OpenImageFile(path).image, view.Still()->Image());
    }

    FakeShell m_shell;
};

void Press(QDialog& dialog, QDialogButtonBox::StandardButton button)
{
    dialog.findChild<QDialogButtonBox*>()->button(button)->click();
}

// A user who types a name into the file dialog.
std::function<void(QFileDialog&)> Types(const QString& path)
{
    return [path](QFileDialog& dialog) {
        dialog.findChild<QListView*>(u"listView"_s)->clearSelection(); // as keys do, which need the focus
        dialog.findChild<QLineEdit*>()->setText(path);
        static_cast<QDialog&>(dialog).accept();
    };
}

const auto kAcceptOptions = [](CSaveDlg& dialog) { dialog.accept(); };

} // namespace

TEST_F(Saving, ASpaceAfterTheNameIsASlip)
{
    CScopeView& view = Open({});
    const WithDialogs<QFileDialog> names(Types(PathOf(u"cells.png "_s)));
    ASSERT_TRUE(SaveAs(m_shell, view));
    EXPECT_EQ(view.Still()->Path(), PathOf(u"cells.png"_s));
    EXPECT_TRUE(IsOnDisk(view, PathOf(u"cells.png"_s)));
}

TEST_F(Saving, SaveAsKeepsEveryBitAndTheWindowBecomesThatFile)
{
    for (int bitCount : {8, 12, 16, 24, 48}) {
        SCOPED_TRACE(bitCount);
        CScopeView& view = Open({}, bitCount);
        const QString path = PathOf(u"%1.tif"_s.arg(bitCount));
        const WithDialogs<QFileDialog> names(Types(path));
        const WithDialogs<CSaveDlg> agrees(kAcceptOptions);
        ASSERT_TRUE(CanSave(view));
        ASSERT_TRUE(SaveAs(m_shell, view));
        EXPECT_TRUE(IsOnDisk(view, path));
        EXPECT_EQ(view.Still()->Path(), path);
        EXPECT_FALSE(CanSave(view));
        EXPECT_EQ(m_shell.recent.last(), path);
    }
}

TEST_F(Saving, AFileTellsThatItsImageWasShrunk)
{
    CScopeView& view = Open({});
    const auto shrink = [](PackedDib& image) {
        return bool(image = PackedDib(image.Width() / 2, image.Height() / 2, 24));
    };
    ASSERT_TRUE(view.Still()->Edit(u"Image Size"_s, shrink, QTransform::fromScale(0.5, 0.5)));
    const WithDialogs<QFileDialog> names(Types(PathOf(u"small.png"_s)));
    const WithDialogs<CSaveDlg> agrees(kAcceptOptions);
    ASSERT_TRUE(SaveAs(m_shell, view));
    EXPECT_EQ(Quandril_Open(PathOf(u"small.png"_s)).info.capture.sensorRatio, 2);
}

TEST_F(Saving, ATiffFileHasTheScaleAsItsResolutionUnlessTheUserHasChosenThat)
{
    const struct {
        const char* name;
        int chosenDpi, dotsPerMetre;
        double resolution; // in pixels per micrometre, or dots per centimetre
    } rows[] = {{"a.tif", 0, 2835, 3.9955}, {"b.tif", 300, 2835, 3.9955}, {"c.tif", 300, 11'811, 118.11}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        m_shell.GetServices().profile.Set(ViewSettings::kCaptureDpi, row.chosenDpi);
        const QString path = PathOf(QLatin1String(row.name));
        PackedDib image = Pattern(24);
        image.SetResolution(row.dotsPerMetre, row.dotsPerMetre);
        ASSERT_TRUE(Save(m_shell, *m_shell.OpenImageWindow({.image = image, .path = path, .scale = 3'995'500})));
        EXPECT_NEAR(TiffStructure(ReadWholeFile(path)).First().Number(TIFFTAG_XRESOLUTION), row.resolution, 1e-5);
    }
}

TEST_F(Saving, TypeAndExtensionGoTogether)
{
    const struct {
        const char* typed;
        const char* type; // chosen after the name was typed; empty: as it is
        const char* saved;
    } rows[] = {
        {"plain", "", "plain.tif"},         {"cell.png", "", "cell.png"}, {"cell", "PNG", "cell.png"},
        {"night 1.5", "", "night 1.5.tif"}, {"raw.nef", "", "raw.tif"},   {"old.bmp", "TIFF", "old.tif"},
        {"gray.pgm", "", "gray.ppm"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.typed);
        FakeShell shell;
        const QString folder = shell.Folder();
        CScopeView& view = *shell.OpenImageWindow({.image = Pattern(24)});
        const WithDialogs<QFileDialog> user([&](QFileDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(folder + u'/' + QLatin1String(row.typed));
            auto* types = dialog.findChild<QComboBox*>(u"fileTypeCombo"_s);
            if (*row.type) {
                types->setCurrentIndex(types->findText(QLatin1String(row.type), Qt::MatchStartsWith));
                emit types->activated(types->currentIndex());
                emit types->textActivated(types->currentText());
            }
            static_cast<QDialog&>(dialog).accept();
        });
        const WithDialogs<CSaveDlg> agrees(kAcceptOptions);
        ASSERT_TRUE(SaveAs(shell, view));
        EXPECT_EQ(view.Still()->Path(), folder + u'/' + QLatin1String(row.saved));
    }
}

TEST(SavingFits, OnlyInTheAstronomyEditionAndWithItsKeywords)
{
    for (const bool astronomy : {false, true}) {
        FakeShell shell(astronomy);
        const QString path = shell.Folder() + u"/moon.fits"_s;
        CScopeView& view = *shell.OpenImageWindow({.image = Pattern(12), .info = {.capture = {.gain = 7}}});
        const WithDialogs<QFileDialog> names(Types(path));
        const WithDialogs<CSaveDlg> user([](CSaveDlg& dialog) {
            for (QComboBox* choice : dialog.findChildren<QComboBox*>()) // high-order padding; the last compression
                choice->setCurrentIndex(choice->count() == 2 ? 0 : choice->count() - 1);
            dialog.accept();
        });
        ASSERT_TRUE(SaveAs(shell, view));
        EXPECT_EQ(view.Still()->Path(), astronomy ? path : shell.Folder() + u"/moon.tif"_s);
        const OpenedImage saved = OpenImageFile(view.Still()->Path());
        EXPECT_TRUE(SameImage(saved.image, view.Still()->Image()));
        EXPECT_EQ(saved.info.capture.gain, 7);
    }
}

TEST_F(Saving, AFileThatIsDeeperThanTheImageStays)
{
    const QString deep = PathOf(u"deep.tif"_s), shallow = PathOf(u"shallow.tif"_s);
    SaveImageFile(deep, Pattern(12), {}, {});
    CScopeView& view = OpenAndEdit(m_shell, deep);
    int asked = 0;
    const WithDialogs<QFileDialog> names([&](QFileDialog& dialog) {
        ++asked;
        Types(shallow)(dialog);
    });
    const WithDialogs<CSaveDlg> agrees(kAcceptOptions);
    const auto convert = [](PackedDib& image) { return bool(image = WithEightBits(image)); };
    view.Still()->Edit({}, convert);
    view.Still()->History().Undo();
    ASSERT_TRUE(Save(m_shell, view));
    EXPECT_EQ(asked, 0) << "the conversion was undone";
    view.Still()->Edit({}, convert);
    for (int i = 0; i < 2; ++i) {
        view.Still()->Edit({}, DibInvert);
        ASSERT_TRUE(Save(m_shell, view));
        EXPECT_EQ(view.Still()->Path(), shallow);
        EXPECT_EQ(asked, 1) << "its new file has no more bits";
    }
    EXPECT_GT(OpenImageFile(deep).image.BitCount(), 8);
}

TEST_F(Saving, AFormatThatLosesSomethingIsNamedWithTheBetterOneBesideIt)
{
    CScopeView& view = Open({}, 48);
    const WithDialogs<QFileDialog> names(Types(PathOf(u"deep.jpg"_s)));
    const WithDialogs<CSaveDlg> user([](CSaveDlg& dialog) { dialog.done(CSaveDlg::SaveInBetterFormat); });
    ASSERT_TRUE(SaveAs(m_shell, view));
    EXPECT_TRUE(IsOnDisk(view, PathOf(u"deep.tif"_s)));
    EXPECT_FALSE(QFileInfo::exists(PathOf(u"deep.jpg"_s)));
}

TEST_F(Saving, AFailureLeavesTheOldFileAndTheImageUnsaved)
{
    CScopeView& view = Open(u"missing/cell.png"_s);
    EXPECT_FALSE(Save(m_shell, view));
    EXPECT_EQ(m_shell.failures.size(), 1);
    EXPECT_TRUE(CanSave(view));
    EXPECT_EQ(view.Still()->Path(), PathOf(u"missing/cell.png"_s));
}

TEST_F(Saving, AWindowStaysOpenWhileItsImageIsWritten)
{
    CScopeView& view = Open(u"cell.png"_s);
    const auto latch = KeepWorkersBusy(m_shell);
    bool closed = true;
    QTimer::singleShot(0, [&] {
        closed = m_shell.CloseWindow(m_shell.Windows().first());
        latch->count_down();
    });
    EXPECT_TRUE(Save(m_shell, view));
    EXPECT_FALSE(closed);
    EXPECT_TRUE(view.MayClose());
}

TEST_F(Saving, AnImageFromElsewhereIsSavedBackUntilItHasAFile)
{
    CScopeView& view = Open({});
    PackedDib stored;
    bool fails = true;
    view.Still()->SetSaveBack([&](const PackedDib& image, const ImageInfo&) {
        if (std::exchange(fails, false)) throw Failure("ids_errordata");
        stored = image;
    });
    EXPECT_FALSE(Save(m_shell, view));
    EXPECT_TRUE(view.Still()->IsModified());
    EXPECT_TRUE(Save(m_shell, view));
    EXPECT_FALSE(view.Still()->IsModified());
    EXPECT_TRUE(stored.SharesWith(view.Still()->Image()));

    stored = {};
    ASSERT_TRUE(QuickSave(m_shell, view));
    EXPECT_TRUE(Save(m_shell, view));
    EXPECT_TRUE(stored.IsNull());
}

TEST_F(Saving, AnImageFromElsewhereReplacesADeeperOneOnlyWhenTheUserAgrees)
{
    CScopeView& view = Open({}, 12);
    int written = 0, asked = 0;
    view.Still()->SetSaveBack([&](const PackedDib&, const ImageInfo&) { ++written; });
    view.Still()->Edit({}, [](PackedDib& image) { return bool(image = WithEightBits(image)); });
    const WithDialogs<QMessageBox> user(
        [&](QMessageBox& box) { box.button(++asked == 1 ? QMessageBox::No : QMessageBox::Yes)->click(); });
    EXPECT_FALSE(Save(m_shell, view));
    EXPECT_TRUE(view.Still()->IsModified());
    EXPECT_EQ(written, 0);
    for (int i = 0; i < 2; ++i) {
        view.Still()->Edit({}, DibInvert);
        EXPECT_TRUE(Save(m_shell, view));
    }
    EXPECT_EQ(written, 2);
    EXPECT_EQ(asked, 2) << "what is stored now has no more bits";
}

// A disk that stalls would freeze it, and the live picture with it.
TEST_F(Saving, TheWindowMakesNeitherFileNorFolderItself)
{
    CScopeView& view = Open({});
    const QString folder = PathOf(u"new"_s);
    m_shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, folder);
    const auto images = [&] { return QFileInfo::exists(folder) ? QDir(folder).entryList({u"*.tif"_s}).size() : -1; };
    const auto latch = KeepWorkersBusy(m_shell);
    qsizetype before = 0;
    QTimer::singleShot(0, [&] {
        before = images();
        latch->count_down();
    });
    EXPECT_TRUE(QuickSave(m_shell, view));
    EXPECT_EQ(before, -1);
    EXPECT_EQ(images(), 1);
}

TEST_F(Saving, CancelLeavesTheOldFile)
{
    CScopeView& view = Open(u"cell.png"_s);
    const auto latch = KeepWorkersBusy(m_shell);
    bool cancelled = false;
    const WithDialogs<CProgressDlg> user([&](CProgressDlg& dialog) {
        if (std::exchange(cancelled, true)) return;
        Press(dialog, QDialogButtonBox::Cancel);
        latch->count_down();
    });
    EXPECT_FALSE(Save(m_shell, view));
    EXPECT_TRUE(cancelled);
    EXPECT_FALSE(QFileInfo::exists(PathOf(u"cell.png"_s)));
    EXPECT_TRUE(CanSave(view));
    EXPECT_EQ(m_shell.failures, QStringList());
}

TEST_F(Saving, CancelWorksWhileADriveDoesNotAnswer)
{
    const QString path = PathOf(u"drive/cell.png"_s);
    MakeFolder(PathOf(u"drive"_s));
    ReplaceFile(path, "old");
    CScopeView& view = Open(u"drive/cell.png"_s);
    const WithDialogs<CProgressDlg> user([&](CProgressDlg& dialog) { Press(dialog, QDialogButtonBox::Cancel); });
    for (const bool isCached : {false, true}) {
        isFolderCached = isCached;
        isDriveAway = true;
        EXPECT_FALSE(Save(m_shell, view));
        EXPECT_TRUE(isDriveAway.exchange(false)) << "it was waited for";
        EXPECT_TRUE(CanSave(view));
        ASSERT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
        EXPECT_EQ(ReadWholeFile(path), "old") << "what was cancelled isn't done later";
    }
    isFolderCached = false;
}

TEST_F(Saving, ImagesOfADriveThatDoesNotAnswerCanBeSavedElsewhere)
{
    MakeFolder(PathOf(u"drive"_s));
    Open(u"drive/other.png"_s);
    CScopeView& view = Open(u"drive/cell.png"_s);
    const WithDialogs<QFileDialog> user(Types(PathOf(u"safe.png"_s)));
    isDriveAway = true;
    EXPECT_TRUE(SaveAs(m_shell, view));
    EXPECT_TRUE(isDriveAway.exchange(false)) << "it was waited for";
    EXPECT_TRUE(IsOnDisk(view, PathOf(u"safe.png"_s)));
    ASSERT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
}

TEST_F(Saving, WhatIsNotSavedIsRescuedOnWhateverDiskTakesIt)
{
    const QString quickSaves = PathOf(u"drive"_s), own = PathOf(u"own"_s);
    m_shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, quickSaves);
    const char* const cases[] = {"a good disk", "a drive that doesn't answer", "a file in the folder's place",
                                 "a drive that takes no file"};
    for (const char* what : cases) {
        SCOPED_TRACE(what);
        const bool isGood = what == cases[0], isAway = what == cases[1] || what == cases[3];
        QDir(own).removeRecursively();
        MakeFolder(own);
        if (what == cases[2]) {
            QDir(quickSaves).removeRecursively();
            ReplaceFile(quickSaves, "");
        }
        if (what == cases[3]) {
            QFile::remove(quickSaves);
            MakeFolder(quickSaves);
            isFolderCached = true;
        }
        const CScopeView& view = Open(u"own/cell.png"_s);
        bool handled = false;
        QObject receiver;
        QMetaObject::invokeMethod(
            &receiver, [&] { handled = true; }, Qt::QueuedConnection);
        isDriveAway = isAway;
        RescueImages(m_shell, std::chrono::seconds(3)); // a busy machine may need one for a good disk
        EXPECT_FALSE(handled) << "events end the program when the display is gone";
        EXPECT_EQ(isDriveAway.exchange(false), isAway) << "it was waited for";
        const QDir folder(isGood ? quickSaves : own);
        const QStringList files = folder.entryList(QDir::Files);
        ASSERT_EQ(files.size(), 1);
        EXPECT_TRUE(files.first().startsWith(u"cell (recovered) "_s)) << qPrintable(files.first());
        EXPECT_TRUE(IsOnDisk(view, folder.filePath(files.first())));
    }
    isFolderCached = false;
    ASSERT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
}

TEST_F(Saving, AnImageIsRescuedWithoutMemoryForItsFile)
{
    const auto real = qScopeGuard([] { SimulateAvailableMemory({}); });
    const CScopeView& color = *m_shell.OpenImageWindow({.image = PackedDib(3000, 2000, 24)}); // 18 megabytes
    PackedDib gray(5000, 2000, 12);                                                           // 20 megabytes
    std::fill_n(gray.EditBits(), gray.Stride() * 2000, uint8_t(1));
    const CScopeView& deep = *m_shell.OpenImageWindow({.image = gray, .info = {.storedBits = 16}});
    for (const auto& [view, type] : {std::pair(&color, u"png"_s), {&color, u"tif"_s}, {&deep, u"tif"_s}}) {
        color.Still()->MarkSaved(), deep.Still()->MarkSaved();
        view->Still()->MarkUnsaved();
        m_shell.GetNaming().automatic.imageExtension = type;
        SimulateAvailableMemory(0);
        RescueImages(m_shell);
        SimulateAvailableMemory({});
        EXPECT_EQ(m_shell.failures, QStringList());
        EXPECT_FALSE(CanSave(*view));
        EXPECT_TRUE(IsOnDisk(*view, view->Still()->Path()));
    }
}

TEST_F(Saving, AnImageWithoutAFileIsRescuedIntoTheHomeFolderAtLast)
{
    const QByteArray home = qgetenv("HOME");
    const auto restore = qScopeGuard([&home] { qputenv("HOME", home); });
    const QString file = PathOf(u"file"_s), own = PathOf(u"home"_s);
    ReplaceFile(file, "");
    MakeFolder(own);
    m_shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, file);
    CScopeView& view = Open({});
    qputenv("HOME", QFile::encodeName(file));
    RescueImages(m_shell);
    EXPECT_TRUE(CanSave(view));
    EXPECT_EQ(std::exchange(m_shell.failures, {}), QStringList(u"ids_savefilefail2"_s));
    qputenv("HOME", QFile::encodeName(own));
    RescueImages(m_shell);
    EXPECT_FALSE(CanSave(view));
    EXPECT_EQ(QFileInfo(view.Still()->Path()).path(), own);

    CScopeView& next = Open({}); // beside the picture that is there already
    qputenv("HOME", QFile::encodeName(file));
    RescueImages(m_shell);
    EXPECT_EQ(QFileInfo(next.Still()->Path()).path(), own);
    EXPECT_EQ(m_shell.failures, QStringList());
}

TEST_F(Saving, ADiskThatIsOnlySlowIsNotGivenUp)
{
    PackedDib noise(830, 830, 24); // two megabytes
    std::ranges::generate(std::span(noise.EditBits(), size_t(noise.Stride() * noise.Height())), std::minstd_rand());
    const CScopeView& view = *m_shell.OpenImageWindow({.image = noise});
    m_shell.GetNaming().automatic.imageExtension = u"png"_s;
    compressingTakes = 2'500'000;
    isDiskSlow = true;
    RescueImages(m_shell, std::chrono::seconds(3));
    isDiskSlow = false;
    EXPECT_EQ(compressingTakes, 0u);
    EXPECT_EQ(QFileInfo(view.Still()->Path()).path(), m_shell.Folder());
    EXPECT_TRUE(IsOnDisk(view, view.Still()->Path()));
}

TEST_F(Saving, ARescueWaitsForAHomeFolderThatWakesUp)
{
    const QByteArray home = qgetenv("HOME");
    const auto restore = qScopeGuard([&home] { qputenv("HOME", home); });
    const QString file = PathOf(u"file"_s), drive = PathOf(u"drive"_s);
    ReplaceFile(file, "");
    MakeFolder(drive);
    m_shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, file);
    qputenv("HOME", QFile::encodeName(drive));
    const CScopeView& view = Open({});
    isDriveAway = true;
    const std::jthread wakes([] {
        std::this_thread::sleep_for(std::chrono::seconds(3));
        isDriveAway = false;
    });
    RescueImages(m_shell);
    EXPECT_EQ(QFileInfo(view.Still()->Path()).path(), drive);
    EXPECT_EQ(m_shell.failures, QStringList());
}

TEST_F(Saving, ImagesWithLongNamesAreRescued)
{
    const auto restore = qScopeGuard([] { longestName = 255; });
    const struct {
        QString letter;
        size_t longest;
    } rows[] = {{u"a"_s, 255}, {u"\u0436"_s, 255}, {u"\u6A19"_s, 255}, {u"\u0436"_s, 143}};
    for (const auto& [letter, longest] : rows) {
        const QString name = letter.repeated(240 / letter.toUtf8().size());
        const CScopeView& view = Open(name + u".png"_s);
        longestName = longest;
        RescueImages(m_shell);
        EXPECT_EQ(m_shell.failures, QStringList());
        EXPECT_TRUE(view.Still()->Title().startsWith(name.first(name.size() / 3)));
        EXPECT_TRUE(view.Still()->Title().contains(u" (recovered) "_s)) << qPrintable(view.Still()->Title());
        EXPECT_TRUE(IsOnDisk(view, view.Still()->Path()));
    }
}

TEST(RescueFolders, ADiskThatStoppedIsNotTriedAgainAndAFullOneAtLast)
{
    const QTemporaryDir folder;
    const QString full = folder.path(), stopped = folder.filePath(u"stopped"_s), good = folder.filePath(u"good"_s);
    const FakeShell shell; // takes the failures
    const QStringList all{full, stopped, good};
    RescueFolders folders(all, std::chrono::seconds(20));
    QStringList tried;
    bool isGood = true;
    const auto save = [&](const QString& one) {
        tried << one;
        if (one == stopped) throw Cancelled();
        if (one == full || !isGood) throw Failure("ids_savefilefail2");
    };
    EXPECT_TRUE(folders.Save(all, save));
    EXPECT_EQ(std::exchange(tried, {}), all);
    isGood = false;
    EXPECT_FALSE(folders.Save(all, save));
    EXPECT_EQ(tried, QStringList({good, full}));
}

TEST_F(Saving, QuickSaveNeverOverwritesAndLosesNothing)
{
    Naming& naming = m_shell.GetNaming();
    naming.automatic = {.imageExtension = u"jpg"_s, .title = u"Cell"_s, .nameFormat = 6};
    CScopeView& first = Open({});
    CScopeView& deep = Open({}, 48);
    ASSERT_TRUE(QuickSave(m_shell, first));
    ASSERT_TRUE(QuickSave(m_shell, deep));
    EXPECT_EQ(first.Still()->Title(), u"Cell0001.jpg"_s);
    EXPECT_EQ(deep.Still()->Title(), u"Cell0002.tif"_s) << "JPEG would lose bits";
    EXPECT_TRUE(IsOnDisk(deep, PathOf(u"Cell0002.tif"_s)));
    EXPECT_TRUE(m_shell.status[kSaveNoticeField].contains(u"Cell0002.tif"_s));

    naming.renameQuickSave = true;
    QStringList hints;
    const WithDialogs<QMessageBox> reader([&](QMessageBox& box) {
        EXPECT_EQ(box.icon(), QMessageBox::Information);
        hints << box.text();
        box.button(QMessageBox::Ok)->click();
    });
    const WithDialogs<CRecordRenameDlg> user([](CRecordRenameDlg& dialog) {
        auto* name = dialog.findChild<QLineEdit*>();
        name->setText(u"a/b"_s);
        dialog.accept();
        EXPECT_TRUE(dialog.isVisible()) << "a name can't lead to another folder";
        name->setText(QString(81, u'\u6A19'));
        dialog.accept();
        EXPECT_TRUE(dialog.isVisible()) << "the disk wouldn't take it";
        name->setText(u"Cell0001"_s);
        dialog.accept();
    });
    CScopeView& third = Open({});
    ASSERT_TRUE(QuickSave(m_shell, third));
    EXPECT_EQ(third.Still()->Title(), u"Cell0001(1).jpg"_s);
    EXPECT_EQ(hints, QStringList({glossan_string("ids_filenr"), glossan_string("ids_nametolong")}));
}

TEST_F(Saving, EveryWayIsLoggedOnce)
{
    QStringList logged;
    SetAuditWriter([&](const char* key, const QString& path, bool) { logged << QLatin1String(key) << path; });
    const auto restore = qScopeGuard([] { SetAuditWriter({}); });
    const struct {
        QString name;
        std::function<void(CScopeView&)> save;
    } ways[] = {
        {u"save.png"_s, [this](CScopeView& view) { Save(m_shell, view); }},
        {u"as.png"_s, [this](CScopeView& view) { SaveAs(m_shell, view); }},
        {u"closed.png"_s, [this](CScopeView& view) { ConfirmClose(m_shell, {&view}); }},
        {{}, [this](CScopeView& view) { QuickSave(m_shell, view); }},
        {{}, [this](CScopeView& view) { BatchSaveImages(m_shell, {&view}); }},
    };
    const WithDialogs<QMessageBox> wantsIt([](QMessageBox& box) { box.button(QMessageBox::Save)->click(); });
    const WithDialogs<CBatchSaveDlg> accepts([](CBatchSaveDlg& dialog) { dialog.accept(); });
    const WithDialogs<CSaveDlg> agrees(kAcceptOptions);
    for (const auto& way : ways) {
        const WithDialogs<QFileDialog> names(Types(PathOf(way.name)));
        CScopeView& view = Open({}); // as a captured picture
        way.save(view);
        ASSERT_TRUE(QFileInfo(view.Still()->Path()).isFile());
        EXPECT_EQ(std::exchange(logged, {}), QStringList({u"ids_snap"_s, view.Still()->Path()}));
    }
}

TEST_F(Saving, ClosingOneImageAsksForIt)
{
    const struct {
        QMessageBox::StandardButton answer;
        bool closes, saved;
    } rows[] = {
        {QMessageBox::Save, true, true}, {QMessageBox::Discard, true, false}, {QMessageBox::Cancel, false, false}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.answer);
        const QString name = u"%1.png"_s.arg(row.answer);
        CScopeView& view = Open(name);
        const WithDialogs<QMessageBox> user([&](QMessageBox& box) { box.button(row.answer)->click(); });
        EXPECT_EQ(ConfirmClose(m_shell, {&view}), row.closes);
        EXPECT_EQ(QFileInfo::exists(PathOf(name)), row.saved);
    }
}

TEST_F(Saving, ClosingSeveralImagesAsksOnceAndSavesTheTickedOnes)
{
    CScopeView& kept = Open(u"kept.png"_s);
    CScopeView& dropped = Open(u"dropped.png"_s);
    CScopeView& clean = Open(u"clean.png"_s);
    clean.Still()->MarkSaved();
    int asked = 0;
    const WithDialogs<QDialog> user([&](QDialog& dialog) {
        auto* list = dialog.findChild<QListWidget*>();
        if (!list) return; // it tells of a disk that is slow
        ++asked;
        ASSERT_EQ(list->count(), 2);
        list->item(1)->setCheckState(Qt::Unchecked);
        Press(dialog, QDialogButtonBox::Save);
    });
    EXPECT_TRUE(ConfirmClose(m_shell, {&kept, &dropped, &clean}));
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(IsOnDisk(kept, PathOf(u"kept.png"_s)));
    EXPECT_FALSE(QFileInfo::exists(PathOf(u"dropped.png"_s)));
}

TEST_F(Saving, WhatCouldNotBeSavedStaysOpen)
{
    const QList<CScopeView*> views{&Open(u"missing/a.png"_s), &Open(u"b.png"_s)};
    const WithDialogs<QDialog> user([](QDialog& dialog) {
        if (dialog.findChild<QListWidget*>()) Press(dialog, QDialogButtonBox::Save); // else it tells of a slow disk
    });
    EXPECT_FALSE(ConfirmClose(m_shell, views));
    EXPECT_TRUE(CanSave(*views[0]));
}

TEST_F(Saving, AFrameOfASequenceIsSavedAsACopy)
{
    auto source = std::make_unique<StillImage>();
    source->Load(Pattern(8), {});
    source->SetPath(PathOf(u"moon.ser"_s));
    CScopeView view(ViewKind::Ser, std::move(source));
    const WithDialogs<QFileDialog> accepts([](QFileDialog& dialog) {
        EXPECT_EQ(dialog.selectedFiles().first(), dialog.directory().filePath(u"moon.tif"_s));
        static_cast<QDialog&>(dialog).accept();
    });
    const WithDialogs<CSaveDlg> agrees(kAcceptOptions);
    ASSERT_TRUE(Save(m_shell, view));
    EXPECT_TRUE(IsOnDisk(view, PathOf(u"moon.tif"_s)));
    EXPECT_EQ(view.Still()->Path(), PathOf(u"moon.ser"_s));
}

static QByteArray MovingGif()
{
    const QByteArray frame("\x2C\0\0\0\0\1\0\1\0\0\2\2\x44\1\0", 15);
    return QByteArray("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF", 19) + frame + frame + ';';
}

TEST_F(Saving, ALongNameLeavesTheDialogOnTheScreen)
{
    const QString name = QString(200, u'm') + u".gif"_s;
    ReplaceFile(PathOf(name), MovingGif());
    int asked = 0;
    const WithDialogs<QFileDialog> cancels([&](QFileDialog& dialog) {
        ++asked;
        EXPECT_LT(dialog.layout()->minimumSize().width(), dialog.fontMetrics().horizontalAdvance(name));
        dialog.reject();
    });
    EXPECT_FALSE(Save(m_shell, OpenAndEdit(m_shell, PathOf(name))));
    EXPECT_EQ(asked, 1);
}

TEST_F(Saving, ANameThatIsTooLongIsRefused)
{
    const QStringList names{QString(246, u'm') + u".png"_s, QString(81, u'\u6A19') + u"1234.png"_s, u"short.png"_s};
    const WithDialogs<QFileDialog> user(
        [&](QFileDialog& dialog) { Types(PathOf(names.value(m_shell.failures.size())))(dialog); });
    EXPECT_TRUE(SaveAs(m_shell, Open({})));
    EXPECT_EQ(m_shell.failures, QStringList(2, u"ids_nametolong"_s));
    EXPECT_TRUE(QFileInfo::exists(PathOf(names.last())));
}

TEST_F(Saving, AFileThatHoldsMoreIsNotWrittenOver)
{
    const QByteArray moving = MovingGif();
    const QString path = PathOf(u"Cell0001.gif"_s), copy = PathOf(u"Cell0001(1).gif"_s);
    ReplaceFile(path, moving);
    int asked = 0;
    const WithDialogs<QFileDialog> accepts([&](QFileDialog& dialog) {
        ++asked;
        EXPECT_EQ(dialog.selectedFiles().first(), copy);
        EXPECT_EQ(dialog.windowTitle(), u"Save As: the old file would lose its other images"_s);
        static_cast<QDialog&>(dialog).accept();
    });
    CScopeView& view = OpenAndEdit(m_shell, path);
    EXPECT_TRUE(Save(m_shell, view));
    EXPECT_TRUE(Save(m_shell, view));
    EXPECT_EQ(asked, 1) << "the copy holds no more than the image";

    m_shell.GetNaming().automatic = {.imageExtension = u"gif"_s, .title = u"Cell"_s, .nameFormat = 6};
    EXPECT_TRUE(QuickSave(m_shell, OpenAndEdit(m_shell, path)));
    EXPECT_EQ(ReadWholeFile(path), moving);
}

TEST_F(Saving, NoPictureTakesTheFileThatAnotherWindowShows)
{
    CScopeView& shown = Open(u"cell.png"_s);
    ASSERT_TRUE(Save(m_shell, shown));
    ASSERT_TRUE(QFile::link(PathOf(u"cell.png"_s), PathOf(u"link.png"_s)));
    const QStringList names{u"cell.png"_s, u"link.png"_s, u"deep.jpg"_s};
    const WithDialogs<QFileDialog> user(
        [&](QFileDialog& dialog) { Types(PathOf(names.value(m_shell.failures.size(), names.last())))(dialog); });
    const WithDialogs<QMessageBox> replaces([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });

    // It would also lose something as a JPEG, for which a window has the better name already.
    CScopeView& taken = Open(u"deep.tif"_s, 48);
    int asked = 0;
    const WithDialogs<CSaveDlg> options(
        [&](CSaveDlg& dialog) { dialog.done(++asked == 1 ? CSaveDlg::SaveInBetterFormat : CSaveDlg::Save); });
    CScopeView& other = Open({}, 48);
    ASSERT_TRUE(SaveAs(m_shell, other));
    EXPECT_EQ(other.Still()->Path(), PathOf(u"deep.jpg"_s));
    EXPECT_EQ(m_shell.failures, QStringList(3, u"ids_fileisopen"_s));
    EXPECT_TRUE(IsOnDisk(shown, PathOf(u"cell.png"_s)));
    EXPECT_EQ(taken.Still()->Path(), PathOf(u"deep.tif"_s));
}

// As another program may do it, or another window whose file got this name.
TEST_F(Saving, AFileThatWasChangedSinceItWasOpenedIsNotReplacedUnasked)
{
    const QString path = PathOf(u"cell.png"_s), copy = PathOf(u"cell(1).png"_s);
    const struct {
        const char* what;
        bool isChanged;
        QMessageBox::StandardButton answer;
        int questions;
        QString saved;
    } rows[] = {
        {"as it was opened", false, QMessageBox::Yes, 0, path},
        {"changed, and the user wants his own", true, QMessageBox::Yes, 1, path},
        {"changed, and the user wants both", true, QMessageBox::No, 1, copy},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        SaveImageFile(path, Pattern(24), {}, {});
        CScopeView& view = OpenAndEdit(m_shell, path);
        if (row.isChanged) ReplaceFile(path, "theirs");
        int questions = 0;
        const WithDialogs<QMessageBox> user([&](QMessageBox& box) {
            if (auto* save = box.button(QMessageBox::Save)) return save->click(); // it is closed
            ++questions;
            EXPECT_EQ(box.defaultButton(), box.button(QMessageBox::No));
            box.button(row.answer)->click();
        });
        const WithDialogs<QFileDialog> accepts([](QFileDialog& dialog) { static_cast<QDialog&>(dialog).accept(); });
        EXPECT_TRUE(ConfirmClose(m_shell, {&view}));
        EXPECT_EQ(questions, row.questions);
        EXPECT_TRUE(IsOnDisk(view, row.saved));
        EXPECT_TRUE(row.saved == path || ReadWholeFile(path) == "theirs");

        view.Still()->MarkInfoModified();
        EXPECT_TRUE(Save(m_shell, view));
        EXPECT_EQ(questions, row.questions) << "what the window has saved itself is no change";
    }
}

TEST_F(Saving, FewBitsInASixteenBitFileAreShownBrightAndStayTheSameNumbers)
{
    const struct {
        const char* name;
        int channels, largest, shownBits;
    } rows[] = {{"a.tif", 1, 4095, 12},  {"b.png", 1, 1023, 10}, {"c.png", 1, 4096, 14},
                {"d.fits", 1, 3000, 12}, {"e.tif", 3, 3000, 12}, {"f.fits", 3, 200, 10},
                {"g.jp2", 1, 16384, 16}, {"h.pgm", 1, 4095, 16}}; // that format names its bits
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        FakeShell shell(true);
        const QString path = shell.Folder() + u'/' + QLatin1String(row.name);
        PackedDib image(2, 1, 16 * row.channels);
        MapSamples(image, [](int, int) { return 5; });
        EditRows<uint16_t>(image)[0][row.channels - 1] = uint16_t(row.largest);
        path.endsWith(u"fits"_s) ? WriteFitsImage(path, image, {}, {}) : Quandril_Save(path, image, {}, {});

        CScopeView& view = OpenAndEdit(shell, path);
        EXPECT_EQ(view.Still()->Image().BitCount(), row.shownBits * row.channels);
        EXPECT_EQ(PixelAt(view.Still()->Image(), 1, 0).red, row.largest);
        ASSERT_TRUE(Save(shell, view));
        const PackedDib saved = OpenImageFile(path).image;
        EXPECT_EQ(saved.BitCount(), image.BitCount());
        EXPECT_EQ(PixelAt(saved, 0, 0).red, 5);
        EXPECT_EQ(PixelAt(saved, 1, 0).red, row.largest);

        SaveImageFile(path + u".bmp"_s, view.Still()->Image(), view.Still()->Info(), {});
        EXPECT_EQ(PixelAt(OpenImageFile(path + u".bmp"_s).image, 1, 0).red, row.largest >> (row.shownBits - 8))
            << "8 bits look as the window does";
    }
}
