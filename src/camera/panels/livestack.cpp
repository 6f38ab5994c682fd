#include "platform/sebrinox/livestack.h"

#include "camera/camerapanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"
#include "platform/trelm/frameinout.h"
#include "view/scopeview.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QRadioButton>
#include <QTimer>
#include <atomic>

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kNumber{"LiveStack", "Number", 10, 1, 99};
constexpr BoolSetting kAverage{"LiveStack", "Mode"};
constexpr BoolSetting kDeepSky{"LiveStack", "Type"};
constexpr BoolSetting kAlign{"LiveStack", "Align", true};

// By LiveStackStatus.
constexpr const char* kStatusKeys[] = {"ids_livestacknormal", "ids_livestackvalfail", "ids_livestacknostars",
                                       "ids_livestacknomatches"};

// A stack that runs, between the camera's frames and the screen.
struct RunningStack {
    std::atomic<uint32_t> inputFrames = 0, outputFrames = 0;
    std::atomic<const char*> statusKey = nullptr;
    FrameOutput output;
    LiveStackHandle stack{nullptr, sebrinox_livestack_delete};
    std::shared_ptr<void> hook; // goes first
};

class CCameraLiveStackDlg : public CCameraBaseDlg {
public:
    CCameraLiveStackDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override { UpdateControlStates(); }
    void DetachCamera() override { Stop(); }

private:
    Profile& Settings() const { return GetShell().GetServices().profile; }
    QGroupBox* MakeChoice(const QString& title, const BoolSetting& setting, const QString& off, const QString& on);
    void Start();
    void Stop();
    LiveStackCallback ResultCallback(RunningStack& running);
    void ApplyNumber();
    void UpdateControlStates();
    void ShowProgress();

    QCheckBox* m_enable = new QCheckBox(u"Enable"_s);
    CNumEdit* m_edit = new CNumEdit(kNumber.min, kNumber.max, CNumEdit::Policy::Refuse);
    QGroupBox* m_mode = MakeChoice(u"Mode"_s, kAverage, u"Additive"_s, u"Average"_s);
    QGroupBox* m_type = MakeChoice(u"Type"_s, kDeepSky, u"Planet"_s, u"DeepSky"_s);
    QLabel *m_input = new QLabel, *m_output = new QLabel, *m_status = new QLabel;
    QTimer m_timer;
    std::unique_ptr<RunningStack> m_running;
};

CCameraLiveStackDlg::CCameraLiveStackDlg(Shell& shell, LiveCamera& camera) : CCameraBaseDlg(shell, camera)
{
    auto* align = new QCheckBox(u"Align Frames"_s);
    align->setChecked(Settings().Get(kAlign));
    m_edit->SetValue(Settings().Get(kNumber));
    m_edit->findChild<QLineEdit*>()->setMaxLength(2);
    m_status->setWordWrap(true);

    auto* first = new QHBoxLayout;
    first->addWidget(m_enable, 1);
    first->addWidget(new QLabel(u"Number:"_s));
    first->addWidget(m_edit);
    auto* form = new QFormLayout(this);
    form->addRow(first);
    for (QWidget* row : QWidgetList{align, m_mode, m_type})
        form->addRow(row);
    form->addRow(u"Input:"_s, m_input);
    form->addRow(u"Output:"_s, m_output);
    form->addRow(u"Status:"_s, m_status);

    connect(m_enable, &QCheckBox::clicked, this, [this](bool on) {
        Guarded([&] { on ? Start() : Stop(); });
        UpdateControlStates();
    });
    connect(align, &QCheckBox::clicked, this, [this](bool on) {
        Settings().Set(kAlign, on);
        if (m_running) sebrinox_livestack_setalign(*m_running->stack, on);
    });
    connect(m_edit, &CNumEdit::Stepped, this, &CCameraLiveStackDlg::ApplyNumber);
    connect(m_edit, &CNumEdit::editingFinished, this, &CCameraLiveStackDlg::ApplyNumber);
    m_timer.callOnTimeout(this, &CCameraLiveStackDlg::ShowProgress);
    glossan_dialog(this, "IDD_CAMERALIVESTACK");
}

