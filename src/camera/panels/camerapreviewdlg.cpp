/*
 * Runs two buttons, by default for a still and a recording, and three lists for live size, still
 * size and capture format. Each list entry carries the camera's own index or format as data, and a
 * pick passes it on to be set on the camera. Changes of camera, geometry or options refill the
 * lists they affect, and UpdateEnabled decides from the camera's state what may be used. The still
 * list depends on the live size, so it is filled after it. OnPreferencesChanged looks up the
 * commands behind the buttons, and has to run before a click.
 */
#include "camera/panels/camerapreviewdlg.h"

#include "camera/panels/register.h"
#include "camera/settings.h"
#include "capture/commandids.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "view/save/save.h"
#include "widgets/icons.h"

#include <QComboBox>
#include <QFormLayout>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {
constexpr const char* kPreviewName = "IDD_CAMERATRIGGER";

// Each size once, but for a camera that lists one twice because it reads it in two ways.
void FillSizes(QComboBox& list, const std::vector<QSize>& sizes, int chosen, bool keepsEqualOnes)
{
    list.clear();
    for (int i = 0; i < int(sizes.size()); ++i) {
        const QString text = SizeText(sizes[size_t(i)]);
        // The camera's index goes in as data, because rows and indices part once a duplicate is
        // skipped. For sizes A, B, A without duplicates, the rows hold 0 and 1, and chosen = 2
        // selects row 0 by its text.
        if (keepsEqualOnes || list.findText(text) < 0) list.addItem(text, i);
        if (i == chosen) list.setCurrentIndex(keepsEqualOnes ? i : list.findText(text));
    }
}

bool IsSdk(const CameraModelInfo& model)
{
    return KindOf(model.type) == CameraKind::Sdk;
}

void Select(QComboBox& list, int value)
{
    list.setCurrentIndex(std::max(0, list.findData(value)));
}
} // namespace

CCameraPreviewDlg::CCameraPreviewDlg(Shell& shell, LiveCamera& camera, const CommandTable& commands)
    : CCameraBaseDlg(shell, camera), m_form(new QFormLayout(this)), m_commands(commands)
{
    m_snap = new QPushButton;
    m_record = new QPushButton;
    connect(m_snap, &QPushButton::clicked, this, [this] { RunOnLivePicture(*m_snapCommand); });
    connect(m_record, &QPushButton::clicked, this, [this] { Guarded([this] { OnRecord(); }); });
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(m_snap);
    buttons->addWidget(m_record);
    m_form->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    m_form->addRow(buttons);
    m_resolutions = AddList("live", u"Live:"_s, [this](int index) { OnLiveResolutionSelected(index); });
    m_stills = AddList("snap", u"Snap:"_s, [this](int index) { OnStillResolutionSelected(index); });
    m_formats = AddList("format", u"Format:"_s, [this](int format) { Camera().SetFormat(CaptureFormat(format)); });
    connect(&camera, &LiveCamera::StillChoiceChanged, this, [this] {
        if (!Camera().IsOpen()) return;
        FillStillList();
        FillCaptureFormats();
        UpdateEnabled();
    });
    glossan_dialog(this, kPreviewName);
    // Last, since it ends in UpdateEnabled, which reads the lists and buttons made above. It also
    // sets both command pointers that the click handlers follow. Called from the constructor,
    // UpdateEnabled is this class's own, not an override's.
    OnPreferencesChanged();
}

QComboBox* CCameraPreviewDlg::AddList(const char* objectName, const QString& name,
                                      std::function<void(int value)> choose)
{
    auto* list = new QComboBox;
    list->setObjectName(QLatin1String(objectName));
    list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_form->addRow(name, list);
    // activated comes from the user only, so refilling a list or setting its row doesn't write to
    // the camera.
    connect(list, &QComboBox::activated, this,
            [list, choose = std::move(choose)] { Guarded([&] { choose(list->currentData().toInt()); }); });
    return list;
}

