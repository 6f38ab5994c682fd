#pragma once

#include "base/files.h"
#include "base/paths.h"

#include <algorithm>
#include <vector>

// A per-user data file: read at start-up, written as a whole. A damaged one is renamed and
// reported, so that the next write doesn't destroy it.
class UserDataFile {
public:
    UserDataFile(const ProgramPaths& paths, const QString& extension) : m_paths(paths), m_extension(extension) {}

    // The value stays as it is when there is no file.
    template <class Value> void Read(Value& value, Value (*read)(const QByteArray&))
    {
        ReadWith([&](const QByteArray& bytes) { value = read(bytes); });
    }

    // No bytes: no file. Throws a Failure, also when the file that is there could neither be read nor renamed.
    void Write(const QByteArray& bytes);

    // Another copy of the program may have written the file since this one did. What that one has added to a list, or
    // changed where this one hasn't, goes into the value before it is written.
    template <class Value, class Entry>
    void TakeNews(Value& value, std::vector<Entry> Value::*list, size_t maxEntries,
                  Value (*read)(const QByteArray&)) const
    {
        const QByteArray stored = Stored();
        if (stored.isEmpty() || stored == m_known) return;
        try {
            const Value known = m_known.isEmpty() ? Value() : read(m_known), theirs = read(stored);
            const auto isKnown = [&](const Entry& entry) { return std::ranges::count(known.*list, entry) > 0; };
            for (const Entry& news : theirs.*list) {
                const auto same = std::ranges::find(value.*list, news.name, &Entry::name);
                if (isKnown(news)) continue;
                if (same != (value.*list).end() && isKnown(*same))
                    *same = news;
                else if (same == (value.*list).end() && (value.*list).size() < maxEntries)
                    (value.*list).push_back(news);
            }
        } catch (const Failure&) { // damaged: nothing to take
        }
    }

private:
    void ReadWith(const std::function<void(const QByteArray&)>& read);
    QByteArray Stored() const; // empty: no file
    const ProgramPaths& m_paths;
    QString m_extension;
    QByteArray m_known; // as this copy has read or written it last
    bool m_mayWrite = true;
};
