/*
 * Adds three shortcut commands to the command table, each of which opens a dialog for a setting
 * that ordinary users don't meet. The switches and the A/D offset run as modal dialogs built anew
 * for each use: they read the present values when they are constructed and write them back on OK,
 * the offset also on Apply. The vendor dialog is modeless and is found again by its object name.
 * The commands hold the camera by reference, so it must outlive the table.
 */
#include "camera/engineering.h"

#include "camera/vendordlgs.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/engineering.h"
#include "platform/sebrinox/switches.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// These bounds serve both the stored setting and the field in CAdOffsetDlg, so the two can't drift
// apart.
constexpr IntSetting kAdOffset{"Settings", "AdOffset", 0, -255, 255};

// Shows process-wide switches rather than settings of one camera. Nothing is written before
// accept, so Cancel leaves them all as they were.
class CSecretDlg : public QDialog {
public:
    explicit CSecretDlg(QWidget* parent);
    void accept() override;

private:
    // These widgets have no parent until the constructor's layouts hand them to the dialog. One
    // left out of the layouts would be neither shown nor deleted.
    QRadioButton* m_factory = new QRadioButton(u"Enable"_s);
    CNumEdit* m_rate = new CNumEdit(1, 10'000);
    QCheckBox *m_ipp = new QCheckBox(u"IPP"_s), *m_simd = new QCheckBox(u"SIMD"_s);
    QCheckBox* m_openCvIpp = new QCheckBox(u"OPENCV IPP"_s);
};

CSecretDlg::CSecretDlg(QWidget* parent) : QDialog(parent)
{
    setWindowTitle(u"Secret"_s);
    auto* mode = new QGroupBox(u"Factory Mode"_s);
    auto* usual = new QRadioButton(u"Disable"_s);
    auto* modes = new QHBoxLayout(mode);
    modes->addWidget(usual);
    modes->addWidget(m_factory);
    auto* form = new QFormLayout(this);
    form->addRow(mode);
    form->addRow(u"Frame rate (%):"_s, m_rate);
    for (QCheckBox* box : {m_ipp, m_simd, m_openCvIpp})
        form->addRow(box);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_SECRET");

    const uint32_t flags = DllgetPrivateFlag();
    m_factory->setObjectName(u"factory"_s);
    (flags & FactoryModeFlag ? m_factory : usual)->setChecked(true);
    // Five characters are just enough for 10000, the highest rate the field takes.
    m_rate->findChild<QLineEdit*>()->setMaxLength(5);
    m_rate->SetValue(FrameRatePercent());
    m_ipp->setChecked(flags & IppFlag);
    m_simd->setChecked(flags & SimdFlag);
    m_openCvIpp->setChecked(dulex_get_ipp());
    m_openCvIpp->setEnabled(m_ipp->isChecked()); // only OpenCV can use IPP here, so that box rules this one
    // The signal reports later changes alone, which is why the line above sets the starting state
    // by hand.
    connect(m_ipp, &QCheckBox::toggled, m_openCvIpp, &QWidget::setEnabled);
}

void CSecretDlg::accept()
{
    // A greyed box keeps its tick, so both are tested: with IPP off and OPENCV IPP still ticked,
    // this passes false.
    dulex_set_ipp(m_ipp->isChecked() && m_openCvIpp->isChecked());
    dulex_set_simd(m_simd->isChecked());
    // Passes the flag's own bit for a ticked box and 0 for an empty one, and names the flag as the
    // second argument. The "Disable" button needs no call, since it is unticked exactly when
    // m_factory is ticked.
    const auto put = [](PrivateFlag flag, const QAbstractButton* box) {
        DllputPrivateFlag(box->isChecked() ? uint32_t(flag) : 0, flag);
    };
    put(FactoryModeFlag, m_factory);
    put(IppFlag, m_ipp);
    put(SimdFlag, m_simd);
    SetFrameRatePercent(m_rate->GetInt());
    QDialog::accept();
}

// OK and Apply both go through Apply(), and OK closes the dialog only if that succeeds.
class CAdOffsetDlg : public QDialog {
public:
    CAdOffsetDlg(Shell& shell, LiveCamera& camera);

private:
    void Apply();
    Profile& m_profile;
    LiveCamera& m_camera;
    CNumEdit* m_offset = new CNumEdit(kAdOffset.min, kAdOffset.max, CNumEdit::Policy::Refuse);
};

CAdOffsetDlg::CAdOffsetDlg(Shell& shell, LiveCamera& camera)
    : QDialog(shell.Window()), m_profile(shell.GetServices().profile), m_camera(camera)
{
    setWindowTitle(u"A/D Offset"_s);
    m_offset->SetFailureKeys("ids_outofrange", "ids_inputv");
    // Four characters are enough for "-255", the longest value in range.
    m_offset->findChild<QLineEdit*>()->setMaxLength(4);
    m_offset->SetValue(m_profile.Get(kAdOffset));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Apply);
    auto* grid = new QGridLayout(this);
    grid->addWidget(m_offset, 0, 0);
    // This text is fixed, so new bounds in kAdOffset must be repeated here.
    grid->addWidget(new QLabel(u"[-255, 255]"_s), 0, 1);
    grid->addWidget(buttons, 1, 0, 1, 2);
    glossan_dialog(this, "IDD_ADOFFSET");

