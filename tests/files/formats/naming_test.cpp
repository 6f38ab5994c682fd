/*
 * Checks the paths that stills and recordings are given: subfolders by mode, numbers past files
 * that exist, cleaned titles, renaming and the shortening of long names. A test typically builds a
 * Program, which keeps its profile and save folders in a temporary directory, and then a Naming on
 * the services of that program. Settings reach Naming by two ways, through the profile before it
 * is constructed or through its public members afterwards, so the order of these steps matters.
 * Collisions are provoked with real, empty files, and results are compared relative to the
 * temporary folder.
 */
#include "files/formats/naming.h"

#include "base/files.h"
#include "base/text.h"
#include "testprogram.h"

#include <QDir>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {
// A program of either edition whose folders all lie in a temporary one.
class Program {
public:
    explicit Program(bool astronomy) : profile(m_folder.filePath(u"p.conf"_s), astronomy)
    {
        m_edition.features.astronomy = astronomy;
        // The sections of both editions and of recordings point to the same folder, so whichever
        // one is read, a test writes nothing outside the temporary directory.
        for (const char* section : {"Auto", "Autoastro", "Record"})
            profile.WriteProfileString(QString::fromUtf8(section), u"Path"_s, Folder());
    }
    QString Folder() const { return m_folder.path(); }
    // An empty file is enough, since only the name has to be taken.
    void Touch(const QString& name) const { ReplaceFile(Folder() + u'/' + name, ""); }
    // The name of the temporary folder differs from run to run, so expectations are written
    // relative to it.
    QString Below(const QString& path) const { return QDir(Folder()).relativeFilePath(path); }

private:
    // Has to stay the first member: members are initialised in the order of declaration, and both
    // m_paths and profile take their paths from this folder. It is also destroyed last, after
    // whatever may still use files in it.
    QTemporaryDir m_folder;
    Edition m_edition;
    ProgramPaths m_paths{u"/x/orvalen"_s, {.app = u"P"_s, .company = u"C"_s}, Folder()};
    JobRunner m_jobs{1};

public:
    Profile profile;
    // Comes last because its initialiser names the edition, the paths, the profile and the job
    // runner, which have to exist by then.
    Services services{m_edition, m_paths, profile, m_jobs};
};

// Slashes in the format pass through QDate::toString unchanged, so "yyyy/MM/dd" gives a path of
// three nested folders, such as 2025/11/29.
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
    // Modes 4 and 5 put the target above the date, 6 and 7 below it. Mode 8 stands for a number
    // outside the list and has to act like 0, adding nothing.
    const struct {
        int mode;
        QString withTarget, without;
    } rows[] = {
        {0, u"/a"_s, u"/a"_s},
        {1, u"/a/M42"_s, u"/a"_s},
        {2, u"/a/"_s + compact, u"/a/"_s + compact},
        {3, u"/a/"_s + nested, u"/a/"_s + nested},
        {4, u"/a/M42/"_s + compact, u"/a/"_s + compact},
        {5, u"/a/M42/"_s + nested, u"/a/"_s + nested},
        {6, u"/a/"_s + compact + u"/M42"_s, u"/a/"_s + compact},
        {7, u"/a/"_s + nested + u"/M42"_s, u"/a/"_s + nested},
        {8, u"/a"_s, u"/a"_s},
    };
    for (const auto& row : rows) {
        naming.currentTarget = u"M42"_s;
        EXPECT_EQ(naming.AppendOutputSubfolder(u"/a"_s, row.mode), row.withTarget) << row.mode;
        // "NA" means that there is no target. Its level is left out instead of becoming a folder
        // of that name: mode 4 gives /a/M42/ and the date for M42, but /a/ and the date here.
        naming.currentTarget = u"NA"_s;
        EXPECT_EQ(naming.AppendOutputSubfolder(u"/a"_s, row.mode), row.without) << row.mode;
    }
}

TEST(Naming, NamesFromOutsideStayInTheirFolder)
{
    Program program(true);
    Naming naming(program.services);
    // Only the slashes go from "../../etc", which leaves the harmless name "....etc", and "C/2023
    // A3" likewise becomes "C2023 A3". A bare ".." has no slash to lose and would still lead
    // upwards, so it adds no folder at all.
    for (const auto& [target, folder] :
         {std::pair{"..", "/a"}, {"../../etc", "/a/....etc"}, {"C/2023 A3", "/a/C2023 A3"}}) {
        naming.currentTarget = QString::fromUtf8(target);
        EXPECT_EQ(naming.AppendOutputSubfolder(u"/a"_s, 1).toStdString(), folder);
    }
    // Format 6 is the title followed by a number of at least four digits. "../x" loses its slash
    // and gets the first free number, hence "..x0001".
    naming.automatic.nameFormat = 6;
    naming.automatic.subfolderMode = 0;
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.title = u"../x"_s})), u"..x0001.png"_s);
}

