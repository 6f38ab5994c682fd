#include "testprogram.h"

#include "app/commandline.h"

#include <QDir>

using namespace Qt::StringLiterals;

TEST(CommandLine, TellsFilesAddressesAndOptionsApart)
{
    const QString here = QDir::currentPath();
    const struct {
        const char* what;
        QStringList arguments, files;
        QString unknown;
    } rows[] = {
        {"a path is made absolute", {u"a b.tif"_s}, {here + "/a b.tif"_L1}, {}},
        {"an address stays as it is", {u"https://x.org/../a.png?b=1"_s}, {u"https://x.org/../a.png?b=1"_s}, {}},
        {"a file address is a path", {u"file:///tmp/a%20b.tif"_s}, {u"/tmp/a b.tif"_s}, {}},
        {"an unknown option is told", {u"--what"_s, u"a.tif"_s}, {here + "/a.tif"_L1}, u"--what"_s},
        {"behind -- all are files", {u"--"_s, u"--version"_s}, {here + "/--version"_L1}, {}},
        {"a name with a colon is no address", {u"http:a.tif"_s}, {here + "/http:a.tif"_L1}, {}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const CommandLine line = CommandLine::Parse(row.arguments);
        EXPECT_EQ(line.files, row.files);
        EXPECT_EQ(line.unknown, row.unknown);
        EXPECT_FALSE(line.version);
    }
}
