#include "camera/camerapreviewdlg.h"

#include "platform/glossan/glossan.h"
#include "view/icons.h"

#include <QComboBox>
#include <QFormLayout>
#include <QPushButton>
#include <set>

using namespace Qt::StringLiterals;

constexpr const char* kName = "IDD_CAMERATRIGGER";

CCameraPreviewDlg::CCameraPreviewDlg(Shell& shell, LiveCamera& camera, const CommandTable& commands)
    : CCameraBaseDlg(shell, camera), m_commands(commands), m_form(new QFormLayout(this)),
      m_snap(MakeButton(u"Snap"_s, 30835)), m_record(MakeButton(u"Record"_s, 30823)), m_resolutions(new QComboBox),
      m_depths(new QComboBox)
{
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(m_snap);
    buttons->addWidget(m_record);
    m_form->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    m_form->addRow(buttons);
    m_form->addRow(u"Live:"_s, m_resolutions);
    m_form->addRow(u"Format:"_s, m_depths);
    for (QComboBox* box : {m_resolutions, m_depths})
        box->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    connect(m_resolutions, &QComboBox::activated, this,
            [this](int index) { Guarded([&] { Camera().SetResolution(index); }); });
    connect(m_depths, &QComboBox::activated, this,
            [this] { Guarded([&] { Camera().Put(CameraOption::BitDepth, m_depths->currentData().toInt()); }); });
    glossan_dialog(this, kName);
}

QPushButton* CCameraPreviewDlg::MakeButton(const QString& text, int command)
{
    auto* button = new QPushButton(text);
    const Command* row = m_commands.Find({CommandOwner::LiveFrame, command});
    button->setIcon(ProgramIcon(row->icon));
    connect(button, &QPushButton::clicked, this, [this, row] {
        ChildWindow* window = GetShell().ActiveWindow();
        Run(*row, {GetShell(), window, window ? window->View() : nullptr});
    });
    return button;
}

void CCameraPreviewDlg::UpdateFromCamera()
{
    m_resolutions->clear();
    for (const QSize& size : Camera().Model().resolutions)
        m_resolutions->addItem(u"%1 %2 %3"_s.arg(size.width()).arg(glossan_string("ids_mul")).arg(size.height()));
    m_resolutions->setCurrentIndex(Camera().Resolution());

    m_depths->clear();
    const auto depths = Camera().Range(CameraOption::BitDepth);
    m_form->setRowVisible(m_depths, depths.has_value());
    if (depths) // the sensor has two ways to be read
        for (int depth : std::set{depths->min, depths->max})
            m_depths->addItem(glossan_string("ids_bitdepth", {QString::number(depth)}), depth);
    OnOptionChanged(CameraOption::BitDepth);
    OnStateChanged();
}

void CCameraPreviewDlg::OnOptionChanged(CameraOption option)
{
    if (option == CameraOption::BitDepth)
        m_depths->setCurrentIndex(m_depths->findData(Camera().Get(CameraOption::BitDepth)));
}

// What is being taken keeps its format.
void CCameraPreviewDlg::OnStateChanged()
{
    const bool isRecording = Camera().State() & Recording;
    m_record->setIcon(ProgramIcon(isRecording ? "media-playback-stop" : "media-record"));
    m_record->setText(glossan_dlgtext(kName, isRecording ? u"Stop"_s : u"Record"_s));
    m_snap->setEnabled(!(Camera().State() & TakingStill));
    m_resolutions->setEnabled(!Camera().State() && m_resolutions->count() > 1);
    m_depths->setEnabled(!Camera().State() && m_depths->count() > 1);
}
