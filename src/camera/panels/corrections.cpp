/*
 * Captures, switches, imports and exports reference data for three corrections: dark field, flat
 * field and fixed pattern. A CorrectionKind describes each one, and one dialog class serves them
 * all, with a subclass for dark frames that works the shutter. The data stay with the camera's
 * ICorrections; the panels ask it for its state and show that after their own actions and the
 * camera's events. They tell of a switched correction through the camera's EventReceived signal.
 * The shutter object is shared, so that a capture in one panel can open what another closed.
 */
#include "camera/camerapanel.h"
#include "camera/equalcolumns.h"
#include "camera/panels/register.h"
#include "capture/live/exposuretime.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/referenceframe.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"
#include "widgets/progressdlg.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

struct CorrectionKind {
    Correction correction;
    const char* dialog;
    IntSetting count;
    const char* extension;
    const char* tip;
    // A kind that gives no text of its own for this shows tip in both editions.
    const char* skyTip = tip; // in the astronomy edition
};
constexpr CorrectionKind kDarkField{Correction::DarkField,
                                    "IDD_CAMERADFC",
                                    {"CameraDfc", "Num", 5, 1, 99},
                                    "dfc",
                                    "Cover the lens, press Capture, then tick Enable."};
constexpr CorrectionKind kFlatField{Correction::FlatField,
                                    "IDD_CAMERAFFC",
                                    {"CameraFfc", "Num", 5, 1, 99},
                                    "ffc",
                                    "Remove the samples, press Capture, then tick Enable.",
                                    "Aim at an evenly lit surface, press Capture, then tick Enable."};
constexpr CorrectionKind kFixedPattern{
    Correction::FixedPattern, "IDD_CAMERAFPNC", {"CameraFpnc", "Num", 5, 1, 99}, "fpnc", nullptr};

// Closed for dark frames, and opened again after them: a shutter that the user has closed stays so. All panels share
// it, since each capture ends the one before.
class DarkFrameShutter {
public:
    void Close(LiveCamera& camera)
    {
        // Already closed means either by the user, so m_closed stays false and Open leaves it
        // alone, or by an earlier call here, so m_closed stays true and Open still undoes it.
        if (camera.Get(CameraOptionCode::MechanicalShutter)) return;
        camera.Put(CameraOptionCode::MechanicalShutter, 1);
        m_closed = true;
    }
    void Open(LiveCamera& camera)
    {
        if (std::exchange(m_closed, false)) camera.Put(CameraOptionCode::MechanicalShutter, 0);
    }

private:
    bool m_closed = false;
};
using SharedShutter = std::shared_ptr<DarkFrameShutter>;

// Captures, switches, imports and exports the data of one correction.
class CCameraCorrectionDlg : public CCameraBaseDlg {
public:
    CCameraCorrectionDlg(Shell& shell, LiveCamera& camera, const CorrectionKind& kind, SharedShutter shutter);
    void UpdateFromCamera() override { ShowState(); }
    void EnableControls(bool reset) override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnGeometryChanged() override { UpdateFromCamera(); }
    void OnCameraEvent(const CameraEvent& event) override;

protected:
    virtual void Capture();
    virtual FileType TypeOfFiles() const;
    ICorrections* Corrections() const; // null when the camera doesn't have this one
    CorrectionState ShowState();       // returns what it shows: the camera may be further already
    const SharedShutter m_shutter;

private:
    ICorrections& PresentCorrections() const;
    QString Advice(const CorrectionState& state) const;
    void Import();
    void Export();
    void OnOtherData(); // is there, or is being captured

    // Held by reference, so the kind must outlive the panel, as the constants above do. Capture
    // also compares its address.
    const CorrectionKind& m_kind;
    QCheckBox* m_enable = new QCheckBox(u"Enable"_s);
    CNumEdit* m_count;
    QLabel *m_advice = new QLabel, *m_progress = new QLabel;
    QPushButton *m_capture, *m_import, *m_export;
};

// A camera that has a shutter takes its dark frames behind it.
class CCameraDfcDlg : public CCameraCorrectionDlg {
public:
    CCameraDfcDlg(Shell& shell, LiveCamera& camera, SharedShutter shutter)
        : CCameraCorrectionDlg(shell, camera, kDarkField, std::move(shutter))
    {
    }
    void UpdateFromCamera() override
    {
        // wanted is 0 when no dark frames are outstanding, so a shutter closed for them can open
        // again.
        if (ShowState().wanted == 0) m_shutter->Open(Camera());
    }

protected:
    void Capture() override
    {
        // Before the capture starts, so that the first dark frame is already taken without light.
        m_shutter->Close(Camera());
        CCameraCorrectionDlg::Capture();
    }
    FileType TypeOfFiles() const override
    {
        const bool isSdk = KindOf(Camera().Model().type) == CameraKind::Sdk;
        return isSdk ? CCameraCorrectionDlg::TypeOfFiles() : FileType{u"Bitmap Files"_s, u"bmp"_s};
    }
};

