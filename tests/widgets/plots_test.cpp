#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "widgets/graphbase.h"
#include "widgets/histogramctrl.h"
#include "widgets/histogramgraph.h"

#include <QApplication>
#include <QTest>
#include <gtest/gtest.h>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

constexpr auto kX = Qt::Horizontal, kY = Qt::Vertical;
using Edges = std::array<double, 4>;

Edges EdgesOf(const PlotView& view)
{
    return {view.left, view.right, view.bottom, view.top};
}

void Drag(QWidget& widget, QPoint from, QPoint to)
{
    QTest::mousePress(&widget, Qt::LeftButton, {}, from);
    QTest::mouseRelease(&widget, Qt::LeftButton, {}, to);
}

// The highest row in which a column has that colour; -1: none.
int TopOf(QWidget& widget, int x, const QColor& color)
{
    const QImage picture = widget.grab().toImage();
    for (int y = 0; y < picture.height(); ++y)
        if (picture.pixelColor(x, y) == color) return y;
    return -1;
}

GraphData Gray(size_t count, int maximum = 255)
{
    return {std::vector<COLORREF16>(count, {1, 1, 1}), maximum};
}

class Plots : public testing::Test {
protected:
    Plots() { glossan_init(SourcePath("lang"), u"en"_s); }
};

struct Levels : IHistogramGraph {
    void GetLevels(HistogramLevels& lows, HistogramLevels& highs) override { std::tie(lows, highs) = {low, high}; }
    void SetLevels(const HistogramLevels& lows, const HistogramLevels& highs) override
    {
        low = lows;
        high = highs;
    }
    HistogramLevels low{20, 30, 40, 50}, high{100, 110, 120, 130};
};

SampleCounts Spike(int bits, size_t bin)
{
    SampleCounts histogram{bits, true, std::vector<uint32_t>(size_t(1) << bits)};
    histogram.counts[bin] = 100;
    return histogram;
}

} // namespace

