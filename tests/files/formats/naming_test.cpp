#include "files/formats/naming.h"

#include "base/files.h"
#include "base/text.h"
#include "testprogram.h"

#include <QDir>
#include <QTemporaryDir>

namespace {
// A program of either edition whose folders all lie in a temporary one.
class Program {
public:
    explicit Program(bool astronomy) : profile(m_folder.filePath(u"p.conf"_qs), astronomy)
    {
        m_edition.features.astronomy = astronomy;
        for (const char* section : {"Auto", "Autoastro", "Record"})
            profile.WriteProfileString(QString::fromUtf8(section), u"Path"_qs, Folder());
    }
    QString Folder() const { return m_folder.path(); }
    void Touch(const QString& name) const { ReplaceFile(Folder() + u'/' + name, ""); }
    QString Below(const QString& path) const { return QDir(Folder()).relativeFilePath(path); }

private:
    QTemporaryDir m_folder;
    Edition m_edition;
    ProgramPaths m_paths{u"/x/orvalen"_qs, {.app = u"P"_qs, .company = u"C"_qs}, Folder()};
    JobRunner m_jobs{1};

public:
    Profile profile;
    Services services{m_edition, m_paths, profile, m_jobs};
};

QString Today(const char* format)
{
    return QDate::currentDate().toString(QLatin1String(format));
}
} // namespace

TEST(Naming, OutputSubfolders)
{
    Program program(true);
    Naming naming(program.services);
    const QString compact = Today("yyyyMMdd"), nested = Today("yyyy/MM/dd");
    const struct {
        int mode;
        QString withTarget, without;
    } rows[] = {
        {0, u"/a"_qs, u"/a"_qs},
        {1, u"/a/M42"_qs, u"/a"_qs},
        {2, u"/a/"_qs + compact, u"/a/"_qs + compact},
        {3, u"/a/"_qs + nested, u"/a/"_qs + nested},
        {4, u"/a/M42/"_qs + compact, u"/a/"_qs + compact},
        {5, u"/a/M42/"_qs + nested, u"/a/"_qs + nested},
        {6, u"/a/"_qs + compact + u"/M42"_qs, u"/a/"_qs + compact},
        {7, u"/a/"_qs + nested + u"/M42"_qs, u"/a/"_qs + nested},
        {8, u"/a"_qs, u"/a"_qs},
    };
    for (const auto& row : rows) {
        naming.currentTarget = u"M42"_qs;
        EXPECT_EQ(naming.AppendOutputSubfolder(u"/a"_qs, row.mode), row.withTarget) << row.mode;
        naming.currentTarget = u"NA"_qs;
        EXPECT_EQ(naming.AppendOutputSubfolder(u"/a"_qs, row.mode), row.without) << row.mode;
    }
}

TEST(Naming, NamesFromOutsideStayInTheirFolder)
{
    Program program(true);
    Naming naming(program.services);
    for (const auto& [target, folder] :
         {std::pair{"..", "/a"}, {"../../etc", "/a/....etc"}, {"C/2023 A3", "/a/C2023 A3"}}) {
        naming.currentTarget = QString::fromUtf8(target);
        EXPECT_EQ(naming.AppendOutputSubfolder(u"/a"_qs, 1).toStdString(), folder);
    }
    naming.automatic.nameFormat = 6;
    naming.automatic.subfolderMode = 0;
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.title = u"../x"_qs})), u"..x0001.png"_qs);
}

TEST(Naming, RecordsAreNumberedPastExistingFiles)
{
    Program program(true);
    program.Touch(u"Jupiter-0001.ser"_qs);
    program.Touch(u"Jupiter-0002.ser"_qs);
    Naming naming(program.services);
    naming.record = {.title = u"Jupiter"_qs, .format = 6, .limitFrameOn = true, .limitFrame = 500, .subfolderMode = 0};
    const auto path = naming.MakeRecordFilePath({});
    EXPECT_EQ(program.Below(path->path), u"Jupiter-0003.ser"_qs);
    EXPECT_EQ(path->limitFrame, 500);
    EXPECT_EQ(path->limitTime, 0) << "that limit is off";
    EXPECT_EQ(program.Below(naming.MakeRecordFilePath({})->path), u"Jupiter-0004.ser"_qs);
}

