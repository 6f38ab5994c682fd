/*
 * Drives the aperture, focus and autofocus mode of a lens and keeps the panel in step with what
 * the lens reports. Input goes from a LensRing or a mode button to ILens at once. Reports come
 * back through Poll, which stores them in m_current, then lets ShowStatus fill the fields and
 * ApplyModeUi enable them. After input a ring holds back reported positions for a while, so that
 * its slider doesn't jump to where the lens still is. UpdateFromCamera must fetch the lens before
 * a command is given, and m_initialised stays false until a poll has brought a complete status.
 */
#include "platform/sarnix/lens.h"
#include "camera/camerapanel.h"
#include "camera/panels/focuscontrols.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

constexpr TextSetting kNear{"CameraAf", "Near"};
constexpr TextSetting kFar{"CameraAf", "Far"};
constexpr BoolSetting kWorkingDistance{"CameraAf", "WD"};
constexpr int kAfStep = 5; // of the focus buttons
constexpr char kLensName[] = "IDD_CAMERAAF";

// The focus or the aperture: a slider between two step buttons, under the texts of its ends and of its position.
class LensRing : public QWidget {
public:
    struct Behaviour {
        int step;
        int repeatDelayMs;
        int settleMs;     // for so long after the user's input, the lens isn't there yet
        bool sendsBeyond; // a step past the end is sent, and the lens stops it
        int tickInterval = 0;
    };
    using Text = std::function<QString(int)>;

    LensRing(const QString& name, const Behaviour& behaviour, Text text, std::function<void(int)> put);
    void Show(int minimum, int maximum, int position, bool lensDrives);
    // Ends the wait early, so that the next Show takes the reported position even just after user
    // input.
    void Sync() { m_settling.stop(); }

private:
    void Step(int steps);
    void OnMoved(int position);

    const Behaviour m_behaviour;
    const Text m_text;
    const std::function<void(int)> m_put;
    QSlider* m_slider = new QSlider(Qt::Horizontal);
    QLabel *m_lowest = new QLabel, *m_now = new QLabel, *m_highest = new QLabel;
    // Nothing is connected to its timeout: it serves only as a flag, through isActive.
    QTimer m_settling;
};

LensRing::LensRing(const QString& name, const Behaviour& behaviour, Text text, std::function<void(int)> put)
    : m_behaviour(behaviour), m_text(std::move(text)), m_put(std::move(put))
{
    m_slider->setObjectName(name);
    m_slider->setSingleStep(behaviour.step);
    m_slider->setPageStep(3 * behaviour.step);
    m_slider->setTickInterval(behaviour.tickInterval);
    if (behaviour.tickInterval) m_slider->setTickPosition(QSlider::TicksBelow);
    m_settling.setSingleShot(true);
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(0);
    grid->addWidget(m_lowest, 0, 1, Qt::AlignLeft);
    grid->addWidget(m_now, 0, 2);
    grid->addWidget(m_highest, 0, 3, Qt::AlignRight);
    grid->addWidget(new CRepeatButton(
                        CRepeatButton::Minus, name, [this] { Step(-1); }, behaviour.repeatDelayMs),
                    1, 0);
    grid->addWidget(m_slider, 1, 1, 1, 3);
    grid->addWidget(new CRepeatButton(
                        CRepeatButton::Plus, name, [this] { Step(1); }, behaviour.repeatDelayMs),
                    1, 4);
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(3, 1);
    connect(m_slider, &QSlider::valueChanged, this, [this](int position) { Guarded([&] { OnMoved(position); }); });
    // The timer may have run out while the slider was held still; without a new start the next
    // poll could pull it back.
    connect(m_slider, &QSlider::sliderReleased, this, [this] { m_settling.start(m_behaviour.settleMs); });
}

void LensRing::Show(int minimum, int maximum, int position, bool lensDrives)
{
    // Without the blocker, a reported position would be sent to the lens as if the user had chosen
    // it.
    const QSignalBlocker blocker(m_slider);
    m_slider->setRange(minimum, maximum);
    // When the lens drives itself, the slider follows even while held; otherwise the user's input
    // wins until it is let go and settled.
    if (lensDrives || !(m_slider->isSliderDown() || m_settling.isActive())) m_slider->setValue(position);
    m_lowest->setText(m_text(minimum));
    m_highest->setText(m_text(maximum));
    m_now->setText(m_text(m_slider->value()));
}