TEST_F(Plots, GraphZoomsPansAndKeepsItsViewForLikeData)
{
    CGraphBase graph(false);
    graph.resize(600, 300);
    EXPECT_FALSE(graph.CanZoomIn(kX) || graph.CanZoomOut(kY));
    EXPECT_TRUE(graph.SetData(Gray(1001)));
    graph.ZoomIn(kX);
    graph.ZoomIn(kY);
    EXPECT_EQ(EdgesOf(graph.View()), (Edges{125, 875, 31, 223}));
    EXPECT_FALSE(graph.SetData(Gray(1001)));
    EXPECT_FALSE(graph.SetData(Gray(CGraphBase::kMostSamples + 1)));

    Drag(graph, {100, 50}, {590, 290}); // beyond the data: it stops with its span
    EXPECT_EQ(EdgesOf(graph.View()), (Edges{0, 750, 63, 255}));
    QWheelEvent wheel({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&graph, &wheel);
    graph.ZoomOut(kX);
    EXPECT_EQ(EdgesOf(graph.View()), (Edges{0, 843, 44, 236}));

    for (int i = 0; i < 40; ++i)
        graph.ZoomIn(kX);
    EXPECT_FALSE(graph.CanZoomIn(kX));
    EXPECT_NEAR(graph.View().right - graph.View().left, 10, 1);

    graph.SetData(Gray(5, 65535));
    graph.ZoomIn(kY);
    graph.SetData(Gray(5, 255)); // the lowest value was far above that
    EXPECT_EQ(EdgesOf(graph.View()), (Edges{0, 4, 0, 255}));
}

TEST_F(Plots, GraphShowsColorsOnceASampleHasOne)
{
    CGraphBase graph(true);
    graph.resize(600, 300);
    graph.SetData({{{1, 1, 1}, {3, 3, 3}}});
    EXPECT_EQ(graph.Statistics(), u"Maximum: 3; Minimum: 1; Mean: 2.00; Standard deviation: 1.00"_s);
    EXPECT_EQ(TopOf(graph, 300, Qt::red), -1);

    graph.SetData({{{200, 0, 0}, {200, 10, 0}}});
    EXPECT_TRUE(graph.Statistics().startsWith(u"Maximum: 200, 10, 0, 65; Minimum: 200, 0, 0, 59;"_s));
    EXPECT_EQ(TopOf(graph, 300, Qt::red), graph.Y(200));

    graph.SetBkColor(Qt::black);
    EXPECT_GT(graph.TextColor().lightness(), 200);
    const PackedDib picture = graph.CreateImage();
    EXPECT_EQ(std::tuple(picture.Width(), picture.Height(), picture.BitCount(), picture.Row(0)[0]),
              std::tuple(600, 300, 24, 0));
}

TEST_F(Plots, HistogramGraphSetsTheLevelThatIsDropped)
{
    using G = CHistogramGraph;
    const Levels before;
    const struct {
        const char* what;
        int channel;
        bool mono;
        int from, to;
        HistogramLevels low, high;
    } rows[] = {
        {"one channel", G::Red, false, 41, 60, {20, 30, 60, 50}, before.high},
        {"past the other", G::Red, false, 40, 200, {20, 30, 120, 50}, {100, 110, 200, 130}},
        {"onto the other", G::Blue, false, 20, 100, {99, 30, 40, 50}, {101, 110, 120, 130}},
        {"beyond the end", G::Luminance, true, 130, 900, before.low, {100, 110, 120, 255}},
        {"all colours, unordered", G::Colors, false, 20, 200, {200, 200, 200, 50}, before.high},
        {"beside the marker", G::Red, false, 43, 60, before.low, before.high},
        {"luminance of colour", G::Luminance, false, 50, 60, before.low, before.high},
        {"colour of mono", G::Red, true, 40, 60, before.low, before.high},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Levels levels;
        G graph(8, levels);
        graph.resize(255, 100); // a pixel is a level
        graph.channel = row.channel;
        graph.mono = row.mono;
        graph.interactive = true;
        Drag(graph, {row.from, 20}, {row.to, 20});
        EXPECT_EQ(levels.low, row.low);
        EXPECT_EQ(levels.high, row.high);
    }
}

TEST_F(Plots, HistogramGraphDrawsItsChannelAndMarkers)
{
    Levels levels;
    CHistogramGraph graph(8, levels);
    graph.resize(255, 120);
    graph.channel = CHistogramGraph::Red;
    graph.curveVisible = true;
    EXPECT_EQ(TopOf(graph, 40, Qt::magenta), -1); // not without data

    std::vector<float> counts(4 * 256);
    counts[256 + 10] = 10000;
    counts[256 + 200] = 100;
    graph.SetData(counts);
    const int height = graph.PlotRect().height();
    EXPECT_EQ(TopOf(graph, 40, Qt::magenta), 1);
    EXPECT_NEAR(TopOf(graph, 200, Qt::red), height - 2, 1);
    graph.linear = false;
    EXPECT_NEAR(TopOf(graph, 200, Qt::red), height / 2, 1);
    graph.channel = CHistogramGraph::Colors;
    EXPECT_EQ(graph.grab().toImage().pixelColor(30, 5), QColor(Qt::black));
}

TEST_F(Plots, HistogramControlZoomsAboutItsMiddleAndReadsTheBinUnderTheMouse)
{
    CHistogramCtrl control;
    control.resize(512, 200);
    control.SetOptions(true, true);
    control.ZoomIn(kX);
    EXPECT_EQ(control.ZoomOf(kX), 100); // not without data

    SampleCounts histogram = Spike(8, 100);
    histogram.counts[110] = 100;
    control.SetFormat(8, true, false);
    control.PushHistogram(histogram.counts);
    const auto hover = [&](QPoint at) {
        QMouseEvent move(QEvent::MouseMove, at, at, Qt::NoButton, {}, {});
        QApplication::sendEvent(&control, &move);
        return control.Statistics();
    };
    const QString plain = u"Maximum: 110; Minimum: 100; Mean: 105.00; Standard deviation: 5.00"_s;
    EXPECT_EQ(hover({0, 50}), plain);
    EXPECT_EQ(hover({200, 50}), plain + u"; X: 100, Y: 100"_s);
    control.SetOptions(false, true);
    for (const int zoom : {150, 225, 337, 505}) {
        control.ZoomIn(kX);
        EXPECT_EQ(control.ZoomOf(kX), zoom);
    }
    EXPECT_EQ(hover({256, 50}), plain + u"; X: 128, Y: 0.00"_s);
    Drag(control, {100, 50}, {382, 50});
    EXPECT_EQ(hover({256, 50}), plain + u"; X: 100, Y: 2.00"_s);
    Drag(control, {100, 50}, {9000, 50});
    EXPECT_EQ(control.View().left, 0);
    while (control.CanZoomIn(kX))
        control.ZoomIn(kX);
    EXPECT_EQ(control.ZoomOf(kX), 10000);
}

TEST_F(Plots, HistogramControlKeepsANarrowPeakOfDeepData)
{
    CHistogramCtrl control;
    control.resize(256, 200);
    control.SetFormat(16, true, false);
    control.PushHistogram(Spike(16, 256 * 100 + 77).counts);
    EXPECT_EQ(control.grab().toImage().pixelColor(100, 5), control.TextColor());
}

TEST_F(Plots, HistogramControlQueuesThreeLiveHistogramsAndFollowsTheFormat)
{
    CHistogramCtrl control;
    const auto paint = [&] {
        control.grab();
        return control.Current().counts;
    };
    control.SetFormat(8, true, true);
    for (size_t bin = 0; bin < 5; ++bin)
        control.CameraHistogramCallback(Spike(8, bin));
    for (const size_t bin : {0, 1, 2, 2})
        EXPECT_EQ(paint(), Spike(8, bin).counts);

    control.CameraHistogramCallback(Spike(12, 1));
    QApplication::sendPostedEvents();
    control.CameraHistogramCallback(Spike(12, 2));
    EXPECT_EQ(paint(), Spike(12, 2).counts);

    std::jthread camera([&](std::stop_token stop) {
        for (const SampleCounts deep = Spike(16, 9); !stop.stop_requested();)
            control.CameraHistogramCallback(deep);
    });
    for (int i = 0; i < 30; ++i) { // a histogram that was on its way never reaches a still
        control.SetFormat(16, true, true);
        std::this_thread::yield();
        control.SetFormat(8, true, false);
        control.PushHistogram(Spike(8, 7).counts);
        QApplication::sendPostedEvents();
        ASSERT_EQ(paint(), Spike(8, 7).counts);
    }
}