TEST(Naming, RecordsCanBeRenamed)
{
    Program program(true);
    program.Touch(u"night.avi"_qs);
    Naming naming(program.services);
    naming.record = {.ext = 1, .format = 6, .subfolderMode = 0};
    const auto toNight = [](const QString& proposed) -> std::optional<QString> {
        EXPECT_EQ(proposed.size(), 4) << "without its extension";
        return u"night"_qs;
    };
    EXPECT_EQ(program.Below(naming.MakeRecordFilePath(toNight)->path), u"0001.avi"_qs) << "not asked for";
    naming.renameRecord = true;
    EXPECT_EQ(program.Below(naming.MakeRecordFilePath(toNight)->path), u"night(1).avi"_qs);
    EXPECT_FALSE(naming.MakeRecordFilePath([](const QString&) { return std::nullopt; }));
}

TEST(Naming, RawStillsAreNamedByTheirEdition)
{
    for (const bool astronomy : {false, true}) {
        Program program(astronomy);
        Naming naming(program.services);
        EXPECT_TRUE(naming.BuildAutoSavePath({.raw = true}).endsWith(astronomy ? u".fit"_qs : u".dng"_qs));
    }
}

TEST(Naming, StillsNeverMeet)
{
    Program program(false);
    Naming naming(program.services);
    naming.automatic = {.imageExtension = u"tif"_qs, .rawExtension = u"dng"_qs, .title = u"Cell"_qs, .nameFormat = 0};
    // Many within a second, none of them written yet.
    for (const char* type : {"bmp", "dng", "fit", "jpg", "png", "tif"}) {
        QStringList paths, letters;
        for (int i = 0; i < 50; ++i) {
            paths += naming.BuildAutoSavePath({.extension = QString::fromLatin1(type)});
            letters += QString(paths.last()).removeIf([](QChar c) { return !c.isLetterOrNumber(); });
        }
        EXPECT_EQ(QSet<QString>(paths.begin(), paths.end()).size(), 50);
        EXPECT_TRUE(std::ranges::is_sorted(paths)) << "in the order in which they were taken";
        EXPECT_TRUE(std::ranges::is_sorted(letters)) << type << ", by the rules of most languages";
    }

    naming.automatic.nameFormat = 6;
    naming.automatic.subfolderMode = 2;
    const QString day = Today("yyyyMMdd/");
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.raw = true})), day + u"Cell0001.dng"_qs);
    EXPECT_TRUE(QDir(program.Folder() + u'/' + day).exists());
    program.Touch(day + u"Cell0007.tif"_qs);
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.number = 7})), day + u"Cell0007v001.tif"_qs);
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.title = QString(), .number = 12345})), day + u"12345.tif"_qs);
}

// Each edition stores the place in its own list.
TEST(Naming, SubfoldersAreStoredAsEver)
{
    const QString none = u"."_qs, compact = Today("yyyyMMdd"), nested = Today("yyyy/MM/dd");
    const struct {
        bool astronomy;
        int stored;
        QString folder;
    } rows[] = {{false, 0, none}, {false, 1, compact}, {false, 2, nested},
                {true, 0, none},  {true, 2, compact},  {true, 3, nested}};
    for (const auto& row : rows) {
        Program program(row.astronomy);
        const QString section = row.astronomy ? u"Autoastro"_qs : u"Auto"_qs;
        program.profile.WriteProfileInt(section, u"Subdir"_qs, row.stored);
        Naming naming(program.services);
        EXPECT_EQ(QFileInfo(program.Below(naming.BuildAutoSavePath({}))).path(), row.folder);
        program.profile.WriteProfileInt(section, u"Subdir"_qs, 9);
        naming.SetAutomatic(naming.automatic, section, program.Folder());
        EXPECT_EQ(program.profile.GetProfileInt(section, u"Subdir"_qs, 9), row.stored);
    }
}

TEST(Naming, TheFolderOfImagesIsThatOfTheFiles)
{
    Program program(false);
    program.profile.WriteProfileString(u"QuickSave"_qs, u"Path"_qs, program.Folder());
    Naming naming(program.services);
    naming.automatic.subfolderMode = 3;
    EXPECT_EQ(naming.GetImageFolder(), QFileInfo(naming.BuildAutoSavePath({.folder = program.Folder()})).path());
}

