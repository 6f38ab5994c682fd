/*
 * Decides in which folder pictures and recordings go and what they are called. Naming fills its
 * members from the profile when it is made, and its setters write changes back. A path grows in
 * steps: the base folder, a subfolder of target and date, the title with a timestamp or a number,
 * and at last NewPath, which adds a suffix if the name is in use. Such a path is only a proposal;
 * a name is really taken when ReserveFile creates the file, which WriteNewFile does before it
 * writes.
 */
#include "files/formats/naming.h"

#include "base/diskwatch.h"
#include "base/files.h"
#include "base/text.h"
#include "files/formats/savetypes.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QTextBoundaryFinder>

namespace {
constexpr TextSetting kImageExtension{"titleext", "ext", "tif", "png"};
constexpr TextSetting kRawExtension{"titleext", "raw", "dng"};
constexpr TextSetting kTitle{"titleext", "title"};
constexpr IntSetting kNameFormat{"Auto", "filenameFormat", 4, 0, 6, 0};
constexpr IntSetting kDateFolder{"Auto", "Subdir", 0, 0, 2};
constexpr BoolSetting kRenameQuickSave{"QuickSave", "ShowRenameDlg"};
constexpr BoolSetting kRenameRecord{"Record", "ShowRenameDlg"};

constexpr TextSetting kRecordFolder{"Record", "Path"};
constexpr TextSetting kRecordTitle{"Record", "Title"};
constexpr IntSetting kRecordExt{"Record", "Ext", 2, 0, 2, 0};
constexpr IntSetting kRecordFormat{"Record", "Format", 4, 0, 6};
constexpr BoolSetting kRecordTimeOn{"Record", "bLimitTime"};
constexpr BoolSetting kRecordFrameOn{"Record", "bLimitFrame"};
constexpr IntSetting kRecordSubfolder{"Record", "Subdir", 0, 0, 7, 6};

constexpr IntSetting kAutoastroSubfolder{"Autoastro", "Subdir", 6, 0, 7};

// In this format a running number follows the title; the others are handed to FormatTimestamp.
constexpr int kNumbered = 6; // the name format
// Stands in currentTarget when there is no target. It is stored like a name, but no folder is made
// of it.
const QString kNoTarget = QLatin1String(kCurrentTarget.defaultValue);
// Both separators are among them, so a cleaned name can't add a level of folders.
const QString kForbidden = QStringLiteral("<>:\"/\\|?*"); // in names of files

QString CleanTitle(const Profile& profile, const TextSetting& setting)
{
    // Trimmed last, because a removed character can leave a blank at the edge: "? a" becomes "a".
    return RemoveInvalidFileNameChars(profile.Get(setting)).trimmed();
}

// The microscope edition stores the place in its list, which lacks the mode 1, the target.
int ReadSubfolder(const Profile& profile, bool astronomy)
{
    const int place = profile.Get(kDateFolder);
    // A stored 0 stays 0, 1 becomes mode 2, the compact date, and 2 becomes mode 3, the nested
    // one.
    return astronomy ? profile.Get(kAutoastroSubfolder) : place + (place > 0);
}

void StoreSubfolder(Profile& profile, bool astronomy, int mode)
{
    // The inverse of ReadSubfolder: mode 2 is stored as 1 and mode 3 as 2.
    astronomy ? profile.Set(kAutoastroSubfolder, mode) : profile.Set(kDateFolder, mode - (mode > 0));
}

AutoNamingSettings ReadAutomatic(const Profile& profile, bool astronomy)
{
    AutoNamingSettings settings{.imageExtension = profile.Get(kImageExtension),
                                .rawExtension = StripFormatDescription(profile.Get(kRawExtension)),
                                .title = CleanTitle(profile, kTitle),
                                .nameFormat = profile.Get(kNameFormat),
                                .subfolderMode = ReadSubfolder(profile, astronomy)};
    // A stored extension that this edition can't save gives way to the edition's default.
    if (!IsValidSaveExtension(settings.imageExtension, astronomy))
        settings.imageExtension =
            QLatin1String(astronomy ? kImageExtension.astronomyDefault : kImageExtension.defaultValue);
    // Entries may carry a description, which is stripped on both sides before they are compared.
    // If none fits, the first format is taken, so the list must not be empty.
    const auto isRaw = [&](const QString& entry) { return StripFormatDescription(entry) == settings.rawExtension; };
    const QStringList rawFormats = RawSaveFormats(astronomy);
    if (std::ranges::none_of(rawFormats, isRaw)) settings.rawExtension = StripFormatDescription(rawFormats.first());
    return settings;
}

RecordSettings ReadRecord(const Profile& profile)
{
    return {.title = CleanTitle(profile, kRecordTitle),
            .ext = profile.Get(kRecordExt),
            .format = profile.Get(kRecordFormat),
            .limitTimeOn = profile.Get(kRecordTimeOn),
            .limitFrameOn = profile.Get(kRecordFrameOn),
            .limitTime = profile.Get(kRecordTimeLimit),
            .limitFrame = profile.Get(kRecordFrameLimit),
            .subfolderMode = profile.Get(kRecordSubfolder)};
}

QString EnsureFolder(const QString& folder)
{
    MakeFolder(folder);
    return folder;
}

qsizetype BytesOf(const QString& name)
{
    // File systems may limit the encoded name, not its characters: in UTF-8 an "é" counts as two
    // bytes.
    return QFile::encodeName(name).size();
}

QString Joined(const QString& folder, const QString& name)
{
    // An empty name, such as that of a missing target, gives the folder itself. An absolute one
    // would replace the folder, so names have to be cleaned of separators before.
    return name.isEmpty() ? folder : QDir(folder).filePath(name);
}

// The suffix that makes a name unique, for a number.
using NumberText = QString (*)(int number);

QString InBrackets(int number)
{
    return QStringLiteral("(%1)").arg(number);
}

// Sorted by their names, stills of one moment stand in the order in which they were taken. Most languages pass over
// punctuation, so that "804.tif" counts as "804tif". The letter has to come after those of the file types, in every
// alphabet: z doesn't in Estonian, nor x in Azerbaijani.
QString OfStill(int number)
{
    // 7 gives "v007". The zeros keep 10 behind 9 when names are sorted; from 1000 on the number
    // just gets longer.
    return QStringLiteral("v%1").arg(number, 3, 10, QLatin1Char('0'));
}

// 0 gives the path itself, others the number before the extension.
QString WithNumber(const QString& path, int number, NumberText text)
{
    if (number == 0) return path;
    const QFileInfo file(path);
    const QString extension = file.suffix().isEmpty() ? QString() : u'.' + file.suffix();
    const QString end = text(number) + extension;
    // Only the base is shortened, so number and extension survive. "(2).tif" takes 7 bytes and
    // leaves kMaxNameBytes - 7 for the base.
    return Joined(file.path(), ShortenedName(file.completeBaseName(), kMaxNameBytes - BytesOf(end)) + end);
}

// The first number from the given one on with which there is no such file.
int FreeNumber(const QString& path, int number, NumberText text)
{
    // Starting at 0 tries the bare path first, so a name that isn't in use gets no suffix.
    while (QFileInfo::exists(WithNumber(path, number, text)))
        ++number;
    return number;
}

QString NumberName(const QString& prefix, unsigned number)
{
    // 7 after "a-" gives "a-0007". The prefix stays outside of arg, which would replace a "%1" in
    // a title.
    return prefix + QStringLiteral("%1").arg(number, 4, 10, QLatin1Char('0'));
}

// Numbers are never given out twice in a run, and those of files from earlier runs are left out.
QString NextNumberName(const QString& folder, const QString& prefix, const QString& extension, auto& counter)
{
    QString name;
    // The counter moves on with every try. If it stands at 3 and the file of 0004 exists, the
    // result is 0005 and the counter stays at 5.
    do
        name = NumberName(prefix, ++counter);
    while (QFileInfo::exists(Joined(folder, name + u'.' + extension)));
    return name;
}
} // namespace