CCameraCorrectionDlg::CCameraCorrectionDlg(Shell& shell, LiveCamera& camera, const CorrectionKind& kind,
                                           SharedShutter shutter)
    : CCameraBaseDlg(shell, camera), m_shutter(std::move(shutter)), m_kind(kind),
      m_count(new CNumEdit(kind.count.min, kind.count.max))
{
    const int stored = shell.GetServices().profile.GetProfileInt(
        QLatin1String(kind.count.section), QLatin1String(kind.count.name), kind.count.defaultValue);
    // The profile may hold a number outside the limits: 150 becomes 99.
    m_count->SetValue(std::clamp<uint32_t>(stored, kind.count.min, kind.count.max));
    // Two digits are enough for the greatest count, 99; a kind with a larger one needs more.
    m_count->findChild<QLineEdit*>()->setMaxLength(2);
    m_advice->setWordWrap(true);
    m_advice->setAlignment(Qt::AlignTop);
    m_advice->setText(u"\n"_s);
    m_advice->setMinimumHeight(m_advice->sizeHint().height()); // of two lines: its texts move nothing that follows
    m_progress->setAlignment(Qt::AlignCenter);
    m_progress->setObjectName(u"progress"_s);

    auto* layout = new QVBoxLayout(this);
    auto* switches = new QHBoxLayout;
    auto *capture = new EqualColumns, *files = new EqualColumns;
    layout->addLayout(switches);
    layout->addLayout(capture);
    layout->addLayout(files);
    switches->addWidget(m_enable, 1);
    switches->addWidget(new QLabel(u"Quantity:"_s));
    switches->addWidget(m_count);
    m_capture = AddButton(*capture, "capture", u"Capture"_s, [this] { Capture(); });
    capture->addWidget(m_progress);
    m_import = AddButton(*files, "import", u"Import..."_s, [this] { Import(); });
    m_export = AddButton(*files, "export", u"Export..."_s, [this] { Export(); });
    layout->addWidget(m_advice);
    // clicked comes from the user only, so the setChecked in ShowState doesn't lead back here.
    // ShowState then shows what the camera made of the request, even if the correction stayed off.
    connect(m_enable, &QCheckBox::clicked, this, [this](bool on) {
        if (Corrections()) Corrections()->Enable(m_kind.correction, on);
        ShowState();
        emit Camera().EventReceived({.kind = CameraEvent::CorrectionSwitched});
    });
    glossan_dialog(this, kind.dialog);
}

ICorrections* CCameraCorrectionDlg::Corrections() const
{
    // Asked anew on each call and not kept, since the camera may go between two calls.
    ICorrections* corrections = Camera().Query<ICorrections>();
    return corrections && corrections->Has(m_kind.correction) ? corrections : nullptr;
}

// How to get the data or, where they don't do what one expects of them, why.
QString CCameraCorrectionDlg::Advice(const CorrectionState& state) const
{
    if (!state.enabled || state.fit == CorrectionFit::Fits) {
        const char* tip = GetShell().GetServices().Astronomy() ? m_kind.skyTip : m_kind.tip;
        return glossan_dlgtext(m_kind.dialog, QLatin1String(tip));
    }
    if (state.fit == CorrectionFit::CoversPart) return glossan_string("ids_correctionpart");
    // What remains is enabled data that neither fits nor covers a part, and the text names the
    // exposure time it was taken with. The seconds become whole microseconds: 0.05 s gives 50000.
    const double seconds = Corrections()->Export(m_kind.correction)->readout.seconds;
    return glossan_string("ids_darkexposure", {FormatExposureTime(std::llround(seconds * 1e6))});
}

CorrectionState CCameraCorrectionDlg::ShowState()
{
    for (QWidget* control : QWidgetList{m_count, m_capture, m_import})
        control->setEnabled(Corrections() != nullptr);
    // Where the correction is missing, a default state stands in, and the controls for capture and
    // import are off.
    const CorrectionState state = Corrections() ? Corrections()->State(m_kind.correction) : CorrectionState();
    m_enable->setChecked(state.enabled);
    m_enable->setEnabled(state.hasData);
    m_export->setEnabled(state.hasData);
    m_advice->setText(Advice(state));
    m_progress->setText(state.wanted ? u"%1 / %2"_s.arg(state.captured).arg(state.wanted) : QString());
    return state;
}

void CCameraCorrectionDlg::EnableControls(bool reset)
{
    UpdateFromCamera();
    // Only the field goes back to the default; the profile keeps its number until the next
    // Capture.
    if (reset) m_count->SetValue(m_kind.count.defaultValue);
}

void CCameraCorrectionDlg::OnOptionChanged(CameraOptionCode option)
{
    if (option == CameraOptionCode::PixelFormat || option == CameraOptionCode::BitDepth) UpdateFromCamera();
}

