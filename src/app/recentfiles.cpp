#include "app/recentfiles.h"

namespace {
const QString kSection = QStringLiteral("Recent File List");
constexpr int kMost = 12;

QString NameOf(qsizetype index)
{
    return QStringLiteral("File%1").arg(index + 1);
}
} // namespace

RecentFiles::RecentFiles(Profile& profile) : m_profile(profile)
{
    for (int i = 0; i < kMost; ++i) {
        const QString path = profile.GetProfileString(kSection, NameOf(i));
        const bool isTwice = m_files.contains(path); // when two copies of the program have written them
        if (!path.isEmpty() && !isTwice) m_files += path;
    }
}

void RecentFiles::Add(const QString& path)
{
    QStringList files = m_files;
    files.removeAll(path);
    files.prepend(path);
    Store(files.mid(0, kMost));
}

void RecentFiles::Remove(const QString& path)
{
    QStringList files = m_files;
    if (files.removeAll(path)) Store(files);
}

void RecentFiles::Clear()
{
    Store({});
}

void RecentFiles::Store(const QStringList& files)
{
    for (int i = 0; i < kMost; ++i) {
        if (i < files.size())
            m_profile.WriteProfileString(kSection, NameOf(i), files[i]);
        else
            m_profile.Remove(kSection, NameOf(i));
    }
    m_files = files;
    emit Changed();
}