// Inside the range the slider moves, and its valueChanged does the sending. Beyond it the slider
// stays, so the position is sent directly or dropped: with a step of 5 and a maximum of 1000,
// going up from 998 sends 1003 if sendsBeyond is set, else nothing.
void LensRing::Step(int steps)
{
    const int position = m_slider->value() + steps * m_behaviour.step;
    if (position >= m_slider->minimum() && position <= m_slider->maximum())
        m_slider->setValue(position);
    else if (m_behaviour.sendsBeyond)
        OnMoved(position);
}

void LensRing::OnMoved(int position)
{
    m_now->setText(m_text(m_slider->value()));
    // Started before the lens is called, so the wait holds even if m_put throws.
    m_settling.start(m_behaviour.settleMs);
    m_put(position);
}

// The panel of a lens that reports itself. It asks the lens twice a second.
class CCameraEflDlg : public CCameraBaseDlg {
public:
    CCameraEflDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void DetachCamera() override;
    // The argument is ignored: what may be used depends on the lens's mode, which Poll asks for.
    void EnableControls(bool) override { Poll(); }

private:
    void AddLensRows(QVBoxLayout& rows);
    void AddModeRows(QVBoxLayout& rows);
    Profile& Settings() const { return GetShell().GetServices().profile; }
    bool IsSdk() const { return KindOf(Camera().Model().type) == CameraKind::Sdk; }
    void Poll();
    void ShowStatus(bool lensDrives);
    void ApplyModeUi(LensAfMode mode);
    void SetLensAfMode(LensAfMode mode);
    void OnOnce();

    // The rings and SetLensAfMode use it unchecked, so the controls have to be disabled while it
    // is null.
    ILens* m_lens = nullptr;
    // Replaced as a whole by Poll. During a calibration it keeps the former status, so it counts
    // only while m_initialised is true.
    LensStatus m_current;
    bool m_initialised = false; // the lens has answered since it was last calibrated
    QTimer m_poll;

    QLineEdit *m_name = new QLineEdit, *m_focalLength = new QLineEdit, *m_switch = new QLineEdit;
    QPushButton *m_calibrate = nullptr, *m_once = nullptr;
    LensRing *m_aperture = nullptr, *m_focus = nullptr;
    QButtonGroup m_modes;
    QRadioButton *m_manual = new QRadioButton(u"Manual"_s), *m_auto = new QRadioButton(u"Auto"_s);
    QCheckBox* m_limited = new QCheckBox(u"WD(cm)"_s);
    CNumEdit *m_near = new CNumEdit(0, 99'999), *m_far = new CNumEdit(0, 99'999);
};

QHBoxLayout* AddRow(QVBoxLayout& rows, std::initializer_list<QWidget*> widgets)
{
    auto* row = new QHBoxLayout;
    rows.addLayout(row);
    for (QWidget* widget : widgets) {
        const bool isLabel = qobject_cast<QLabel*>(widget);
        if (!isLabel) widget->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // however narrow the pane
        row->addWidget(widget, !isLabel);
    }
    return row;
}

CCameraEflDlg::CCameraEflDlg(Shell& shell, LiveCamera& camera) : CCameraBaseDlg(shell, camera)
{
    auto* rows = new QVBoxLayout(this);
    AddLensRows(*rows);
    AddModeRows(*rows);
    m_poll.callOnTimeout(this, &CCameraEflDlg::Poll);
    connect(&camera, &LiveCamera::ReadoutChanged, this, [this] {
        // Skipped before the lens has answered, as Manual would then replace a calibration that is
        // under way.
        if (IsSdk() && m_initialised) Guarded([this] { SetLensAfMode(LensAfMode::Manual); });
    });
    glossan_dialog(this, kLensName);
}

