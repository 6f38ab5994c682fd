#include "process/analysis/hisdlg.h"

#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "widgets/plot.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <qdrawutil.h>

using namespace Qt::StringLiterals;

namespace {

// One of them, or several where there are more levels than pixels.
LevelRange LevelsOfColumn(int column, int columns, int levels)
{
    const auto firstOf = [=](int64_t i) { return int(i * levels / columns); };
    return {firstOf(column), std::max(firstOf(column), firstOf(column + 1) - 1)};
}

// Fills the inside of a sunken frame with the columns of all levels.
void DrawColumns(QPainter& painter, const QWidget& widget, int levels,
                 const std::function<void(QRect column, LevelRange shown)>& draw)
{
    const QRect inside = widget.rect().adjusted(1, 1, -1, -1);
    for (int i = 0; i < inside.width(); ++i)
        draw({inside.x() + i, inside.y(), 1, inside.height()}, LevelsOfColumn(i, inside.width(), levels));
    qDrawShadePanel(&painter, widget.rect(), widget.palette(), true);
}

QString TextOf(LevelRange range)
{
    return u"%1...%2"_s.arg(range.low).arg(range.high);
}

} // namespace

class CHisDlg::CHisGraph : public CPlot {
public:
    explicit CHisGraph(CHisDlg& dialog) : m_dialog(dialog)
    {
        setObjectName(u"graph"_s);
        setCursor(Qt::CrossCursor);
        setMinimumSize(258, 100); // a column for every level
    }
    QSize sizeHint() const override { return {514, 240}; }

protected:
    QMargins PlotMargins() const override { return {1, 1, 1, 1}; }
    PlotView View() const override { return {0, 255, 0, double(m_dialog.m_histograms.maximum[m_dialog.Channel()])}; }

    void DrawGraph(QPainter& painter) override
    {
        const ImageHistograms::Levels& counts = m_dialog.m_histograms.counts[m_dialog.Channel()];
        DrawColumns(painter, *this, m_dialog.Levels(), [&](QRect bar, LevelRange shown) {
            bar.setTop(Y(double(*std::max_element(&counts[size_t(shown.low)], &counts[size_t(shown.high)] + 1))));
            if (bar.height() > 0) painter.fillRect(bar, TextColor());
        });
        if (!m_drag) return;
        const auto [left, right] = std::minmax(m_drag->fromX, m_drag->toX);
        painter.setCompositionMode(QPainter::CompositionMode_Difference);
        painter.fillRect(QRect(left, 0, right - left + PlotRect().width() / 255, height()) & PlotRect(), Qt::white);
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        if (event->button() != Qt::LeftButton) return;
        const int x = event->pos().x();
        m_drag = Drag{x, x, LevelsAt(x), LevelsAt(x)};
        m_dialog.ShowRange(m_drag->range);
        update();
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        const int x = event->pos().x();
        if (!m_drag) return m_dialog.ShowLevels(LevelsAt(x));
        m_drag->ExtendTo(x, LevelsAt(x));
        m_dialog.ShowRange(m_drag->range);
        update();
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        if (event->button() != Qt::LeftButton) return;
        m_drag.reset();
        m_dialog.ClearValues();
        update();
    }

    void leaveEvent(QEvent*) override { m_dialog.ClearValues(); }

private:
    struct Drag {
        int fromX, toX;
        LevelRange anchor, range; // each end stays where the mouse last was on its side of the anchor
        void ExtendTo(int x, LevelRange levels)
        {
            toX = x;
            if (levels.low < anchor.low)
                range.low = levels.low;
            else
                range.high = levels.high;
        }
    };
    LevelRange LevelsAt(int x) const
    {
        const int width = PlotRect().width(), levels = m_dialog.Levels();
        if (levels > width) return LevelsOfColumn(std::clamp(x - PlotRect().x(), 0, width - 1), width, levels);
        const int level = std::clamp(x * (levels - 1) / width, 0, levels - 1);
        return {level, level};
    }

    CHisDlg& m_dialog;
    std::optional<Drag> m_drag;
};

