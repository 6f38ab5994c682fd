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

// Folder to row, as the guide's table has them: | 2 | `platform/glossan`, `platform/quandril` | ... |
QMap<QString, int> LayersOfGuide()
{
    QMap<QString, int> rows;
    static const QRegularExpression row(QStringLiteral(R"(^\| (\d+) \| ([^|]+) \|)"),
                                        QRegularExpression::MultilineOption);
    static const QRegularExpression folder(QStringLiteral("`([^`]+)`"));
    for (const auto& line : row.globalMatch(TextOf(QStringLiteral(SOURCE_FOLDER "/docs/guide.md"))))
        for (const auto& name : folder.globalMatch(line.captured(2)))
            rows.insert(name.captured(1), line.captured(1).toInt());
    return rows;
}

QString FolderOf(const QString& path)
{
    return path.section(QLatin1Char('/'), 0, -2);
}

} // namespace

TEST(Layers, IncludesPointUpTheTable)
{
    const QMap<QString, int> rows = LayersOfGuide();
    ASSERT_GT(rows.size(), 5);

    const QDir source(QStringLiteral(SOURCE_FOLDER "/src"));
    static const QRegularExpression include(QStringLiteral("^#include \"([^\"]+)\""),
                                            QRegularExpression::MultilineOption);
    QDirIterator files(source.path(), {QStringLiteral("*.h"), QStringLiteral("*.cpp")}, QDir::Files,
                       QDirIterator::Subdirectories);
    int checked = 0;
    while (files.hasNext()) {
        const QString path = source.relativeFilePath(files.next());
        const QString folder = FolderOf(path);
        ASSERT_TRUE(rows.contains(folder)) << path.toStdString() << " is in a folder that the guide doesn't name";
        for (const auto& match : include.globalMatch(TextOf(source.filePath(path)))) {
            const QString included = FolderOf(match.captured(1));
            if (included == folder || included.isEmpty()) continue; // moc's files have no folder
            ++checked;
            EXPECT_TRUE(rows.contains(included) && rows[included] < rows[folder])
                << path.toStdString() << " must not include " << match.captured(1).toStdString();
        }
    }
    EXPECT_GT(checked, 50);
}
