/*
 * Searches the source and the English text files with regular expressions and compares the keys
 * found in both directions. Faults are gathered in one list, so a single run names them all.
 */
#include "sourcepath.h"
#include "testprogram.h"

#include <QDirIterator>
#include <QFile>
#include <QMap>
#include <QRegularExpression>

// The program's own English texts against its source.

using namespace Qt::StringLiterals;

namespace {
const QString kSources = SourcePath("src");
const QString kEnglish = SourcePath("lang/en");

// Every key that a pattern finds in the files of a folder, with the files in which it stands.
QMap<QString, QStringList> KeysIn(const QString& folder, const QStringList& names, const char* pattern)
{
    // A file is added once for each match, so the length of a list is the number of places, even
    // within one file. The test for keys that stand twice relies on this.
    QMap<QString, QStringList> keys;
    const QRegularExpression expression(QLatin1String(pattern), QRegularExpression::MultilineOption);
    QDirIterator files(folder, names, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(file.fileName());
        auto matches = expression.globalMatch(QString::fromUtf8(file.readAll()));
        while (matches.hasNext())
            keys[matches.next().captured(1)] += file.fileName().mid(int(folder.size()) + 1);
    }
    return keys;
}
} // namespace

TEST(Texts, EveryKeyOfTheSourceHasOneEnglishText)
{
    // A key followed by " +" is only the beginning of a computed one and is left out here. The
    // next pattern collects it as a prefix, and any written key that begins with it counts as
    // used. The x marks the end of the raw string, since the pattern itself contains a bracket
    // followed by a quote.
    const auto used = KeysIn(kSources, {u"*.cpp"_s, u"*.h"_s}, R"x("(ids_\w+)"(?! \+))x");
    const QStringList prefixes = KeysIn(kSources, {u"*.cpp"_s}, R"x("(ids_\w+)" \+)x").keys(); // of computed keys
    // The \S demands a text, so a key with nothing after the equals sign counts as missing. Forms
    // such as .one don't match, because \w excludes the dot.
    const auto written = KeysIn(kEnglish, {u"*.txt"_s}, R"(^(ids_\w+) = \S)");
    // Without this, a wrong path that yields no keys at all could pass as faultless.
    ASSERT_FALSE(used.isEmpty());
    QStringList faults;
    for (auto key = used.begin(); key != used.end(); ++key)
        if (!written.contains(key.key())) faults += key.key() + u" has no text; used in "_s + key->join(u", "_s);
    for (auto key = written.begin(); key != written.end(); ++key) {
        if (key->size() > 1) faults += key.key() + u" stands twice: "_s + key->join(u", "_s);
        const auto begins = [&](const QString& prefix) { return key.key().startsWith(prefix); };
        if (!used.contains(key.key()) && std::ranges::none_of(prefixes, begins))
            faults += key.key() + u" is used by nothing: "_s + key->first();
    }
    const auto counted = KeysIn(kEnglish, {u"*.txt"_s}, R"(^(ids_\w+)\.\w+ = \S)");
    for (auto key = counted.begin(); key != counted.end(); ++key)
        if (!written.contains(key.key())) faults += key.key() + u" is only there for one number: "_s + key->first();
    EXPECT_TRUE(faults.isEmpty()) << qPrintable(faults.join(u'\n'));
}
