/*
 * Supplies the damage test with watermarks, report templates, editions, account backups, settings,
 * raw header layouts and language files. The functions that return a FileTrial build sound samples
 * and pair them with a reader that also uses what it has read, for example by painting it or
 * restoring from it. The test reads the samples undamaged first, so a reader must accept them
 * without a Failure; then it gets changed bytes. In TemplateParts and RawHeaderLayouts a seal
 * rebuilds the archive or the digest after the damage.
 */
#include "base/files.h"
#include "camera/trigger/sequence.h"
#include "capture/overlay/watermark.h"
#include "filekind.h"
#include "files/formats/metadatastore.h"
#include "files/formats/rawfile.h"
#include "files/reports/report.h"
#include "platform/glossan/glossan.h"
#include "platform/office/zipfile.h"
#include "platform/quandril/pictures.h"
#include "sourcepath.h"
#include "users/backup.h"
#include "users/logtable.h"
#include "users/userdb.h"

#include <QCoreApplication>
#include <QPainter>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

void PaintAsWatermark(const QString& path, const QByteArray&)
{
    const Watermark watermark{std::make_shared<WatermarkSource>(ReadWatermark(path, 30)), {64, 48}, {}, 30'000};
    QImage canvas(64, 48, QImage::Format_ARGB32_Premultiplied);
    canvas.fill(0);
    QPainter painter(&canvas);
    for (const double scale : {0.0, 1e5})
        PaintWatermark(painter, watermark, canvas.size(), scale);
}

FileTrial BitmapWatermarks(const QDir&)
{
    return {{{u"a.bmp"_s, Quandril_SaveMemory(ImageFormat::Bmp, TestPicture(9, 7, 24), {}, {})}}, PaintAsWatermark};
}

FileTrial DxfWatermarks(const QDir&)
{
    FileTrial trial{{}, PaintAsWatermark};
    // Counts within an entity agree with what follows them, and a new one must keep to that: the
    // SPLINE announces 72 6 and 73 3, then gives six knots under 40 and three points under 10 and
    // 20.
    for (const char* entities : {
             "0 LINE 62 1 10 1 20 2 11 4 21 6 0 CIRCLE 10 5 20 5 40 2 0 ARC 10 0 20 0 40 2 50 0 51 90",
             "0 ELLIPSE 10 0 20 0 11 0 21 4 40 0.5 41 0 42 6.28 0 SOLID 10 1 20 1 11 3 21 1 12 2 22 5",
             "0 LWPOLYLINE 90 2 70 0 10 0 20 0 42 1 10 4 20 0 0 POLYLINE 66 1 0 VERTEX 10 0 20 0 0 VERTEX 10 3 20 2 "
             "0 SEQEND",
             "0 SPLINE 71 2 72 6 73 3 74 0 40 0 40 0 40 0 40 1 40 1 40 1 10 0 20 0 41 1 10 2 20 4 10 4 20 0",
             "0 INSERT 2 B 10 10 20 10 41 2 42 2 50 90 70 2 71 2 44 5 45 5 0 DIMENSION 2 B 10 50 20 50 11 7 21 7",
             "0 HATCH 70 1 91 1 92 0 93 3 72 1 10 2 20 0 11 -2 21 0 72 2 10 0 20 0 40 2 50 180 51 360 73 0 "
             "72 3 10 5 20 0 11 2 21 0 40 0.5 50 0 51 360 73 1",
             "0 HATCH 70 0 91 1 92 2 72 1 73 1 93 3 10 0 20 0 42 1 10 10 20 0 10 10 20 4 97 0 "
             "78 1 53 30 43 0 44 0.5 45 0 46 1 79 2 49 1 49 -1",
             "0 TEXT 10 1 20 1 40 2 41 1 50 30 1 A%%d 0 MTEXT 10 9 20 5 40 3 41 9 71 3 3 {\\fS|b1;H}\\P 1 \\S1#2;",
         }) {
        // INSERT and DIMENSION above refer to the block B, so each sample defines it ahead of its
        // entities.
        QByteArray text = "0 SECTION 2 HEADER 9 $INSUNITS 70 4 0 ENDSEC 0 SECTION 2 BLOCKS 0 BLOCK 2 B 10 1 20 0 "
                          "0 LINE 10 1 20 0 11 3 21 1 0 ENDBLK 0 ENDSEC 0 SECTION 2 ENTITIES ";
        trial.samples.push_back({u"a.dxf"_s, text.append(entities).append(" 0 ENDSEC 0 EOF ").replace(' ', '\n')});
    }
    return trial;
}

void FillAsTemplate(const QString& path, const QByteArray&)
{
    const ReportData data{.images = {TestPicture(8, 6, 24)},
                          .tables = {{{{u"1"_s, u"1.50"_s}, {u"2"_s, u"2.50"_s}}, true}},
                          .captions = {u"No"_s, u"Length"_s},
                          .time = QDateTime({2009, 3, 5}, {7, 4, 9})};
    Progress progress;
    CountReportImages(path);
    FillReport(path, data, progress);
}

FileTrial TemplateArchives(const QDir&)
{
    FileTrial trial{{}, FillAsTemplate};
    // At least one file must be here, since the test picks a sample by the seed modulo their
    // number.
    for (const QFileInfo& file : QDir(QCoreApplication::applicationDirPath() + "/../mso"_L1).entryInfoList(QDir::Files))
        trial.samples.push_back({file.fileName(), ReadWholeFile(file.filePath())});
    return trial;
}

// The names and contents of all parts are one text, which is zipped after the damage.
FileTrial TemplateParts(const QDir& folder)
{
    // XML 1.0 doesn't allow a form feed, so this mark can't turn up inside a well-formed XML part.
    static constexpr char16_t kBetween[] = u"\f\f\f";
    FileTrial trial = TemplateArchives(folder);
    for (SampleFile& sample : trial.samples) {
        QStringList pieces;
        // Latin-1 turns each byte into one character and back, so UTF-8 text survives unchanged.
        // The bytes of a picture might contain the mark, and would draw damage away from the XML.
        for (const ZipEntry& part : ReadZip(sample.bytes))
            pieces << part.name << (part.name.endsWith(".png"_L1) ? u"picture"_s : QString::fromLatin1(part.bytes));
        sample.bytes = pieces.join(kBetween).toLatin1();
    }
    trial.seal = [](const QByteArray& text) {
        const QStringList pieces = QString::fromLatin1(text).split(QString::fromUtf16(kBetween));
        std::vector<ZipEntry> parts;
        // Names and contents alternate. Damage to a mark shifts the later pairs, and a last piece
        // without a partner is dropped: five pieces give two parts.
        for (qsizetype i = 0; i + 1 < pieces.size(); i += 2)
            parts.push_back({pieces[i], pieces[i + 1].toLatin1()});
        return WriteZip(parts);
    };
    return trial;
}

FileTrial EditionFiles(const QDir& folder)
{
    const QString path = SourcePath("editions/orvalen-accounts.xml");
    // The test writes its file as damaged-a.xml, so the signature needs the matching name. It
    // stays there for all cases and belongs to the undamaged bytes.
    PutBytes(folder.filePath(u"damaged-a.xml.sig"_s), ReadWholeFile(path + ".sig"_L1));
    return {{{u"a.xml"_s, ReadWholeFile(path)}},
            [](const QString& damaged, const QByteArray&) { LoadEdition(damaged, EditionPublicKey()); }};
}

FileTrial AccountBackups(const QDir& folder)
{
    const auto write = [&](const QString& path) {
        const SqliteFile file{folder.filePath(u"users.db"_s)};
        SqliteConnection db = OpenUserDb(file);
        db.Execute("INSERT INTO User VALUES('bob', 'A', '9F9D51BC70EF21CA5C14F307980A29D8');");
        NewLogRow row(u"bob"_s, "ids_snap", u"/a.png"_s, true);
        row.time = 1'700'000'000;
        InsertLogRow(db, row);
        // SQLite doesn't change the page size in WAL mode, so the journal mode comes before the
        // page size, and both before the VACUUM that writes the new pages.
        db.Execute("PRAGMA journal_mode=DELETE;");
        db.Execute("PRAGMA page_size=512;"); // so that less of the damage falls into empty space
        db.Execute("VACUUM INTO ?;", {path});
    };
    return {{WrittenBy(folder, u"a.bak"_s, write)}, [](const QString& path, const QByteArray&) {
                // Each case restores into a new database, so what one damaged backup leaves behind
                // can't affect the next. The user bob must be the one inserted above.
                const QTemporaryDir fresh;
                const SqliteFile file{fresh.filePath(u"users.db"_s)};
                OpenUserDb(file);
                Progress progress;
                RestoreUserDb(file, path, u"bob"_s, progress);
                ExportLogCsv(file, fresh.filePath(u"log.csv"_s), progress);
            }};
}

// With those settings that are more than a number or a text.
FileTrial SettingsFiles(const QDir& folder)
{
    const Edition edition{.features = {.astronomy = true}};
    const auto write = [&](const QString& path) {
        Profile profile(path, true);
        CMetadataStore metadata(edition);
        metadata.AddFitsKeyword({u"SITE"_s, u"12"_s, TFitsKeyword::Int});
        metadata.SaveFields(profile);
        metadata.SaveFitsKeywords(profile);
        StoreRawFileOptions(profile, {});
        StoreSavedSequences(profile, {{u"Darks"_s, {{1000, 100, 0}}}});
    };
    return {{WrittenBy(folder, u"a.conf"_s, write)}, [edition](const QString& path, const QByteArray&) {
                const Profile profile(path, true);
                CMetadataStore metadata(edition);
                metadata.LoadFields(profile);
                metadata.LoadFitsKeywords(profile);
                SaveOptions options;
                LoadRawFileOptions(profile, options);
                LoadSavedSequences(profile);
            }};
}

FileTrial RawHeaderLayouts(const QDir&)
{
    return {{{u"layout"_s, BuildRawHeaderBlock(kNoRawHeader)}},
            [](const QString&, const QByteArray& bytes) {
                // An empty list counts as refused. The seal puts the digest of all later bytes at
                // the beginning, so damage gets through to the parser.
                if (ParseRawSizePresets(bytes).empty()) throw Failure("ids_errordata");
            },
            DigestAt(0)};
}

FileTrial LanguageFiles(const QDir& folder)
{
    folder.mkdir(u"en"_s);
    return {{{u"a.txt"_s, ReadWholeFile(SourcePath("lang/en/base.txt"))}},
            [folder](const QString&, const QByteArray& bytes) {
                // The bytes must be in the folder en before glossan_init loads that language from
                // there. The path given by the test goes unused.
                PutBytes(folder.filePath(u"en/a.txt"_s), bytes);
                glossan_init(folder.path(), u"en"_s);
                if (!glossan_has("ids_erropenfile")) throw Failure("ids_errordata");
                glossan_string("ids_erropenfile", {u"a"_s});
            }};
}

} // namespace

std::vector<FileKind> DocumentKinds()
{
    // The name becomes part of the test's name, for which GoogleTest allows letters, digits and
    // underscores, without duplicates. It also names the subfolder of extra samples.
    return {
        {"BitmapWatermarks", 100, BitmapWatermarks},
        {"DxfWatermarks", 200, DxfWatermarks},
        {"TemplateArchives", 30, TemplateArchives},
        {"TemplateParts", 15, TemplateParts},
        {"Editions", 50, EditionFiles},
        {"AccountBackups", 10, AccountBackups},
        {"Settings", 30, SettingsFiles},
        {"RawHeaderLayouts", 100, RawHeaderLayouts},
        {"Languages", 30, LanguageFiles},
    };
}
