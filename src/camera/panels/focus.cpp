/*
 * Moves focus and zoom motors from sliders, step buttons and typed values. In the autofocus panels
 * a move goes to the camera with Put, and the panel then shows what the camera reports.
 * CAutoFocusPanel holds the modes and the focus column; its two subclasses add a distance scale or
 * a zoom and override ShowPositions and UpdateEnabled, which the base calls. A subclass must call
 * MakeModeButtons while it is built, as the enabling code uses the button made there. The bare
 * motor panel stands apart, with no modes and just a slider.
 */
#include "base/text.h"
#include "camera/camerapanel.h"
#include "camera/panels/focuscontrols.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QGridLayout>
#include <QLabel>
#include <QRadioButton>

// The panels of motorised lenses. They follow the camera's events while it focuses by itself.

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

constexpr char kFocusName[] = "IDD_CAMERAAF";

// The values go to the camera's FocusMode as they stand, so their order must not change.
enum FocusModeCode { kManual, kAuto, kOnce, kCalibrate };

// A motor's slider between its step buttons, over the readout of its position.
struct MotorColumn {
    // Plain pointers, so a copy of a column still drives the same widgets. The grid that they are
    // added to gives them their parent.
    CMotorSlider* slider;
    CRepeatButton *up, *down;
    CAfButton* readout;

    void SetEnabled(bool enabled) const
    {
        for (QWidget* widget : std::initializer_list<QWidget*>{slider, up, down, readout})
            widget->setEnabled(enabled);
    }
    // Fills three rows from firstRow on: plus, slider, minus. The readout is left out, since the
    // panels place it differently.
    void AddTo(QGridLayout& grid, int firstRow, int column) const
    {
        for (QWidget* widget : std::initializer_list<QWidget*>{up, slider, down})
            grid.addWidget(widget, firstRow++, column, Qt::AlignHCenter);
    }
};

// The modes and the focus position, which lenses with and without a zoom have alike.
class CAutoFocusPanel : public CCameraBaseDlg {
public:
    CAutoFocusPanel(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnRangesChanged() override { ShowPositions(); }

protected:
    MotorColumn MakeColumn(CameraOptionCode option, std::function<void()> ask);
    QVBoxLayout* MakeModeButtons();
    OptionRange RangeOf(CameraOptionCode option) const { return Camera().Range(option).value_or(OptionRange()); }
    void ShowSlider(const MotorColumn& column, CameraOptionCode option);
    virtual void MoveTo(CameraOptionCode option, int position);
    bool PutMode(FocusModeCode mode); // false: the camera has locked it
    void ShowMode(bool isAuto);
    virtual void ShowPositions();
    virtual void UpdateEnabled();

    QRadioButton* m_auto = new QRadioButton(u"Auto"_s);
    QRadioButton* m_manual = new QRadioButton(u"Manual"_s);
    // Null until MakeModeButtons has run; UpdateEnabled uses it without a check.
    QPushButton* m_once = nullptr;
    MotorColumn m_focus;

private:
    void AskPosition();
};

CAutoFocusPanel::CAutoFocusPanel(Shell& shell, LiveCamera& camera)
    : CCameraBaseDlg(shell, camera), m_focus(MakeColumn(Focus, [this] { AskPosition(); }))
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); // else its sliders take all the room of a high pane
    // clicked comes from the user and not from setChecked, so ShowMode can set these buttons
    // without sending a mode to the camera.
    for (const auto& [button, mode] : {std::pair(m_auto, kAuto), std::pair(m_manual, kManual)})
        connect(button, &QRadioButton::clicked, this, [this, mode] { Guarded([&] { PutMode(mode); }); });
}

// The buttons step the slider by one, and the slider reports to MoveTo. As that is virtual and
// called later, zoom moves reach the override in CCameraAfdmDlg.
MotorColumn CAutoFocusPanel::MakeColumn(CameraOptionCode option, std::function<void()> ask)
{
    const QString name = QLatin1String(CameraOptionName(option));
    auto* slider = new CMotorSlider(name, [this, option](int position) { MoveTo(option, position); });
    return {slider, new CRepeatButton(CRepeatButton::Plus, name, [slider] { slider->Step(1); }),
            new CRepeatButton(CRepeatButton::Minus, name, [slider] { slider->Step(-1); }),
            new CAfButton(name + u"Readout"_s, u"0000"_s, std::move(ask))};
}

