#include "sourcepath.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QMap>
#include <QRegularExpression>
#include <gtest/gtest.h>

namespace {

QString TextOf(const QString& path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return QString::fromUtf8(file.readAll());
}

struct Place {
    int row, column;
};

// Where each folder stands in the guide's table: | 4 | `files/formats`, `widgets` | ... |
QMap<QString, Place> LayersOfGuide()
{
    QMap<QString, Place> places;
    static const QRegularExpression row(QStringLiteral(R"(^\| (\d+) \| ([^|]+) \|)"),
                                        QRegularExpression::MultilineOption);
    static const QRegularExpression folder(QStringLiteral("`([^`]+)`"));
    for (const auto& line : row.globalMatch(TextOf(SourcePath("docs/guide.md"))))
        for (int column = 0; const auto& name : folder.globalMatch(line.captured(2)))
            places.insert(name.captured(1), {line.captured(1).toInt(), column++});
    return places;
}

// The text of every source file, by its path below src.
QMap<QString, QString> Sources()
{
    QMap<QString, QString> texts;
    const QDir source(SourcePath("src"));
    QDirIterator files(source.path(), {QStringLiteral("*.h"), QStringLiteral("*.cpp")}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        texts.insert(source.relativeFilePath(path), TextOf(path));
    }
    return texts;
}

QString TopOf(const QString& folder)
{
    return folder.section(QLatin1Char('/'), 0, 0);
}

QString FolderOf(const QString& path)
{
    return path.section(QLatin1Char('/'), 0, -2);
}

} // namespace

TEST(Layers, IncludesPointUpTheTable)
{
    const QMap<QString, Place> places = LayersOfGuide();
    ASSERT_GT(places.size(), 5);

    static const QRegularExpression include(QStringLiteral("^#include \"([^\"]+)\""),
                                            QRegularExpression::MultilineOption);
    int checked = 0;
    const QMap<QString, QString> sources = Sources();
    for (const QString& path : sources.keys()) {
        const QString folder = FolderOf(path);
        ASSERT_TRUE(places.contains(folder)) << path.toStdString() << " is in a folder that the guide doesn't name";
        for (const auto& match : include.globalMatch(sources[path])) {
            const QString included = FolderOf(match.captured(1));
            if (included == folder || included.isEmpty()) continue; // moc's files have no folder
            ++checked;
            const Place own = places[folder], other = places.value(included, {INT_MAX, 0});
            EXPECT_TRUE(other.row < own.row ||
                        (other.row == own.row && other.column < own.column && TopOf(included) == TopOf(folder)))
                << path.toStdString() << " must not include " << match.captured(1).toStdString();
        }
    }
    EXPECT_GT(checked, 50);
}

// The linker takes the inline members of two types of one name for the same, and says nothing.
TEST(Layers, NoGlobalTypeIsDefinedTwice)
{
    // The formatting lets what stands in a namespace begin in the first column, and ends each with a comment.
    static const QRegularExpression inNamespace(QStringLiteral(R"(^namespace( [\w:]+|) \{$.*?^\} // namespace\1$)"),
                                                QRegularExpression::MultilineOption |
                                                    QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression type(
        QStringLiteral(
            R"(^(?:template <.+> )?(?:class|struct|union|enum class|enum) (\w+)(?: final)?(?: : [^;{]+)?\s\{)"),
        QRegularExpression::MultilineOption);
    QMap<QString, QString> defined;
    QMap<QString, QString> sources = Sources();
    for (const QString& path : sources.keys())
        for (const auto& match : type.globalMatch(sources[path].remove(inNamespace))) {
            const QString name = match.captured(1);
            EXPECT_FALSE(defined.contains(name)) << name.toStdString() << " is defined in "
                                                 << defined[name].toStdString() << " and " << path.toStdString();
            defined[name] = path;
        }
    EXPECT_GT(defined.size(), 100);
}
