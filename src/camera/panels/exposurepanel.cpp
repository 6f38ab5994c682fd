/*
 * Shows and edits a camera's exposure in two panels: a general one, where time and gain are
 * buttons that open dialogs, and one for the Uvc family with plain value rows. In the general
 * panel Arrange stores the device type, and the choice of units, dialogs, target and gain text
 * reads it afterwards. Values flow from the camera into the rows, and an accepted dialog result
 * goes back with Put. UpdateEnabled decides from auto exposure, its policy and the trigger mode
 * which rows can be edited.
 */
#include "camera/exposure.h"
#include "camera/exposuredlgs.h"
#include "camera/optionspanel.h"
#include "camera/panels/aesheet.h"
#include "camera/panels/family.h"
#include "camera/panels/register.h"
#include "camera/settings.h"
#include "platform/glossan/glossan.h"

#include <QPushButton>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
constexpr const char* kExposureName = "IDD_CAMERAEXPOSURE";
const QString kAutomatic = u"Auto Exposure"_s, kTime = u"Exposure Time:"_s, kGain = u"Gain:"_s;

// Auto exposure with its target, and the time and gain, which are typed in dialogs.
class CCameraExposureBaseDlg : public COptionsPanel {
public:
    CCameraExposureBaseDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override;
    void UpdateFromCamera() override;
    void OnPreferencesChanged() override;

protected:
    void UpdateEnabled() override;
    void PutDefaults() override;

private:
    void ShowTarget();
    QString GainText(OptionValue gain) const;
    OptionValue Highest(CameraOptionCode option) const;
    void OnExposureButton();
    template <class Dialog> void AskFor(CameraOptionCode option);

    // Stands in until Arrange brings the type of the real camera.
    CameraDeviceType m_type = CameraDeviceType::Standard;
    CValueRow* m_time;
    QPushButton* m_options;
    QPushButton* m_defaults;
};

// USB cameras, and network cameras that are set like them: their own numbers, and no target.
class CCameraExposureUvcDlg : public COptionsPanel {
public:
    CCameraExposureUvcDlg(Shell& shell, LiveCamera& camera);

protected:
    void UpdateEnabled() override;
    void PutDefaults() override;

private:
    bool HasExposure() const;
    QPushButton* m_defaults;
};

CCameraExposureBaseDlg::CCameraExposureBaseDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    AddSwitch(AutoExposure, kAutomatic);
    AddValue(AutoExposureTarget, glossan_string("ids_expta") + u':');
    AddValue(ExposureCompensation, glossan_string("ids_ec") + u':');
    m_time = AddValue(ExposureTime, kTime, Unit::Time);
    // The time's button picks its dialog when it is pressed, because the choice depends on the
    // type and on the range at that moment.
    m_time->ShowAsButton([this] { OnExposureButton(); });
    CValueRow* gain = AddValue(Gain, kGain);
    gain->ShowAsButton([this] { AskFor<CGainDlg>(Gain); });
    gain->SetFormat([this](OptionValue value) { return GainText(value); });
    m_options = AddButton(u"Options..."_s, [this] { EditAutoExposure(GetShell(), Camera(), this); });
    m_defaults = AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, kExposureName);
}

void CCameraExposureBaseDlg::Arrange(const CameraLayout& layout)
{
    using enum CameraDeviceType;
    // Must be set before the rest, since Highest and ShowTarget read it.
    m_type = layout.type;
    m_time->SetUnit(FamilyOf(m_type) != Family::Library ? Unit::Time
                    : m_type == Sam                     ? Unit::ShortMilliseconds
                                                        : Unit::WholeMilliseconds);
    m_time->SetLinear(m_type == Fbs);
    m_time->SetHighest(Highest(ExposureTime));
    // This one type has no gain to set, so its row is hidden and not merely disabled.
    SetShown(Gain, m_type != TriggerNoGain);
    m_options->setVisible(layout.IsSdk());
    ShowTarget();
}

