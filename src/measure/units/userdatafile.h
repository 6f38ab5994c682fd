#pragma once

#include "base/files.h"
#include "base/paths.h"

#include <algorithm>
#include <functional>
#include <limits>

// A per-user data file: read at start-up, written as a whole. A damaged one is renamed and
// reported, so that the next write doesn't destroy it.
class UserDataFile {
public:
    UserDataFile(const ProgramPaths& paths, const QString& extension) : m_paths(paths), m_extension(extension) {}

    // The value stays as it is when there is no file, or none that can be read.
    template <class Value> void Read(Value& value, Value (*read)(const QByteArray&), QByteArray (*write)(const Value&))
    {
        ReadWith([&](const QByteArray& bytes) { value = read(bytes); });
        if (!m_mayWrite) m_known = write(value);
    }

    // Writes the file, or deletes it if there are no bytes. Throws a Failure, also once for each change while
    // the existing file can't be read.
    void Write(const QByteArray& bytes);

    // Another copy of the program may write the file, too.
    bool HasNews() const; // whether it has written the file since this one did
    // Merges the other instance's changes of a list into the value before it is written: what it has added, and what it
    // has changed and this one hasn't.
    template <class Value, class Key, class ListOf = std::identity>
    void TakeNews(Value& value, Value (*read)(const QByteArray&), Key key,
                  size_t maxEntries = std::numeric_limits<size_t>::max(), ListOf listOf = {}) const
    {
        if (!HasNews()) return;
        try {
            const Value known = m_known.isEmpty() ? Value() : read(m_known), theirs = read(Stored());
            auto& list = std::invoke(listOf, value);
            const auto isKnown = [&](const auto& entry) {
                return std::ranges::count(std::invoke(listOf, known), entry) > 0;
            };
            for (const auto& news : std::invoke(listOf, theirs)) {
                const auto same = std::ranges::find(list, std::invoke(key, news), key);
                if (isKnown(news)) continue;
                if (same != list.end() && isKnown(*same))
                    *same = news;
                else if (same == list.end() && list.size() < maxEntries)
                    list.push_back(news);
            }
        } catch (const Failure&) { // damaged: nothing to take
        }
    }

    // The same without changing the value: the next writes of this instance keep what it doesn't know.
    template <class Value, class Key, class ListOf>
    void WriteWithNews(Value value, Value (*read)(const QByteArray&), QByteArray (*write)(const Value&), Key key,
                       size_t maxEntries, ListOf listOf)
    {
        const QByteArray own = write(value);
        TakeNews(value, read, key, maxEntries, listOf);
        Write(write(value));
        m_known = own;
    }

private:
    void ReadWith(const std::function<void(const QByteArray&)>& read);
    QByteArray Stored() const; // empty: no file that can be read
    const ProgramPaths& m_paths;
    QString m_extension;
    QByteArray m_known; // the content that this instance has last read or written
    bool m_mayWrite = true;
};
