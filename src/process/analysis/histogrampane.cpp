#include "process/analysis/histogrampane.h"

#include "capture/live/livecamera.h"
#include "measure/panes/exportcommands.h"
#include "platform/glossan/glossan.h"
#include "process/analysis/histogramtap.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/histogramctrl.h"
#include "widgets/icons.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QScreen>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

constexpr BoolSetting kLinear{"Histogram", "Linear"};
constexpr BoolSetting kShowStatistics{"Histogram", "Var"};

class CHistogramOptionDlg : public QDialog {
public:
    CHistogramOptionDlg(const CHistogramCtrl& control, QWidget* parent) : QDialog(parent)
    {
        setWindowTitle(u"Options"_s);
        m_scale->addItems({glossan_string("ids_linear"), glossan_string("ids_log")});
        m_scale->setCurrentIndex(control.IsLinear() ? 0 : 1);
        m_statistics->setChecked(control.ShowsStatistics());
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(m_scale);
        layout->addWidget(m_statistics);
        layout->addWidget(MakeOkCancel(this));
        layout->setSizeConstraint(QLayout::SetFixedSize);
        glossan_dialog(this, "IDD_HISTOGRAM_OPTION");
    }
    bool IsLinear() const { return m_scale->currentIndex() == 0; }
    bool ShowsStatistics() const { return m_statistics->isChecked(); }

private:
    QComboBox* m_scale = new QComboBox;
    QCheckBox* m_statistics = new QCheckBox(u"Show Avg and Std, etc"_s);
};

// A line for each bin: its number and its counts.
QByteArray HistogramText(const SampleCounts& histogram)
{
    QByteArray text;
    for (size_t bin = 0, bins = size_t(1) << histogram.bits; bin < bins; ++bin) {
        text += QByteArray::number(qulonglong(bin));
        for (size_t at = bin; at < histogram.counts.size(); at += bins)
            text += ' ' + QByteArray::number(histogram.counts[at]);
        text += "\r\n";
    }
    return text;
}

} // namespace

CHistogramPane::CHistogramPane(Shell& shell, LiveCamera& camera)
    : m_shell(shell), m_camera(camera), m_control(new CHistogramCtrl)
{
    const Profile& profile = shell.GetServices().profile;
    m_control->SetOptions(profile.Get(kLinear), profile.Get(kShowStatistics));

    auto* bar = new QToolBar;
    bar->setOrientation(Qt::Vertical);
    bar->setIconSize({16, 16});
    bar->layout()->setContentsMargins({});
    bar->layout()->setSpacing(0);
    const auto addButton = [&](const char* icon, const char* text, void (CHistogramPane::*run)()) {
        QAction* action = bar->addAction(ProgramIcon(icon), glossan_string(text), this,
                                         [=, this] { Guarded([&] { (this->*run)(); }); });
        action->setObjectName(QLatin1String(text));
        return action;
    };
    m_pause = addButton("media-playback-pause", "ids_pause", &CHistogramPane::UpdateTap);
    m_pause->setCheckable(true);
    bar->addSeparator();
    addButton("configure", "ids_options", &CHistogramPane::EditOptions);
    bar->addSeparator();
    m_control->AddResetButton(*bar);
    m_control->AddZoomButtons(*bar);
    bar->addSeparator();
    QAction* exportText = addButton("document-export", "ids_export", &CHistogramPane::Export);
    connect(m_control, &CZoomPlot::Changed, this, [=, this] {
        m_pause->setEnabled(m_control->HasData() || m_pause->isChecked()); // paused, no data would ever come
        exportText->setEnabled(m_control->HasData());
    });
    m_control->SetFormat(0, false, false);

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 1, 1, 1);
    layout->setSpacing(1);
    layout->addWidget(bar);
    layout->addWidget(m_control, 1);

    connect(&camera, &LiveCamera::Opened, this, &CHistogramPane::OnCameraOpened);
    connect(&camera, &LiveCamera::Closed, this, &CHistogramPane::OnCameraClosed);
    connect(&camera, &LiveCamera::OptionChanged, this, [this](CameraOptionCode option) {
        if (option == CameraOptionCode::Gray) UpdateTap();
    });
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CHistogramPane::Follow);
    Follow(shell.GetFrontView().Get());
}

CHistogramPane::~CHistogramPane() = default;

