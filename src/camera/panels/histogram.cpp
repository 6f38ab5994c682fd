/*
 * Shows the frame counts of the open camera as a graph and lets the user set the black and white
 * points in two fields or on the graph. The levels live in the camera: WriteLevels sends them
 * there, and ShowLevels reads them back for the fields and the graph. The channel chosen in the
 * list decides which entries of the levels are read and changed. UpdateFromCamera has to fetch the
 * levels interface before it refills the list, which already reads them. Counts arrive through a
 * callback that is installed only while the panel is expanded.
 */
#include "camera/camerapanel.h"
#include "camera/equalcolumns.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/corrections.h"
#include "widgets/dialogs.h"
#include "widgets/histogramgraph.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

constexpr BoolSetting kLogarithmic{"CameraHistogram", "Type"};

// The camera's live histogram, with its black and white points.
class CCameraHistogramDlg : public CCameraBaseDlg, public IHistogramGraph {
public:
    CCameraHistogramDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void DetachCamera() override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnCameraEvent(const CameraEvent& event) override;
    void OnGroupsChanged() override;

    void GetLevels(HistogramLevels& low, HistogramLevels& high) override;
    void SetLevels(const HistogramLevels& low, const HistogramLevels& high) override { WriteLevels({low, high}); }

private:
    CNumEdit* MakeLevelEdit(bool left);
    void FillChannelCombo();
    void OnChannelChosen(int item);
    void ApplyLevelEdit(bool left);
    CameraLevels ReadLevels() const { return m_levels ? m_levels->get_Levels() : CameraLevels(); }
    void WriteLevels(const CameraLevels& levels);
    void ShowLevels();
    std::pair<int, int> ChannelsShown() const; // the first and the one behind the last
    std::pair<int, int> LeftAndRight() const;

    // Null until UpdateFromCamera finds the interface and again after DetachCamera; ReadLevels
    // then gives default levels and WriteLevels sends nothing.
    ILevels* m_levels = nullptr; // of the open camera
    CHistogramGraph* m_graph = new CHistogramGraph(8, *this);
    QComboBox* m_channels = new QComboBox;
    // Made before the constructor's body runs, so MakeLevelEdit can't count on what is set up
    // there.
    CNumEdit *m_left = MakeLevelEdit(true), *m_right = MakeLevelEdit(false);
};

QWidget* MakeRow(const QString& name, QWidget* field)
{
    auto* row = new QWidget;
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->addWidget(new QLabel(name));
    layout->addWidget(field, 1);
    return row;
}

CCameraHistogramDlg::CCameraHistogramDlg(Shell& shell, LiveCamera& camera) : CCameraBaseDlg(shell, camera)
{
    Profile& profile = shell.GetServices().profile;
    auto* scale = new QComboBox;
    scale->addItems({glossan_string("ids_linear"), glossan_string("ids_log")});
    // The flag doubles as the index in the list: 0 is linear, 1 logarithmic. Setting it here emits
    // no activated, so nothing is written back to the profile.
    scale->setCurrentIndex(profile.Get(kLogarithmic));
    m_graph->linear = !profile.Get(kLogarithmic);
    m_graph->setMinimumHeight(fontMetrics().height() * 7);
    connect(scale, &QComboBox::activated, this, [this, &profile](int item) {
        profile.Set(kLogarithmic, item != 0);
        m_graph->linear = item == 0;
        m_graph->update();
    });
    connect(m_channels, &QComboBox::activated, this, &CCameraHistogramDlg::OnChannelChosen);

    auto *lists = new EqualColumns, *levels = new EqualColumns, *buttons = new EqualColumns;
    lists->addWidget(m_channels);
    lists->addWidget(scale);
    levels->addWidget(MakeRow(u"Left:"_s, m_left));
    levels->addWidget(MakeRow(u"Right:"_s, m_right));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(m_graph);
    for (QLayout* row : {lists, levels, buttons})
        rows->addLayout(row);
    AddButton(*buttons, "defaults", u"Defaults"_s, [this] { WriteLevels({}); });
    // The new levels aren't shown from here; the fields follow when LevelsChanged arrives.
    AddButton(*buttons, "auto", u"Auto"_s, [this] {
        if (m_levels) m_levels->AutoLevelsOnce();
    });
    for (QWidget* stretched : QWidgetList{m_graph, m_channels, scale})
        stretched->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    FillChannelCombo();
    glossan_dialog(this, "IDD_CAMERAHISTOGRAM");
}

CNumEdit* CCameraHistogramDlg::MakeLevelEdit(bool left)
{
    auto* edit = new CNumEdit(0, 255);
    edit->setObjectName(left ? u"left"_s : u"right"_s);
    edit->findChild<QLineEdit*>()->setMaxLength(3);
    connect(edit, &CNumEdit::Stepped, this, [=, this] { ApplyLevelEdit(left); });
    // This also comes when the field merely loses the focus; ApplyLevelEdit then finds nothing
    // changed and returns.
    connect(edit, &CNumEdit::editingFinished, this, [=, this] { ApplyLevelEdit(left); });
    return edit;
}