TEST(Naming, RecordsAreNumberedPastExistingFiles)
{
    Program program(true);
    program.Touch(u"Jupiter-0001.ser"_s);
    program.Touch(u"Jupiter-0002.ser"_s);
    Naming naming(program.services);
    naming.record = {.title = u"Jupiter"_s, .format = 6, .limitFrameOn = true, .limitFrame = 500, .subfolderMode = 0};
    // The empty callback means that nobody is asked for a name.
    const auto path = naming.MakeRecordFilePath({});
    EXPECT_EQ(program.Below(path->path), u"Jupiter-0003.ser"_s);
    EXPECT_EQ(path->limitFrame, 500);
    EXPECT_EQ(path->limitTime, 0) << "that limit is off";
    // Nothing was written to number 3, yet the second call moves on to 4: a path that has been
    // handed out counts as taken.
    EXPECT_EQ(program.Below(naming.MakeRecordFilePath({})->path), u"Jupiter-0004.ser"_s);
}

TEST(Naming, RecordsCanBeRenamed)
{
    Program program(true);
    program.Touch(u"night.avi"_s);
    Naming naming(program.services);
    // There is no title here, so the name consists of the number alone. The value 1 of ext selects
    // .avi, where the test above gets .ser without setting it.
    naming.record = {.ext = 1, .format = 6, .subfolderMode = 0};
    // Receives the proposed name and returns the one to use. Four characters are expected because
    // the proposal is only the number, as in "0001".
    const auto toNight = [](const QString& proposed) -> std::optional<QString> {
        EXPECT_EQ(proposed.size(), 4) << "without its extension";
        return u"night"_s;
    };
    EXPECT_EQ(program.Below(naming.MakeRecordFilePath(toNight)->path), u"0001.avi"_s) << "not asked for";
    naming.renameRecord = true;
    // night.avi exists already, so the name that the user typed gets a number in brackets instead
    // of replacing that file.
    EXPECT_EQ(program.Below(naming.MakeRecordFilePath(toNight)->path), u"night(1).avi"_s);
    // No answer from the callback means that the user cancelled, and the caller gets an empty
    // optional instead of a path.
    EXPECT_FALSE(naming.MakeRecordFilePath([](const QString&) { return std::nullopt; }));
}

TEST(Naming, RawStillsAreNamedByTheirEdition)
{
    for (const bool astronomy : {false, true}) {
        Program program(astronomy);
        Naming naming(program.services);
        // No raw extension was set, so the suffix shows what the edition falls back to.
        EXPECT_TRUE(naming.BuildAutoSavePath({.raw = true}).endsWith(astronomy ? u".fit"_s : u".dng"_s));
    }
}

TEST(Naming, StillsNeverMeet)
{
    Program program(false);
    Naming naming(program.services);
    naming.automatic = {.imageExtension = u"tif"_s, .rawExtension = u"dng"_s, .title = u"Cell"_s, .nameFormat = 0};
    // Many within a second, none of them written yet.
    for (const char* type : {"bmp", "dng", "fit", "jpg", "png", "tif"}) {
        QStringList paths, letters;
        for (int i = 0; i < 50; ++i) {
            paths += naming.BuildAutoSavePath({.extension = QString::fromLatin1(type)});
            // Sorting by language commonly passes over punctuation. What is left without it must
            // still be in order, so a counter can't rely on its separator to sort properly. The
            // folder is the same for these paths and doesn't influence the result.
            letters += QString(paths.last()).removeIf([](QChar c) { return !c.isLetterOrNumber(); });
        }
        // A set keeps equal paths once, so fewer than 50 entries would mean that two stills got
        // the same name.
        EXPECT_EQ(QSet<QString>(paths.begin(), paths.end()).size(), 50);
        EXPECT_TRUE(std::ranges::is_sorted(paths)) << "in the order in which they were taken";
        EXPECT_TRUE(std::ranges::is_sorted(letters)) << type << ", by the rules of most languages";
    }

    naming.automatic.nameFormat = 6;
    naming.automatic.subfolderMode = 2;
    const QString day = Today("yyyyMMdd/");
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.raw = true})), day + u"Cell0001.dng"_s);
    // Building the path has also made the day's folder, which the next line relies on to put a
    // file there.
    EXPECT_TRUE(QDir(program.Folder() + u'/' + day).exists());
    program.Touch(day + u"Cell0007.tif"_s);
    // A number asked for by the caller is kept even if the name is taken. The name gets a version
    // instead of moving on to 0008.
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.number = 7})), day + u"Cell0007v001.tif"_s);
    // A title that is given but empty overrides "Cell", unlike one that isn't given, as in the
    // calls above. The padding to four digits doesn't cut longer numbers.
    EXPECT_EQ(program.Below(naming.BuildAutoSavePath({.title = QString(), .number = 12345})), day + u"12345.tif"_s);
}

