/*
 * Extends the preview panel with a choice between video and trigger mode and shows the exposure
 * panel or the trigger controls to match. The mode itself lives in the TriggerRun, not in the
 * buttons: a click changes it through the controls, and UpdateEnabled then brings buttons,
 * visibility and enabled states in line with it. Changes from the camera are passed on to the
 * embedded panels. The registration functions at the end put the panel into the table of panels
 * and add a layer to live views.
 */
#include "camera/equalcolumns.h"
#include "camera/panels/camerapreviewdlg.h"
#include "camera/trigger/register.h"
#include "camera/trigger/triggercontrols.h"
#include "camera/trigger/triggerstatus.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* kName = "IDD_CAMERATRIGGER";

// The preview panel of a camera that can be triggered. Below the choice of the mode it has the exposure panel for
// video, or the controls of the trigger.
class CCameraTriggerDlg : public CCameraPreviewDlg {
public:
    CCameraTriggerDlg(Shell& shell, LiveCamera& camera, const CommandTable& commands, TriggerRun& run,
                      CCameraBaseDlg* exposure);
    void Arrange(const CameraLayout& layout) override;
    void UpdateFromCamera() override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnRangesChanged() override;
    void EnableControls(bool reset) override;
    void OnPreferencesChanged() override;

private:
    void UpdateEnabled() override;
    void OnRecord() override;
    QRadioButton* AddMode(QLayout& row, const QString& text, const std::function<void(CTriggerControls&)>& choose);
    void ReadCamera();

    TriggerRun& m_run;
    TriggerStatus m_status;
    // Both exist for the whole life of the panel; the mode decides which one is visible.
    CCameraBaseDlg* m_exposure;
    CTriggerControls* m_controls;
    QRadioButton *m_video, *m_trigger;
};

CCameraTriggerDlg::CCameraTriggerDlg(Shell& shell, LiveCamera& camera, const CommandTable& commands, TriggerRun& run,
                                     CCameraBaseDlg* exposure)
    : CCameraPreviewDlg(shell, camera, commands), m_run(run), m_status(shell, camera, commands, run),
      m_exposure(exposure), m_controls(new CTriggerControls(shell, camera, run))
{
    auto* column = new QVBoxLayout;
    m_form->addRow(column);
    auto* modes = new EqualColumns;
    column->addLayout(modes);
    m_video = AddMode(*modes, u"Video Mode"_s, &CTriggerControls::OnVideoMode);
    m_trigger = AddMode(*modes, u"Trigger Mode"_s, &CTriggerControls::OnTriggerMode);
    m_exposure->layout()->setContentsMargins({});
    // The layout makes this panel the parent of the exposure panel, which from then on is
    // destroyed along with it.
    column->addWidget(m_exposure);
    column->addWidget(m_controls);
    connect(&run, &TriggerRun::Changed, this, &CCameraTriggerDlg::UpdateEnabled);
    // The signal reports later changes only, so the first state has to be set by hand.
    UpdateEnabled();
}

QRadioButton* CCameraTriggerDlg::AddMode(QLayout& row, const QString& text,
                                         const std::function<void(CTriggerControls&)>& choose)
{
    auto* button = new QRadioButton(glossan_dlgtext(kName, text));
    row.addWidget(button);
    // Listens to clicked and not to toggled, since UpdateEnabled checks the buttons itself and
    // would otherwise set the mode again.
    connect(button, &QRadioButton::clicked, this, [this, choose] {
        Guarded([&] { choose(*m_controls); });
        // Runs even if the change failed, so the mark jumps back to the mode that is really in
        // force.
        UpdateEnabled();
    });
    return button;
}

void CCameraTriggerDlg::Arrange(const CameraLayout& layout)
{
    // Just the cameras of this type have a row for stills; the label of the resolutions is then
    // "Live:" to tell the two apart.
    const bool hasStills = layout.type == CameraDeviceType::TriggerStills;
    m_form->setRowVisible(m_stills, hasStills);
    static_cast<QLabel*>(m_form->labelForField(m_resolutions))
        ->setText(glossan_dlgtext(kName, hasStills ? u"Live:"_s : u"Resolution:"_s));
    m_exposure->Arrange(layout);
    m_controls->ShowGain(layout.type != CameraDeviceType::TriggerNoGain);
}

void CCameraTriggerDlg::UpdateFromCamera()
{
    CCameraPreviewDlg::UpdateFromCamera();
    ReadCamera();
}

