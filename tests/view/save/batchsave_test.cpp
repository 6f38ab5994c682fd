#include "view/save/batchsavedlg.h"
#include "widgets/numedit.h"

#include "base/files.h"
#include "files/formats/imagefile.h"
#include "modal.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/save/save.h"
#include "view/stillimage.h"
#include "widgets/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {
class BatchSave : public testing::TestWithParam<bool> {
protected:
    BatchSave()
    {
        for (const QString& section : {u"Auto"_s, u"Autoastro"_s})
            m_shell.GetServices().profile.WriteProfileString(section, u"Path"_s, m_shell.Folder());
        m_shell.GetNaming().currentTarget = u"M42"_s;
    }
    FakeShell m_shell{GetParam()};
};

template <class Widget> Widget& Find(QDialog& dialog, int index = 0)
{
    return *dialog.findChildren<Widget*>().at(index);
}
} // namespace

INSTANTIATE_TEST_SUITE_P(Editions, BatchSave, testing::Bool());

TEST_P(BatchSave, NumbersImagesFromTheFirstOneOn)
{
    QList<CScopeView*> views;
    for (int i = 0; i < 3; ++i)
        views << m_shell.OpenImageWindow({.image = PackedDib(5, 4, 8)});
    const WithDialogs<CBatchSaveDlg> user([](CBatchSaveDlg& dialog) {
        EXPECT_EQ(dialog.findChild<QLabel*>(u"what"_s)->text(), glossan_string("ids_batchunsaved", {u"3"_s}));
        Find<CPathEdit>(dialog).SetPath(u"night"_s); // beside the other automatic images
        Find<QLineEdit>(dialog, 1).setText(u"Cell"_s);
        Find<QComboBox>(dialog, 0).setCurrentIndex(1);
        Find<QComboBox>(dialog, 1).setCurrentIndex(6);
        Find<QCheckBox>(dialog).setChecked(true);
        Find<CNumEdit>(dialog).SetValue(7);
        dialog.accept();
    });
    BatchSaveImages(m_shell, views);
    EXPECT_EQ(m_shell.failures, QStringList());
    const QString subfolder = GetParam() ? u"M42"_s : QDate::currentDate().toString(u"yyyyMMdd"_s);
    const QDir folder(m_shell.Folder() + u"/night/"_s + subfolder);
    const QString extension = GetParam() ? u".png"_s : u".tif"_s;
    EXPECT_EQ(folder.entryList(QDir::Files),
              QStringList({u"Cell0007"_s + extension, u"Cell0008"_s + extension, u"Cell0009"_s + extension}));
    for (const CScopeView* view : views)
        EXPECT_FALSE(view->Still()->IsModified());
}

TEST_P(BatchSave, ImagesOfOneSecondGetNamesOfTheirOwn)
{
    QList<CScopeView*> views;
    for (int i = 0; i < 3; ++i)
        views << m_shell.OpenImageWindow({.image = PackedDib(5, 4, 8)});
    const WithDialogs<CBatchSaveDlg> user([](CBatchSaveDlg& dialog) {
        Find<QComboBox>(dialog, 0).setCurrentIndex(0);
        Find<QComboBox>(dialog, 1).setCurrentIndex(0); // no milliseconds
        EXPECT_FALSE(Find<CNumEdit>(dialog).isEnabled());
        dialog.accept();
    });
    BatchSaveImages(m_shell, views);
    QStringList paths;
    for (const CScopeView* view : views)
        paths << view->Still()->Path();
    EXPECT_EQ(paths.removeDuplicates(), 0);
    for (const QString& path : paths)
        EXPECT_TRUE(QFileInfo::exists(path)) << qPrintable(path);
}

TEST_P(BatchSave, SaysWhatTypeTheImagesWillGet)
{
    const QList<CScopeView*> views{m_shell.OpenImageWindow({.image = PackedDib(5, 4, 8)}),
                                   m_shell.OpenImageWindow({.image = PackedDib(5, 4, 16)})};
    QString sample;
    const WithDialogs<CBatchSaveDlg> user([&](CBatchSaveDlg& dialog) {
        auto& type = *dialog.findChild<QComboBox*>(u"type"_s);
        type.setCurrentIndex(type.findText(u"jpg"_s, Qt::MatchStartsWith));
        sample = dialog.findChild<QLabel*>(u"sample"_s)->text().section(u'\n', 0, 0);
        dialog.accept();
    });
    BatchSaveImages(m_shell, views);
    EXPECT_EQ(QFileInfo(views[0]->Still()->Path()).suffix(), u"jpg"_s);
    EXPECT_EQ(QFileInfo(views[1]->Still()->Path()).suffix(), QFileInfo(sample).suffix());
}

TEST_P(BatchSave, LeavesTheFileThatHeldMoreThanWasRead)
{
    const QString original = m_shell.Folder() + (GetParam() ? u"/0001.png"_s : u"/0001.tif"_s); // the first name
    ReplaceFile(original, "five pages");
    CScopeView* view = m_shell.OpenImageWindow(
        {.image = PackedDib(5, 4, 8), .info = {.losses = {.morePages = true}}, .path = original});
    const WithDialogs<CBatchSaveDlg> user([](CBatchSaveDlg& dialog) {
        Find<QComboBox>(dialog, 0).setCurrentIndex(0);
        Find<QComboBox>(dialog, 1).setCurrentIndex(6);
        Find<QCheckBox>(dialog).setChecked(true);
        Find<CNumEdit>(dialog).SetValue(1);
        dialog.accept();
    });
    BatchSaveImages(m_shell, {view});
    EXPECT_EQ(ReadWholeFile(original), "five pages");
    const QString saved = view->Still()->Path();
    EXPECT_EQ(QFileInfo(saved).path(), m_shell.Folder());
    EXPECT_EQ(OpenImageFile(saved).image.Width(), 5);
    EXPECT_FALSE(view->Still()->Info().losses.Any()) << "the new file holds no more than the window";
}

TEST_P(BatchSave, WhatCannotBeUsedKeepsTheDialogOpen)
{
    const QString blocked = m_shell.Folder() + u"/file"_s;
    QFile(blocked).open(QIODevice::WriteOnly);
    const struct {
        QString folder, prefix;
        const char* failure;
    } rows[] = {
        {u"  "_s, {}, "ids_invaliddir"},
        {blocked + u"/below"_s, {}, "ids_writabledir"},
        {m_shell.Folder(), u"a/b"_s, "ids_filenr"},
    };
    CBatchSaveDlg dialog(m_shell);
    dialog.show();
    for (const auto& row : rows) {
        Find<CPathEdit>(dialog).SetPath(row.folder);
        Find<QLineEdit>(dialog, 1).setText(row.prefix);
        dialog.accept();
        EXPECT_EQ(m_shell.failures.value(m_shell.failures.size() - 1), QLatin1String(row.failure));
        EXPECT_TRUE(dialog.isVisible());
    }
    EXPECT_EQ(m_shell.GetNaming().automatic.title, QString());
}
