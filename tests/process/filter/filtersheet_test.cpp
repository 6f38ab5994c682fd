#include "base/files.h"
#include "image/dib.h"
#include "image/filters/filters.h"
#include "image/samples.h"
#include "modal.h"
#include "process/choicedlg.h"
#include "process/filter/filtersample.h"
#include "process/filter/kerstructdlg.h"
#include "process/filter/register.h"
#include "process/previewdlg.h"
#include "testprogram.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/numedit.h"

#include <QListWidget>
#include <QMessageBox>
#include <QPointer>
#include <QTabWidget>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

class FilterSheet : public testing::Test {
protected:
    FilterSheet() { RegisterFilterCommand(table); }

    // The user has to close the sheet.
    StillImage& RunOn(const PackedDib& image, const std::function<void(CPreviewDlg&)>& work)
    {
        const WithDialogs<CPreviewDlg> user(work);
        CScopeView* view = shell.OpenImageWindow({.image = image});
        ::Run(*table.Find({CommandOwner::View, 30905}), {shell, shell.ActiveWindow(), view});
        return *view->Still();
    }

    static QWidget& Page(QDialog& sheet, int index)
    {
        auto* tabs = sheet.findChild<QTabWidget*>();
        tabs->setCurrentIndex(index);
        return *tabs->currentWidget();
    }
    static CNumEdit& Number(const QWidget& parent, const char* name)
    {
        return *parent.findChild<CNumEdit*>(QLatin1String(name));
    }
    static void Name(QDialog& editor, const QString& name) { editor.findChild<QLineEdit*>(u"name"_s)->setText(name); }

    QString Folder() { return shell.GetServices().paths.GetUserDataFilePath(); }

    FakeShell shell;
    CommandTable table{false};
    Progress progress;
    int questions = 0;
    WithDialogs<QMessageBox> yes{[this](QMessageBox& box) {
        ++questions;
        box.button(QMessageBox::Yes)->click();
    }};
};

} // namespace

TEST_F(FilterSheet, AppliedStepsAreUndoneOneByOneAndOutliveCancel)
{
    PackedDib expected = Noise(30, 20, 24);
    StillImage& still = RunOn(expected, [&](CPreviewDlg& sheet) {
        EXPECT_FALSE(sheet.findChild<QWidget*>(u"undo"_s)->isEnabled());
        Number(Page(sheet, 0), "Passes").SetValue(2);
        QWidget& page = Page(sheet, 2);
        EXPECT_EQ(Number(page, "Passes").GetInt(), 2);
        EXPECT_FALSE(page.findChild<QWidget*>(u"Distance"_s)->isEnabled());
        PressButton(sheet, "apply");
        PressButton(page, "Dilate");
        PressButton(sheet, "apply");
        PressButton(sheet, "undo");
        sheet.reject();
    });
    DibApplyFilter(expected, NamedFilters(FilterFamily::Morphology)[0], {.passes = 2}, progress);
    EXPECT_TRUE(SameImage(still.Image(), expected));
    EXPECT_EQ(still.History().Steps().size(), 2u);
    EXPECT_TRUE(still.IsModified());
    RunOn(expected, [](CPreviewDlg& sheet) {
        EXPECT_EQ(sheet.findChild<QTabWidget*>()->currentIndex(), 2);
        sheet.reject();
    });
}

TEST_F(FilterSheet, TheSampleShowsWhatOkGivesWhereverItIsDragged)
{
    for (const auto& [index, filter] : {std::pair{0, "High Gauss"}, {0, "Equalization"}, {1, "Laplace"}, {2, "Open"}}) {
        SCOPED_TRACE(filter);
        const PackedDib source = Noise(800, 20, 24);
        PackedDib shown;
        QRect part;
        StillImage& still = RunOn(source, [&](CPreviewDlg& sheet) {
            QWidget& page = Page(sheet, index);
            PressButton(page, filter);
            auto* sample = dynamic_cast<CFilterSample*>(page.findChild<QWidget*>(u"sample"_s));
            QTest::mousePress(sample, Qt::LeftButton, {}, {200, 10});
            QTest::mouseMove(sample, {-700, -50});
            QTest::mouseRelease(sample, Qt::LeftButton, {}, {-700, -50});
            part = sample->Part();
            EXPECT_TRUE(WaitUntil([&] { return !SameImage(shown = sample->Shown(), DibCopyRect(source, part)); }));
            sheet.accept();
        });
        EXPECT_EQ(part.bottomRight(), QPoint(799, 19));
        EXPECT_TRUE(SameImage(shown, DibCopyRect(still.Image(), part)));
    }
}