// On a small screen, half of the window is left to the picture; the last buttons then fold away.
QSize CHistogramPane::sizeHint() const
{
    const QSize hint = QWidget::sizeHint();
    return {hint.width(), std::min(hint.height(), screen()->availableSize().height() * 2 / 9)};
}

void CHistogramPane::Follow(CScopeView* view)
{
    disconnect(m_viewChanges);
    m_view = view;
    if (view && view->Kind() != ViewKind::Live)
        m_viewChanges = connect(&view->Source(), &ImageSource::Changed, this, [this](SourceChange change) {
            if (change == SourceChange::Pixels || change == SourceChange::Size) UpdateHistogramForView();
        });
    UpdateHistogramForView();
}

void CHistogramPane::UpdateHistogramForView()
{
    if (!m_visible) return;
    if (m_view && m_view->Kind() == ViewKind::Live) return SetSource(m_camera.IsOpen());
    if (!m_view && m_attached) return; // a window without an image is in front of the camera's
    SetSource(false);
    if (m_view && m_view->HasImage())
        CountStill();
    else
        m_control->SetFormat(0, false, false);
}

void CHistogramPane::CountStill()
{
    m_countAgain = m_counting;
    if (std::exchange(m_counting, true)) return;
    m_shell.GetServices().jobs.Run(
        this,
        [image = m_view->Source().Copy()](Progress&) {
            SampleCounts histogram;
            CountSamples(image, histogram);
            return histogram;
        },
        [this, view = m_view](JobResult<SampleCounts> result) {
            m_counting = false;
            if (std::exchange(m_countAgain, false)) UpdateHistogramForView();
            if (view && view == m_view && !m_attached) UpdateHistogramPane(result.Take());
        });
}

void CHistogramPane::UpdateHistogramPane(const SampleCounts& histogram)
{
    m_control->SetFormat(histogram.bits, histogram.mono, false);
    m_control->PushHistogram(histogram.counts);
}

bool CHistogramPane::IsCameraGray() const
{
    return m_camera.Model().monochrome || m_camera.Get(CameraOptionCode::Gray) != 0;
}

void CHistogramPane::SetSource(bool camera)
{
    if (std::exchange(m_attached, camera) == camera) return;
    if (camera)
        m_control->SetFormat(std::max(int(m_camera.Get(CameraOptionCode::BitDepth)), 8), IsCameraGray(), true);
    else
        m_control->SetFormat(0, false, false);
    UpdateTap();
}

void CHistogramPane::UpdateTap()
{
    m_tap.reset();
    if (!m_attached || !m_visible || m_pause->isChecked() || !m_camera.IsOpen()) return;
    m_tap = std::make_unique<HistogramTap>(
        *m_camera.Taps(), IsCameraGray(),
        [control = m_control](const SampleCounts& histogram) { control->CameraHistogramCallback(histogram); });
}

void CHistogramPane::OnCameraOpened()
{
    if (m_shell.GetServices().Astronomy()) SetSource(true);
    UpdateHistogramForView();
}

// The microscope edition goes on showing the last histogram.
void CHistogramPane::OnCameraClosed()
{
    if (m_shell.GetServices().Astronomy()) SetSource(false);
    m_attached = false;
    UpdateTap();
}

void CHistogramPane::showEvent(QShowEvent*)
{
    m_visible = true;
    UpdateTap();
    UpdateHistogramForView();
}

void CHistogramPane::hideEvent(QHideEvent*)
{
    m_visible = false;
    m_tap.reset();
}

void CHistogramPane::EditOptions()
{
    CHistogramOptionDlg dialog(*m_control, this);
    if (dialog.exec() != QDialog::Accepted) return;
    Profile& profile = m_shell.GetServices().profile;
    profile.Set(kLinear, dialog.IsLinear());
    profile.Set(kShowStatistics, dialog.ShowsStatistics());
    m_control->SetOptions(dialog.IsLinear(), dialog.ShowsStatistics());
}

void CHistogramPane::Export()
{
    const QByteArray text = HistogramText(m_control->Current()); // as it is now: a camera goes on meanwhile
    const QString path = AskExportPath(m_shell, {glossan_string("ids_histogramfiles"), u"txt"_s});
    if (!path.isEmpty()) SaveChosenFile(m_shell.Window(), path, text);
}
