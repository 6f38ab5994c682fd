/*
 * Keeps the settings in memory and writes changes to the file from a background thread. Read and
 * Write work on m_entries under m_mutex; Write also collects the change in m_unsaved and wakes the
 * writer. After a short pause the writer merges the changes into the file as it is by then, and
 * the entries found there replace those in memory. m_known remembers what was last read or written
 * for a key, which tells a real change from a value merely written back. Save waits for the writer
 * and throws its failure.
 */
#include "base/profile.h"

#include "base/diskwatch.h"
#include "base/files.h"

#include <QFileInfo>
#include <QLockFile>
#include <QSettings>
#include <QTemporaryDir>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

QString KeyOf(const QString& section, const QString& name)
{
    return section + u'/' + name;
}

// Lower case makes lookups ignore case, while the entry keeps the spelling of the file for
// writing.
ProfileEntries EntriesOf(const QSettings& settings)
{
    ProfileEntries entries;
    for (const QString& key : settings.allKeys())
        entries.insert(key.toLower(), {key, settings.value(key)});
    return entries;
}

// The settings as text, as QSettings writes it. QSettings can only write into a file, and doesn't notice when the disk
// is full at its end. So an entry whose name is sorted last serves to check that all was written.
QByteArray TextOf(QSettings& settings)
{
    constexpr QByteArrayView kLast("[%UFFFF]\nend=1\n");
    settings.setValue(QChar(0xFFFF) + u"/end"_s, 1);
    settings.sync();
    QByteArray text = ReadWholeFile(settings.fileName());
    if (!text.endsWith(kLast)) throw Failure("ids_settingsnotsaved", {}, qt_error_string(ENOSPC));
    text.chop(kLast.size());
    if (!text.isEmpty()) text.chop(1); // the empty line between sections
    return text;
}

struct ChangedSettings {
    ProfileEntries entries;
    QByteArray text;
};

// QSettings gets a copy, which may be cut short. Its path is always a new one: of a file that it knows, it doesn't
// notice a change that leaves size and time as they were.
ChangedSettings Change(const QByteArray& text, const ProfileEntries& changes, const QTemporaryDir& folder)
{
    if (!folder.isValid()) throw Failure("ids_settingsnotsaved", {}, folder.errorString());
    const QString copy = folder.filePath(u"copy"_s);
    ReplaceFile(copy, text);
    QSettings settings(copy, QSettings::IniFormat);
    DiskWatch::CountPart(); // a slow disk takes long for each step
    // A default is left out when the file has the key by now, so that it doesn't overwrite what
    // another program stored. An invalid value means removal.
    for (const ProfileEntry& change : changes)
        if (!change.isDefault || !settings.contains(change.key))
            change.value.isValid() ? settings.setValue(change.key, change.value) : settings.remove(change.key);
    // Read before TextOf, which adds its marker entry to the same settings.
    const ProfileEntries entries = EntriesOf(settings);
    return {entries, TextOf(settings)};
}

// Writes the changes into the file, and gives all entries that it then has.
ProfileEntries ChangeFile(const QString& path, const ProfileEntries& changes)
{
    constexpr int kStaleLockTime = 5000, kLongestWait = 20'000; // ms
    MakeFolder(QFileInfo(path).path());
    QLockFile lock(path + u".lock"_s);     // the one that QSettings takes
    lock.setStaleLockTime(kStaleLockTime); // it is held for some milliseconds
    // Only a lock that someone else holds stops this. After another error, such as a folder that
    // forbids new files, it goes on without a lock.
    if (!lock.tryLock(kLongestWait) && lock.error() == QLockFile::LockFailedError)
        throw Failure("ids_settingsnotsaved", {}, lock.fileName());

    DiskWatch::CountPart();
    // Read only once the lock is there, so that a change by another holder isn't lost between
    // reading and replacing.
    const QByteArray before = QFileInfo::exists(path) ? ReadWholeFile(path) : QByteArray();
    ChangedSettings after;
    try {
        after = Change(before, changes, QTemporaryDir());
    } catch (const Failure&) {
        // The folder for temporary files is full. Beside the file comes second: a slow network drive, where that may
        // be, would need half a minute for all the steps.
        after = Change(before, changes, QTemporaryDir(path));
    }
    DiskWatch::CountPart();
    if (after.text != before) ReplaceFile(path, after.text);
    return after.entries;
}

} // namespace