void CCameraHistogramDlg::UpdateFromCamera()
{
    m_levels = Camera().Query<ILevels>();
    setEnabled(m_levels != nullptr);
    m_graph->interactive = m_graph->curveVisible = m_levels != nullptr;
    FillChannelCombo();
    OnGroupsChanged();
}

void CCameraHistogramDlg::DetachCamera()
{
    // The exchange clears the member as it fetches the pointer, so a second call finds nothing to
    // unhook.
    if (m_levels) std::exchange(m_levels, nullptr)->put_HistogramCallback({});
    m_graph->interactive = m_graph->curveVisible = false;
    m_graph->update();
}

void CCameraHistogramDlg::OnOptionChanged(CameraOptionCode option)
{
    if (option == CameraOptionCode::Gray) FillChannelCombo();
}

void CCameraHistogramDlg::OnCameraEvent(const CameraEvent& event)
{
    if (event.kind == CameraEvent::LevelsChanged) ShowLevels();
}

// Frames are counted only while somebody can see it.
void CCameraHistogramDlg::OnGroupsChanged()
{
    if (!m_levels) return;
    // The callback holds neither the panel nor a bare pointer to the graph: the counts are copied
    // into a job, and the QPointer is null if the graph has gone before that job runs.
    const auto onHistogram = [graph = QPointer(m_graph),
                              &jobs = GetShell().GetServices().jobs](const CameraHistogram& counts) {
        jobs.Post([graph, counts] {
            if (graph) graph->SetData(counts);
        });
    };
    m_levels->put_HistogramCallback(IsExpanded() ? onHistogram : ILevels::HistogramCallback());
}

// Besides refilling the list, this clears the graph of counts from the former mode.
// setCurrentIndex doesn't emit activated, so OnChannelChosen is called by hand for the last entry,
// gray or all colours.
void CCameraHistogramDlg::FillChannelCombo()
{
    m_graph->mono = Camera().Model().monochrome || Camera().Get(CameraOptionCode::Gray);
    m_graph->SetData(CameraHistogram{});
    m_channels->clear();
    for (const char* key :
         m_graph->mono ? std::vector{"ids_gray"} : std::vector{"ids_blue", "ids_green", "ids_red", "ids_rgb"})
        m_channels->addItem(glossan_string(key));
    m_channels->setCurrentIndex(m_channels->count() - 1);
    OnChannelChosen(m_channels->currentIndex());
}

void CCameraHistogramDlg::OnChannelChosen(int item)
{
    using enum CHistogramGraph::Channel;
    // The entries blue, green and red must keep the order of the enumerators, as their index is
    // used as the channel; the fourth, past Red, means all three.
    m_graph->channel = m_graph->mono ? Luminance : item > Red ? Colors : item;
    ShowLevels();
}

// A half-open range of indexes into the levels: (0, 3) for all colours, (1, 2) for channel 1
// alone.
std::pair<int, int> CCameraHistogramDlg::ChannelsShown() const
{
    const int channel = m_graph->channel;
    return channel == CHistogramGraph::Colors ? std::pair(0, 3) : std::pair(channel, channel + 1);
}

// The widest span of the channels shown: lows of 10, 20, 5 and highs of 240, 200, 250 give 5 and
// 250.
std::pair<int, int> CCameraHistogramDlg::LeftAndRight() const
{
    const auto [low, high] = ReadLevels();
    const auto [first, last] = ChannelsShown();
    return {*std::min_element(low.begin() + first, low.begin() + last),
            *std::max_element(high.begin() + first, high.begin() + last)};
}

void CCameraHistogramDlg::ApplyLevelEdit(bool left)
{
    auto [low, high] = LeftAndRight();
    const int typed = (left ? m_left : m_right)->GetInt();
    if (std::exchange(left ? low : high, typed) == typed) return; // only left: the channels keep their own levels
    CameraLevels levels = ReadLevels();
    const auto [first, last] = ChannelsShown();
    // Crossed values change places: with 30 and 200 shown, 220 typed on the left writes 200 as low
    // and 220 as high.
    std::fill(levels.low.begin() + first, levels.low.begin() + last, std::min(low, high));
    std::fill(levels.high.begin() + first, levels.high.begin() + last, std::max(low, high));
    WriteLevels(levels);
}

void CCameraHistogramDlg::GetLevels(HistogramLevels& low, HistogramLevels& high)
{
    const CameraLevels levels = ReadLevels();
    low = levels.low;
    high = levels.high;
}

void CCameraHistogramDlg::WriteLevels(const CameraLevels& levels)
{
    if (m_levels) m_levels->put_Levels(levels);
    // Reads back what the camera now holds, rather than repeating what was asked for.
    ShowLevels();
}

void CCameraHistogramDlg::ShowLevels()
{
    const auto [left, right] = LeftAndRight();
    m_left->SetValue(left);
    m_right->SetValue(right);
    m_graph->update();
}

} // namespace

void RegisterHistogramPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Histogram, MakePanel<CCameraHistogramDlg>});
}