QVBoxLayout* CAutoFocusPanel::MakeModeButtons()
{
    auto* column = new QVBoxLayout;
    column->addWidget(m_auto);
    column->addWidget(m_manual);
    m_once = AddButton(*column, "once", u"Once"_s, [this] { PutMode(kOnce); });
    // Ignored makes the layout disregard the width that the text asks for, so a long translation
    // doesn't widen the column.
    m_once->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    column->addStretch();
    return column;
}

void CAutoFocusPanel::UpdateFromCamera()
{
    ShowPositions();
    // Once and calibrate count as manual here: the controls are free unless the mode is kAuto
    // itself.
    ShowMode(Camera().Get(FocusMode) == kAuto);
}

void CAutoFocusPanel::OnOptionChanged(CameraOptionCode option)
{
    // The zoom is listed for the subclass that shows it; elsewhere the refresh does no harm to the
    // display.
    if (option == Focus || option == ZoomFactor) ShowPositions();
    if (option == FocusMode) ShowMode(Camera().Get(FocusMode) == kAuto);
}

void CAutoFocusPanel::ShowSlider(const MotorColumn& column, CameraOptionCode option)
{
    column.slider->ShowPosition(int(RangeOf(option).min), int(RangeOf(option).max), int(Camera().Get(option)));
}

void CAutoFocusPanel::ShowPositions()
{
    ShowSlider(m_focus, Focus);
    m_focus.readout->setText(QString::number(Camera().Get(Focus)));
}

void CAutoFocusPanel::MoveTo(CameraOptionCode option, int position)
{
    // If the option is read-only nothing is sent, and the refresh below puts the slider back to
    // the camera's position.
    if (!RangeOf(option).readOnly) Camera().Put(option, position);
    ShowPositions();
}

// A click has already checked its radio button. If the mode is locked, ShowMode checks the one
// that matches the camera again; otherwise the enabled state follows when OnOptionChanged reports
// the mode.
bool CAutoFocusPanel::PutMode(FocusModeCode mode)
{
    const bool isLocked = RangeOf(FocusMode).readOnly;
    isLocked ? ShowMode(Camera().Get(FocusMode) == kAuto) : Camera().Put(FocusMode, mode);
    return !isLocked;
}

void CAutoFocusPanel::ShowMode(bool isAuto)
{
    (isAuto ? m_auto : m_manual)->setChecked(true);
    // Has to come after the button is checked, because UpdateEnabled takes the mode from m_auto
    // and not from the camera.
    UpdateEnabled();
}

void CAutoFocusPanel::UpdateEnabled()
{
    m_focus.SetEnabled(!m_auto->isChecked());
    // Focusing once makes sense only in manual mode, so the button goes with the position
    // controls.
    m_once->setEnabled(!m_auto->isChecked());
}

void CAutoFocusPanel::AskPosition()
{
    const CMotorSlider& slider = *m_focus.slider;
    // Asks nothing if the focus can't be moved, rather than let the user type a value that MoveTo
    // would drop.
    if (RangeOf(Focus).readOnly) return;
    if (const auto position =
            AskMotorValue(this, {"IDD_AF", u"Focus"_s, {}, 1, 0, slider.minimum(), slider.maximum(), slider.value()}))
        MoveTo(Focus, *position);
}

// A lens with a distance scale.
class CCameraAfDlg : public CAutoFocusPanel {
public:
    CCameraAfDlg(Shell& shell, LiveCamera& camera);

protected:
    void ShowPositions() override;
    void UpdateEnabled() override;

private:
    static QString Millimetres(int micrometres);
    static int Scaled(int value, const OptionRange& from, const OptionRange& to);
    // Derived from the focus position; the camera is asked only for the range of distances.
    int Distance() const { return Scaled(int(Camera().Get(Focus)), RangeOf(Focus), RangeOf(FocusDistance)); }
    void AskDistance();

    QLabel *m_far = new QLabel(u"mm"_s), *m_near = new QLabel(u"mm"_s);
    QLabel *m_highest = new QLabel(u"0"_s), *m_lowest = new QLabel(u"0"_s);
    CAfButton* m_distance = new CAfButton(u"distance"_s, u"-0.00mm"_s, [this] { AskDistance(); });
};