TEST(Naming, SettingsAreCleanedAndKept)
{
    Program program(false);
    program.profile.WriteProfileString(u"titleext"_qs, u"title"_qs, u" a/b? "_qs);
    program.profile.WriteProfileString(u"titleext"_qs, u"ext"_qs, u"exe"_qs);
    program.profile.WriteProfileString(u"titleext"_qs, u"raw"_qs, u"dng (DNG)"_qs);
    program.profile.WriteProfileString(u"Settings"_qs, u"Target"_qs, u""_qs);
    {
        Naming naming(program.services);
        EXPECT_EQ(naming.automatic.title, u"ab"_qs);
        EXPECT_EQ(naming.automatic.imageExtension, u"tif"_qs);
        EXPECT_EQ(naming.automatic.rawExtension, u"dng"_qs);
        EXPECT_EQ(naming.currentTarget, u"NA"_qs);
        naming.automatic.title.clear();
        naming.automatic.nameFormat = 6;
        naming.renameQuickSave = true;
        naming.Store();
    }
    const Naming naming(program.services);
    EXPECT_EQ(naming.automatic.title, QString()) << "no title is a choice too";
    EXPECT_EQ(naming.automatic.nameFormat, 6);
    EXPECT_TRUE(naming.renameQuickSave);
}

TEST(Naming, AFolderThatCannotBeMadeSaysSo)
{
    Program program(false);
    program.Touch(u"file"_qs);
    program.profile.WriteProfileString(u"Auto"_qs, u"Path"_qs, program.Folder() + u"/file/below"_qs);
    Naming naming(program.services);
    EXPECT_EQ(FailureKeyOf([&] { naming.BuildAutoSavePath({}); }), "ids_errfolder");
    EXPECT_EQ(naming.GetSaveFolder(u"Auto"_qs, false), program.Folder() + u"/file/below"_qs);
}

TEST(Naming, FreePathPutsTheNumberBeforeTheExtension)
{
    Program program(false);
    for (const char* name : {"a.b.tif", "a.b(1).tif", "plain", "5%1 %2.tif"})
        program.Touch(QString::fromUtf8(name));
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/a.b.tif"_qs)), u"a.b(2).tif"_qs);
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/plain"_qs)), u"plain(1)"_qs);
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/5%1 %2.tif"_qs)), u"5%1 %2(1).tif"_qs);
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/new.tif"_qs)), u"new.tif"_qs);
}

TEST(Naming, LongNamesKeepTheirBeginning)
{
    Program program(false);
    Naming naming(program.services);
    for (const QString& letter : {u"a"_qs, u"\u0436"_qs, u"\u6A19"_qs, u"\U0001F52C"_qs, u"o\u0301"_qs}) {
        SCOPED_TRACE(qPrintable(letter));
        const int count = int(255 / letter.toUtf8().size());
        QStringList paths{program.Folder() + u'/' + letter.repeated(count)};
        ASSERT_TRUE(ReserveFile(paths.first())) << "the longest that the disk takes";
        paths += FreePath(paths.first());
        naming.record = {.title = letter.repeated(300), .format = 5, .subfolderMode = 0};
        paths += naming.MakeRecordFilePath({})->path;
        for (const int format : {5, 6}) {
            naming.automatic = {.imageExtension = u"tiff"_qs, .title = letter.repeated(300), .nameFormat = format};
            paths << naming.BuildAutoSavePath({.number = 1}) << naming.BuildAutoSavePath({.number = 1});
        }
        for (const QString& path : paths.mid(1)) {
            ReplaceFile(path, "");
            const QString name = QFileInfo(path).fileName();
            EXPECT_GT(name.count(letter), count / 2);
            EXPECT_EQ(name.count(letter[0]), name.count(letter)) << "no half letter";
        }
        EXPECT_EQ(QSet<QString>(paths.begin(), paths.end()).size(), paths.size());
        naming.currentTarget = letter.repeated(100);
        MakeFolder(naming.AppendOutputSubfolder(program.Folder(), 1));
    }
}

TEST(Naming, ForbiddenCharacters)
{
    for (const char c : std::string("<>:\"/\\|?*"))
        EXPECT_FALSE(IsValidFileName(u"a"_qs + QLatin1Char(c))) << c;
    EXPECT_TRUE(IsValidFileName(u"M 42, 5.1 \u00B5m"_qs));
    EXPECT_TRUE(IsValidFileName({}));
}