    // One handler on clicked serves all three buttons, because Apply has no part in accepted or
    // rejected. Cancel leaves before anything is read from the field.
    connect(buttons, &QDialogButtonBox::clicked, this, [this, buttons](QAbstractButton* button) {
        const auto which = buttons->standardButton(button);
        if (which == QDialogButtonBox::Cancel) return reject();
        if (Guarded([this] { Apply(); }) && which == QDialogButtonBox::Ok) accept();
    });
    // With the camera closed there is nothing left to set, so the dialog goes too.
    connect(&camera, &LiveCamera::Closed, this, &QDialog::reject);
}

// An empty field gives the camera its own offset back, and isn't stored.
void CAdOffsetDlg::Apply()
{
    constexpr auto kOption = CameraOptionCode::AdOffset;
    // This must come before Commit, which would otherwise meet the empty field. If the camera
    // reports no range, a default-constructed one supplies the value.
    if (m_offset->IsEmpty()) return m_camera.Put(kOption, m_camera.Range(kOption).value_or(OptionRange()).defaultValue);
    const int offset = int(m_offset->Commit());
    // The camera comes first: if Put throws, the profile keeps its former offset.
    m_camera.Put(kOption, offset);
    m_profile.Set(kAdOffset, offset);
}

// The device list is compared across the modal dialog, since the switches may alter what Devices()
// reports. Listeners hear of it only after OK, and only if the list really differs.
void ShowSecretDialog(Shell& shell, LiveCamera& camera)
{
    const std::vector<CameraDevice> before = camera.Devices();
    if (CSecretDlg(shell.Window()).exec() == QDialog::Accepted && camera.Devices() != before)
        emit camera.DevicesChanged();
}

// The main window keeps one dialog for each bus, with what was typed into it.
void ShowVendorDialog(Shell& shell, LiveCamera& camera)
{
    // The bus must be known here; the command's enabled test sees to that before this dereference.
    const VendorBus bus = *VendorBusOf(camera);
    const QString name = u"vendor%1"_s.arg(int(bus));
    auto* dialog = shell.Window()->findChild<QDialog*>(name);
    if (!dialog && bus == VendorBus::Usb) dialog = new CUsbVendorDlg(shell.Window(), camera);
    if (!dialog && bus == VendorBus::GigE) dialog = new CGigeVendorDlg(shell.Window(), camera);
    // The fallback for whatever bus is neither USB nor GigE, so a new VendorBus value lands here
    // until it gets a line of its own.
    if (!dialog) dialog = new CGenicamVendorDlg(shell.Window(), camera);
    // Without the name, findChild would miss the dialog next time and a second one would be made.
    dialog->setObjectName(name);
    dialog->showNormal();
    dialog->activateWindow();
}

QList<QKeySequence> Chord(Qt::Key key)
{
    return {QKeyCombination(Qt::ControlModifier | Qt::AltModifier | Qt::ShiftModifier, key)};
}

} // namespace

void RegisterEngineeringCommands(CommandTable& table, LiveCamera& camera)
{
    table.Add(Command{.id = {CommandOwner::MainFrame, 31585},
                      .text = "ids_factoryswitches",
                      .run = [&](const Target& target) { ShowSecretDialog(target.shell, camera); },
                      .keys = Chord(Qt::Key_K)});
    // The enabled test is more than a courtesy: ShowVendorDialog dereferences the same optional
    // unchecked.
    table.Add(Command{.id = {CommandOwner::MainFrame, 31586},
                      .text = "ids_vendorrequests",
                      .run = [&](const Target& target) { ShowVendorDialog(target.shell, camera); },
                      .enabled = [&](const Target&) { return VendorBusOf(camera).has_value(); },
                      .keys = Chord(Qt::Key_V)});
    // Offered only while the camera reports a range for the offset, which is also where Apply
    // finds the default.
    table.Add(Command{.id = {CommandOwner::MainFrame, 31678},
                      .text = "ids_adoffset",
                      .run = [&](const Target& target) { CAdOffsetDlg(target.shell, camera).exec(); },
                      .enabled = [&](const Target&) { return camera.Range(CameraOptionCode::AdOffset).has_value(); },
                      .keys = Chord(Qt::Key_O)});
}