// Each edition stores the place in its own list.
TEST(Naming, SubfoldersAreStoredAsEver)
{
    // The dot is what QFileInfo::path() returns for a bare file name, that is, for a file directly
    // in the save folder.
    const QString none = u"."_s, compact = Today("yyyyMMdd"), nested = Today("yyyy/MM/dd");
    // The same number means different things: 2 is the compact date in the astronomy edition and
    // the nested one in the other. Values therefore have to be translated both when they are read
    // and when they are stored.
    const struct {
        bool astronomy;
        int stored;
        QString folder;
    } rows[] = {{false, 0, none}, {false, 1, compact}, {false, 2, nested},
                {true, 0, none},  {true, 2, compact},  {true, 3, nested}};
    for (const auto& row : rows) {
        Program program(row.astronomy);
        const QString section = row.astronomy ? u"Autoastro"_s : u"Auto"_s;
        program.profile.WriteProfileInt(section, u"Subdir"_s, row.stored);
        Naming naming(program.services);
        EXPECT_EQ(QFileInfo(program.Below(naming.BuildAutoSavePath({}))).path(), row.folder);
        // Overwrites the setting with another value, so that the check below can only succeed if
        // SetAutomatic has really written the original number again.
        program.profile.WriteProfileInt(section, u"Subdir"_s, 9);
        naming.SetAutomatic(naming.automatic, section, program.Folder());
        EXPECT_EQ(program.profile.GetProfileInt(section, u"Subdir"_s, 9), row.stored);
    }
}

TEST(Naming, TheFolderOfImagesIsThatOfTheFiles)
{
    Program program(false);
    // Program doesn't set the path of this section, and GetImageFolder takes its folder from
    // there.
    program.profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, program.Folder());
    Naming naming(program.services);
    naming.automatic.subfolderMode = 3;
    // Both sides have to add the same dated subfolder for mode 3. Otherwise the user would be
    // shown a folder other than the one that receives the files.
    EXPECT_EQ(naming.GetImageFolder(), QFileInfo(naming.BuildAutoSavePath({.folder = program.Folder()})).path());
}

TEST(Naming, SettingsAreCleanedAndKept)
{
    Program program(false);
    // Four entries that can't be used as they stand: the title loses its blanks and forbidden
    // characters, "exe" is no image type and gives way to tif, the raw type loses its description,
    // and an empty target becomes "NA".
    program.profile.WriteProfileString(u"titleext"_s, u"title"_s, u" a/b? "_s);
    program.profile.WriteProfileString(u"titleext"_s, u"ext"_s, u"exe"_s);
    program.profile.WriteProfileString(u"titleext"_s, u"raw"_s, u"dng (DNG)"_s);
    program.profile.WriteProfileString(u"Settings"_s, u"Target"_s, u""_s);
    {
        // Lives only in this block, so that the second Naming below can know the changes from the
        // profile alone, where Store has put them.
        Naming naming(program.services);
        EXPECT_EQ(naming.automatic.title, u"ab"_s);
        EXPECT_EQ(naming.automatic.imageExtension, u"tif"_s);
        EXPECT_EQ(naming.automatic.rawExtension, u"dng"_s);
        EXPECT_EQ(naming.currentTarget, u"NA"_s);
        naming.automatic.title.clear();
        naming.automatic.nameFormat = 6;
        naming.renameQuickSave = true;
        naming.Store();
    }
    const Naming naming(program.services);
    // QString treats null and empty as equal, so this checks that no default title has come back,
    // not which of the two was read.
    EXPECT_EQ(naming.automatic.title, QString()) << "no title is a choice too";
    EXPECT_EQ(naming.automatic.nameFormat, 6);
    EXPECT_TRUE(naming.renameQuickSave);
}