void CCameraExposureBaseDlg::UpdateFromCamera()
{
    // Decided anew here, because for the network family the answer rests on the ranges that the
    // camera reports. It comes before the base class fills the rows.
    ShowTarget();
    COptionsPanel::UpdateFromCamera();
}

// Whether a network camera has a compensation in place of the target, only the camera itself can tell.
void CCameraExposureBaseDlg::ShowTarget()
{
    // A network camera that reports both ranges, or neither, gets the target; compensation needs
    // the target's range to be missing. In the other families the type alone decides.
    const bool compensates = FamilyOf(m_type) == Family::Network
                                 ? !Camera().Range(AutoExposureTarget) && Camera().Range(ExposureCompensation)
                                 : m_type == CameraDeviceType::Nxp || m_type == CameraDeviceType::His;
    SetShown(AutoExposureTarget, !compensates);
    SetShown(ExposureCompensation, compensates);
}

QString CCameraExposureBaseDlg::GainText(OptionValue gain) const
{
    // Library cameras show the raw number. For the others the lowest gain goes into the text, too,
    // along with the display mode from the preferences.
    if (FamilyOf(m_type) == Family::Library) return QString::number(gain);
    const auto mode = GainShow(GetShell().GetServices().profile.Get(PaneSettings::kGainShow));
    return FormatGain(gain, Camera().Range(Gain).value_or(OptionRange()).min, mode);
}

// A camera that can be triggered takes its long exposures that way.
OptionValue CCameraExposureBaseDlg::Highest(CameraOptionCode option) const
{
    // The limit holds for the time alone; a gain, or the time of a type without trigger, stays
    // unlimited here.
    return option == ExposureTime && HasTrigger(m_type) ? 5'000'000 : INT64_MAX;
}

void CCameraExposureBaseDlg::OnExposureButton()
{
    constexpr OptionValue kLong = 10'000'000;
    // The order matters: Sam has a dialog of its own and must be caught before the general Library
    // case. The time's range is read after both, and only for types without trigger, where it must
    // exist. A highest time of 9'999'999 still opens CExposureTimeDlg, 10'000'000 opens
    // CExposureTimeSecDlg.
    if (m_type == CameraDeviceType::Sam) return AskFor<CExposureTimeSamDlg>(ExposureTime);
    if (FamilyOf(m_type) == Family::Library) return AskFor<CExposureTimeFbsHisDlg>(ExposureTime);
    if (HasTrigger(m_type) || Camera().Range(ExposureTime)->max < kLong) return AskFor<CExposureTimeDlg>(ExposureTime);
    AskFor<CExposureTimeSecDlg>(ExposureTime);
}

template <class Dialog> void CCameraExposureBaseDlg::AskFor(CameraOptionCode option)
{
    // The camera must report a range for the option, as it is used without a check.
    const OptionRange range = *Camera().Range(option);
    // The dialog gets the smaller of the two limits: a camera with trigger that reports 15'000'000
    // offers 5'000'000.
    Dialog dialog({range.min, std::min(range.max, Highest(option)), Camera().Get(option)}, this);
    // The dialog runs its own event loop, so the camera can close meanwhile. Rejecting it then
    // keeps the Put below from reaching a closed camera.
    connect(&Camera(), &LiveCamera::Closed, &dialog, &QDialog::reject);
    if (dialog.exec() == QDialog::Accepted) Camera().Put(option, dialog.Result());
}

void CCameraExposureBaseDlg::PutDefaults()
{
    COptionsPanel::PutDefaults();
    // For these cameras Defaults resets the automatic as well; for the others it stays as the user
    // left it.
    if (FamilyOf(m_type) == Family::Network || m_type == CameraDeviceType::His) PutDefault(AutoExposure);
}