TEST_F(FilterSheet, WhatCannotBeAppliedSaysWhyAndLeavesNoStep)
{
    shell.GetServices().profile.WriteProfileInt(u"pddll/Enhance_Page"_s, u"FilterType"_s, 6); // Flatten
    SaveKernelFiles(Folder(), {});
    StillImage& still = RunOn(Noise(2, 2, 24), [](CPreviewDlg& sheet) {
        sheet.accept();
        Number(Page(sheet, 0), "Passes").SetText(u"11"_s);
        sheet.accept();
        Number(Page(sheet, 3), "Passes").SetValue(1);
        EXPECT_EQ(sheet.findChild<QTabWidget*>()->currentIndex(), 0); // it wasn't left with the wrong number
        PressButton(Page(sheet, 3), "delete");
        sheet.accept();
        EXPECT_TRUE(sheet.isVisible());
        sheet.reject();
    });
    EXPECT_EQ(shell.failures.join(u' '),
              u"ids_filtertoosmall ids_intminmax ids_intminmax ids_pdnostructure ids_pdmuststructure"_s);
    EXPECT_FALSE(still.History().CanUndo());
}

TEST_F(FilterSheet, OtherDepthsAreOfferedTheConversion)
{
    const WithDialogs<CChoiceDlg> depth([](CChoiceDlg& dialog) { dialog.accept(); });
    PackedDib expected = WithEightBits(Noise(9, 9, 12));
    DibApplyFilter(expected, NamedFilters(FilterFamily::Enhance)[0], {}, progress);
    EXPECT_TRUE(SameImage(RunOn(Noise(9, 9, 12), [](CPreviewDlg& sheet) { sheet.accept(); }).Image(), expected));
    EXPECT_EQ(questions, 1);

    const StillImage& left = RunOn(Noise(9, 9, 12), [](CPreviewDlg& sheet) {
        PressButton(sheet, "apply");
        PressButton(sheet, "undo");
        sheet.reject();
    });
    EXPECT_TRUE(SameImage(left.Image(), Noise(9, 9, 12))) << "nothing was filtered";
    EXPECT_EQ(left.History().Steps().size(), 1u);
}

TEST_F(FilterSheet, ANewKernelOfOnesAveragesAndIsKept)
{
    shell.GetServices().profile.WriteProfileInt(u"pddll/Kernel_Page"_s, u"ConvoluteStruct"_s, 99);
    const WithDialogs<CKerStructDlg> editor([](CKerStructDlg& dialog) {
        Name(dialog, u"mean"_s);
        Number(dialog, "height").SetValue(2);
        Number(dialog, "height").stepBy(-1);
        for (const char* cell : {"cell0", "cell1", "cell2"})
            Number(dialog, cell).SetValue(1);
        dialog.accept();
    });
    StillImage& still = RunOn(Row(8, {0, 90, 0, 30}), [](CPreviewDlg& sheet) {
        QWidget& page = Page(sheet, 3);
        PressButton(page, "delete");
        PressButton(page, "new");
        sheet.accept();
    });
    EXPECT_TRUE(SameImage(still.Image(), Row(8, {0, 30, 40, 30})));
    const KernelLists lists = LoadKernelFiles(Folder());
    EXPECT_EQ(lists.convolution.size(), 25);
    EXPECT_EQ(lists.convolution[0].name, u"higauss 7x7"_s);
    EXPECT_EQ(FindKernel(lists.convolution, u"Mean"_s), 11);
}