Naming::Naming(Services& services)
    : automatic(ReadAutomatic(services.profile, services.Astronomy())), record(ReadRecord(services.profile)),
      currentTarget(services.profile.Get(kCurrentTarget).trimmed()),
      renameQuickSave(services.profile.Get(kRenameQuickSave)), renameRecord(services.profile.Get(kRenameRecord)),
      m_services(services)
{
    // A stored target of nothing but blanks counts as none.
    if (currentTarget.isEmpty()) currentTarget = kNoTarget;
}

void Naming::Store()
{
    // The settings of recordings and the target aren't written here; SetRecord and SetTarget do
    // that.
    Profile& profile = m_services.profile;
    profile.Set(kTitle, automatic.title);
    profile.Set(kImageExtension, automatic.imageExtension);
    profile.Set(kRawExtension, automatic.rawExtension);
    profile.Set(kNameFormat, automatic.nameFormat);
    StoreSubfolder(profile, m_services.Astronomy(), automatic.subfolderMode);
    profile.Set(kRenameQuickSave, renameQuickSave);
    profile.Set(kRenameRecord, renameRecord);
}

void Naming::SetTarget(const QString& name)
{
    // The name is kept as given, apart from blanks at its ends. AppendOutputSubfolder cleans it
    // each time it makes a folder of it.
    const QString target = name.trimmed();
    currentTarget = target.isEmpty() ? kNoTarget : target;
    m_services.profile.Set(kCurrentTarget, currentTarget);
}