// Lays out four columns: modes, distances, slider, positions. The far distance and the highest
// position stand at the top, beside plus, so both scales read in the slider's direction.
CCameraAfDlg::CCameraAfDlg(Shell& shell, LiveCamera& camera) : CAutoFocusPanel(shell, camera)
{
    auto* grid = new QGridLayout(this);
    grid->setHorizontalSpacing(2);
    grid->addLayout(MakeModeButtons(), 0, 0, 3, 1);
    m_focus.AddTo(*grid, 0, 2);
    for (int row = 0; QWidget * widget : std::initializer_list<QWidget*>{m_far, m_distance, m_near})
        grid->addWidget(widget, row++, 1, Qt::AlignRight);
    for (int row = 0; QWidget * widget : std::initializer_list<QWidget*>{m_highest, m_focus.readout, m_lowest})
        grid->addWidget(widget, row++, 3, Qt::AlignLeft);
    // Only the modes take up spare width, which keeps both scales close to the slider.
    grid->setColumnStretch(0, 1);
    auto* bottom = new QHBoxLayout;
    grid->addLayout(bottom, 3, 0, 1, 4);
    AddButton(*bottom, "calibrate", u"Conjugate Calibration"_s, [this] { PutMode(kCalibrate); });
    glossan_dialog(this, kFocusName);
}

QString CCameraAfDlg::Millimetres(int micrometres)
{
    // Less than 5 micrometres would round to zero at two decimals, and a negative value could then
    // read -0.00. So -4 gives 0.00mm, while 1230 gives 1.23mm.
    return NumberToText(std::abs(micrometres) < 5 ? 0 : micrometres / 1000.0, 2) + u"mm"_s;
}

// Maps a value linearly from one range to the other. 250 in 0 to 1000 becomes 200 in 100 to 500:
// 100 + 250 * 400 / 1000. Values outside end at the nearer limit. The two tests also catch a range
// whose ends are equal, which would otherwise divide by zero.
int CCameraAfDlg::Scaled(int value, const OptionRange& from, const OptionRange& to)
{
    if (value <= from.min) return int(to.min);
    if (value >= from.max) return int(to.max);
    return int(to.min) + MulDiv(int(value - from.min), int(to.max - to.min), int(from.max - from.min));
}

void CCameraAfDlg::ShowPositions()
{
    // The base shows the slider and its readout; the ends of both scales are set each time,
    // because ranges can change while the camera runs.
    CAutoFocusPanel::ShowPositions();
    m_lowest->setNum(int(RangeOf(Focus).min));
    m_highest->setNum(int(RangeOf(Focus).max));
    m_near->setText(Millimetres(int(RangeOf(FocusDistance).min)));
    m_far->setText(Millimetres(int(RangeOf(FocusDistance).max)));
    m_distance->setText(Millimetres(Distance()));
}

void CCameraAfDlg::UpdateEnabled()
{
    CAutoFocusPanel::UpdateEnabled();
    // A distance is another way to move the focus, so it is locked together with the slider.
    m_distance->setEnabled(!m_auto->isChecked());
}

void CCameraAfDlg::AskDistance()
{
    if (RangeOf(Focus).readOnly) return;
    const OptionRange range = RangeOf(FocusDistance);
    // Rounded to 10 micrometres, the two decimals of the label: 1234 is offered as 1230. Rounding
    // can leave the range, as 1230 would with a minimum of 1234, hence the clamp.
    const int before = std::clamp(MulDiv(Distance(), 1, 10) * 10, int(range.min), int(range.max)); // as it is shown
    const auto distance =
        AskMotorValue(this, {"IDD_AF", u"Focus"_s, u"mm"_s, 1000, 2, int(range.min), int(range.max), before});
    // An unchanged distance must not move the motor; converting the rounded value back could give
    // another position than the present one.
    if (!distance || *distance == before) return;
    MoveTo(Focus, Scaled(*distance, range, RangeOf(Focus)));
    // MoveTo has just shown the distance worked out from the motor's position, which may differ a
    // little from the typed one. This puts the typed one back until the next refresh.
    m_distance->setText(Millimetres(*distance));
}