void CCameraEflDlg::AddLensRows(QVBoxLayout& rows)
{
    auto* efl = new QLabel(u"EFL:"_s);
    efl->setToolTip(glossan_string("ids_efl"));
    m_focalLength->setToolTip(efl->toolTip());
    for (QLineEdit* edit : {m_name, m_focalLength, m_switch})
        edit->setReadOnly(true);
    AddRow(rows, {new QLabel(u"Lens:"_s), m_name});
    AddRow(rows, {efl, m_focalLength, new QLabel(u"MF/AF:"_s), m_switch})->setStretch(1, 2);
    m_calibrate = AddButton(rows, "calibrate", u"Calibrate"_s, [this] { SetLensAfMode(LensAfMode::Calibrate); });

    // This ring counts in indexes into the list of f-numbers, one per step; value() gives an empty
    // text for an index outside the list.
    m_aperture = new LensRing(
        u"FNumber"_s, {1, 1000, 500, false}, [this](int index) { return m_current.fNumbers.value(index); },
        [this](int index) { m_lens->put_LensFNumber(index); });
    m_focus = new LensRing(
        u"LensFocus"_s, {kAfStep, 250, 2000, true, 200}, [](int position) { return QString::number(position); },
        [this](int position) { m_lens->put_LensFocus(position); });
    for (QWidget* widget :
         std::initializer_list<QWidget*>{new QLabel(u"F-number:"_s), m_aperture, new QLabel(u"Focus:"_s), m_focus})
        rows.addWidget(widget);
}

void CCameraEflDlg::AddModeRows(QVBoxLayout& rows)
{
    // The ids are the modes themselves, so idClicked can be cast back to LensAfMode.
    m_modes.addButton(m_manual, int(LensAfMode::Manual));
    m_modes.addButton(m_auto, int(LensAfMode::Auto));
    m_modes.setExclusive(false); // at times neither is checked
    connect(&m_modes, &QButtonGroup::idClicked, this,
            [this](int mode) { Guarded([&] { SetLensAfMode(LensAfMode(mode)); }); });
    QHBoxLayout* modes = AddRow(rows, {m_manual, m_auto});
    m_manual->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    m_once = AddButton(*modes, "once", u"Once"_s, [this] { OnOnce(); });
    m_once->setSizePolicy(m_auto->sizePolicy());
    modes->setStretchFactor(m_once, 1);

    m_limited->setToolTip(glossan_string("ids_workd"));
    m_limited->setChecked(Settings().Get(kWorkingDistance));
    rows.addWidget(m_limited);
    AddRow(rows, {new QLabel(u"Near:"_s), m_near, new QLabel(u"Far:"_s), m_far});
    for (const auto& [edit, setting] : {std::pair(m_near, kNear), std::pair(m_far, kFar)}) {
        edit->setObjectName(QLatin1String(setting.name));
        edit->ShowSpinButtons(false);
        edit->SetValue(Settings().Get(setting).toInt());
    }
}

void CCameraEflDlg::UpdateFromCamera()
{
    m_lens = Camera().Query<ILens>();
    // Cleared before ApplyModeUi, which thereby disables the controls until the first answer.
    m_initialised = false;
    for (QLineEdit* edit : {m_name, m_focalLength, m_switch})
        edit->clear();
    m_aperture->Sync();
    m_focus->Sync();
    ApplyModeUi(LensAfMode::Calibrate);
    // The exception: a lens that hasn't answered yet can still be calibrated.
    m_calibrate->setEnabled(m_lens);
    if (!m_lens) return;
    m_poll.start(500);
    // An SDK camera starts with a calibration, and the polls return early until it is over; the
    // others are asked at once.
    IsSdk() ? m_lens->put_LensAfMode(LensAfMode::Calibrate, {}) : Poll();
}

void CCameraEflDlg::DetachCamera()
{
    m_poll.stop();
    if (!std::exchange(m_lens, nullptr)) return;
    m_initialised = false;
    ApplyModeUi(LensAfMode::Calibrate);
    Settings().Set(kNear, QString::number(m_near->GetInt()));
    Settings().Set(kFar, QString::number(m_far->GetInt()));
    Settings().Set(kWorkingDistance, m_limited->isChecked());
}

