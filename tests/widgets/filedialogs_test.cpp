#include "widgets/filedialogs.h"

#include "modal.h"
#include "platform/glossan/glossan.h"
#include "silentdrive.h"
#include "sourcepath.h"
#include "widgets/dialogplace.h"
#include "widgets/dialogs.h"
#include "widgets/progressdlg.h"

#include <QDialogButtonBox>
#include <QMessageBox>
#include <QSettings>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {
class FileDialogs : public testing::Test {
protected:
    void SetUp() override { glossan_init(SourcePath("lang"), u"en"_s); }
};
} // namespace

TEST_F(FileDialogs, AskAboutTheFileWhoseNameHasQuotes)
{
    const QTemporaryDir folder;
    const QString plain = folder.filePath(u"plain.csv"_s), quotes = folder.filePath(u"\"plain\" 2.csv"_s);
    ASSERT_TRUE(QFile(plain).open(QIODevice::WriteOnly));
    const struct {
        QString typed, path;
        bool exists;
    } rows[] = {{u"\"plain\" 2.csv"_s, quotes, false}, // Qt reads plain.csv
                {u"\"plain\" 2.csv"_s, quotes, true},
                {u"\"plain.csv\""_s, plain, true}};
    for (const auto& row : rows) {
        ASSERT_EQ(QFile(row.path).open(row.exists ? QIODevice::WriteOnly : QIODevice::ReadOnly), row.exists);
        QFileDialog dialog(nullptr, {}, folder.path());
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        const WithDialogs<QFileDialog> typing([&](QFileDialog& shown) {
            NameEdit(shown)->setText(row.typed);
            static_cast<QDialog&>(shown).accept();
        });
        QStringList questions;
        const WithDialogs<QMessageBox> answer([&](QMessageBox& box) {
            questions << box.text();
            box.button(QMessageBox::Yes)->click();
        });
        EXPECT_EQ(ChooseSavePath(dialog), row.path);
        EXPECT_EQ(questions.size(), row.exists) << qPrintable(questions.join(u'|'));
        EXPECT_EQ(questions.join(u'|').contains(QFileInfo(row.path).fileName()), row.exists);
    }
}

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
            NameEdit(shown)->setText(row.typed);
            static_cast<QDialog&>(shown).accept();
        });
        EXPECT_EQ(AskSavePath(nullptr, type, folder.path()), folder.filePath(row.name));
    }
    for (const QString& name : {u"slide 1.2"_s, u"slide 1.2.xlsx"_s})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    const WithDialogs<QFileDialog> typing([&, isFirst = true](QFileDialog& shown) mutable {
        if (!std::exchange(isFirst, false)) return shown.reject();
        NameEdit(shown)->setText(u"slide 1.2"_s);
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

TEST_F(FileDialogs, BeginWhereTheirDriveAnswers)
{
    const DialogTitleRoom room;
    const QTemporaryDir drive;
    const FileType type{u"Tables"_s, u"csv"_s};
    QString shown;
    const WithDialogs<QFileDialog> user([&](QFileDialog& dialog) {
        shown = dialog.directory().path();
        dialog.reject();
    });
    AskOpenPath(nullptr, type, drive.path());
    EXPECT_EQ(shown, drive.path());
    AskOpenPath(nullptr, type);
    EXPECT_EQ(shown, drive.path()) << "that of the last one";
    const QString key = u"FileDialog/shortcuts"_s;
    const QStringList places{u"file:///media/unplugged"_s, QUrl::fromLocalFile(drive.path()).toString(), u"file:///"_s};
    QSettings(QSettings::UserScope, u"QtProject"_s).setValue(key, places);

    CPathEdit edit(CPathEdit::Kind::Folder);
    edit.SetPath(drive.path());
    auto* browse = edit.findChild<QToolButton*>();
    {
        const SilentDrive silent(drive.path());
        for (const QString& proposed : {drive.filePath(u"a.csv"_s), QString()}) {
            AskSavePath(nullptr, type, proposed);
            EXPECT_NE(shown, drive.path()) << qPrintable(proposed);
        }
        browse->click();
        EXPECT_NE(shown, drive.path());
        EXPECT_FALSE(silent.HasFrozenWindow());
        EXPECT_EQ(QSettings(QSettings::UserScope, u"QtProject"_s).value(key).toStringList(), places) << "for later";
    }
    {
        const SilentDrive silent(u"/proc"_s); // a dialog that lists it couldn't close
        EXPECT_NE(StartPlace(u"/"_s), u"/"_s);
        EXPECT_FALSE(silent.HasFrozenWindow());
    }
    const SilentDrive silent(QDir::homePath()); // there is no dialog without it
    EXPECT_THROW(StartPlace(), Failure);
    browse->click();
    EXPECT_FALSE(silent.HasFrozenWindow());
}

TEST_F(FileDialogs, ADriveThatFallsSilentBeforeTheChoiceFreezesNoWindow)
{
    const DialogTitleRoom room;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"table.csv"_s);
    const struct {
        bool byKey;
        QString typed, path;
    } rows[] = {{true, path, path}, {false, path, path}, {true, u"~/table.csv"_s, QDir::homePath() + u"/table.csv"_s}};
    for (const auto& row : rows) {
        SCOPED_TRACE(qPrintable(row.typed));
        std::optional<SilentDrive> silent;
        bool isCancelled = false;
        const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
            if (!std::exchange(isCancelled, true)) dialog.reject();
        });
        const WithDialogs<QFileDialog> choose([&](QFileDialog& dialog) {
            if (isCancelled) return dialog.reject();
            QLineEdit* name = NameEdit(dialog);
            name->setText(row.typed);
            silent.emplace(row.path);
            row.byKey ? QTest::keyClick(name, Qt::Key_Return)
                      : dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Save)->click();
        });
        EXPECT_EQ(AskSavePath(nullptr, {u"Tables"_s, u"csv"_s}, folder.path()), QString());
        EXPECT_TRUE(isCancelled);
        EXPECT_FALSE(silent->HasFrozenWindow());
    }
}
