#include "view/frames/compareframe.h"

#include "files/formats/storeddepth.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "modal.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/stillimage.h"
#include "waituntil.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {
class Video : public ImageSource {
public:
    QSize Size() const override { return {800, 600}; }
    void Paint(QPainter&, const ViewMap&, const QRectF&) override {}
    PackedDib Copy(CaptureInfo*) const override { return {}; }
};

class VideoWindow : public ChildWindow {
public:
    VideoWindow() : ChildWindow(WindowKind::Live) { m_view.setParent(this); }
    CScopeView* View() override { return &m_view; }

private:
    CScopeView m_view{ViewKind::Live, std::make_unique<Video>()};
};

class Compare : public testing::Test {
protected:
    CScopeView* Open(int width, int height = 600)
    {
        PackedDib image(width, height, 8);
        std::fill_n(image.EditBits(), image.Stride() * height, uint8_t(100));
        CScopeView* view = m_shell.OpenImageWindow({.image = image});
        view->Still()->MarkSaved();
        return view;
    }
    QList<CScopeView*> Panes() { return m_shell.ActiveWindow()->findChildren<CScopeView*>(); }
    bool IsShown() { return m_shell.ActiveWindow() && m_shell.ActiveWindow()->Kind() == WindowKind::Compare; }

    FakeShell m_shell;
};
} // namespace

TEST_F(Compare, TwoOrFourOfOneSize)
{
    CScopeView *a = Open(800), *b = Open(800), *c = Open(800), *d = Open(800), *other = Open(801);
    EXPECT_TRUE(CanCompare({a, b}));
    EXPECT_TRUE(CanCompare({a, b, c, d}));
    EXPECT_FALSE(CanCompare({a}));
    EXPECT_FALSE(CanCompare({a, b, c}));
    EXPECT_FALSE(CanCompare({a, other}));
    EXPECT_EQ(ComparableViews(m_shell, *a), QList<CScopeView*>({b, c, d}));
}

TEST_F(Compare, OnlyOneComparisonShowsVideo)
{
    CScopeView *a = Open(800), *b = Open(800);
    m_shell.CreateChildFrame(new VideoWindow);
    CScopeView* video = m_shell.ActiveWindow()->View();
    EXPECT_EQ(ComparableViews(m_shell, *a), QList<CScopeView*>({b, video}));
    m_shell.CreateChildFrame(new CCompareFrame(m_shell, {a, video}));
    EXPECT_EQ(ComparableViews(m_shell, *a), QList<CScopeView*>({b}));
    EXPECT_TRUE(ComparableViews(m_shell, *video).isEmpty());
}

TEST_F(Compare, TheOnlyPossibilityIsTicked)
{
    CScopeView& view = *Open(800);
    Open(800);
    const WithDialogs<QDialog> user([](QDialog& dialog) {
        EXPECT_EQ(dialog.findChild<QListWidget*>()->item(0)->checkState(), Qt::Checked);
        dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
    });
    CompareImages(m_shell, view);
    ASSERT_TRUE(IsShown());
    EXPECT_EQ(Panes().size(), 2);
}

TEST_F(Compare, PanesShareZoomPositionAndPointer)
{
    const QList<CScopeView*> views{Open(3000, 2000), Open(3000, 2000)};
    m_shell.CreateChildFrame(new CCompareFrame(m_shell, views));
    m_shell.Window()->show();
    const QList<CScopeView*> panes = Panes();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(m_shell.Window()));
    EXPECT_GE(panes[0]->viewport()->rect().width() + 1, panes[0]->GetImageRect().width()) << "begins with all of it";
    EXPECT_EQ(panes[0]->CurrentZoom(), panes[1]->CurrentZoom());

    panes[1]->SetZoomRatio({2, 1});
    panes[1]->ScrollTo({1000, 700});
    EXPECT_EQ(panes[0]->CurrentZoom(), (Zoom{2, 1}));
    const QPointF middle = panes[0]->Map().ToImage(QPointF(panes[0]->viewport()->rect().center()));
    EXPECT_LE((middle - QPointF(1000, 700)).manhattanLength(), 3);

    const QPoint at(50, 60);
    const QImage before = panes[0]->viewport()->grab().toImage();
    QTest::mouseMove(panes[1]->viewport(), at);
    EXPECT_TRUE(WaitUntil([&] { return panes[0]->viewport()->grab().toImage().pixel(at) != before.pixel(at); }))
        << "the other pane marks the place";
    emit views[0]->Source().Changed(SourceChange::Pixels);
    EXPECT_NE(panes[0]->viewport()->grab().toImage().pixel(at), before.pixel(at)) << "also while it shows video";
}

TEST_F(Compare, FourPanesFitAlikeAtEverySize)
{
    m_shell.CreateChildFrame(new CCompareFrame(m_shell, {Open(1600), Open(1600), Open(1600), Open(1600)}));
    m_shell.Window()->show();
    for (const QSize size : {QSize(800, 700), QSize(801, 701)}) {
        m_shell.ActiveWindow()->setFixedSize(size);
        ProcessPostedEvents();
        for (const CScopeView* pane : Panes()) {
            EXPECT_EQ(pane->viewport()->size(), Panes().first()->viewport()->size());
            EXPECT_EQ(pane->GetImageRect(), Panes().first()->GetImageRect());
        }
    }
}

TEST_F(Compare, EqualNumbersOfASeriesLookEqual)
{
    QList<CScopeView*> views;
    for (const int brightest : {1000, 1100}) {
        NewImage opened{.image = PackedDib(800, 600, 16)};
        MapSamples(opened.image, [](int, int) { return 900; });
        EditRows<uint16_t>(opened.image)[0][0] = uint16_t(brightest);
        FitDisplayDepth(opened.image, opened.info);
        views << m_shell.OpenImageWindow(std::move(opened));
    }
    ASSERT_NE(views[0]->Still()->Image().BitCount(), views[1]->Still()->Image().BitCount());
    m_shell.CreateChildFrame(new CCompareFrame(m_shell, views));
    m_shell.Window()->show();
    const auto middle = [](const CScopeView* pane) {
        const QImage shown = pane->viewport()->grab().toImage();
        return qGray(shown.pixel(shown.rect().center()));
    };
    EXPECT_EQ(middle(Panes()[0]), 900 >> 4);
    EXPECT_EQ(middle(Panes()[1]), 900 >> 4);

    const auto brighten = [](PackedDib& image) { // to more than the other one has
        image = WithSampleBits(image, 14);
        return true;
    };
    views[1]->Still()->Edit({}, brighten);
    EXPECT_EQ(middle(Panes()[0]), 900 >> 6);
    EXPECT_EQ(middle(Panes()[1]), 900 >> 6);
}

TEST_F(Compare, EndsWithItsImages)
{
    for (const bool crop : {true, false}) {
        const QList<CScopeView*> views{Open(800), Open(800)};
        m_shell.CreateChildFrame(new CCompareFrame(m_shell, views));
        ASSERT_TRUE(IsShown());
        if (crop)
            views[1]->Still()->Edit(u"crop"_s, [](PackedDib& image) { return DibCrop(image, {0, 0, 10, 10}); });
        else
            emit m_shell.Events().WindowClosed(m_shell.WindowOf(views[1])); // it may be deleted later
        EXPECT_TRUE(WaitUntil([&] { return !IsShown(); }));
    }
}
