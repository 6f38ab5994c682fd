#pragma once

#include "base/failure.h"

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QVariant>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

// A setting is declared once, as a constant of the folder that uses it, and read and written through that constant.
struct IntSetting {
    const char* section;
    const char* name;
    int defaultValue = 0;
    int min = INT32_MIN;
    int max = INT32_MAX;
    int astronomyDefault = defaultValue; // where that edition has another
};

struct BoolSetting {
    const char* section;
    const char* name;
    bool defaultValue = false;
    bool astronomyDefault = defaultValue;
};

struct TextSetting {
    const char* section;
    const char* name;
    const char* defaultValue = "";
    const char* astronomyDefault = defaultValue;
};

// A stored value, with its key as it is spelt in the file. An invalid value removes the key.
struct ProfileEntry {
    QString key;
    QVariant value;
    bool isDefault = false; // written only if the file has no value yet
};
using ProfileEntries = QHash<QString, ProfileEntry>; // by the keys in lower case

// The user's stored settings. Sections and names are case-insensitive. Belongs to the window's thread; work on other
// threads is given the values that it needs. Changes are written a moment later, on a thread of its own. Other
// instances of the program may write the same file: a value that this one merely writes back as it was read, as many
// are at exit, doesn't overwrite theirs. A failure to write is reported once.
class Profile {
public:
    Profile(const QString& file, bool astronomy); // a file in INI form, made when something is written
    ~Profile();                                   // writes the pending changes

    int Get(const IntSetting& setting) const; // brought into its range
    bool Get(const BoolSetting& setting) const;
    QString Get(const TextSetting& setting) const;
    void Set(const IntSetting& setting, int value);
    void Set(const BoolSetting& setting, bool value);
    void Set(const TextSetting& setting, const QString& value);

    // For values whose name is only known at run time.
    int GetProfileInt(const QString& section, const QString& name, int defaultValue) const;
    QString GetProfileString(const QString& section, const QString& name, const QString& defaultValue = {}) const;
    QByteArray GetProfileBinary(const QString& section, const QString& name) const;
    void WriteProfileInt(const QString& section, const QString& name, int value);
    void WriteProfileString(const QString& section, const QString& name, const QString& value);
    void WriteProfileBinary(const QString& section, const QString& name, const QByteArray& value);
    void Remove(const QString& section, const QString& name);

    void Refresh(); // reads what other instances have written, in the background
    void Save();    // writes the pending changes and waits for them; throws a Failure

private:
    template <class Value, class Convert>
    Value Read(const QString& section, const QString& name, const Value& defaultValue, Convert convert) const;
    void Write(const QString& section, const QString& name, const QVariant& value);
    void WakeWriter();
    void WriteInBackground(std::stop_token stop);
    std::optional<Failure> WriteChanges(bool refresh);

    const QString m_file;
    const bool m_astronomy;

    mutable std::mutex m_mutex;
    std::condition_variable_any m_wake;
    ProfileEntries m_entries;
    mutable QHash<QString, QVariant> m_known; // the values last read or written, by the same keys
    ProfileEntries m_unsaved;                 // changes that aren't in the file yet
    bool m_isWanted = false, m_isAwaited = false;
    std::optional<Failure> m_failure; // of the last attempt to write
    std::jthread m_writer;            // from the first change on
};
