#pragma once

#include "base/profile.h"

#include <QObject>
#include <QStringList>

// The files opened last, the latest first. Kept in the settings.
class RecentFiles : public QObject {
    Q_OBJECT
public:
    explicit RecentFiles(Profile& profile);

    const QStringList& All() const { return m_files; }
    void Add(const QString& path);
    void Remove(const QString& path);
    void Clear();

signals:
    void Changed();

private:
    void Store(const QStringList& files);
    Profile& m_profile;
    QStringList m_files;
};