QString Naming::GetSaveFolder(const QString& section, bool create) const
{
    QString folder = m_services.profile.GetProfileString(section, QStringLiteral("Path")).trimmed();
    // Without a folder in the settings it is one named after the program in the documents, or the
    // working directory if there are no documents. The choice isn't stored, so it is made anew
    // until a folder is set.
    if (folder.isEmpty()) {
        const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
        folder = documents.isEmpty() ? QDir::currentPath() : Joined(documents, m_services.edition.branding.app);
    }
    return create ? EnsureFolder(folder) : folder;
}

QString Naming::AutomaticSection() const
{
    return m_services.Astronomy() ? QStringLiteral("Autoastro") : QStringLiteral("Auto");
}

QString Naming::AppendOutputSubfolder(const QString& path, int mode, QDate date) const
{
    // What each mode appends, in order: the target, the compact date, the nested date.
    static constexpr const char* kParts[] = {"", "t", "d", "n", "td", "tn", "dt", "nt"};
    // An unknown mode leaves the path as it is and never reads beyond the table.
    if (mode < 0 || mode >= int(std::size(kParts))) return path;
    // Targets come from lists that others may have written: one can't lead out of the folder.
    QString target = ShortenedName(RemoveInvalidFileNameChars(currentTarget).trimmed(), kMaxNameBytes);
    // Both kinds of dots consist of allowed characters and so pass the cleaning, but ".." would
    // lead to the parent folder.
    if (target == kNoTarget || target == u"." || target == u"..") target.clear();
    QString result = path;
    // Mode 5, "tn", gives path/M31/yyyy/MM/dd for the target M31. Without a target the t adds
    // nothing and only the date remains.
    for (const char* part = kParts[mode]; *part; ++part)
        result = Joined(result, *part == 't' ? target : date.toString(*part == 'd' ? u"yyyyMMdd" : u"yyyy/MM/dd"));
    return result;
}

void Naming::SetAutomatic(const AutoNamingSettings& settings, const QString& section, const QString& folder)
{
    automatic = settings;
    // The folder goes straight to the profile, where GetSaveFolder finds it under the same
    // section.
    m_services.profile.WriteProfileString(section, QStringLiteral("Path"), folder);
    Store();
}