// Runs a command on the live picture, whatever window is in front.
void CCameraPreviewDlg::RunOnLivePicture(const Command& command)
{
    if (CVideoFrame* window = CurrentVideoFrame(GetShell())) Run(command, {GetShell(), window, window->View()});
}

void CCameraPreviewDlg::OnRecord()
{
    RunOnLivePicture(*m_recordCommand);
}

void CCameraPreviewDlg::OnPreferencesChanged()
{
    const Services& services = GetShell().GetServices();
    const auto quickSave = QuickSaveButton(services.profile.Get(QuickSaveButtonSetting(services.edition)));
    const auto assign = [&](QPushButton& button, bool saves, CommandId id, const QString& text) {
        // Quick save takes the place of the button's usual command. The result is followed at
        // once, so both ids must be in the table.
        const Command* command = m_commands.Find(saves ? kQuickSaveCommand : id);
        button.setText(saves ? glossan_string("ids_quicksave") : glossan_dlgtext(kPreviewName, text));
        button.setIcon(ProgramIcon(command->icon));
        return command;
    };
    m_savesAtOnce = quickSave == QuickSaveButton::Record;
    m_snapCommand = assign(*m_snap, quickSave == QuickSaveButton::Snap, CaptureCommands::kCaptureImage, u"Snap"_s);
    m_recordCommand = assign(*m_record, m_savesAtOnce, CaptureCommands::kRecord, u"Record"_s);
    UpdateEnabled();
}

void CCameraPreviewDlg::OnGeometryChanged()
{
    FillLiveList();
    UpdateEnabled();
}

void CCameraPreviewDlg::UpdateFromCamera()
{
    // Back to the first entry before FillLiveList, which may hand this index to the camera.
    m_lastStill = 0;
    FillLiveList();
    FillCaptureFormats();
    UpdateEnabled();
}

void CCameraPreviewDlg::DetachCamera()
{
    for (QComboBox* list : {m_resolutions, m_stills, m_formats})
        list->clear();
    ShowRecording(false); // it ends with the camera
}

void CCameraPreviewDlg::EnableControls(bool reset)
{
    if (reset && IsSdk(Camera().Model())) Camera().SetFormat(CaptureFormat::Rgb24);
    FillLiveList();
    FillCaptureFormats();
    UpdateEnabled();
}

void CCameraPreviewDlg::FillLiveList()
{
    const CameraModelInfo& model = Camera().Model();
    FillSizes(*m_resolutions, model.resolutions, Camera().Resolution(), IsSdk(model));
    // Whether live sizes are offered depends on the current frame size, so the one still size is
    // chosen anew each time, before FillStillList reads the choice.
    if (IsSdk(model) && model.stills.size() == 1) OnStillResolutionSelected(OffersLiveSizes() ? m_lastStill : 0);
    FillStillList();
}

// A camera with one size of stills that the frames don't have: the first entry stands for it, any other for a frame.
bool CCameraPreviewDlg::OffersLiveSizes() const
{
    const CameraModelInfo& model = Camera().Model();
    return IsSdk(model) && model.stills.size() == 1 && model.resolutions.size() > 1 &&
           model.stills.front() != Camera().Geometry().video;
}

void CCameraPreviewDlg::FillStillList()
{
    const CameraModelInfo& model = Camera().Model();
    if (model.stills.empty()) return FillSizes(*m_stills, model.resolutions, Camera().Resolution(), IsSdk(model));
    if (OffersLiveSizes()) return FillSizes(*m_stills, model.resolutions, m_lastStill, true);
    int chosen = Camera().StillSize();
    // Equal lists share their indices, which tells two entries of the same size apart where a
    // search would stop at the first. If the search finds nothing, chosen is one past the end, no
    // entry matches and the first row stays selected.
    if (chosen < 0) // the frames have the chosen size
        chosen = model.stills == model.resolutions
                     ? Camera().Resolution()
                     : int(std::ranges::find(model.stills, Camera().Geometry().video) - model.stills.begin());
    FillSizes(*m_stills, model.stills, chosen, IsSdk(model));
}