Profile::Profile(const QString& file, bool astronomy)
    : m_file(file), m_astronomy(astronomy), m_entries(EntriesOf(QSettings(file, QSettings::IniFormat)))
{
}

Profile::~Profile() = default;

int Profile::Get(const IntSetting& setting) const
{
    const int defaultValue = m_astronomy ? setting.astronomyDefault : setting.defaultValue;
    const int value = GetProfileInt(QLatin1String(setting.section), QLatin1String(setting.name), defaultValue);
    // The file may hold a number outside the range. m_known gets the value before clamping: with
    // 500 stored and a maximum of 100 this gives 100, and setting 100 later still counts as a
    // change.
    return std::clamp(value, setting.min, setting.max);
}

bool Profile::Get(const BoolSetting& setting) const
{
    const bool defaultValue = m_astronomy ? setting.astronomyDefault : setting.defaultValue;
    // Stored as a number: 0 is false, any other is true, and text that isn't a number gives the
    // default.
    return GetProfileInt(QLatin1String(setting.section), QLatin1String(setting.name), defaultValue) != 0;
}

QString Profile::Get(const TextSetting& setting) const
{
    const char* defaultValue = m_astronomy ? setting.astronomyDefault : setting.defaultValue;
    return GetProfileString(QLatin1String(setting.section), QLatin1String(setting.name),
                            QString::fromUtf8(defaultValue));
}

void Profile::Set(const IntSetting& setting, int value)
{
    WriteProfileInt(QLatin1String(setting.section), QLatin1String(setting.name), value);
}

void Profile::Set(const BoolSetting& setting, bool value)
{
    WriteProfileInt(QLatin1String(setting.section), QLatin1String(setting.name), value);
}

void Profile::Set(const TextSetting& setting, const QString& value)
{
    WriteProfileString(QLatin1String(setting.section), QLatin1String(setting.name), value);
}

int Profile::GetProfileInt(const QString& section, const QString& name, int defaultValue) const
{
    return Read(section, name, defaultValue, [=](const QVariant& value) {
        bool isNumber = false;
        const int number = value.toInt(&isNumber);
        return isNumber ? number : defaultValue;
    });
}

QString Profile::GetProfileString(const QString& section, const QString& name, const QString& defaultValue) const
{
    return Read(section, name, defaultValue, [](const QVariant& value) { return value.toString(); });
}

QByteArray Profile::GetProfileBinary(const QString& section, const QString& name) const
{
    return Read(section, name, QByteArray(), [](const QVariant& value) { return value.toByteArray(); });
}

void Profile::WriteProfileInt(const QString& section, const QString& name, int value)
{
    Write(section, name, value);
}

void Profile::WriteProfileString(const QString& section, const QString& name, const QString& value)
{
    Write(section, name, value);
}

void Profile::WriteProfileBinary(const QString& section, const QString& name, const QByteArray& value)
{
    Write(section, name, value);
}

void Profile::Remove(const QString& section, const QString& name)
{
    // An invalid value marks the entry as removed, and Read then gives the default for it.
    Write(section, name, {});
}

// Only asks for it: the writer rereads the file later, and until then Read gives the old values.
void Profile::Refresh()
{
    const std::lock_guard lock(m_mutex);
    WakeWriter();
}

void Profile::Save()
{
    std::unique_lock lock(m_mutex);
    if (!m_writer.joinable()) return; // nothing has changed
    m_isAwaited = true;
    m_wake.notify_all();
    // A round of the writer that began before the flag was set doesn't clear it, since it may have
    // missed the latest changes.
    m_wake.wait(lock, [this] { return !m_isAwaited; });
    if (m_failure) throw *m_failure;
}

