#include "measure/panes/measurelistpage.h"

#include "measure/custom/measuretablebundle.h"
#include "measure/panes/customtypedlgs.h"
#include "measure/panes/luamandlg.h"
#include "platform/glossan/glossan.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QListWidget>

using namespace Qt::StringLiterals;

CMeasureListPage::CMeasureListPage(CustomDefinitions& definitions, QString productName)
    : m_definitions(definitions), m_productName(std::move(productName)), m_layout(definitions.Get().layout),
      m_list(new QListWidget)
{
    auto* layout = new QGridLayout(this);
    layout->addWidget(m_list, 0, 0);
    layout->addLayout(MakeButtons(), 0, 1);
    layout->addWidget(MakeStatistics(), 1, 0, 1, 2);
    glossan_dialog(this, "IDD_MEASURELIST");

    FillColumnList(-1);
    ShowStatistics();
    connect(m_list, &QListWidget::currentRowChanged, this, &CMeasureListPage::EnableMoves);
    connect(m_list, &QListWidget::itemChanged, this, [this](QListWidgetItem* item) {
        m_layout[size_t(m_list->row(item))].visible = item->checkState() == Qt::Checked;
        emit Modified();
    });
}

QLayout* CMeasureListPage::MakeButtons()
{
    auto* buttons = new QVBoxLayout;
    m_up = AddButton(*buttons, "up", u"&Up"_s, [this] { Move(-1); });
    m_down = AddButton(*buttons, "down", u"&Down"_s, [this] { Move(1); });
    AddButton(*buttons, "default", u"De&fault"_s, [this] { ResetColumns(); });
    buttons->addStretch();
    AddButton(*buttons, "objects", u"Custom Object..."_s, [this] { CMeatypeDlg(this, m_definitions).exec(); });
    AddButton(*buttons, "columns", u"Custom Column..."_s, [this] { EditColumns(); });
    AddButton(*buttons, "rows", u"Custom Row..."_s, [this] { CRowtypeDlg(this, m_definitions).exec(); });
    AddButton(*buttons, "calculations", u"Custom Caculation..."_s, [this] { CLuamanDlg(this, m_definitions).exec(); });
    buttons->addStretch();
    AddButton(*buttons, "export", u"&Export..."_s, [this] { Export(); });
    AddButton(*buttons, "import", u"&Import..."_s, [this] { Import(); });
    return buttons;
}

QWidget* CMeasureListPage::MakeStatistics()
{
    const std::pair<Statistic, QString> boxes[] = {
        {Statistic::Count, u"Count"_s},
        {Statistic::Mean, u"Mean"_s},
        {Statistic::Population, u"Standard Deviation"_s},
        {Statistic::Max, u"Maximum"_s},
        {Statistic::Min, u"Minimum"_s},
        {Statistic::Sample, u"Sample Standard Deviation"_s},
    };
    constexpr int kColumns = 3;
    auto* group = new QGroupBox(u"Statistics"_s);
    auto* grid = new QGridLayout(group);
    for (int i = 0; const auto& [statistic, text] : boxes) {
        auto* box = m_statistics[size_t(statistic)] = new QCheckBox(text);
        box->setObjectName(QLatin1String(StatisticRows()[size_t(statistic)].isOn.name));
        connect(box, &QCheckBox::clicked, this, &CPreferencePage::Modified);
        grid->addWidget(box, i / kColumns, i % kColumns);
        ++i;
    }
    return group;
}

void CMeasureListPage::Apply()
{
    DefinitionSet set = m_definitions.Get();
    set.layout = m_layout;
    std::ranges::transform(m_statistics, set.statistics.begin(), &QCheckBox::isChecked);
    m_definitions.Set(std::move(set));
}

void CMeasureListPage::FillColumnList(int selected)
{
    const QSignalBlocker blocker(m_list);
    m_list->clear();
    for (const ListColumnSetting& each : m_layout) {
        auto* item = new QListWidgetItem(m_definitions.Get().Caption(each.column), m_list);
        item->setCheckState(each.visible ? Qt::Checked : Qt::Unchecked);
    }
    m_list->setCurrentRow(selected);
    EnableMoves();
}

void CMeasureListPage::ShowStatistics()
{
    for (size_t i = 0; i < m_statistics.size(); ++i)
        m_statistics[i]->setChecked(m_definitions.Get().statistics[i]);
}

// The number and the name stay first.
void CMeasureListPage::EnableMoves()
{
    constexpr int kFirstMovable = 2;
    const int row = m_list->currentRow();
    m_up->setEnabled(row > kFirstMovable);
    m_down->setEnabled(row >= kFirstMovable && row + 1 < m_list->count());
}

void CMeasureListPage::Move(int step)
{
    const int row = m_list->currentRow();
    std::swap(m_layout[size_t(row)], m_layout[size_t(row + step)]);
    FillColumnList(row + step);
    emit Modified();
}

// The widths stay in their places.
void CMeasureListPage::ResetColumns()
{
    const MeasureListLayout before = std::exchange(m_layout, DefaultLayout(m_definitions.Get().columns));
    for (size_t i = 0; i < std::min(before.size(), m_layout.size()); ++i)
        m_layout[i].width = before[i].width;
    FillColumnList(-1);
    emit Modified();
}

void CMeasureListPage::EditColumns()
{
    if (CColtypeDlg(this, m_definitions).exec() != QDialog::Accepted) return;
    FitLayout(m_layout, m_definitions.Get().columns);
    FillColumnList(-1);
    if (m_layout != m_definitions.Get().layout) emit Modified();
}

void CMeasureListPage::Export()
{
    const FileType type{glossan_string("ids_measuretablefile"), u"jmt"_s};
    const QString path = AskSavePathOf(this, m_productName + u'.' + type.extension, type.Filter());
    if (path.isEmpty()) return;
    DefinitionSet set = m_definitions.Get();
    set.layout = m_layout;
    WorkOnFile(this, path, [=] { ExportMeasureTable(set, path); });
}

void CMeasureListPage::Import()
{
    const QString path = AskOpenPath(this, {glossan_string("ids_measuretablefiles"), u"jmt"_s});
    if (path.isEmpty()) return;
    const auto set = std::make_shared<DefinitionSet>(m_definitions.Get());
    WorkOnFile(this, path, [=] { *set = ImportMeasureTable(*set, path); });
    m_definitions.Set(*set);
    m_layout = m_definitions.Get().layout;
    FillColumnList(-1);
    ShowStatistics();
}
