#include "count/manualdlg.h"

#include "count/countexport.h"
#include "count/countlistctrl.h"
#include "count/countpreset.h"
#include "count/manualdlgs.h"
#include "measure/panes/exportcommands.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "widgets/messages.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QGridLayout>
#include <QMenu>

using namespace Qt::StringLiterals;

static constexpr BoolSetting kShowSequence{"CountManual", "showSeq"};
static constexpr int kClassColorColumn = 2, kCountColumn = 3, kPercentColumn = 4;

CCountManualDlg::CCountManualDlg(Shell& shell, Counting& counting, ManualCountLayer& layer)
    : CCountToolDlg(shell.Window()), m_shell(shell),
      m_counting(counting), m_tool{.showSequence = counting.services.profile.Get(kShowSequence)},
      m_list(new CCountListCtrl({"ids_current", "ids_type", "ids_color", "ids_count", "ids_perct"}))
{
    setWindowTitle(u"Manual Count"_s);
    auto* sequence = new QCheckBox(u"&Show the sequence"_s);
    sequence->setChecked(m_tool.showSequence);
    connect(sequence, &QCheckBox::toggled, this, [this](bool checked) {
        m_counting.services.profile.Set(kShowSequence, m_tool.showSequence = checked);
        OnChanged();
    });
    auto* layout = new QGridLayout(this);
    layout->addWidget(m_list, 0, 0);
    layout->addWidget(sequence, 1, 0);
    layout->addLayout(MakeButtons(), 0, 1, 2, 1);
    glossan_dialog(this, "IDD_COUNT_MANUAL");
    ConnectList();
    AttachView(layer);

    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CCountManualDlg::FollowFrontView);
}

// ---- The image

void CCountManualDlg::AttachView(ManualCountLayer& layer)
{
    m_layer = &layer;
    if (layer.classes.empty()) layer.classes = m_counting.defaultManualClasses;
    connect(&layer, &ManualCountLayer::MarksChanged, this, &CCountManualDlg::FillClassList);
    // By then another image may have come to the front.
    connect(&layer, &QObject::destroyed, this, &CCountManualDlg::FollowFrontView, Qt::QueuedConnection);
    m_tool.currentClass = std::min(m_tool.currentClass, int(layer.classes.size()) - 1);
    OnChanged();
    emit m_counting.StateChanged();
}

void CCountManualDlg::DetachView()
{
    if (!m_layer) return;
    m_layer->disconnect(this);
    m_layer->SetTool(std::nullopt);
    m_layer = nullptr;
    emit m_counting.StateChanged();
}

void CCountManualDlg::FollowFrontView()
{
    const CScopeView* view = m_shell.GetFrontView().Get();
    auto* front = view ? view->FindLayer<ManualCountLayer>() : nullptr;
    if (front && front != m_layer && !IsClosed()) {
        DetachView();
        AttachView(*front);
    }
    if (!m_layer) reject();
}

void CCountManualDlg::done(int result)
{
    DetachView();
    CCountToolDlg::done(result);
}

CountManualClasses& CCountManualDlg::Classes()
{
    if (!m_layer) throw Cancelled();
    return m_layer->classes;
}

// ---- Controls

QLayout* CCountManualDlg::MakeButtons()
{
    auto* column = new QVBoxLayout;
    AddButton(*column, "add", u"&Add..."_s, [this] { OnAddClass(); });
    m_delete = AddButton(*column, "delete", u"&Delete"_s, [this] { OnDeleteClass(); });
    m_reset = AddButton(*column, "reset", u"&Reset"_s, [this] { OnResetClass(); });
    m_erase = AddButton(*column, "erase", u"&Erase"_s, [this] { OnErase(); });
    m_erase->setCheckable(true);
    column->addWidget(new CCountPreset(kManualPresets, m_counting.services.profile,
                                       {.current = [this] { return CountManualSaveV2{Classes()}.ToBytes(); },
                                        .apply = [this](const QByteArray& data) { LoadPreset(data); },
                                        .canSave = [this] { return !Classes().empty(); }}));
    column->addWidget(m_export = MakeExportButton());
    column->addStretch();
    AddButton(*column, "close", u"&Close"_s, [this] { reject(); });
    return column;
}

QPushButton* CCountManualDlg::MakeExportButton()
{
    auto* button = new QPushButton(u"E&xport"_s);
    button->setObjectName(u"export"_s);
    button->setAutoDefault(false);
    auto* menu = new QMenu(button);
    const auto add = [&](const QString& text, void (CCountManualDlg::*run)()) {
        menu->addAction(text, this, [this, run] { Guarded([&] { (this->*run)(); }); });
    };
    add(u"Export to Microsoft &Excel"_s, &CCountManualDlg::ExportToExcel);
    add(u"Export to &Clipboard"_s, &CCountManualDlg::ExportToClipboard);
    add(u"Export to &Image"_s, &CCountManualDlg::ExportManualCountImage);
    glossan_menu(menu);
    button->setMenu(menu);
    return button;
}

void CCountManualDlg::ConnectList()
{
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CCountManualDlg::EnableButtons);
    connect(m_list, &CCountListCtrl::Checked, this, [this](int row, bool checked) {
        m_tool.currentClass = checked ? row : -1;
        m_tool.erase = false;
        m_list->SelectRow(row);
        OnChanged();
    });
    connect(m_list, &CCountListCtrl::Renamed, this, [this](int row, const QString& name) {
        if (m_layer) m_layer->classes[size_t(row)].name = name;
        OnChanged();
    });
    connect(m_list, &CCountListCtrl::ColorChosen, this, [this](int row, int, QRgb color) {
        if (m_layer) m_layer->classes[size_t(row)].color = color;
        OnChanged();
    });
}

