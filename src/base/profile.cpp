#include "base/profile.h"

#include <QSettings>

Profile::Profile(const QString& file, bool astronomy)
    : m_settings(std::make_unique<QSettings>(file, QSettings::IniFormat)), m_astronomy(astronomy)
{
    for (const QString& key : m_settings->allKeys())
        m_keys.insert(key.toLower(), key);
}

Profile::~Profile() = default;

int Profile::Get(const IntSetting& setting) const
{
    const int defaultValue = m_astronomy ? setting.astronomyDefault : setting.defaultValue;
    const int value = GetProfileInt(QLatin1String(setting.section), QLatin1String(setting.name), defaultValue);
    return std::clamp(value, setting.min, setting.max);
}

bool Profile::Get(const BoolSetting& setting) const
{
    const bool defaultValue = m_astronomy ? setting.astronomyDefault : setting.defaultValue;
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
    bool isNumber = false;
    const int value = Value(section, name).toInt(&isNumber);
    return isNumber ? value : defaultValue;
}

QString Profile::GetProfileString(const QString& section, const QString& name, const QString& defaultValue) const
{
    const QVariant value = Value(section, name);
    return value.isValid() ? value.toString() : defaultValue;
}

QByteArray Profile::GetProfileBinary(const QString& section, const QString& name) const
{
    return Value(section, name).toByteArray();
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
    const QString key = m_keys.take((section + u'/' + name).toLower());
    if (!key.isEmpty()) m_settings->remove(key); // an empty one would remove them all
}

bool Profile::Save()
{
    m_settings->sync();
    return m_settings->status() == QSettings::NoError;
}

QVariant Profile::Value(const QString& section, const QString& name) const
{
    const auto key = m_keys.constFind((section + u'/' + name).toLower());
    return key == m_keys.constEnd() ? QVariant() : m_settings->value(*key);
}

void Profile::Write(const QString& section, const QString& name, const QVariant& value)
{
    const QString key = section + u'/' + name;
    const auto known = m_keys.constFind(key.toLower());
    m_settings->setValue(known == m_keys.constEnd() ? *m_keys.insert(key.toLower(), key) : *known, value);
}
