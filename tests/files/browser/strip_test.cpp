#include "browsefolder.h"

#include "files/browser/register.h"
#include "files/browser/thumbnailview.h"
#include "modal.h"
#include "view/frames/register.h"
#include "view/settings.h"
#include "view/stillimage.h"

#include <QMessageBox>
#include <QStandardItemModel>

using namespace Qt::StringLiterals;

namespace {
class OpenImageStrip : public BrowsedFolder {
protected:
    OpenImageStrip()
    {
        RegisterSaveCommands(table);
        RegisterThumbnailStrip(table, false, [this](Shell&, const QString& path) { browsed = path; });
        shell.OpenImageWindow({.image = FlatImage(1000, 500), .title = u"wide"_s});
        ::Run(*table.Find({CommandOwner::MainFrame, 31476}), {shell});
        strip = static_cast<CThumbnailFrame*>(shell.ActiveWindow());
        shell.OpenImageWindow({.image = FlatImage(40, 30), .path = PathOf("b.png"), .unsaved = false});
        last = shell.OpenImageWindow({.image = FlatImage(40, 30), .title = u"last"_s});
    }
    QModelIndex Cell(int row) const { return strip->Cells().model()->index(row, 0); }
    QImage PictureOf(int row) const { return Cell(row).data(Qt::DecorationRole).value<QImage>(); }
    void Select(std::initializer_list<int> rows)
    {
        strip->Edit(EditAction::SelectNone);
        for (const int row : rows)
            strip->Cells().selectionModel()->select(Cell(row), QItemSelectionModel::Select);
    }
    bool Do(CommandOwner owner, int number) { return ::Run(*table.Find({owner, number}), {shell, strip}); }