// Reads the embedded panels again too, since the base class knows nothing of them.
void CCameraTriggerDlg::EnableControls(bool reset)
{
    CCameraPreviewDlg::EnableControls(reset);
    ReadCamera();
}

void CCameraTriggerDlg::ReadCamera()
{
    if (!m_run.IsAvailable()) return; // a video takes the camera's place
    m_exposure->UpdateFromCamera();
    m_controls->UpdateFromCamera();
}

void CCameraTriggerDlg::OnOptionChanged(CameraOptionCode option)
{
    CCameraPreviewDlg::OnOptionChanged(option);
    m_exposure->OnOptionChanged(option);
}

void CCameraTriggerDlg::OnRangesChanged()
{
    m_exposure->OnRangesChanged();
}

void CCameraTriggerDlg::OnPreferencesChanged()
{
    CCameraPreviewDlg::OnPreferencesChanged();
    m_exposure->OnPreferencesChanged();
}

// The base class goes first, because the lines after it only take away from what it has enabled.
void CCameraTriggerDlg::UpdateEnabled()
{
    CCameraPreviewDlg::UpdateEnabled();
    const uint32_t state = Camera().State();
    const bool isVideo = m_run.Mode() == LiveTriggerMode::Video;
    // Any state bit at all blocks the stills.
    if (state) m_stills->setEnabled(false);
    // In trigger mode a new recording needs a run that software may start and that is idle. During
    // a recording the button stays as the base class left it, so that the recording can be ended.
    if (!m_savesAtOnce && !isVideo && !(state & Recording) && !(m_run.AllowsSoftwareRuns() && m_run.IsIdle()))
        m_record->setEnabled(false);
    (isVideo ? m_video : m_trigger)->setChecked(true);
    // TriggerRunning is the one state bit that doesn't lock the choice. With TriggerRunning alone
    // the masked state is 0 and the buttons work; with Recording added, that bit remains and they
    // are disabled.
    for (QRadioButton* mode : {m_video, m_trigger})
        mode->setEnabled(m_run.IsAvailable() && !(state & ~TriggerRunning));
    m_exposure->setEnabled(m_run.IsAvailable());
    m_exposure->setVisible(isVideo);
    m_controls->setVisible(!isVideo);
    m_controls->UpdateTriggerControls();
}

// One button covers three cases: it stops a recording made by a trigger run, leaves direct saving,
// video mode and a recording under way to the base class, or starts a new run that records.
void CCameraTriggerDlg::OnRecord()
{
    if (m_run.State() == TriggerRunState::Record && !m_savesAtOnce) return m_run.Stop();
    if (m_savesAtOnce || m_run.Mode() == LiveTriggerMode::Video || (Camera().State() & Recording))
        return CCameraPreviewDlg::OnRecord();
    // The fields are checked before anything starts, so a wrong entry leaves no recording without
    // a run behind.
    const std::optional<TriggerValues> values = m_controls->CheckedValues();
    if (!values) return;
    CCameraPreviewDlg::OnRecord();
    // Comes after the base class, so if that throws, no run is started.
    m_run.Start(TriggerRunState::Record, *values);
}

} // namespace

void RegisterTriggerPanel(CameraPanelTable& table, TriggerRun& run)
{
    CameraLayout usual;
    usual.type = CameraDeviceType::Trigger;
    // Looks up the exposure panel of a plain trigger camera to embed it. The result is used
    // without a check, so that panel must already be in the table when this function is called.
    const PanelRow& exposure = *table.Find(CameraPaneGroupId::Exposure, usual);
    // Keeps references to the run and to the row in the table, so both must stay in place for as
    // long as panels can be created.
    const auto create = [&run, &exposure](Shell& shell, LiveCamera& camera, const CommandTable& commands) {
        return new CCameraTriggerDlg(shell, camera, commands, run, exposure.create(shell, camera, commands));
    };
    table.Add({.group = CameraPaneGroupId::Capture,
               .create = create,
               .fits = [](const CameraLayout& layout) { return HasTrigger(layout.type); },
               .area = exposure.area,
               .needs = PanelNeeds::CameraOrVideo});
}

// Gives live views a layer that asks the run anew each time: it has a text while pictures are
// being captured and an empty one otherwise.
void RegisterTriggerLoss(CommandTable& table, const TriggerRun& run)
{
    table.Add(LayerRow{{WindowKind::Live}, [&run](Shell&, CScopeView& view) {
                           view.AddLayer<WorkLayer>(
                               [&run] { return run.IsCapturing() ? glossan_string("ids_endstriggered") : QString(); });
                       }});
}
