#include "measure/calibration/nosedlg.h"

#include "capture/live/videoframe.h"
#include "measure/calibration/calibrate.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QSerialPortInfo>

using namespace Qt::StringLiterals;

namespace {

// Those on USB come first: hardly a microscope hangs on another.
QStringList SerialPorts()
{
    QStringList ports;
    for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts())
        ports << port.portName();
    std::ranges::sort(ports, {},
                      [](const QString& name) { return std::tuple(name.startsWith(u"ttyS"), name.size(), name); });
    return ports;
}

// Renames an objective. Without a name, it is called by its position.
class CNoseNameDlg : public CNameDlg {
public:
    CNoseNameDlg(QWidget* parent, const QString& name, int index, std::function<bool(const QString&)> isFree)
        : CNameDlg(
              parent,
              {.title = u"Rename"_s, .text = name, .maxLength = NosepieceConfig::kMaxNameLength, .required = false}),
          m_index(index), m_isFree(std::move(isFree))
    {
    }
    QString ObjectiveName() const { return Name().isEmpty() ? DefaultObjectiveName(m_index) : Name(); }
    void accept() override
    {
        if (m_isFree(ObjectiveName())) return CNameDlg::accept();
        ShowMessage(this, glossan_string("ids_calibratedlgmagnificationexists", {ObjectiveName()}), MessageKind::Error);
    }

private:
    int m_index;
    std::function<bool(const QString&)> m_isFree;
};

} // namespace

CNoseDlg::CNoseDlg(Shell& shell, LiveCamera& camera, Calibration& calibration, const QString& codesFile)
    : QDialog(shell.Window()), m_shell(shell), m_camera(camera), m_calibration(calibration), m_codesFile(codesFile),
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
    connect(m_slots, &CNumEdit::TextEdited, this, &CNoseDlg::OnSlotCountChanged);
    connect(m_vendor, &QComboBox::activated, this, &CNoseDlg::OnVendorChanged);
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
    // Without a vendor, the calibration table alone counts.
    m_vendor->addItem(u"%1 (%2)"_s.arg(glossan_string("ids_na"), glossan_string("ids_dis")));
    for (const NosepieceVendor& vendor : BuildNosepieceVendorList(m_shell.GetServices().edition.branding.company))
        m_vendor->addItem(glossan_dlgtext("IDD_NOSE", vendor.name), vendor.key);
    m_vendor->setCurrentIndex(std::max(0, m_vendor->findData(m_config.vendor)));
    m_type->addItems({glossan_string("ids_elc"), glossan_string("ids_mau")});
    m_type->setCurrentIndex(m_config.electric ? 0 : 1);
    m_port->setEditable(true);
    m_port->setCompleter(nullptr); // it would make ttyUSB10 of ttyUSB1
    m_port->addItems(SerialPorts());
    if (!m_config.port.isEmpty() && m_port->findText(m_config.port) < 0) m_port->addItem(m_config.port); // unplugged
    m_port->setCurrentIndex(m_port->findText(m_config.port));
    m_slots->SetFailureKeys("ids_intminmax", "ids_integerinvalid");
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

// What is refused leaves the list as it is, and the field shows its length again.
void CNoseDlg::OnSlotCountChanged()
{
    if (Guarded([this] { m_slots->Commit(); })) return;
    m_slots->SetValue(double(m_config.objectives.size()));
    m_slots->selectAll();
}

void CNoseDlg::OnVendorChanged()
{
    std::vector<int> codes;
    if (m_vendor->currentData().toString() != kKirvel || !LoadKirvelCodes(m_codesFile, codes)) return;
    m_slots->SetText(QString::number(codes.size()));
    OnSlotCountChanged();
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
    CNoseNameDlg dialog(this, name, index, [=, this](const QString& typed) { return IsNameFree(typed, index); });
    if (dialog.exec() != QDialog::Accepted) return;
    name = dialog.ObjectiveName();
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