// A zoom lens.
class CCameraAfdmDlg : public CAutoFocusPanel {
public:
    CCameraAfdmDlg(Shell& shell, LiveCamera& camera);
    void DetachCamera() override;

protected:
    void MoveTo(CameraOptionCode option, int position) override;
    void ShowPositions() override;
    void UpdateEnabled() override;

private:
    void AskZoom();
    void Reset();
    void EndReset();

    // Built after the base class, whose MakeColumn it uses.
    MotorColumn m_zoom = MakeColumn(ZoomFactor, [this] { AskZoom(); });
    QPushButton* m_reset;
    QTimer m_resetting; // runs from Reset until the focus is back at its default
};

CCameraAfdmDlg::CCameraAfdmDlg(Shell& shell, LiveCamera& camera) : CAutoFocusPanel(shell, camera)
{
    auto* grid = new QGridLayout(this);
    // Each motor takes one column: title in row 0, plus, slider and minus in rows 1 to 3, readout
    // in row 4. The pairs hold copies of the columns, which is enough, as these are only pointers.
    for (int column = 0; const auto& [motor, title] : {std::pair(m_zoom, u"Zoom"_s), std::pair(m_focus, u"Focus"_s)}) {
        grid->addWidget(new QLabel(title), 0, column, Qt::AlignHCenter);
        motor.AddTo(*grid, 1, column);
        grid->addWidget(motor.readout, 4, column, Qt::AlignHCenter);
        grid->setColumnStretch(column++, 2);
    }
    QVBoxLayout* modes = MakeModeButtons();
    grid->addLayout(modes, 1, 2, 4, 1);
    grid->setColumnStretch(2, 3);
    m_reset = AddButton(*modes, "reset", u"Reset"_s, [this] { Reset(); });
    // Gives Reset the same width rule as Once above it.
    m_reset->setSizePolicy(m_once->sizePolicy());
    m_resetting.callOnTimeout(this, &CCameraAfdmDlg::EndReset);
    glossan_dialog(this, kFocusName);
}

void CCameraAfdmDlg::DetachCamera()
{
    // EndReset asks the camera for its focus, so the timer must not outlive the connection.
    m_resetting.stop();
}

// The lens focuses by itself after it has zoomed, without being told.
void CCameraAfdmDlg::MoveTo(CameraOptionCode option, int position)
{
    CAutoFocusPanel::MoveTo(option, position);
    // Shows auto mode without putting it, which disables the focus controls. This happens even if
    // the zoom was read-only and didn't move.
    if (option == ZoomFactor) ShowMode(true);
}

void CCameraAfdmDlg::ShowPositions()
{
    CAutoFocusPanel::ShowPositions();
    const OptionRange range = RangeOf(ZoomFactor);
    // During a reset the zoom is shown at its default, where it is heading, and not at the
    // positions it passes through.
    const int zoom = int(m_resetting.isActive() ? range.defaultValue : Camera().Get(ZoomFactor));
    m_zoom.slider->ShowPosition(int(range.min), int(range.max), zoom);
    // The zoom is counted in tenths: 15 reads 1.5X.
    m_zoom.readout->setText(NumberToText(zoom / 10.0, 1) + u'X');
}

// Replaces the base version instead of extending it, since a reset locks the modes and Reset as
// well. Otherwise the zoom stays usable in auto mode, while focus and Once need manual mode.
void CCameraAfdmDlg::UpdateEnabled()
{
    const bool isFree = !m_resetting.isActive(), byHand = isFree && !m_auto->isChecked();
    m_focus.SetEnabled(byHand);
    m_once->setEnabled(byHand);
    m_zoom.SetEnabled(isFree);
    for (QWidget* widget : std::initializer_list<QWidget*>{m_auto, m_manual, m_reset})
        widget->setEnabled(isFree);
}

void CCameraAfdmDlg::AskZoom()
{
    const CMotorSlider& slider = *m_zoom.slider;
    const int before = slider.value();
    const auto zoom =
        AskMotorValue(this, {"IDD_ZOOM", u"Zoom"_s, u"X"_s, 10, 1, slider.minimum(), slider.maximum(), before});
    // Confirming the old value must not send a move, as MoveTo would switch the display to auto
    // mode.
    if (zoom && *zoom != before) MoveTo(ZoomFactor, *zoom);
}

