#include "camera/panels/camerapreviewdlg.h"

#include "camera/panels/register.h"
#include "camera/settings.h"
#include "capture/commandids.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "widgets/icons.h"

#include <QComboBox>
#include <QFormLayout>
#include <QPushButton>
#include <QSignalBlocker>
#include <set>

using namespace Qt::StringLiterals;

namespace {
constexpr const char* kName = "IDD_CAMERATRIGGER";

QString SizeText(const QSize& size)
{
    return u"%1 %2 %3"_s.arg(size.width()).arg(glossan_string("ids_mul")).arg(size.height());
}

void Select(QComboBox& list, int value)
{
    list.setCurrentIndex(std::max(0, list.findData(value)));
}
} // namespace

CCameraPreviewDlg::CCameraPreviewDlg(Shell& shell, LiveCamera& camera, const CommandTable& commands)
    : CCameraBaseDlg(shell, camera), m_commands(commands), m_form(new QFormLayout(this))
{
    m_snap = MakeButton(m_snapCommand);
    m_record = MakeButton(m_recordCommand);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(m_snap);
    buttons->addWidget(m_record);
    m_form->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    m_form->addRow(buttons);
    m_resolutions = AddList("live", u"Live:"_s, [this](int index) { Camera().OnSetLiveResolution(index); });
    m_stills = AddList("snap", u"Snap:"_s, [this](int index) { Camera().SetStillSize(index); });
    m_formats = AddList("format", u"Format:"_s, [this](int format) { Camera().SetFormat(CaptureFormat(format)); });
    m_depths =
        AddList("depth", u"Bit Depth:"_s, [this](int depth) { Camera().Put(CameraOptionCode::BitDepth, depth); });
    connect(&camera, &LiveCamera::StillChoiceChanged, this, [this] {
        FillSizes();
        FillCaptureFormats();
        UpdateEnabled();
    });
    glossan_dialog(this, kName);
    OnPreferencesChanged();
}

QComboBox* CCameraPreviewDlg::AddList(const char* objectName, const QString& name,
                                      std::function<void(int value)> choose)
{
    auto* list = new QComboBox;
    list->setObjectName(QLatin1String(objectName));
    list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_form->addRow(name, list);
    connect(list, &QComboBox::activated, this,
            [list, choose = std::move(choose)] { Guarded([&] { choose(list->currentData().toInt()); }); });
    return list;
}

// What the buttons do, they do to the live picture, whatever window is in front.
QPushButton* CCameraPreviewDlg::MakeButton(const Command* const& command)
{
    auto* button = new QPushButton;
    connect(button, &QPushButton::clicked, this, [this, &command] {
        if (CVideoFrame* window = CurrentVideoFrame(GetShell())) Run(*command, {GetShell(), window, window->View()});
    });
    return button;
}

void CCameraPreviewDlg::OnPreferencesChanged()
{
    const Services& services = GetShell().GetServices();
    const auto quickSave = QuickSaveButton(services.profile.Get(QuickSaveButtonSetting(services.edition)));
    const auto assign = [&](QPushButton& button, bool saves, CommandId id, const QString& text) {
        const Command* command = m_commands.Find(saves ? kQuickSaveCommand : id);
        button.setText(saves ? glossan_string("ids_quicksave") : glossan_dlgtext(kName, text));
        button.setIcon(ProgramIcon(command->icon));
        return command;
    };
    m_savesAtOnce = quickSave == QuickSaveButton::Record;
    m_snapCommand = assign(*m_snap, quickSave == QuickSaveButton::Snap, CaptureCommands::kCaptureImage, u"Snap"_s);
    m_recordCommand = assign(*m_record, m_savesAtOnce, CaptureCommands::kRecord, u"Record"_s);
    UpdateEnabled();
}

void CCameraPreviewDlg::OnStateChanged(bool, uint32_t bits)
{
    if (bits & (VideoSizeChanged | ReadoutChanged)) FillSizes();
    UpdateEnabled();
}

void CCameraPreviewDlg::Arrange(const CameraLayout& layout)
{
    m_form->setRowVisible(m_depths, layout.IsSdk() && layout.formatType == FormatType::BitDepth);
}

void CCameraPreviewDlg::UpdateFromCamera()
{
    FillSizes();
    FillCaptureFormats();
    UpdateEnabled();
}

void CCameraPreviewDlg::FillSizes()
{
    const CameraModelInfo& model = Camera().Model();
    m_resolutions->clear();
    for (const QSize& size : model.resolutions)
        m_resolutions->addItem(SizeText(size), m_resolutions->count());
    m_resolutions->setCurrentIndex(Camera().Resolution());

    // A still may be a frame, or have a size of its own.
    const QSize live = model.resolutions.empty() ? QSize() : model.resolutions[size_t(Camera().Resolution())];
    m_stills->clear();
    m_stills->addItem(SizeText(live), -1);
    for (int i = 0; i < int(model.stills.size()); ++i)
        if (model.stills[size_t(i)] != live) m_stills->addItem(SizeText(model.stills[size_t(i)]), i);
    Select(*m_stills, Camera().StillSize());
}

void CCameraPreviewDlg::FillCaptureFormats()
{
    m_formats->clear();
    for (CaptureFormat format : Camera().Formats())
        m_formats->addItem(QStringList{u"RGB24"_s, u"RAW"_s, u"RGB48"_s}[int(format)], int(format));
    Select(*m_formats, int(Camera().GetCaptureFormat()));

    m_depths->clear();
    if (const auto depths = Camera().Range(CameraOptionCode::BitDepth)) // the sensor has two ways to be read
        for (int depth : std::set{depths->min, depths->max})
            m_depths->addItem(glossan_string("ids_bits", {QString::number(depth)}), depth);
    Select(*m_depths, Camera().Get(CameraOptionCode::BitDepth));
}

void CCameraPreviewDlg::OnOptionChanged(CameraOptionCode option)
{
    if (option == CameraOptionCode::BitDepth) UpdateFromCamera();
}

// What is being taken keeps its size and format.
void CCameraPreviewDlg::UpdateEnabled()
{
    const uint32_t state = Camera().State();
    const bool isRecording = state & Recording, isTaking = state & TakingStill;
    const bool isApart = m_stills->currentData().toInt() >= 0;
    m_snap->setEnabled(!isTaking && !(isApart && state));
    m_record->setEnabled(isRecording || !state);
    if (m_savesAtOnce) {
        m_record->setEnabled(m_snap->isEnabled());
    } else {
        m_record->setIcon(ProgramIcon(isRecording ? "media-playback-stop" : "media-record"));
        m_record->setText(glossan_dlgtext(kName, isRecording ? u"Stop"_s : u"Record"_s));
    }
    m_resolutions->setEnabled(!state && m_resolutions->count() > 1);
    m_stills->setEnabled(!isTaking && m_stills->count() > 1);
    m_formats->setEnabled(!isTaking && m_formats->count() > 1);
    m_depths->setEnabled(!state && m_depths->count() > 1);
}

void RegisterPreviewPanel(CameraPanelTable& table)
{
    const auto create = [](Shell& shell, LiveCamera& camera, const CommandTable& commands) {
        return new CCameraPreviewDlg(shell, camera, commands);
    };
    table.Add({.group = CameraPaneGroupId::Capture, .create = create, .needs = PanelNeeds::CameraOrVideo});
}