    CommandTable table{false};
    QString browsed;
    CThumbnailFrame* strip;
    CScopeView* last;
};

TEST(CellView, CapturesOfADayCanBeToldApartByTheirNames)
{
    QStandardItemModel model;
    for (const QString& name : {u"20261228_093112.tif"_s, u"20261228_140512.tif"_s})
        model.appendRow(new QStandardItem(name));
    CellView view(model);
    view.SetCell({.size = {120, 130}, .margin = 4, .box = 100});
    view.resize(400, 200);
    const auto paintedCell = [&](int row) { return view.grab(view.visualRect(model.index(row, 0))).toImage(); };
    ASSERT_GT(view.fontMetrics().horizontalAdvance(model.item(0)->text()), 112);
    EXPECT_NE(paintedCell(0), paintedCell(1));
}

TEST(CellView, PicturesKeepTheirSizeOnACoarserScreen)
{
    QImage picture(200, 200, QImage::Format_RGB32);
    picture.fill(Qt::red);
    picture.setDevicePixelRatio(2);
    QStandardItemModel model(1, 1);
    model.setData(model.index(0, 0), picture, Qt::DecorationRole);
    CellView view(model);
    view.SetCell({.size = {120, 130}, .margin = 4, .box = 100});
    view.resize(400, 200);
    const QImage painted = view.grab().toImage();
    EXPECT_EQ(painted.pixelColor(100, 50), QColor(Qt::red));
    EXPECT_NE(painted.pixelColor(108, 50), QColor(Qt::red));
}

TEST(CellView, PicturesStaySharpAtEveryScale)
{
    QImage picture(50, 50, QImage::Format_RGB32);
    for (int y = 0; y < 50; ++y)
        for (int x = 0; x < 50; ++x)
            picture.setPixelColor(x, y, (x + y) % 2 ? Qt::black : Qt::white);
    constexpr double kScale = 110 / 96.; // which isn't a sum of small powers of two
    picture.setDevicePixelRatio(kScale);
    QStandardItemModel model(1, 1);
    model.setData(model.index(0, 0), picture, Qt::DecorationRole);
    CellView view(model);
    view.SetCell({.size = {120, 130}, .margin = 4, .box = 100});
    QImage screen(150, 150, QImage::Format_RGB32);
    screen.setDevicePixelRatio(kScale);
    QPainter painter(&screen);
    QStyleOptionViewItem option;
    option.rect = {{}, view.gridSize()};
    view.itemDelegate()->paint(&painter, option, model.index(0, 0));
    for (int x = 60; x < 70; ++x)
        EXPECT_EQ(screen.pixelColor(x, 60).lightness() + screen.pixelColor(x + 1, 60).lightness(), 255) << x;
}

TEST_F(OpenImageStrip, FollowsTheWindows)
{
    EXPECT_EQ(PictureOf(0).size(), QSize(128, 64));
    EXPECT_EQ(PictureOf(0).pixel(127, 63), qRgb(100, 100, 100));
    EXPECT_EQ(PictureOf(2).size(), QSize(40, 30));
    last->Still()->Show(FlatImage(40, 30, 24, 7));
    EXPECT_EQ(PictureOf(2).pixel(0, 0), qRgb(7, 7, 7));

    Select({2, 0});
    ASSERT_TRUE(Do(CommandOwner::Strip, 31513)); // Close Others
    const QList<ChosenImage> selected = strip->SelectedImages();
    ASSERT_EQ(strip->AllImages().size(), 2u);
    ASSERT_EQ(selected.size(), 2u);
    EXPECT_EQ(selected[1].view, last);
    EXPECT_LT(selected[1].selectionOrder, selected[0].selectionOrder);
    EXPECT_EQ(Cell(1).data(), u"last"_s);
}

TEST_F(OpenImageStrip, DeleteAsksOnceForAllImages)
{
    QStringList questions;
    const WithDialogs<QMessageBox> agree([&](QMessageBox& box) {
        questions << box.text();
        box.button(QMessageBox::Yes)->click();
    });
    shell.OpenImageWindow({.image = FlatImage(40, 30), .title = u"kept"_s});
    Select({0, 1, 2});
    strip->Edit(EditAction::Delete);
    EXPECT_EQ(questions, QStringList{u"Close these 3 images without saving?\nImages whose changes are lost: 2"_s});
    EXPECT_EQ(shell.OpenViewList().size(), 1);
    shell.OpenImageWindow({.image = FlatImage(40, 30), .path = PathOf("b.png"), .unsaved = false});
    Select({1});
    strip->Edit(EditAction::Delete);
    EXPECT_EQ(questions.last(), u"Close b.png?"_s);
}

TEST_F(OpenImageStrip, CommandsGoByTheSelection)
{
    constexpr int kCompare = 31625, kBrowseFolder = 31099, kBatchSave = 31405;
    Select({0, 1});
    EXPECT_FALSE(Do(CommandOwner::View, kCompare)) << "two sizes";
    const auto hint = [&](CommandOwner owner, int number) { return table.Find({owner, number})->hint({shell, strip}); };
    EXPECT_EQ(hint(CommandOwner::View, kCompare), glossan_string("ids_compareneeds"));
    EXPECT_FALSE(Do(CommandOwner::Strip, kBrowseFolder));
    Select({1});
    EXPECT_FALSE(Do(CommandOwner::MainFrame, kBatchSave)) << "others are unsaved, this one isn't";
    EXPECT_EQ(hint(CommandOwner::MainFrame, kBatchSave), glossan_string("ids_batchsaveneeds"));
    EXPECT_TRUE(Do(CommandOwner::Strip, kBrowseFolder));
    EXPECT_EQ(browsed, folder);
    const Command& external = *table.Find({CommandOwner::View, 31478});
    EXPECT_FALSE(external.enabled({shell, strip})) << "no program is set";
    shell.GetServices().profile.Set(ViewSettings::kExternalProgram, u"editor"_s);
    EXPECT_TRUE(external.enabled({shell, strip}));
    Select({1, 2});
    EXPECT_EQ(hint(CommandOwner::View, kCompare), QString());
    EXPECT_TRUE(Do(CommandOwner::View, kCompare));
    EXPECT_EQ(shell.ActiveWindow()->Kind(), WindowKind::Compare);
}
} // namespace