// Values that the camera controls automatically are shown, but disabled.
void CCameraExposureBaseDlg::UpdateEnabled()
{
    // Names what the automatic controls, in the camera's numbering; without a policy range it
    // counts as Both.
    enum { TimeOnly = 0, Both = 1, GainOnly = 2 };
    const bool isWritable = FamilyOf(m_type) != Family::Network || Camera().Range(AutoExposure);
    const bool isAuto = Camera().Get(AutoExposure) != 0;
    // With the trigger mode on, time and gain are set by hand even if auto exposure is still
    // switched on.
    const bool isManual = isWritable && (!isAuto || Camera().Get(TriggerMode) != 0);
    const int policy = Camera().Range(AutoExposurePolicy) ? int(Camera().Get(AutoExposurePolicy)) : Both;
    SetEditable(AutoExposureTarget, isAuto);
    SetEditable(ExposureCompensation, isAuto);
    // What the automatic leaves alone stays editable: under GainOnly the time, under TimeOnly the
    // gain.
    SetEditable(ExposureTime, isManual || policy == GainOnly);
    SetEditable(Gain, isManual || policy == TimeOnly);
    m_defaults->setEnabled(isWritable);
}

void CCameraExposureBaseDlg::OnPreferencesChanged()
{
    // The gain's display mode is a preference, so the texts must be built again; with no open
    // camera there is nothing to show.
    if (Camera().IsOpen()) ShowValues();
}

CCameraExposureUvcDlg::CCameraExposureUvcDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    // Switching goes through PutDefaultAndAutomatic and not a bare Put, so the time returns to its
    // default on the way.
    AddSwitch(AutoExposure, kAutomatic,
              [this](bool on) { PutDefaultAndAutomatic(Camera(), ExposureTime, AutoExposure, on); });
    AddValue(ExposureTime, kTime, Unit::Milliseconds);
    AddValue(Gain, kGain);
    AddSwitch(LowLight, u"Low Light Compensation"_s);
    m_defaults = AddButton(u"Defaults"_s, [this] { PutDefaults(); });
    glossan_dialog(this, kExposureName);
}

// A USB camera's time counts only where it can be both automatic and manual.
bool CCameraExposureUvcDlg::HasExposure() const
{
    return Camera().Range(ExposureTime) &&
           (Camera().Range(AutoExposure) || Camera().Model().type == CameraDeviceType::NetworkUvc);
}

void CCameraExposureUvcDlg::UpdateEnabled()
{
    const bool isAuto = Camera().Get(AutoExposure) != 0;
    SetEditable(AutoExposure, HasExposure());
    // Without HasExposure both the switch and the time stay disabled, even if the camera reports a
    // time.
    SetEditable(ExposureTime, HasExposure() && !isAuto);
    SetEditable(LowLight, isAuto);
    m_defaults->setEnabled(HasExposure() || Camera().Range(Gain));
}

void CCameraExposureUvcDlg::PutDefaults()
{
    // Leaves auto exposure off, since the camera takes the default time only in manual mode. The
    // gain needs no such step.
    if (HasExposure()) PutDefaultAndAutomatic(Camera(), ExposureTime, AutoExposure, false);
    PutDefault(Gain);
}

bool MeasuresExposure(const LiveCamera& camera)
{
    // Agrees with UpdateEnabled of the general panel, where the trigger mode also overrides auto
    // exposure.
    return camera.Get(AutoExposure) && !camera.Get(TriggerMode);
}

} // namespace

void RegisterExposurePanels(CameraPanelTable& table)
{
    table.Add({.group = CameraPaneGroupId::Exposure,
               .create = MakePanel<CCameraExposureBaseDlg>,
               .area = PanelArea{CameraArea::AutoExposure, MeasuresExposure}});
    // Fits Uvc, UvcWithoutBalance and NetworkUvc, which FamilyOf puts into this family; the
    // general panel above is added without a condition.
    table.Add({CameraPaneGroupId::Exposure, MakePanel<CCameraExposureUvcDlg>,
               [](const CameraLayout& layout) { return FamilyOf(layout.type) == Family::Uvc; }});
}
