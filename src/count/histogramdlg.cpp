#include "count/histogramdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {
constexpr const char* kHistogramSection = "CountHistogramDlg";
constexpr BoolSetting kLog{kHistogramSection, "Log", true};
constexpr BoolSetting kShowAll{kHistogramSection, "ShowAll", true};
constexpr IntSetting kRgbChannel{kHistogramSection, "RgbChannel", 0, 0, 2};
constexpr IntSetting kHsvChannel{kHistogramSection, "HsvChannel", 0, 0, 2};
} // namespace

CCountHistogramDlg::CCountHistogramDlg(QWidget* parent, CountLayer& layer, CountCategory category, bool isNew)
    : CCountMethodDlg(parent, layer, std::move(category), kHistogramSection),
      m_rgb(m_category.param.method == CountMethod::RgbHistogram),
      m_graph(new CHistogramGraph(layer.BitCount() / 3, *this)),
      m_lowEdit(new CNumEdit(0, SampleMax(layer.BitCount()))), m_highEdit(new CNumEdit(0, SampleMax(layer.BitCount()))),
      m_value(new QLabel)
{
    setWindowTitle(u"Histogram"_s);
    m_graph->interactive = m_graph->curveVisible = true;
    m_graph->linear = !m_profile.Get(kLog);
    m_graph->showAll = m_profile.Get(kShowAll);
    m_graph->channel = m_profile.Get(m_rgb ? kRgbChannel : kHsvChannel);
    m_graph->setMinimumSize(fontMetrics().averageCharWidth() * 60, fontMetrics().height() * 10);
    m_layout->addWidget(m_graph, 1);
    m_layout->addLayout(MakeBounds());
    m_layout->addLayout(MakeGraphOptions());
    const auto apply = [this](const QByteArray& data) {
        const CountCategory preset = ReadPreset<CountHistogramSave>(data).category;
        TakeOver(preset);
        TakeBounds(preset.param.box);
        OnOptionsChanged();
    };
    AddCommonRows("IDD_COUNT_HISTORGRAM", m_rgb ? kRgbPresets : kHsvPresets,
                  {.current =
                       [this] {
                           return CountHistogramSave{m_layer.BitCount(), Category()}.ToJson().Dump();
                       },
                   .apply = apply,
                   .bits = [this] { return m_layer.BitCount(); }});
    m_ok->setEnabled(!isNew); // an old one may only get another name

    TakeBounds(m_category.param.box);
    ReadHistogram(isNew);
    OnPointer([this](std::optional<QPoint> pixel) { ShowPixelValue(pixel); });
    UpdatePreview();
}

// Closing the window takes the focus from a field, whose signal must not reach this half-destroyed object.
CCountHistogramDlg::~CCountHistogramDlg()
{
    m_lowEdit->disconnect(this);
    m_highEdit->disconnect(this);
}

QLayout* CCountHistogramDlg::MakeBounds()
{
    auto* channel = new QComboBox;
    channel->setObjectName(u"channel"_s);
    for (const char* key :
         m_rgb ? std::array{"ids_blue", "ids_green", "ids_red"} : std::array{"ids_hue", "ids_sat", "ids_counthisv"})
        channel->addItem(glossan_string(key));
    channel->setCurrentIndex(m_graph->channel);
    connect(channel, &QComboBox::currentIndexChanged, this, [this](int index) {
        m_graph->channel = index;
        m_profile.Set(m_rgb ? kRgbChannel : kHsvChannel, index);
        Guarded([this] { UpdatePreview(); });
    });
    for (CNumEdit* edit : {m_lowEdit, m_highEdit}) {
        const auto apply = [this, edit] { Guarded([&] { ApplyRangeEdit(*edit); }); };
        connect(edit, &CNumEdit::Stepped, this, apply);
        connect(edit, &CNumEdit::editingFinished, this, apply);
    }
    m_lowEdit->setObjectName(u"low"_s);
    m_highEdit->setObjectName(u"high"_s);
    auto* row = new QHBoxLayout;
    row->addWidget(m_lowEdit);
    row->addStretch();
    row->addWidget(channel);
    row->addStretch();
    row->addWidget(m_highEdit);
    return row;
}

