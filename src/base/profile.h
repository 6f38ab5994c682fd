#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QVariant>
#include <memory>

class QSettings;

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

// The user's stored settings. Sections and names are found without regard to case. Belongs to the window's thread;
// work on other threads is given the values it needs.
class Profile {
public:
    Profile(const QString& file, bool astronomy); // a file in INI form, made when something is written
    ~Profile();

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

    bool Save(); // writes to disk now; false when that fails

private:
    QVariant Value(const QString& section, const QString& name) const;
    void Write(const QString& section, const QString& name, const QVariant& value);
    std::unique_ptr<QSettings> m_settings;
    QHash<QString, QString> m_keys; // as they stand in the file, by their lower case
    bool m_astronomy;
};