TEST(Naming, AFolderThatCannotBeMadeSaysSo)
{
    Program program(false);
    // An ordinary file stands where a folder is needed, which makes creating "file/below" fail
    // whatever rights the user has.
    program.Touch(u"file"_s);
    program.profile.WriteProfileString(u"Auto"_s, u"Path"_s, program.Folder() + u"/file/below"_s);
    Naming naming(program.services);
    EXPECT_EQ(FailureKeyOf([&] { naming.BuildAutoSavePath({}); }), "ids_errfolder");
    // The setting is still reported as the user chose it. It isn't replaced by some other folder
    // because this one can't be made.
    EXPECT_EQ(naming.GetSaveFolder(u"Auto"_s, false), program.Folder() + u"/file/below"_s);
}

TEST(Naming, FreePathPutsTheNumberBeforeTheExtension)
{
    Program program(false);
    // "a.b" shows that only the last dot starts the extension. The percent signs would be taken
    // for places to fill in if the name were ever used as a pattern for QString::arg.
    for (const char* name : {"a.b.tif", "a.b(1).tif", "plain", "5%1 %2.tif"})
        program.Touch(QString::fromUtf8(name));
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/a.b.tif"_s)), u"a.b(2).tif"_s);
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/plain"_s)), u"plain(1)"_s);
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/5%1 %2.tif"_s)), u"5%1 %2(1).tif"_s);
    EXPECT_EQ(program.Below(FreePath(program.Folder() + u"/new.tif"_s)), u"new.tif"_s);
}

TEST(Naming, LongNamesKeepTheirBeginning)
{
    Program program(false);
    Naming naming(program.services);
    // These take 1, 2, 3, 4 and 3 bytes in UTF-8. The fourth is a surrogate pair in UTF-16 and the
    // last a letter with a combining accent, so both consist of two QChars that must not be
    // separated.
    for (const QString& letter : {u"a"_s, u"\u0436"_s, u"\u6A19"_s, u"\U0001F52C"_s, u"o\u0301"_s}) {
        SCOPED_TRACE(qPrintable(letter));
        // File names are limited to 255 bytes, not characters: 255 letters of one byte fit, but
        // only 63 of four bytes.
        const int count = int(255 / letter.toUtf8().size());
        QStringList paths{program.Folder() + u'/' + letter.repeated(count)};
        ASSERT_TRUE(ReserveFile(paths.first())) << "the longest that the disk takes";
        // The reserved name already fills the limit, so room for the bracketed number has to be
        // made by cutting letters off.
        paths += FreePath(paths.first());
        naming.record = {.title = letter.repeated(300), .format = 5, .subfolderMode = 0};
        paths += naming.MakeRecordFilePath({})->path;
        for (const int format : {5, 6}) {
            naming.automatic = {.imageExtension = u"tiff"_s, .title = letter.repeated(300), .nameFormat = format};
            // The same number twice, so that the second name also needs room for its version.
            paths << naming.BuildAutoSavePath({.number = 1}) << naming.BuildAutoSavePath({.number = 1});
        }
        // The first path was reserved above. Writing the others shows that the disk accepts their
        // length.
        for (const QString& path : paths.mid(1)) {
            ReplaceFile(path, "");
            const QString name = QFileInfo(path).fileName();
            EXPECT_GT(name.count(letter), count / 2);
            // Counts the first QChar by itself. If a cut went through a pair, that half would
            // remain and be counted once more than the whole letter.
            EXPECT_EQ(name.count(letter[0]), name.count(letter)) << "no half letter";
        }
        EXPECT_EQ(QSet<QString>(paths.begin(), paths.end()).size(), paths.size());
        // Folder names have the same limit, and 100 letters of four bytes would take 400.
        naming.currentTarget = letter.repeated(100);
        MakeFolder(naming.AppendOutputSubfolder(program.Folder(), 1));
    }
}

TEST(Naming, ForbiddenCharacters)
{
    for (const char c : std::string("<>:\"/\\|?*"))
        EXPECT_FALSE(IsValidFileName(u"a"_s + QLatin1Char(c))) << c;
    EXPECT_TRUE(IsValidFileName(u"M 42, 5.1 \u00B5m"_s));
    // An empty name contains nothing forbidden, so whoever needs a name at all has to check for
    // that separately.
    EXPECT_TRUE(IsValidFileName({}));
}