void CCameraAfdmDlg::Reset()
{
    // If the mode is locked nothing was started, so the timer must not run either: the panel would
    // wait for a reset that never began.
    if (!PutMode(kCalibrate)) return;
    // Started before the two calls below, because both go by isActive.
    m_resetting.start(1000);
    ShowPositions();
    UpdateEnabled();
}

void CCameraAfdmDlg::EndReset()
{
    // Asked once a second. Until the focus has reached its default the panel stays locked.
    if (Camera().Get(Focus) != RangeOf(Focus).defaultValue) return;
    // Stopped first, so that ShowPositions reads the real zoom again and ShowMode, through
    // UpdateEnabled, frees the controls. The panel ends in manual mode.
    m_resetting.stop();
    ShowPositions();
    ShowMode(false);
}

// A bare focus motor. Its positions count downwards: plus raises the slider.
class CCameraMotorDlg : public CCameraBaseDlg {
public:
    CCameraMotorDlg(Shell& shell, LiveCamera& camera);
    void UpdateFromCamera() override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnRangesChanged() override { UpdateFromCamera(); }

private:
    // Puts positions without asking whether the focus is read-only, unlike MoveTo in the autofocus
    // panels.
    CMotorSlider* m_slider = new CMotorSlider(u"Focus"_s, [this](int position) { Camera().Put(Focus, position); });
};

CCameraMotorDlg::CCameraMotorDlg(Shell& shell, LiveCamera& camera) : CCameraBaseDlg(shell, camera)
{
    constexpr std::pair<const char*, int> kSteps[] = {{"Coarse", 10}, {"Medium", 3}, {"Fine", 1}};
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto* grid = new QGridLayout(this);
    for (int row = 0; const auto& [name, step] : kSteps) {
        const QString text = QLatin1String(name);
        grid->addWidget(new QLabel(glossan_dlgtext("IDD_CAMERAMOTOR", text) + u':'), row, 0);
        // Plus lowers the number: with Coarse, position 100 becomes 90. Minus has the opposite
        // sign.
        grid->addWidget(new CRepeatButton(CRepeatButton::Plus, text, [this, step] { m_slider->Step(-step); }), row, 1);
        grid->addWidget(new CRepeatButton(CRepeatButton::Minus, text, [this, step] { m_slider->Step(step); }), row, 2);
        ++row;
    }
    m_slider->setAccessibleName(glossan_string("ids_focus"));
    // Turns the slider's drawing round, so that lower positions lie at the end towards which plus
    // moves. Keys and wheel are reversed with it below, or they would go against the picture.
    m_slider->setInvertedAppearance(true);
    m_slider->setInvertedControls(true);
    grid->addWidget(m_slider, 0, 3, 3, 1, Qt::AlignHCenter);
    grid->setColumnStretch(3, 1);
    glossan_dialog(this, "IDD_CAMERAMOTOR");
}

void CCameraMotorDlg::UpdateFromCamera()
{
    // Without a range from the camera a default one is used, so the slider can always be set.
    const OptionRange range = Camera().Range(Focus).value_or(OptionRange());
    m_slider->ShowPosition(int(range.min), int(range.max), int(Camera().Get(Focus)));
}

void CCameraMotorDlg::OnOptionChanged(CameraOptionCode option)
{
    // Other options don't concern this panel; a focus change reported by the camera moves the
    // slider along.
    if (option == Focus) UpdateFromCamera();
}

} // namespace

void RegisterFocusPanels(CameraPanelTable& table)
{
    constexpr auto kGroup = CameraPaneGroupId::Focus;
    table.Add({.group = kGroup,
               .create = MakePanel<CCameraMotorDlg>,
               .fits = [](const CameraLayout& layout) { return layout.Has(Capability::Motor); },
               .title = "ids_focus"});
    // The distance scale is kept from Sdk cameras even if they have autofocus; the zoom panel
    // below asks for the Zoom capability alone.
    table.Add({kGroup, MakePanel<CCameraAfDlg>,
               [](const CameraLayout& layout) { return layout.Has(Capability::AutoFocus) && !layout.IsSdk(); }});
    table.Add(
        {kGroup, MakePanel<CCameraAfdmDlg>, [](const CameraLayout& layout) { return layout.Has(Capability::Zoom); }});
}