void CCountManualDlg::OnChanged()
{
    if (!m_layer) return;
    m_counting.defaultManualClasses = m_layer->classes;
    std::ranges::for_each(m_counting.defaultManualClasses, ClearMarks);
    m_layer->SetTool(m_tool);
    m_erase->setChecked(m_tool.erase);
    m_erase->setIcon(ProgramIcon(m_tool.erase ? "draw-eraser-delete-objects" : "draw-eraser"));
    FillClassList();
    EnableButtons();
}

void CCountManualDlg::EnableButtons()
{
    const size_t classes = m_layer ? m_layer->classes.size() : 0;
    const bool isSelected = size_t(m_list->CurrentRow()) < classes; // not the total
    m_delete->setEnabled(isSelected);
    m_reset->setEnabled(isSelected);
    m_export->setEnabled(classes > 0);
}

void CCountManualDlg::FillClassList()
{
    const size_t total = TotalMarks(m_layer->classes);
    std::vector<CCountListCtrl::Row> rows;
    for (const CountManualClass& each : m_layer->classes)
        rows.push_back({int(rows.size()) == m_tool.currentClass,
                        each.name,
                        ShownName(each),
                        {{kClassColorColumn, {each.color, DefaultClassColor(rows.size())}}},
                        {{kCountColumn, QString::number(each.marks.size())},
                         {kPercentColumn, MarkPercentText(each.marks.size(), total)}}});
    if (rows.size() > 1)
        rows.push_back(
            {.checked = std::nullopt,
             .name = glossan_string("ids_total"),
             .texts = {{kCountColumn, QString::number(total)}, {kPercentColumn, total > 0 ? u"100%"_s : QString()}}});
    m_list->SetRows(std::move(rows));
}

// ---- Commands

void CCountManualDlg::OnAddClass()
{
    CCountManualAddDlg dialog(this, m_counting.services.profile, DefaultClassColor(Classes().size()));
    if (dialog.exec() != QDialog::Accepted) return;
    m_tool.currentClass = int(Classes().size());
    m_tool.erase = false;
    Classes().push_back(dialog.Class());
    OnChanged();
    m_list->SelectRow(m_tool.currentClass);
}

// They can't be had again. False also when the dialog has gone on to another image meanwhile.
bool CCountManualDlg::MayRemoveMarks(const QString& question, std::span<const CountManualClass> classes)
{
    const ManualCountLayer* layer = m_layer;
    const auto mayLose = [layer](const CountManualClass& each) { return layer->MayLoseMarks(each); };
    if (!layer || std::ranges::none_of(classes, mayLose)) return true;
    return AskYesNo(this, question, DefaultAnswer::No) && m_layer == layer;
}

bool CCountManualDlg::MayRemoveSelectedMarks()
{
    const CountManualClass& selected = Classes()[size_t(m_list->CurrentRow())];
    return MayRemoveMarks(glossan_string("ids_removemarks", {ShownName(selected)}), {&selected, 1});
}

void CCountManualDlg::OnDeleteClass()
{
    if (!MayRemoveSelectedMarks()) return;
    const int row = m_list->CurrentRow();
    Classes().erase(Classes().begin() + row);
    if (row == m_tool.currentClass) m_tool.currentClass = -1;
    if (row < m_tool.currentClass) --m_tool.currentClass;
    OnChanged();
    m_list->clearSelection(); // Qt has moved it to a neighbour
}

void CCountManualDlg::OnResetClass()
{
    if (!MayRemoveSelectedMarks()) return;
    ClearMarks(Classes()[size_t(m_list->CurrentRow())]);
    OnChanged();
}

void CCountManualDlg::OnErase()
{
    m_tool.erase = !m_tool.erase;
    m_tool.currentClass = -1;
    OnChanged();
}

void CCountManualDlg::LoadPreset(const QByteArray& data)
{
    CountManualClasses loaded = CountManualSaveV2::FromBytes(data).classes;
    if (!MayRemoveMarks(glossan_string("ids_removeallmarks"), Classes())) return;
    Classes() = std::move(loaded);
    OnChanged();
}

void CCountManualDlg::ExportToExcel()
{
    ManualCountLayer* layer = m_layer; // another image may come to the front meanwhile
    const QByteArray workbook = ManualCountsAsWorkbook(Classes());
    const QString path = AskExportPath(m_shell, ExcelFile());
    if (path.isEmpty()) return;
    SaveAndOpen(this, path, workbook, [layer] { layer->MarkExported(); });
}

void CCountManualDlg::ExportToClipboard()
{
    QApplication::clipboard()->setText(ManualCountsAsText(Classes()));
    m_layer->MarkExported();
}

// The picture is taken first: a live one goes on behind the dialog.
void CCountManualDlg::ExportManualCountImage()
{
    const CountManualClasses classes = Classes();
    ManualCountLayer* layer = m_layer;
    const CScopeView& view = layer->View();
    NewImage marked{.scale = view.Source().Scale()};
    const PackedDib picture = view.Source().Copy(&marked.info.capture);
    CManualCountExportDlg dialog(this, m_counting.services.profile, picture.Height());
    if (picture.IsNull() || dialog.exec() != QDialog::Accepted) return;
    marked.image = WithMarks(picture, classes, dialog.Style(m_tool.showSequence));
    const StillImage* exported = m_shell.OpenImageWindow(std::move(marked))->Still();
    connect(exported, &StillImage::Changed, layer, [exported, layer, classes] {
        if (!exported->IsModified() && !exported->Path().isEmpty() && layer->classes == classes) layer->MarkExported();
    });
}