QLayout* CCountHistogramDlg::MakeGraphOptions()
{
    auto* scale = new QComboBox;
    scale->addItems({glossan_string("ids_linear"), glossan_string("ids_log")});
    scale->setCurrentIndex(m_graph->linear ? 0 : 1);
    connect(scale, &QComboBox::currentIndexChanged, m_graph, [graph = m_graph](int index) {
        graph->linear = index == 0;
        graph->update();
    });
    auto* showAll = new QCheckBox(u"Show &All"_s);
    showAll->setChecked(m_graph->showAll);
    connect(showAll, &QCheckBox::toggled, m_graph, [graph = m_graph](bool checked) {
        graph->showAll = checked;
        graph->update();
    });
    auto* row = new QHBoxLayout;
    row->addWidget(scale);
    row->addWidget(showAll);
    row->addStretch();
    row->addWidget(m_value);
    return row;
}

// The session has its channels in reverse order.
void CCountHistogramDlg::ReadHistogram(bool isNew)
{
    const SegmentationSession& session = m_layer.StartSegmentation();
    const SegmentationHistogram histogram =
        m_rgb ? session.dulex_segm_histogram_rgb() : session.dulex_segm_histogram_hsv();
    std::vector<float> counts(histogram.counts[0].size()); // no luminance
    for (const std::vector<int>& channel : histogram.counts)
        counts.insert(counts.end(), channel.begin(), channel.end());
    m_graph->SetData(counts);
    if (isNew) std::ranges::reverse_copy(histogram.upperBounds, m_high.begin());
}

void CCountHistogramDlg::TakeBounds(const CountColorBox& box)
{
    m_low = {uint16_t(box.bmin), uint16_t(box.gmin), uint16_t(box.rmin)};
    m_high = {uint16_t(box.bmax), uint16_t(box.gmax), uint16_t(box.rmax)};
}

CountMethodParam CCountHistogramDlg::GetMethodParam() const
{
    const auto range = [this](size_t channel) { return std::minmax(m_low[channel], m_high[channel]); };
    return {.method = m_category.param.method,
            .box = {range(2).first, range(2).second, range(1).first, range(1).second, range(0).first, range(0).second}};
}

CountCategory CCountHistogramDlg::Category() const
{
    CountCategory category = CCountMethodDlg::Category();
    category.param = GetMethodParam();
    return category;
}

void CCountHistogramDlg::GetLevels(HistogramLevels& low, HistogramLevels& high)
{
    low = m_low;
    high = m_high;
}

void CCountHistogramDlg::SetLevels(const HistogramLevels& low, const HistogramLevels& high)
{
    if (low == m_low && high == m_high) return;
    m_low = low;
    m_high = high;
    OnOptionsChanged();
}

void CCountHistogramDlg::ApplyRangeEdit(const CNumEdit& edit)
{
    if (!isVisible()) return;
    HistogramLevels low = m_low, high = m_high;
    const auto channel = size_t(m_graph->channel);
    (&edit == m_lowEdit ? low : high)[channel] = uint16_t(edit.GetInt());
    if (low[channel] > high[channel]) std::swap(low[channel], high[channel]);
    SetLevels(low, high);
}

// Enter in a bound applies it, and is not for OK.
void CCountHistogramDlg::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter || (focusWidget() != m_lowEdit && focusWidget() != m_highEdit)) QDialog::keyPressEvent(event);
}

void CCountHistogramDlg::OnOptionsChanged()
{
    m_ok->setEnabled(true);
    UpdatePreview();
}

void CCountHistogramDlg::UpdatePreview()
{
    m_lowEdit->SetValue(m_low[size_t(m_graph->channel)]);
    m_highEdit->SetValue(m_high[size_t(m_graph->channel)]);
    m_graph->update();
    Preview();
}

void CCountHistogramDlg::ShowPixelValue(std::optional<QPoint> pixel)
{
    QString text = m_rgb ? u"RGB: "_s : u"HSV: "_s;
    if (auto values = pixel ? m_layer.StartSegmentation().dulex_segm_pos(m_rgb, *pixel, 1) : std::nullopt) {
        if (!m_rgb) std::ranges::reverse(*values);
        text += u"%1, %2, %3"_s.arg((*values)[0]).arg((*values)[1]).arg((*values)[2]);
    }
    m_value->setText(text);
}

void CCountHistogramDlg::accept()
{
    m_profile.Set(kShowAll, m_graph->showAll);
    m_profile.Set(kLog, !m_graph->linear);
    CCountMethodDlg::accept();
}