void CCameraPreviewDlg::OnLiveResolutionSelected(int index)
{
    if (MayChangeReadout(GetShell(), Camera(), index, Camera().Get(CameraOptionCode::HardwareBin)))
        return Camera().OnSetLiveResolution(index);
    // After a refusal the list is filled again, because it already shows the size that wasn't
    // taken.
    const CameraModelInfo& model = Camera().Model();
    FillSizes(*m_resolutions, model.resolutions, Camera().Resolution(), IsSdk(model));
}

void CCameraPreviewDlg::OnStillResolutionSelected(int index)
{
    m_lastStill = index;
    // With one still size of 4000 x 3000 and live sizes 2000 x 1500 and 1000 x 750, entry 0 gives
    // 0, the large still, and entry 1 gives -1, a picture in the frames' size.
    Camera().SetStillSize(OffersLiveSizes() && index > 0 ? -1 : index);
}

void CCameraPreviewDlg::FillCaptureFormats()
{
    m_formats->clear();
    // The format's number picks its name, so CaptureFormat must count in the order of these three
    // names.
    for (CaptureFormat format : Camera().Formats())
        m_formats->addItem(QStringList{u"RGB24"_s, u"RAW"_s, u"RGB48"_s}[int(format)], int(format));
    Select(*m_formats, int(Camera().GetCaptureFormat()));
}

void CCameraPreviewDlg::OnOptionChanged(CameraOptionCode option)
{
    if (option == CameraOptionCode::BitDepth || option == CameraOptionCode::PixelFormat) FillCaptureFormats();
    if (option == CameraOptionCode::TriggerMode) FillStillList(); // triggered frames have the live size
}

// Locks size and format while a still or a recording is being taken.
void CCameraPreviewDlg::UpdateEnabled()
{
    const CameraModelInfo& model = Camera().Model();
    const uint32_t state = Camera().State();
    const bool isTaking = state & TakingStill;
    const bool stopsIsp = Camera().GetCaptureFormat() == CaptureFormat::Raw && model.Has(CameraFlag::Isp);
    const bool interruptsFrames = Camera().HasStillResolution() || stopsIsp;
    // While anything is going on in state, a snap is allowed only if it leaves the frames running:
    // not with a still resolution, nor in RAW on a camera with the Isp flag.
    m_snap->setEnabled(!isTaking && !(interruptsFrames && state));
    m_record->setEnabled(!(state & (TakingStill | TimeLapse)));
    if (m_savesAtOnce) m_record->setEnabled(m_snap->isEnabled());
    ShowRecording(state & Recording);
    Lock(*m_resolutions, state, m_resolutions->count() > 0);
    // An SDK camera may change its still size during a recording, others only when state is 0.
    m_stills->setEnabled(!model.stills.empty() && !isTaking && (!state || IsSdk(model)));
    m_formats->setEnabled(!(isTaking && interruptsFrames)); // else a quick time-lapse would keep closing the list
}

void CCameraPreviewDlg::ShowRecording(bool isRecording)
{
    // As a quick save button it keeps its text and icon.
    if (m_savesAtOnce) return;
    m_record->setIcon(ProgramIcon(isRecording ? "media-playback-stop" : "media-record"));
    m_record->setText(glossan_dlgtext(kPreviewName, isRecording ? u"Stop"_s : u"Record"_s));
}

void RegisterPreviewPanel(CameraPanelTable& table)
{
    const auto create = [](Shell& shell, LiveCamera& camera, const CommandTable& commands) {
        return new CCameraPreviewDlg(shell, camera, commands);
    };
    table.Add({.group = CameraPaneGroupId::Capture, .create = create, .needs = PanelNeeds::CameraOrVideo});
}