TEST_F(FilterSheet, TheEditorChecksFirstAndReplacesOnlyTheSameName)
{
    KernelList list = DefaultKernels(KernelKind::Morphological);
    const KERNAL circle = list[0];
    const auto edit = [&](const KERNAL& kernel, const QString& name) {
        CKerStructDlg editor(nullptr, list, KernelKind::Morphological, kernel);
        Name(editor, name);
        editor.accept();
    };
    edit(circle, {});
    edit({}, circle.name);
    edit(circle, circle.name);
    EXPECT_EQ(shell.failures.join(u' '), u"ids_pdmustname ids_pdinputvalue"_s);
    EXPECT_EQ(list, DefaultKernels(KernelKind::Morphological));

    edit(circle, u"Circle"_s);
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(list[0].taps, circle.taps);
    EXPECT_EQ(list[1], circle);
    edit(list.last(), u"circle"_s);
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(list.size(), 10);
    EXPECT_EQ(list[0].taps, list.last().taps);
}

TEST_F(FilterSheet, OnlyANewSizeEmptiesTheGridAndItsCellsSurvive)
{
    KernelList list;
    CKerStructDlg editor(nullptr, list, KernelKind::Convolution, BuiltinKernel("gauss 3x3"));
    const QPointer<CNumEdit> cell = &Number(editor, "cell0");
    for (const auto& [typed, expected] : {std::pair{u"3"_s, 1}, {u"12"_s, 1}, {u"9"_s, 0}}) {
        Number(editor, "width").SetText(typed);
        emit Number(editor, "width").editingFinished();
        ASSERT_TRUE(cell);
        EXPECT_EQ(cell->GetInt(), expected);
    }
    EXPECT_EQ(Number(editor, "xOffset").GetInt(), 4);
    EXPECT_EQ(shell.failures, QStringList{u"ids_pdexceed"_s});
}

TEST(KernelFiles, BothFormsAreReadAndDamageIsRefused)
{
    const QByteArray head = QByteArray::fromHex("01000000 02000000 01000000 00000000 00000000 01000000 80000000"
                                                "01000000 00000000 02000000");
    const QByteArray weight = QByteArray::fromHex("feffffff");
    const QByteArray file = QByteArray::fromHex("ffffffff") + head + QByteArray::fromHex("e4002000") + weight;
    const KernelList list{{u"ä "_s, 2, 1, 0, 0, 128, {{1, 0, -2}}}};
    EXPECT_EQ(WriteKernels(list), file);
    EXPECT_EQ(ReadKernels(file), list);
    EXPECT_EQ(ReadKernels(head + QByteArray::fromHex("e420") + weight), list);
    EXPECT_TRUE(ReadKernels(weight).isEmpty());

    EXPECT_EQ(FailureKeyOf([&] { ReadKernels(file.chopped(1)); }), "ids_errordata");
    for (int field = 1; field <= 10; ++field)
        EXPECT_EQ(FailureKeyOf([&] { ReadKernels(QByteArray(file).replace(4 * field + 3, 1, "\x7f")); }),
                  "ids_errordata")
            << field;
}

TEST_F(FilterSheet, OnlyAMissingOrDamagedFileGetsItsDefaults)
{
    const KernelList own{BuiltinKernel("Square 5x5")};
    const QString path = Folder() + u"/conkernel.dat"_s;
    ReplaceFile(Folder() + u"/morkernel.dat"_s, WriteKernels(own));
    EXPECT_EQ(LoadKernelFiles(Folder()).morphological, own);
    EXPECT_EQ(ReadKernels(ReadWholeFile(path)), DefaultKernels(KernelKind::Convolution));

    ReplaceFile(path, "damaged");
    EXPECT_EQ(LoadKernelFiles(Folder()).convolution.size(), 25);
    EXPECT_EQ(ReadWholeFile(path + u".bad"_s), "damaged");
    EXPECT_EQ(shell.failures, QStringList{u"ids_kernelfile"_s});

    SaveKernelFiles(path, {}); // no folder
    EXPECT_EQ(shell.failures.size(), 3);
}