template <class Value, class Convert>
Value Profile::Read(const QString& section, const QString& name, const Value& defaultValue, Convert convert) const
{
    const std::lock_guard lock(m_mutex);
    const QString lowerKey = KeyOf(section, name).toLower();
    const QVariant stored = m_entries.value(lowerKey).value;
    const Value value = stored.isValid() ? convert(stored) : defaultValue;
    // The converted value or the default, not the stored text, so that Write compares values of
    // the same type.
    m_known[lowerKey] = value;
    return value;
}

void Profile::Write(const QString& section, const QString& name, const QVariant& value)
{
    const std::lock_guard lock(m_mutex);
    const QString key = KeyOf(section, name), lowerKey = key.toLower();
    // A key that was neither read nor written yet has no known value and counts as news, as does a
    // removal.
    const bool isNews = !value.isValid() || m_known.value(lowerKey) != value;
    // Must come before the next line, which inserts a missing key.
    const bool isStored = m_entries.contains(lowerKey);
    ProfileEntry& entry = m_entries[lowerKey];
    if (!isNews && entry.value.isValid()) return; // another copy may have changed it since
    m_known[lowerKey] = value;
    if (entry.key.isEmpty()) entry.key = key;
    entry.value = value;
    // True for a default that is written back while nothing is stored: after reading 5 as the
    // default and writing 5, Change stores it only if the file still lacks the key.
    entry.isDefault = !isNews && !isStored;
    m_unsaved[lowerKey] = entry;
    WakeWriter();
}

void Profile::WakeWriter()
{
    m_isWanted = true;
    // Started with the first change or Refresh. The new thread first has to wait for m_mutex,
    // which the caller holds.
    if (!m_writer.joinable()) m_writer = std::jthread([this](std::stop_token stop) { WriteInBackground(stop); });
    m_wake.notify_all();
}

void Profile::WriteInBackground(std::stop_token stop)
{
    constexpr std::chrono::milliseconds kGatherTime(200);
    std::unique_lock lock(m_mutex);
    // When a stop is requested, the condition is still checked once more, so a pending change gets
    // its write before the thread ends.
    while (m_wake.wait(lock, stop, [this] { return m_isWanted || m_isAwaited; })) {
        // Changes within this time go into the file together; Save cuts the wait short.
        m_wake.wait_for(lock, stop, kGatherTime, [this] { return m_isAwaited; });
        // Taken before the lock is released: a change that comes during the write sets m_isWanted
        // again and gets a round of its own.
        const bool isAwaited = m_isAwaited, isWanted = std::exchange(m_isWanted, false);
        lock.unlock();
        const std::optional<Failure> failure = WriteChanges(isWanted);
        // Reported once for a row of failures, and not when Save is waiting, which throws it
        // instead.
        if (failure && !m_failure && !isAwaited) ReportFailure(*failure);
        lock.lock();
        m_failure = failure;
        if (isAwaited) m_isAwaited = false;
        m_wake.notify_all();
    }
}

std::optional<Failure> Profile::WriteChanges(bool refresh)
{
    std::unique_lock lock(m_mutex);
    ProfileEntries changes = std::exchange(m_unsaved, {});
    if (changes.isEmpty() && !refresh) return {};
    // Unlocked while the disk works, so that Read and Write needn't wait for it.
    lock.unlock();
    QString reason;
    try {
        ProfileEntries entries =
            changes.isEmpty() ? EntriesOf(QSettings(m_file, QSettings::IniFormat)) : ChangeFile(m_file, changes);
        lock.lock();
        m_entries = std::move(entries);
        // Without this, Read would fall back to the file's values until the next round.
        m_entries.insert(m_unsaved); // changed meanwhile
        return {};
    } catch (const Failure& failure) {
        reason = failure.Detail();
    } catch (const std::exception& error) {
        reason = QString::fromUtf8(error.what());
    }
    lock.lock();
    // Newer changes replace older ones of the same key. m_entries is left alone, so Read still
    // gives the unsaved values.
    changes.insert(m_unsaved);
    m_unsaved = std::move(changes); // for the next try
    return Failure("ids_settingsnotsaved", {m_file}, reason);
}