void Naming::SetRecord(const RecordSettings& settings, const QString& folder)
{
    record = settings;
    Profile& profile = m_services.profile;
    // An empty folder leaves the present one as it is, both here and in the profile.
    if (!folder.isEmpty()) profile.Set(kRecordFolder, recordFolder = folder);
    profile.Set(kRecordTitle, record.title);
    profile.Set(kRecordExt, record.ext);
    profile.Set(kRecordFormat, record.format);
    profile.Set(kRecordTimeOn, record.limitTimeOn);
    profile.Set(kRecordFrameOn, record.limitFrameOn);
    profile.Set(kRecordTimeLimit, record.limitTime);
    profile.Set(kRecordFrameLimit, record.limitFrame);
    profile.Set(kRecordSubfolder, record.subfolderMode);
}

QString Naming::GetRecordFolder(bool create)
{
    // The base is looked up once and then kept without the subfolder. That is appended on every
    // call, so a new target or mode takes effect at once.
    if (recordFolder.isEmpty()) recordFolder = GetSaveFolder(QStringLiteral("Record"), false);
    const QString folder = AppendOutputSubfolder(recordFolder, record.subfolderMode);
    return create ? EnsureFolder(folder) : folder;
}

QString Naming::GetImageFolder(bool create)
{
    // In the astronomy edition these pictures share the folder of the automatic ones; otherwise
    // they have a section of their own.
    const QString section = m_services.Astronomy() ? AutomaticSection() : QStringLiteral("QuickSave");
    const QString folder = AppendOutputSubfolder(GetSaveFolder(section, false), automatic.subfolderMode);
    return create ? EnsureFolder(folder) : folder;
}

std::optional<Naming::RecordPath>
Naming::MakeRecordFilePath(const std::function<std::optional<QString>(QString)>& rename)
{
    // record.ext is the index and must lie between 0 and 2.
    static const QString extensions[] = {QStringLiteral("ser"), QStringLiteral("avi"), QStringLiteral("mp4")};
    const QString& extension = extensions[record.ext];
    const QString folder = GetRecordFolder();
    // The title is cut before the timestamp or number joins it, so that shortening can't take
    // those away.
    const QString title = ShortenedName(RemoveInvalidFileNameChars(record.title), kMaxTitleBytes);
    // The dash separates title and number, as in "a-0001"; without a title the number stands
    // alone.
    std::optional<QString> name =
        record.format == kNumbered
            ? NextNumberName(folder, title.isEmpty() ? title : title + u'-', extension, record.counter)
            : title + FormatTimestamp(record.format);
    // The callback may return any name, which is why it is cleaned again below. If it returns
    // nothing there is no path, and a number already drawn isn't given back.
    if (renameRecord && rename) name = rename(*name);
    if (!name) return std::nullopt;
    // A limit that is switched off is passed on as 0.
    return RecordPath{NewPath(Joined(folder, RemoveInvalidFileNameChars(*name) + u'.' + extension), InBrackets),
                      record.limitTimeOn ? record.limitTime : 0, record.limitFrameOn ? record.limitFrame : 0};
}

QString Naming::BuildAutoSavePath(const StillName& name)
{
    // One moment serves both the date folder and the timestamp, so the two agree even around
    // midnight.
    const QDateTime taken = name.taken ? *name.taken : QDateTime::currentDateTime();
    const QString base = name.folder.isEmpty() ? GetSaveFolder(AutomaticSection(), false) : name.folder;
    const QString folder = EnsureFolder(AppendOutputSubfolder(base, automatic.subfolderMode, taken.date()));

    // A title that is given but empty counts; only a missing one is replaced by the automatic
    // title.
    const QString title =
        ShortenedName(RemoveInvalidFileNameChars(name.title.value_or(automatic.title)), kMaxTitleBytes);
    const QString& chosen = name.raw ? automatic.rawExtension : automatic.imageExtension;
    const QString& extension = name.extension.isEmpty() ? chosen : name.extension;
    QString file = title;
    // A number that the caller gives is used as it is and leaves the counter alone. Otherwise the
    // counter supplies the next one whose file doesn't exist.
    if (automatic.nameFormat != kNumbered)
        file += FormatTimestamp(automatic.nameFormat, taken);
    else if (name.number)
        file = NumberName(title, *name.number);
    else
        file = NextNumberName(folder, title, extension, *automatic.counter);
    return NewPath(Joined(folder, file + u'.' + extension), OfStill);
}