// Of another correction, the state is only shown: its capture may have ended ours, and may want the shutter closed.
void CCameraCorrectionDlg::OnCameraEvent(const CameraEvent& event)
{
    if (event.kind != CameraEvent::CorrectionChanged) return;
    // UpdateFromCamera is virtual and may open the shutter; ShowState isn't, so for another
    // correction the dark-field panel only redraws.
    if (Correction(event.value) == m_kind.correction)
        UpdateFromCamera();
    else
        ShowState();
}

void CCameraCorrectionDlg::Capture()
{
    // The count is committed and stored first, even if the camera then turns out to lack the
    // correction.
    const int frames = int(m_count->Commit());
    GetShell().GetServices().profile.Set(m_kind.count, frames);
    if (!Corrections()) return;
    // Open acts only on a shutter that was closed for dark frames. Without it this capture would
    // be taken in the dark.
    if (&m_kind != &kDarkField) m_shutter->Open(Camera()); // before the first frame of this one
    Corrections()->Capture(m_kind.correction, frames);
    OnOtherData();
}

void CCameraCorrectionDlg::OnOtherData()
{
    UpdateFromCamera();
    // New data may come enabled, which listeners learn from the same event that the check box
    // sends.
    if (ShowState().enabled) emit Camera().EventReceived({.kind = CameraEvent::CorrectionSwitched});
}

FileType CCameraCorrectionDlg::TypeOfFiles() const
{
    const QString extension = QLatin1String(m_kind.extension);
    return {glossan_dlgtext("IDD_FILETYPES", u"%1 Files"_s).arg(extension.toUpper()), extension};
}

// The camera may go while a file is chosen or read.
ICorrections& CCameraCorrectionDlg::PresentCorrections() const
{
    if (!Corrections()) throw Failure("ids_cameranotfound");
    return *Corrections();
}

void CCameraCorrectionDlg::Import()
{
    const QString path = AskOpenPath(this, TypeOfFiles());
    if (path.isEmpty()) return;
    // The reader has copies of the path, correction and model name, so it needs neither panel nor
    // camera while it runs.
    const auto read = [path, correction = m_kind.correction, model = Camera().Model().name](Progress& progress) {
        auto reference = std::make_shared<const ReferenceFrame>(ReadReference(path, correction, model));
        progress.ThrowIfCancelled();
        return reference;
    };
    try {
        // Checked first to spare a long read for a camera that has gone, and again below, since it
        // may go during the read.
        PresentCorrections();
        const auto reference =
            RunWithProgress(GetShell().GetServices().jobs, this, glossan_string("ids_dfcimporting"), Leavable(read));
        PresentCorrections().Import(m_kind.correction, reference);
    } catch (const Failure& failure) {
        // Data of another model get a message of their own, with the last argument of the failure;
        // other failures are passed on as the reason for a failed import.
        if (qstrcmp(failure.Key(), "ids_othermodel") != 0) throw Failure("ids_dfcimportfail", {}, FailureText(failure));
        throw Failure("ids_dfcimportmis", {}, failure.Arguments().last());
    }
    // Outside the try, so that a failure while showing the result isn't reported as a failed
    // import.
    OnOtherData();
}

// What was captured is saved even if the camera goes meanwhile.
void CCameraCorrectionDlg::Export()
{
    const ICorrections::Reference reference = PresentCorrections().Export(m_kind.correction);
    const QString model = Camera().Model().name;
    // Without data the user isn't asked for a file, and the empty path ends the method just as a
    // cancelled dialog does.
    const QString path = reference ? AskSavePath(this, TypeOfFiles()) : QString();
    if (path.isEmpty()) return;
    try {
        // The job captures copies, the reference among them, and uses neither panel nor camera.
        WorkOnFile(this, path,
                   [=, correction = m_kind.correction] { WriteReference(path, *reference, correction, model); });
    } catch (const Failure& failure) {
        throw Failure("ids_dfcexportfail", {}, FailureText(failure));
    }
}

} // namespace

void RegisterCorrectionPanels(CameraPanelTable& table)
{
    // One object for all three panels; the factories and the panels own it together.
    const auto shutter = std::make_shared<DarkFrameShutter>();
    table.Add({CameraPaneGroupId::DarkField, [=](Shell& shell, LiveCamera& camera, const CommandTable&) {
                   return new CCameraDfcDlg(shell, camera, shutter);
               }});
    for (const auto& [group, kind] :
         {std::pair(CameraPaneGroupId::FlatField, &kFlatField), {CameraPaneGroupId::FixedPattern, &kFixedPattern}})
        table.Add({group, [=](Shell& shell, LiveCamera& camera, const CommandTable&) {
                       return new CCameraCorrectionDlg(shell, camera, *kind, shutter);
                   }});
}