QGroupBox* CCameraLiveStackDlg::MakeChoice(const QString& title, const BoolSetting& setting, const QString& off,
                                           const QString& on)
{
    auto* box = new QGroupBox(title);
    auto* row = new QHBoxLayout(box);
    for (const bool value : {false, true}) {
        auto* button = new QRadioButton(value ? on : off);
        button->setChecked(Settings().Get(setting) == value);
        connect(button, &QRadioButton::clicked, this, [this, &setting, value] { Settings().Set(setting, value); });
        row->addWidget(button, 1);
    }
    return box;
}

void CCameraLiveStackDlg::Start()
{
    ApplyNumber();
    if (!Camera().IsOpen()) return;
    auto running = std::make_unique<RunningStack>();
    running->stack = sebrinox_livestack_new(Settings().Get(kAverage) ? LiveStackMode::Average : LiveStackMode::Additive,
                                            Settings().Get(kDeepSky) ? LiveStackType::DeepSky : LiveStackType::Planet,
                                            ResultCallback(*running));
    sebrinox_livestack_setalign(*running->stack, Settings().Get(kAlign));
    sebrinox_livestack_setnum(*running->stack, Settings().Get(kNumber));
    sebrinox_livestack_start(*running->stack);
    const auto onFrame = [&running = *running](const CameraFrame& frame) {
        ++running.inputFrames;
        const auto& [plain, levels] = frame.unlevelled;
        sebrinox_livestack_setlevels(*running.stack, levels);
        sebrinox_livestack_add(*running.stack, plain ? plain : frame.image);
    };
    running->hook = trelm_frame_inout(*Camera().Taps(), onFrame, running->output);
    m_running = std::move(running);
    m_timer.start(1000);
    Camera().BroadcastCameraState(true, LiveStacking);
}

// It runs on the stack's thread.
LiveStackCallback CCameraLiveStackDlg::ResultCallback(RunningStack& running)
{
    return [&running, &jobs = GetShell().GetServices().jobs,
            self = QPointer(this)](LiveStackStatus status, const PackedDib& stacked, int exposures) {
        if (stacked) running.output.Put(stacked, exposures);
        if (status == LiveStackStatus::Normal) ++running.outputFrames;
        const char* key = kStatusKeys[size_t(status)];
        if (running.statusKey.exchange(key) == key) return;
        jobs.Post([self] {
            if (self) self->ShowProgress();
        });
    };
}

void CCameraLiveStackDlg::Stop()
{
    if (!m_running) return;
    m_running->hook.reset();
    sebrinox_livestack_stop(*m_running->stack);
    m_running.reset();
    m_timer.stop();
    UpdateControlStates();
    Camera().BroadcastCameraState(false, LiveStacking);
}

void CCameraLiveStackDlg::ApplyNumber()
{
    if (m_edit->IsValid() != CNumEdit::Validity::Valid) {
        m_edit->SetValue(Settings().Get(kNumber)); // first, because the message takes the focus, which commits again
        m_edit->setFocus();
        return ReportFailure(Failure("ids_intminmax", {QString::number(kNumber.min), QString::number(kNumber.max)}));
    }
    Settings().Set(kNumber, m_edit->GetInt());
    if (m_running) sebrinox_livestack_setnum(*m_running->stack, m_edit->GetInt());
}

void CCameraLiveStackDlg::UpdateControlStates()
{
    m_enable->setChecked(m_running != nullptr);
    m_mode->setEnabled(!m_running);
    m_type->setEnabled(!m_running);
    ShowProgress();
}

void CCameraLiveStackDlg::ShowProgress()
{
    const char* key = m_running ? m_running->statusKey.load() : nullptr;
    m_status->setText(key ? glossan_string(key) : QString());
    m_input->setText(m_running ? QString::number(m_running->inputFrames.load()) : QString());
    m_output->setText(m_running ? QString::number(m_running->outputFrames.load()) : QString());
}

} // namespace

void RegisterLiveStackPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::LiveStack, MakePanel<CCameraLiveStackDlg>});
}

void RegisterLiveStackLoss(CommandTable& table, const LiveCamera& camera)
{
    table.Add(LayerRow{
        {WindowKind::Live}, [&camera](Shell&, CScopeView& view) {
            view.AddLayer<WorkLayer>(
                [&camera] { return camera.State() & LiveStacking ? glossan_string("ids_endslivestack") : QString(); },
                WorkLayer::Keeps::Nothing);
        }});
}
