#pragma once

#include <QSet>
#include <QString>
#include <map>
#include <mutex>
#include <set>

// A language that has every text, a third longer than in English and in accented letters only: what is shown in plain
// letters has escaped the translation, and what is cut would be cut in real languages, too. Every program that starts
// while this object lives speaks it.
class MadeUpLanguage {
public:
    MadeUpLanguage();
    ~MadeUpLanguage();
    MadeUpLanguage(const MadeUpLanguage&) = delete;

    static QString Of(const QString& english);

    // The file of all that was looked up by its English words, and of what was in it before and still stands in the
    // source: some is rarely shown. Of Qt's own texts it has those that were seen.
    QByteArray ListOfTexts(const QSet<QString>& seen) const;

private:
    using Sections = std::map<QString, std::set<QString>>;
    Sections Asked() const;
    QString Translate(const QString& section, const QString& key, const QString& text);

    const QSet<QString> m_literals; // of the source: what else stands in a dialog are names and numbers
    mutable std::mutex m_mutex;
    Sections m_asked;
};
