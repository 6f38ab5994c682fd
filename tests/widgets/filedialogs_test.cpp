#include "widgets/filedialogs.h"

#include "base/failure.h"
#include "modal.h"
#include "platform/glossan/glossan.h"
#include "silentdrive.h"
#include "sourcepath.h"

#include <QMessageBox>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {
QLineEdit& NameEdit(const QFileDialog& dialog)
{
    return *dialog.findChild<QLineEdit*>(u"fileNameEdit"_s);
}

class FileDialogs : public testing::Test {
protected:
    void SetUp() override { glossan_init(SourcePath("lang"), u"en"_s); }
};
} // namespace

TEST_F(FileDialogs, NameFilesByTheirType)
{
    const QTemporaryDir folder;
    const FileType type{u"Tables"_s, u"xlsx"_s};
    const QString tables = type.Filter().section(u";;"_s, 0, 0), all = type.Filter().section(u";;"_s, 1);
    const struct {
        QString typed, filter, name;
    } rows[] = {{u"slide"_s, tables, u"slide.xlsx"_s},         {u"slide 1.2"_s, tables, u"slide 1.2.xlsx"_s},
                {u"slide.csv"_s, tables, u"slide.csv.xlsx"_s}, // it won't hold that
                {u"slide.XLSX"_s, tables, u"slide.XLSX"_s},    {u"slide.xlsx "_s, tables, u"slide.xlsx"_s},
                {u"slide.old"_s, all, u"slide.old"_s}};
    for (const auto& row : rows) {
        const WithDialogs<QFileDialog> typing([&](QFileDialog& shown) {
            shown.selectNameFilter(row.filter);
            NameEdit(shown).setText(row.typed);
            static_cast<QDialog&>(shown).accept();
        });
        EXPECT_EQ(AskSavePath(nullptr, type, folder.path()), folder.filePath(row.name));
    }
    for (const QString& name : {u"slide 1.2"_s, u"slide 1.2.xlsx"_s})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    const WithDialogs<QFileDialog> typing([&, isFirst = true](QFileDialog& shown) mutable {
        if (!std::exchange(isFirst, false)) return shown.reject();
        NameEdit(shown).setText(u"slide 1.2"_s);
        static_cast<QDialog&>(shown).accept();
    });
    QStringList questions;
    const WithDialogs<QMessageBox> answer([&](QMessageBox& box) {
        questions << box.text();
        box.button(QMessageBox::No)->click();
    });
    EXPECT_EQ(AskSavePath(nullptr, type, folder.path()), QString());
    EXPECT_EQ(questions.size(), 1);
    EXPECT_TRUE(questions.join(u'|').contains(u"slide 1.2.xlsx"_s)) << qPrintable(questions.join(u'|'));
}

// Of the name and the type, the one given last counts.
TEST_F(FileDialogs, LetTheNameFollowTheType)
{
    const QTemporaryDir folder, other;
    const QString png = FileFilter(u"PNG"_s, {u"png"_s}), bmp = FileFilter(u"Bitmap"_s, {u"bmp"_s});
    const QString away = other.filePath(u"cells"_s);
    const struct {
        QString typed, typedAfterwards, path;
    } rows[] = {{u"cells.png"_s, {}, folder.filePath(u"cells.bmp"_s)},
                {u"cells.png"_s, u"cells.png"_s, folder.filePath(u"cells.png"_s)},
                {away + u".png"_s, {}, away + u".bmp"_s},
                {away, {}, away + u".bmp"_s},
                {away + u".png"_s, away + u"2.png"_s, away + u"2.png"_s}};
    for (const auto& row : rows) {
        QFileDialog dialog = MakeFileDialog(nullptr, u"Save"_s, {folder.path()});
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.setNameFilters({png, bmp, AllFiles()});
        LetNameFollowType(dialog);
        const WithDialogs<QFileDialog> typing([&](QFileDialog& shown) {
            NameEdit(shown).setText(row.typed);
            for (const QString& type : {png, bmp}) {
                shown.selectNameFilter(type);
                emit shown.filterSelected(type);
            }
            if (!row.typedAfterwards.isEmpty()) NameEdit(shown).setText(row.typedAfterwards);
            static_cast<QDialog&>(shown).accept();
        });
        EXPECT_EQ(ChooseSavePath(dialog).toStdString(), row.path.toStdString());
    }
}

TEST_F(FileDialogs, BeginWhereTheirDriveAnswers)
{
    const QTemporaryDir drive, other;
    const FileType type{u"Tables"_s, u"csv"_s};
    const QString file = drive.filePath(u"a.csv"_s);
    QString shown;
    const WithDialogs<QFileDialog> user([&](QFileDialog& dialog) {
        shown = dialog.directory().path();
        dialog.reject();
    });
    AskOpenPath(nullptr, type, drive.path());
    EXPECT_EQ(shown, drive.path());
    AskOpenPath(nullptr, type);
    EXPECT_EQ(shown, drive.path()) << "that of the last one";
    EXPECT_EQ(StartPlace({file}), file) << "a new one";
    EXPECT_EQ(StartPlace({drive.filePath(u"missing"_s), other.path()}), other.path());
    {
        const SilentDrive silent(drive.path());
        EXPECT_EQ(StartPlace({file}), QDir::home().filePath(u"a.csv"_s));
        EXPECT_EQ(StartPlace({drive.path(), other.path()}), other.path());
        EXPECT_FALSE(silent.HasFrozenWindow());
    }
    const SilentDrive silent(QDir::homePath()); // there is no dialog without it
    EXPECT_THROW(StartPlace(), Failure);
    EXPECT_FALSE(silent.HasFrozenWindow());
}
