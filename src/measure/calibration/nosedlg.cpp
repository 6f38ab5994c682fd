#include "measure/calibration/nosedlg.h"

#include "capture/live/videoframe.h"
#include "measure/calibration/calibrate.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

// Those on USB come first: hardly a microscope hangs on another.
QStringList SerialPorts()
{
    const QDir devices(u"/dev"_s);
    QStringList ports;
    for (const QString& pattern : {u"ttyUSB*"_s, u"ttyACM*"_s, u"ttyS*"_s})
        ports += devices.entryList({pattern}, QDir::System, QDir::Name);
    return ports;
}

} // namespace

CNoseDlg::CNoseDlg(Shell& shell, LiveCamera& camera, Calibration& calibration)
    : QDialog(shell.Window()), m_shell(shell), m_camera(camera), m_calibration(calibration),
      m_config(calibration.Nosepiece()), m_vendor(new QComboBox), m_type(new QComboBox), m_port(new QComboBox),
      m_slots(new CNumEdit(NosepieceConfig::kMinSlots, NosepieceConfig::kMaxSlots, CNumEdit::Policy::Refuse)),
      m_list(new CListCtrlCy({glossan_string("ids_name"), glossan_string("ids_res")})),
      m_rename(new QPushButton(u"&Rename..."_s)), m_calibrate(new QPushButton(u"C&alibrate..."_s))
{
    setWindowTitle(u"Nosepieces"_s);
    setAttribute(Qt::WA_DeleteOnClose);
    if (m_config.objectives.empty()) m_config.SetCount(NosepieceConfig::kDefaultSlots);
    AddRows();
    glossan_dialog(this, "IDD_NOSE");

    connect(m_slots, &CNumEdit::ValueChanged, this, [this] {
        m_config.SetCount(m_slots->GetInt());
        FillList();
    });
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CNoseDlg::UpdateButtons);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &CNoseDlg::OnRename);
    connect(m_rename, &QPushButton::clicked, this, &CNoseDlg::OnRename);
    connect(m_calibrate, &QPushButton::clicked, this, [this] { Guarded([this] { OnCalibrate(); }); });
    connect(&camera, &LiveCamera::Opened, this, &CNoseDlg::UpdateButtons);
    connect(&camera, &LiveCamera::Closed, this, &CNoseDlg::UpdateButtons);
    FillList();
}

CNoseDlg::~CNoseDlg()
{
    delete m_calibrateDlg; // it would write into our copy
}

void CNoseDlg::AddRows()
{
    m_vendor->addItem(glossan_string("ids_none")); // the calibration table alone counts
    for (const NosepieceVendor& vendor : NosepieceVendors(m_shell.GetServices().edition.branding.company))
        m_vendor->addItem(vendor.name, vendor.key);
    m_vendor->setCurrentIndex(std::max(0, m_vendor->findData(m_config.vendor)));
    m_type->addItems({glossan_string("ids_elc"), glossan_string("ids_mau")});
    m_type->setCurrentIndex(m_config.electric ? 0 : 1);
    m_port->setEditable(true);
    m_port->addItems(SerialPorts());
    m_port->setEditText(m_config.port);
    m_slots->SetValue(
        std::clamp(int(m_config.objectives.size()), NosepieceConfig::kMinSlots, NosepieceConfig::kMaxSlots));

    auto* form = new QFormLayout(this);
    form->addRow(u"&Vendor:"_s, m_vendor);
    form->addRow(u"&Type:"_s, m_type);
    form->addRow(u"&COM:"_s, m_port);
    form->addRow(u"&Slot:"_s, m_slots);
    auto* note = new QLabel(u"The objectives are offered on the toolbar once there are a vendor and a port."_s);
    note->setWordWrap(true);
    form->addRow(note);
    form->addRow(m_list);
    auto* work = new QHBoxLayout;
    work->addStretch();
    work->addWidget(m_rename);
    work->addWidget(m_calibrate);
    form->addRow(work);
    form->addRow(MakeOkCancel(this));
}

void CNoseDlg::FillList()
{
    const int selected = m_list->CurrentRow();
    m_list->clear();
    for (const MagnificationEntry& objective : m_config.objectives) {
        const bool isCalibrated = objective.resolution > 0;
        auto* item = new QTreeWidgetItem(
            m_list,
            {objective.name, isCalibrated ? m_calibration.Units().FormatNumber(objective.resolution) : QString()});
        item->setTextAlignment(1, Qt::AlignCenter);
    }
    if (selected >= 0) m_list->SelectRow(std::min(selected, m_list->topLevelItemCount() - 1));
    UpdateButtons();
}

void CNoseDlg::UpdateButtons()
{
    const bool isSelected = m_list->CurrentRow() >= 0;
    m_rename->setEnabled(isSelected);
    m_calibrate->setEnabled(isSelected && m_camera.IsOpen());
    m_calibrate->setToolTip(m_camera.IsOpen() ? QString() : glossan_string("ids_needslive"));
}

bool CNoseDlg::IsNameFree(const QString& name, int index) const
{
    const auto& objectives = m_config.objectives;
    for (int i = 0; i < int(objectives.size()); ++i)
        if (i != index && objectives[size_t(i)].name == name) return false;
    return !m_calibration.Table().CalibrationNameExists(name);
}

void CNoseDlg::OnRename()
{
    const int index = m_list->CurrentRow();
    if (index < 0) return;
    QString& name = m_config.objectives[size_t(index)].name;
    const auto typed = AskName(this, {.title = u"Rename"_s,
                                      .label = u"&Name:"_s,
                                      .text = name,
                                      .maxLength = NosepieceConfig::kMaxNameLength,
                                      .required = false,
                                      .valid = [=, this](const QString& text) { return IsNameFree(text, index); }});
    if (!typed) return;
    name = typed->isEmpty() ? DefaultObjectiveName(index) : *typed;
    FillList();
}

void CNoseDlg::OnCalibrate()
{
    CVideoFrame* live = CurrentVideoFrame(m_shell);
    const int index = m_list->CurrentRow();
    if (!live || index < 0) return;
    const CalibrationTarget target{m_config.objectives[size_t(index)].name, [=, this](const MagnificationEntry& entry) {
                                       if (size_t(index) >= m_config.objectives.size()) return; // taken away meanwhile
                                       MagnificationEntry& objective = m_config.objectives[size_t(index)];
                                       objective.resolution = entry.resolution;
                                       objective.unit = entry.unit;
                                       FillList();
                                   }};
    m_shell.Activate(live);
    if (QDialog* dialog = CalibrateLive(m_shell, m_camera, *live->View(), m_calibration.Units(), target))
        m_calibrateDlg = dialog;
}

void CNoseDlg::accept()
{
    Guarded([this] {
        m_config.vendor = m_vendor->currentData().toString();
        m_config.port = m_port->currentText().trimmed();
        m_config.electric = m_type->currentIndex() == 0;
        m_calibration.SetNosepiece(m_config);
        QDialog::accept();
    });
}
