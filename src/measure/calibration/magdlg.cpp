#include "measure/calibration/magdlg.h"

#include "base/files.h"
#include "measure/calibration/unitcombo.h"
#include "platform/glossan/glossan.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

static FileType MagnFile()
{
    return {u"Magn Files"_s, u"magn"_s};
}

CMagDlg::CMagDlg(QWidget* parent, const Calibration& calibration, const QString& exportName)
    : QDialog(parent), m_units(calibration.Units()), m_table(calibration.Table()), m_exportName(exportName),
      m_list(new CListCtrlCy({glossan_string("ids_name"), glossan_string("ids_res") + u" (px/m)"_s}))
{
    setWindowTitle(u"Magnification"_s);
    m_list->headerItem()->setTextAlignment(1, Qt::AlignCenter);
    auto* grid = new QGridLayout(this);
    grid->addWidget(m_list, 0, 0);
    grid->addLayout(new QVBoxLayout, 0, 1);
    m_edit = AddButton(u"&Edit..."_s, &CMagDlg::OnEdit);
    m_delete = AddButton(u"&Delete"_s, &CMagDlg::OnDelete);
    m_clear = AddButton(u"&Clear All"_s, &CMagDlg::OnClearAll);
    m_up = AddButton(u"&Up"_s, &CMagDlg::OnUp);
    m_down = AddButton(u"Do&wn"_s, &CMagDlg::OnDown);
    m_export = AddButton(u"E&xport..."_s, &CMagDlg::OnExport);
    AddButton(u"&Import..."_s, &CMagDlg::OnImport);
    static_cast<QVBoxLayout*>(grid->itemAtPosition(0, 1)->layout())->addStretch();
    grid->addWidget(MakeOkCancel(this), 1, 0, 1, 2);
    resize(520, 380);
    glossan_dialog(this, "IDD_MAG");

    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CMagDlg::UpdateButtons);
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, &CMagDlg::OnEdit);
    FillList();
}

QPushButton* CMagDlg::AddButton(const QString& text, void (CMagDlg::*pressed)())
{
    auto* button = new QPushButton(text);
    button->setAutoDefault(false);
    static_cast<QGridLayout*>(layout())->itemAtPosition(0, 1)->layout()->addWidget(button);
    connect(button, &QPushButton::clicked, this, [this, pressed] { Guarded([&] { (this->*pressed)(); }); });
    return button;
}

void CMagDlg::FillList(int selected)
{
    m_list->clear();
    for (const MagnificationEntry& entry : m_table.entries) {
        auto* item = new QTreeWidgetItem(m_list, {entry.name, m_units.FormatNumber(entry.resolution)});
        item->setTextAlignment(1, Qt::AlignCenter);
    }
    if (selected >= 0) m_list->SelectRow(selected);
    UpdateButtons();
}

void CMagDlg::UpdateButtons()
{
    const int row = m_list->CurrentRow(), count = m_list->topLevelItemCount();
    m_edit->setEnabled(row >= 0);
    m_delete->setEnabled(row >= 0);
    m_up->setEnabled(row > 0);
    m_down->setEnabled(row >= 0 && row < count - 1);
    m_clear->setEnabled(count > 0);
    m_export->setEnabled(count > 0);
}

void CMagDlg::Move(int step)
{
    const int row = m_list->CurrentRow();
    m_table.SwapRecords(row, row + step);
    FillList(row + step);
}

void CMagDlg::OnEdit()
{
    const int row = m_list->CurrentRow();
    if (row >= 0 && CMagEditDlg(this, m_units, m_table, row).exec() == Accepted) FillList(row);
}

void CMagDlg::OnDelete()
{
    if (!AskYesNo(this, glossan_string("ids_deleteitem"))) return;
    const int row = m_list->CurrentRow();
    m_table.Remove(row);
    FillList();
}

void CMagDlg::OnClearAll()
{
    if (!AskYesNo(this, glossan_string("ids_deleteallitem"))) return;
    m_table = {};
    FillList();
}

void CMagDlg::OnExport()
{
    const QString path = AskSavePathOf(this, m_exportName + u'.' + MagnFile().extension, MagnFile().Filter());
    if (path.isEmpty()) return;
    MagnificationTable table = m_table;
    table.currentIndex = 0;
    SaveChosenFile(this, path, SaveCalibrationTable(table));
}

void CMagDlg::OnImport()
{
    if (!m_table.entries.empty() && !AskYesNo(this, glossan_string("ids_magimport"))) return;
    const QString path = AskOpenPath(this, MagnFile());
    if (path.isEmpty()) return;
    constexpr int64_t kLargest = 1 << 20;
    const QByteArray bytes = ReadChosenFile(this, path, kLargest);
    m_table.Replace(ForFile(path, [&bytes] { return LoadCalibrationTable(bytes); }).entries);
    FillList();
}

CMagEditDlg::CMagEditDlg(QWidget* parent, const UnitTable& units, MagnificationTable& table, int index)
    : QDialog(parent), m_table(table), m_index(index),
      m_shownResolution(units.FormatNumber(table.entries[size_t(index)].resolution)),
      m_name(MakeMagnificationCombo(table.entries[size_t(index)].name)),
      m_resolution(MakeRealNumberEdit(m_shownResolution)), m_unit(new CUnitCombo(units))
{
    setWindowTitle(u"Edit"_s);
    m_unit->Select(table.entries[size_t(index)].unit);
    auto* form = new QFormLayout(this);
    form->addRow(u"&Magnification:"_s, m_name);
    form->addRow(u"&Resolution:"_s, m_resolution);
    m_resolution->SetSuffix(glossan_string("ids_pixelpermeter"));
    form->addRow(u"&Unit:"_s, m_unit);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_CALIBRATE");
}

std::optional<MagnificationEntry> CMagEditDlg::Edited() const
{
    MagnificationEntry entry = m_table.entries[size_t(m_index)];
    m_name->setFocus();
    entry.name = GetMagnificationName(m_name->currentText());
    if (entry.name.isEmpty() || entry.name.size() > MagnificationEntry::kMaxNameLength)
        throw Failure("ids_calibratedlgmagnification");
    const int same = m_table.Find(entry.name);
    if (same >= 0 && same != m_index) throw Failure("ids_calibratedlgmagnificationexists", {entry.name});

    m_unit->setFocus();
    if (!m_unit->Unit()) return std::nullopt;
    entry.unit = m_unit->Unit()->abbreviation;

    m_resolution->setFocus();
    if (m_resolution->text() != m_shownResolution) entry.resolution = m_resolution->Commit();
    using Limits = std::numeric_limits<float>;
    if (ResolutionError(entry.resolution))
        throw Failure("ids_outofrange",
                      {QLocale().toString(Limits::min(), 'g', 2), QLocale().toString(Limits::max(), 'g', 2)});
    return entry;
}

void CMagEditDlg::accept()
{
    Guarded([this] {
        const std::optional<MagnificationEntry> entry = Edited();
        if (!entry) return;
        m_table.entries[size_t(m_index)] = *entry;
        QDialog::accept();
    });
}
