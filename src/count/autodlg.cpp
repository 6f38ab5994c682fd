#include "count/autodlg.h"

#include "count/countlistctrl.h"
#include "count/optiondlgs.h"
#include "count/resultpane.h"
#include "measure/calibration/calibrate.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QHBoxLayout>
#include <QMenu>

using namespace Qt::StringLiterals;

static constexpr int kColorColumn = 2, kLabelColorColumn = 3;

CCountAutoDlg::CCountAutoDlg(CountLayer& layer)
    : CCountToolDlg(&layer.View()), m_layer(layer),
      m_list(new CCountListCtrl({"ids_en", "ids_cate", "ids_color", "ids_llcolor"}))
{
    setWindowTitle(u"Count"_s);
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(m_list);
    layout->addLayout(MakeButtons());
    glossan_dialog(this, "IDD_COUNT_AUTO");
    ConnectList();
    FillList();

    connect(&layer, &CountLayer::Ended, this, &QDialog::reject);
    connect(&layer, &CountLayer::Activated, this, [this](bool active) {
        setVisible(active);
        if (m_method) m_method->setVisible(active);
    });
}

CCountAutoDlg* CCountAutoDlg::Of(const CScopeView& view)
{
    for (auto* dialog : view.findChildren<CCountAutoDlg*>())
        if (!dialog->IsClosed()) return dialog;
    return nullptr;
}

void CCountAutoDlg::done(int result)
{
    if (m_method) m_method->reject();
    m_layer.disconnect(this);
    CCountToolDlg::done(result);
    emit m_layer.GetCounting().StateChanged();
}

QLayout* CCountAutoDlg::MakeButtons()
{
    auto* column = new QVBoxLayout;
    column->addWidget(m_add = MakeAddButton());
    m_delete = AddButton(*column, "delete", u"&Delete"_s, [this] { OnDelete(); });
    m_edit = AddButton(*column, "edit", u"&Edit..."_s, [this] {
        OpenMethodDialog(m_layer.Categories()[size_t(m_list->CurrentRow())], m_list->CurrentRow());
    });
    m_options = AddButton(*column, "options", u"&Options..."_s, [this] { OnOptions(); });
    column->addWidget(new CCountPreset(
        kAutoPresets, m_layer.GetCounting().services.profile,
        {.current =
             [this] {
                 return CountAutoSave{m_layer.BitCount(), m_layer.Categories()}.ToJson().Dump();
             },
         .apply = [this](const QByteArray& data) { SetCategories(ReadPreset<CountAutoSave>(data).categories); },
         .bits = [this] { return m_layer.BitCount(); },
         .canLoad = [this] { return !m_method; }}));
    column->addStretch();
    return column;
}

QPushButton* CCountAutoDlg::MakeAddButton()
{
    const std::pair<QString, CountMethod> methods[] = {
        {u"&RGB Histogram..."_s, CountMethod::RgbHistogram}, {u"&HSV Histogram..."_s, CountMethod::HsvHistogram},
        {u"&Color Cube..."_s, CountMethod::ColorCube},       {u"&Watershed..."_s, CountMethod::Watershed},
        {u"OTSU &Dark..."_s, CountMethod::OtsuDark},         {u"OTSU &Bright..."_s, CountMethod::OtsuBright},
    };
    auto* button = new QPushButton(u"&Add"_s);
    button->setObjectName(u"add"_s);
    button->setAutoDefault(false);
    auto* menu = new QMenu(button);
    for (const auto& row : methods) {
        if (row.second == CountMethod::Watershed) menu->addSeparator();
        menu->addAction(row.first, this, [this, method = row.second] {
            Guarded([&] { OpenMethodDialog(NewCategory(m_layer.GetCounting().services.profile, method), -1); });
        });
    }
    glossan_menu(menu);
    button->setMenu(menu);
    return button;
}