// The colours of the levels, under the graph.
class CHisDlg::CRefGraph : public QWidget {
public:
    explicit CRefGraph(CHisDlg& dialog) : m_dialog(dialog) { setFixedHeight(14); }

protected:
    void paintEvent(QPaintEvent*) override
    {
        constexpr QRgb kMasks[] = {0xffffff, 0xff0000, 0x00ff00, 0x0000ff};
        QPainter painter(this);
        DrawColumns(painter, *this, 256, [&](QRect column, LevelRange shown) {
            const int level = shown.low;
            painter.fillRect(column, QColor(qRgb(level, level, level) & kMasks[m_dialog.Channel()]));
        });
    }

private:
    CHisDlg& m_dialog;
};

CHisDlg::CHisDlg(const PackedDib& image, QWidget* parent)
    : QDialog(parent), m_histograms(ComputeImageHistograms(image)), m_total(int64_t(image.Width()) * image.Height()),
      m_channel(new QComboBox)
{
    setWindowTitle(u"Histogram"_s);
    for (const char* name : {"ids_pdluminosity", "ids_red", "ids_green", "ids_blue"})
        m_channel->addItem(glossan_string(name));

    auto* group = new QGroupBox(u"Channel"_s);
    auto* graphs = new QVBoxLayout(group);
    auto* graph = new CHisGraph(*this);
    auto* colors = new CRefGraph(*this);
    graphs->addWidget(m_channel);
    graphs->addWidget(graph, 1);
    graphs->addWidget(colors);
    connect(m_channel, &QComboBox::currentIndexChanged, this, [=] {
        graph->update(); // itself: what is opaque stays as it is when the dialog is repainted
        colors->update();
    });

    auto* values = new QGridLayout;
    const auto addValue = [&](const char* name, const QString& label, int row, int column) {
        auto* value = new QLabel;
        value->setObjectName(QLatin1String(name));
        value->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // nothing moves while the numbers change
        values->addWidget(new QLabel(label), row, 2 * column);
        values->addWidget(value, row, 2 * column + 1);
        values->setColumnStretch(2 * column + 1, 1);
        return value;
    };
    m_level = addValue("level", u"Level:"_s, 0, 0);
    m_count = addValue("count", u"Count:"_s, 1, 0);
    addValue("pixels", u"Pixels:"_s, 0, 1)->setText(QString::number(m_total));
    m_percentile = addValue("percentile", u"Percentile:"_s, 1, 1);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(group, 1);
    layout->addLayout(values);
    glossan_dialog(this, "IDD_HISTOGRAM");
}

ImageHistograms::Channel CHisDlg::Channel() const
{
    return ImageHistograms::Channel(m_channel->currentIndex());
}

int CHisDlg::Levels() const
{
    return int(m_histograms.counts[0].size());
}

int64_t CHisDlg::CountIn(LevelRange range) const
{
    const ImageHistograms::Levels& upTo = m_histograms.cumulative[Channel()];
    return upTo[size_t(range.high)] - (range.low > 0 ? upTo[size_t(range.low - 1)] : 0);
}

void CHisDlg::ShowLevels(LevelRange shown)
{
    const QString text = shown.low == shown.high ? QString::number(shown.low) : TextOf(shown);
    ShowValues(text, CountIn(shown), CountIn({0, shown.high}));
}

void CHisDlg::ShowRange(LevelRange range)
{
    ShowValues(TextOf(range), CountIn(range), CountIn(range));
}

void CHisDlg::ShowValues(const QString& level, int64_t count, int64_t partOfTotal)
{
    m_level->setText(level);
    m_count->setText(QString::number(count));
    m_percentile->setText(NumberToText(100. * double(partOfTotal) / double(m_total), 2) + u" %"_s);
}

void CHisDlg::ClearValues()
{
    for (QLabel* value : {m_level, m_count, m_percentile})
        value->clear();
}

void RunHistogramDialog(const PackedDib& image, QWidget* parent)
{
    CHisDlg(image, parent).exec();
}
