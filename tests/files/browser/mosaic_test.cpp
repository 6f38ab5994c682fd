#include "browsefolder.h"

#include "files/browser/mosaic.h"
#include "files/browser/register.h"
#include "image/convert.h"
#include "modal.h"
#include "testprogram.h"
#include "view/stillimage.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFontMetrics>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {
using MosaicPages = BrowsedFolder;

TEST_F(MosaicPages, CellsAreDealtOutInRows)
{
    for (const auto& [count, rows, columns] : {std::array{1, 1, 2}, {4, 2, 3}, {5, 2, 3}, {9, 3, 4}})
        EXPECT_EQ(std::pair(ArrangementFor(count).rows, ArrangementFor(count).columns), std::pair(rows, columns));

    const MosaicFont font = DefaultMosaicFont();
    const int title = QFontMetrics(font.font).height(), height = (1280 - 2 * title - 3 * 20 - 20) / 2;
    const auto pages = LayoutPages({.rowSpacing = 20}, {2, 2}, 5, font);
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_EQ(pages[0].at(3), QRect(517, title + 10 + height + 40, 497, height));
    EXPECT_EQ(pages[1], MosaicCells{QRect(10, title + 30, 497, height)});
    for (const MosaicGrid grid : {MosaicGrid{100000, 100000}, {1, 102}, {50, 1}})
        EXPECT_EQ(FailureKeyOf([&] { LayoutPages({}, grid, 1, font); }), "ids_mosaicnoroom");
}

TEST_F(MosaicPages, ImagesKeepTheirShapeAndAreCentredAboveTheirCaptions)
{
    const MosaicImage images[] = {{u"wide"_s, FlatImage(20, 10, 24, 50)}, {u"tall"_s, FlatImage(10, 20, 48, 70)}};
    const PackedDib page = DrawMosaicPage({.page = {300, 200}}, DefaultMosaicFont(),
                                          {{{10, 30, 100, 116}, {150, 30, 100, 116}}}, images, 1);
    ASSERT_EQ(page.BitCount(), 24);
    for (const auto& [area, value] : {std::pair(QRect(10, 55, 100, 50), 50), {QRect(175, 30, 50, 100), 70}}) {
        EXPECT_EQ(PixelAt(page, area.left(), area.top()).red, value);
        EXPECT_EQ(PixelAt(page, area.right(), area.bottom()).red, value);
        EXPECT_EQ(PixelAt(page, area.left() - 1, area.top()).red, 255);
        EXPECT_EQ(PixelAt(page, area.left(), area.top() - 1).red, 255);
    }
}

TEST_F(MosaicPages, EqualNumbersOfSixteenBitFilesLookEqual)
{
    const MosaicImage images[] = {{u"bright"_s, FlatImage(9, 9, 16, 4), {.storedBits = 16}},
                                  {u"dark, few bits in use"_s, FlatImage(9, 9, 12, 4), {.storedBits = 16}},
                                  {u"of 12 bits"_s, FlatImage(9, 9, 12, 4)}};
    const QRect cell(10, 30, 100, 116);
    for (int page = 1; const int value : {4, 4, 64}) {
        const PackedDib drawn =
            DrawMosaicPage({.page = {120, 200}}, DefaultMosaicFont(), {{cell}, {cell}, {cell}}, images, page++);
        EXPECT_EQ(PixelAt(drawn, 60, 70).red, value);
    }
}

TEST_F(MosaicPages, TheSheetOpensThemOnceForEachChange)
{
    CommandTable table(false);
    RegisterMosaic(table);
    const Command& mosaic = table.Commands().front();
    EXPECT_FALSE(IsEnabled(mosaic, {shell}));
    shell.OpenImageWindow({FlatImage(8, 8, 48)});

    const WithDialogs<QDialog> work([&](QDialog& sheet) {
        const auto number = [&](const char* name) { return sheet.findChild<CNumEdit*>(QLatin1String(name)); };
        const auto thereAndBack = [tabs = sheet.findChild<QTabWidget*>()] {
            tabs->setCurrentIndex(1);
            tabs->setCurrentIndex(0);
        };
        const QPushButton& ok = *sheet.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        EXPECT_FALSE(ok.isEnabled()) << "there is nothing to make";
        for (int times = 0; times < 5; ++times)
            PressButton(sheet, "addAll");
        EXPECT_TRUE(ok.isEnabled());
        EXPECT_EQ(number("columns")->GetInt(), 3);
        PressButton(sheet, "quarterSize");
        EXPECT_EQ(number("height")->GetInt(), 5120);
        PressButton(sheet, "defaultSize");
        number("width")->SetValue(200);
        thereAndBack();
        thereAndBack();
        EXPECT_EQ(shell.Windows().size(), 2);

        PressButton(sheet, "auto");
        number("columns")->SetValue(200);
        sheet.accept();
        EXPECT_EQ(shell.failures, QStringList{u"ids_mosaicnoroom"_s});
        number("columns")->SetValue(2);
        sheet.accept();
    });
    ::Run(mosaic, {shell});
    ASSERT_EQ(shell.Windows().size(), 4);
    EXPECT_EQ(shell.OpenViewList().last()->Source().Size(), QSize(200, 1280));
}
} // namespace