void CCountAutoDlg::ConnectList()
{
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CCountAutoDlg::EnableButtons);
    connect(m_list, &CCountListCtrl::Checked, this, [this](int row, bool checked) {
        Change(row, [&](CountCategory& category) { category.param.enable = checked; });
    });
    connect(m_list, &CCountListCtrl::Renamed, this, [this](int row, const QString& name) {
        Change(row, [&](CountCategory& category) { category.name = name.trimmed(); });
    });
    connect(m_list, &CCountListCtrl::ColorChosen, this, [this](int row, int column, QRgb color) {
        Change(row, [&](CountCategory& category) {
            (column == kColorColumn ? category.color : category.filter.labelcolor) = color;
        });
    });
}

void CCountAutoDlg::FillList()
{
    std::vector<CCountListCtrl::Row> rows;
    for (const CountCategory& category : m_layer.Categories())
        rows.push_back({.checked = category.param.enable,
                        .name = category.name,
                        .colors = {{kColorColumn, {category.color, kDefaultCategoryColor}},
                                   {kLabelColorColumn, {category.filter.labelcolor, kDefaultLabelColor}}}});
    m_list->SetRows(std::move(rows));
    EnableButtons();
}

void CCountAutoDlg::EnableButtons()
{
    const bool isSelected = m_list->CurrentRow() >= 0;
    m_add->setEnabled(!m_method);
    m_delete->setEnabled(isSelected && !m_method);
    m_edit->setEnabled(isSelected && !m_method);
    m_options->setEnabled(isSelected);
}

void CCountAutoDlg::SetCategories(std::vector<CountCategory> categories)
{
    m_layer.SetCategories(std::move(categories));
    FillList();
}

void CCountAutoDlg::Change(int row, const std::function<void(CountCategory&)>& change)
{
    std::vector<CountCategory> categories = m_layer.Categories();
    change(categories.at(size_t(row)));
    if (categories != m_layer.Categories()) SetCategories(std::move(categories));
}

void CCountAutoDlg::OpenMethodDialog(CountCategory category, int row)
{
    if (m_method) return;
    m_method = CCountMethodDlg::Make(this, m_layer, std::move(category), row < 0);
    connect(m_method, &QDialog::finished, this, [this, row](int result) {
        const CountCategory edited = std::exchange(m_method, nullptr)->Category();
        EnableButtons();
        if (result != QDialog::Accepted) return;
        std::vector<CountCategory> categories = m_layer.Categories();
        (row < 0 ? categories.emplace_back() : categories[size_t(row)]) = edited;
        Guarded([&] { SetCategories(std::move(categories)); });
    });
    EnableButtons(); // first: from a grey button the keys go on in this dialog
    m_method->show();
    m_method->activateWindow(); // after a click in a menu the keys stay with this dialog, where Esc would close both
}

void CCountAutoDlg::OnDelete()
{
    m_layer.DeleteCategory(m_list->CurrentRow());
    m_list->clearSelection();
    FillList();
}

void CCountAutoDlg::OnOptions()
{
    const int row = m_list->CurrentRow();
    CCountOptionDlg dialog(this, m_layer.GetCounting(), m_layer.Categories()[size_t(row)]);
    if (dialog.exec() == QDialog::Accepted) Change(row, [&](CountCategory& category) { category = dialog.Category(); });
}

void OnCountAuto(Shell& shell, CountLayer& layer)
{
    if (CCountAutoDlg* open = CCountAutoDlg::Of(layer.View())) return open->activateWindow();
    if (!layer.CanStartCount()) return;
    CloseCalibrationDialogs(shell);
    shell.ShowPane(CCountResultPane::kId);
    auto* dialog = new CCountAutoDlg(layer);
    dialog->ShowOver(layer.View());
    // The categories of an image that was edited meanwhile, or whose count was ended, are counted anew.
    if (!layer.HasSession() && !layer.Categories().empty()) layer.SetCategories(layer.Categories());
    emit layer.GetCounting().StateChanged();
}

QString CountAutoHint(const CountLayer* layer)
{
    if (!layer || !layer->View().Still() || layer->CanStartCount()) return {};
    return glossan_string(layer->IsCountable() ? "ids_imagelocked" : "ids_countneedscolor");
}