// A file that was given out before may not be written yet: the next one of its name gets a number all the same.
QString Naming::NewPath(const QString& path, QString (*text)(int number))
{
    // The same path twice in a row goes on behind its last number; any other starts at 0. Asked
    // three times for "804.tif" with nothing on disk, this gives "804.tif", "804v001.tif" and
    // "804v002.tif". What is remembered is the path without its number, and only the latest one.
    m_lastNumber = FreeNumber(path, path == m_lastPath ? m_lastNumber + 1 : 0, text);
    m_lastPath = path;
    return WithNumber(path, m_lastNumber, text);
}

bool IsValidFileName(const QString& text)
{
    // An empty text passes, as it has no forbidden character; whoever needs a name has to test for
    // that as well.
    return std::ranges::none_of(text, [](QChar c) { return kForbidden.contains(c); });
}

QString RemoveInvalidFileNameChars(QString text)
{
    // The characters are dropped, not replaced: "a:b" becomes "ab". Nothing may be left at all.
    return text.removeIf([](QChar c) { return kForbidden.contains(c); });
}

bool IsNameTooLong(const QString& name, qsizetype maxBytes)
{
    return BytesOf(name) > maxBytes;
}

QString ShortenedName(const QString& name, qsizetype maxBytes)
{
    QTextBoundaryFinder end(QTextBoundaryFinder::Grapheme, name); // an accent stays with its letter
    end.toEnd();
    // Goes back from the end by one visible character at a time until the bytes fit. With a limit
    // of 3, "abé" takes 4 bytes in UTF-8 and becomes "ab". If not even the first character fits,
    // the result is empty.
    while (IsNameTooLong(name.first(end.position()), maxBytes))
        if (end.toPreviousBoundary() <= 0) return {};
    return name.first(end.position());
}

const char* FileNameProblem(const QString& text, qsizetype maxBytes)
{
    // Returns the key of a message, or null for a good name. Forbidden characters are reported
    // before the length.
    if (!IsValidFileName(text)) return "ids_filenr";
    return IsNameTooLong(text, maxBytes) ? "ids_nametolong" : nullptr;
}

QString FreePath(const QString& path)
{
    // The path is free only at the moment of the test. Who must be sure of it needs ReserveFile.
    return WithNumber(path, FreeNumber(path, 0, InBrackets), InBrackets);
}

bool ReserveFile(const QString& path)
{
    QFile file(path);
    // NewOnly tests and creates in one step, so of two programs that want the same name only one
    // gets it. An empty file then holds the place.
    if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly)) {
        file.close();
        DiskWatch::CountPart();
        return true;
    }
    // An existing file is an ordinary answer, after which the caller can try another name. Other
    // reasons, such as a missing folder, would fail for every name and so throw.
    if (QFileInfo::exists(path)) return false;
    throw Failure("ids_savefilefail2", {path}, file.errorString());
}

void DropReservedFile(const QString& path)
{
    // A file with content stays. A missing one has the size 0 too, but then there is nothing to
    // remove.
    if (QFileInfo(path).size() == 0) QFile::remove(path);
}

QString WriteNewFile(QString path, const std::function<void(const QString& path)>& write)
{
    // A loop, because another program can take the name between FreePath and ReserveFile.
    while (!ReserveFile(path))
        path = FreePath(path);
    try {
        // The callback finds an empty file at this path and has to be able to write over it.
        write(path);
    } catch (...) {
        // Takes away the empty placeholder before the exception goes on to the caller.
        DropReservedFile(path);
        throw;
    }
    // May differ from the path that was asked for, so callers have to use this one.
    return path;
}