// Leaves the panel as it is while the lens calibrates, lists no f-numbers or fails to answer.
// m_initialised and m_current must both be set before ApplyModeUi, which reads them.
void CCameraEflDlg::Poll()
{
    if (!m_lens) return;
    LensAfMode mode{};
    try {
        mode = m_lens->get_LensAfMode();
        if (mode == LensAfMode::Calibrate) return;
        LensStatus status = m_lens->get_LensStatus();
        if (status.fNumbers.isEmpty()) return;
        m_current = std::move(status);
    } catch (const Failure&) {
        return; // a lens that is being changed doesn't answer
    }
    m_initialised = true;
    ShowStatus(mode != LensAfMode::Manual);
    ApplyModeUi(mode);
}

void CCameraEflDlg::ShowStatus(bool lensDrives)
{
    const auto show = [](QLineEdit* edit, const QString& text) {
        if (edit->text() == text) return; // what the user has selected stays
        edit->setText(text);
        edit->home(false);
    };
    show(m_name, m_current.name);
    show(m_focalLength, u"%1mm"_s.arg(m_current.focalLength));
    show(m_switch, m_current.manualFocus ? u"MF"_s : u"AF"_s);
    // Five f-numbers give the range 0 to 4. Poll has turned away an empty list, which would end at
    // -1.
    m_aperture->Show(0, int(m_current.fNumbers.size()) - 1, m_current.fNumber, lensDrives);
    m_focus->Show(m_current.focusMin, m_current.focusMax, m_current.focus, lensDrives);
}

// Nothing can be set while the lens calibrates, or is switched to manual focus.
void CCameraEflDlg::ApplyModeUi(LensAfMode mode)
{
    const bool isFree = m_initialised && !m_current.manualFocus;
    const bool isManual = mode == LensAfMode::Manual, isOnce = mode == LensAfMode::Once;
    // The group isn't exclusive, so neither button unchecks the other; both are set here.
    m_manual->setChecked(isManual);
    m_auto->setChecked(mode == LensAfMode::Auto);
    m_manual->setEnabled(isFree && !isOnce);
    m_auto->setEnabled(isFree && !isOnce);
    // Off in Auto. In Once it stays on while the two mode buttons are off, so that the search can
    // be stopped.
    m_once->setEnabled(isFree && (isManual || isOnce));
    m_once->setText(isOnce ? GroupTitle("ids_stop") : glossan_dlgtext(kLensName, u"Once"_s));
    m_aperture->setEnabled(isFree && isManual);
    m_focus->setEnabled(isFree && isManual);
    for (QWidget* widget : std::initializer_list<QWidget*>{m_calibrate, m_limited, m_near, m_far})
        widget->setEnabled(isFree);
}

void CCameraEflDlg::SetLensAfMode(LensAfMode mode)
{
    // The limits travel with the mode; editing them sends nothing, so a new distance waits for the
    // next change of mode. If this call throws, the panel stays as it was.
    m_lens->put_LensAfMode(mode, {m_limited->isChecked(), m_near->GetInt(), m_far->GetInt()});
    if (mode == LensAfMode::Calibrate) m_initialised = false;
    ApplyModeUi(mode);
}

// While the search runs, the button stops it.
void CCameraEflDlg::OnOnce()
{
    // Asks the lens rather than going by the button's text, which is as old as the last poll when
    // a search has ended by itself.
    SetLensAfMode(m_lens->get_LensAfMode() == LensAfMode::Once ? LensAfMode::Manual : LensAfMode::Once);
}

} // namespace

void RegisterLensPanel(CameraPanelTable& table)
{
    // An SDK camera with autofocus gets the panel even without the lens capability;
    // UpdateFromCamera copes when no lens is found.
    const auto fits = [](const CameraLayout& layout) {
        return layout.Has(Capability::Lens) || (layout.IsSdk() && layout.Has(Capability::AutoFocus));
    };
    table.Add({CameraPaneGroupId::Focus, MakePanel<CCameraEflDlg>, fits, PanelArea{CameraArea::Focus}});
}
