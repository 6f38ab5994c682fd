#include "measure/panes/measurelist.h"

#include "measure/panes/exportcommands.h"
#include "measure/panes/listcolumns.h"
#include "measure/panes/measurelayer.h"
#include "measure/panes/measureoptions.h"
#include "measure/panes/register.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/icons.h"

#include <QApplication>
#include <QClipboard>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMenu>
#include <QScopedValueRollback>
#include <QToolBar>
#include <unordered_set>

using namespace Qt::StringLiterals;

CMeasurementPane::CMeasurementPane(Shell& shell, const CommandTable& table, Measuring& measuring)
    : m_shell(shell), m_table(table), m_measuring(measuring), m_model(new MeasureListModel(measuring, this)),
      m_list(new QTableView)
{
    m_list->setModel(m_model);
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_list->setAlternatingRowColors(true);
    m_list->setWordWrap(false);
    m_list->setTabKeyNavigation(false);
    m_list->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_list->verticalHeader()->hide();
    m_list->verticalHeader()->setDefaultSectionSize(m_list->fontMetrics().height() + 6);
    m_list->installEventFilter(this);
    QHeaderView* header = m_list->horizontalHeader();
    header->setHighlightSections(false);
    header->setMinimumSectionSize(ListColumnSetting::Narrowest);
    header->setMaximumSectionSize(ListColumnSetting::Widest);
    header->setContextMenuPolicy(Qt::CustomContextMenu);

    auto* bar = new QToolBar;
    bar->setOrientation(Qt::Vertical);
    bar->setIconSize({16, 16});
    AddActions(*bar);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(m_list);

    connect(header, &QWidget::customContextMenuRequested, this, &CMeasurementPane::ShowHeaderMenu);
    connect(header, &QHeaderView::sectionResized, this, &CMeasurementPane::KeepWidths);
    connect(m_model, &QAbstractItemModel::modelReset, this, &CMeasurementPane::ShowColumns);
    connect(m_list->selectionModel(), &QItemSelectionModel::selectionChanged, this, &CMeasurementPane::SelectObjects);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CMeasurementPane::Follow);
    Follow(shell.GetFrontView().Get());
}

void CMeasurementPane::AddActions(QToolBar& bar)
{
    const auto add = [&](const char* icon, const char* text, std::function<void()> run) {
        return bar.addAction(ProgramIcon(icon), glossan_string(text), this, [run = std::move(run)] { Guarded(run); });
    };
    add("configure", "ids_settings", [this] { ShowOptions(); });
    for (const ExportRow& row : ExportRows())
        m_exports.push_back(add(row.icon, row.text, [this, &row] { row.run(m_shell, *m_model->Doc(), m_measuring); }));

    const auto addSwitch = [&](const char* icon, const char* text, std::function<void()> toggle,
                               std::function<bool()> isOn) {
        QAction* action = add(icon, text, std::move(toggle));
        action->setCheckable(true);
        const auto show = [action, isOn = std::move(isOn)] { action->setChecked(isOn()); };
        connect(action, &QAction::triggered, action, show); // it may not have come to it
        connect(&m_measuring.Definitions(), &CustomDefinitions::Changed, action, show);
        show();
    };
    addSwitch(
        "document-export-table", "ids_csvplus", [this] { ToggleCsvLog(this, m_measuring.Log()); },
        [this] { return m_measuring.Log().IsOn(); });
    addSwitch(
        "view-list-tree", "ids_showsub",
        [this] {
            DefinitionSet set = m_measuring.Definitions().Get();
            set.showsMembers = !set.showsMembers;
            m_measuring.Definitions().Set(std::move(set));
        },
        [this] { return m_measuring.Definitions().Get().showsMembers; });
}

void CMeasurementPane::Follow(CScopeView* view)
{
    auto* layer = view ? view->FindLayer<MeasureLayer>() : nullptr;
    if (m_model->Doc()) disconnect(m_model->Doc(), nullptr, this, nullptr);
    m_model->Follow(layer ? &layer->Document() : nullptr);
    const auto enable = [this] {
        const bool hasObjects = m_model->Doc() && m_model->Doc()->GetObjectCount() > 0;
        for (QAction* each : m_exports)
            each->setEnabled(hasObjects);
    };
    enable();
    if (!layer) return;
    connect(&layer->Document(), &CMeasureDoc::Changed, this, [this, enable](const MeasureChange& change) {
        enable();
        if (change.kind != MeasureChangeKind::Values) SelectRows();
    });
    SelectRows();
}

// ---- Columns

void CMeasurementPane::ShowColumns()
{
    {
        const QScopedValueRollback following(m_isFollowing, true);
        const ListLayout& columns = m_model->Columns();
        for (size_t i = 0; i < columns.size(); ++i)
            m_list->setColumnWidth(int(i), columns[i].width);
    }
    SelectRows();
}

void CMeasurementPane::KeepWidths()
{
    if (m_isFollowing) return;
    std::vector<int> widths;
    int shown = 0;
    for (const ListColumnSetting& each : m_measuring.Definitions().Get().layout)
        widths.push_back(each.visible ? m_list->columnWidth(shown++) : each.width);
    m_measuring.Definitions().KeepColumnWidths(widths);
}

void CMeasurementPane::HideColumn(int column)
{
    DefinitionSet set = m_measuring.Definitions().Get();
    for (ListColumnSetting& each : set.layout)
        if (each.visible && column-- == 0) each.visible = false;
    m_measuring.Definitions().Set(std::move(set));
}

void CMeasurementPane::ShowHeaderMenu(QPoint at)
{
    QMenu menu;
    const int column = m_list->horizontalHeader()->logicalIndexAt(at);
    menu.addAction(glossan_string("ids_menuhide"), this, [this, column] { Guarded([&] { HideColumn(column); }); })
        ->setEnabled(column >= 0);
    menu.addAction(glossan_string("ids_menuselect"), this, &CMeasurementPane::ShowOptions);
    menu.addSeparator();
    ColumnPresets presets(m_measuring.Definitions());
    presets.Fill(*menu.addMenu(glossan_string("ids_menupreset")), this);
    menu.exec(m_list->horizontalHeader()->mapToGlobal(at));
}

void CMeasurementPane::ShowOptions()
{
    ShowMeasureOptions(m_shell, m_table, kMeasureListPage);
}

// ---- Selecting

void CMeasurementPane::SelectObjects()
{
    if (m_isFollowing || m_model->IsChanging() || !m_model->Rows()) return;
    const auto& rows = m_model->Rows()->Objects().Get();
    std::vector<Mobj*> objects;
    std::unordered_set<const MeasureGroup*> groups;
    for (const QModelIndex& index : m_list->selectionModel()->selectedRows()) {
        if (size_t(index.row()) >= rows.size()) continue; // statistics stand for no object
        const auto& [object, ownGroup] = rows[size_t(index.row())];
        const MeasureGroup* group = ownGroup ? ownGroup : m_model->Rows()->Layer().FindGroupOf(object);
        if (!group)
            objects.push_back(object);
        else if (groups.insert(group).second)
            objects.insert(objects.end(), group->members.begin(), group->members.end());
    }
    {
        const QScopedValueRollback following(m_isFollowing, true);
        m_model->Doc()->Select(objects);
    }
    if (!groups.empty()) SelectRows(); // of the other members
}

void CMeasurementPane::SelectRows()
{
    if (m_isFollowing || !m_model->Rows()) return;
    const QScopedValueRollback following(m_isFollowing, true);
    const ListRows& rows = m_model->Rows()->Objects();
    QItemSelection selection;
    int last = -1;
    for (const Mobj* object : m_model->Doc()->Selected()) {
        const int row = rows.Find(*object).Row();
        if (row < 0 || row == last) continue;
        last = row;
        if (!selection.isEmpty() && selection.back().bottom() == row - 1)
            selection.back() = QItemSelectionRange(selection.back().topLeft(), m_model->index(row, 0));
        else
            selection.append(QItemSelectionRange(m_model->index(row, 0)));
    }
    m_list->selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    if (last >= 0) m_list->scrollTo(m_model->index(last, std::max(0, m_list->columnAt(0))));
}

// ---- Keys

bool CMeasurementPane::eventFilter(QObject* watched, QEvent* event)
{
    const bool isAsked = event->type() == QEvent::ShortcutOverride; // before the key is taken for the menus
    if (!isAsked && event->type() != QEvent::KeyPress) return QWidget::eventFilter(watched, event);
    const auto* key = static_cast<QKeyEvent*>(event);
    const bool copies = key->matches(QKeySequence::Copy), deletes = key->key() == Qt::Key_Delete;
    if (isAsked && (copies || deletes || key->matches(QKeySequence::SelectAll))) {
        event->accept();
        return true;
    }
    if (isAsked || (!copies && !deletes)) return QWidget::eventFilter(watched, event);
    copies ? CopyRows() : DeleteObjects();
    return true;
}

void CMeasurementPane::CopyRows() const
{
    QModelIndexList rows = m_list->selectionModel()->selectedRows();
    if (rows.isEmpty()) return;
    std::sort(rows.begin(), rows.end());
    const auto line = [this](auto textOf) {
        QStringList cells;
        for (int column = 0; column < m_model->columnCount(); ++column)
            cells << textOf(column);
        return cells.join(u'\t');
    };
    QStringList lines{line([this](int column) { return m_model->Rows()->TitleWithUnit(column); })};
    for (const QModelIndex& row : rows)
        lines << line([&](int column) { return m_model->Rows()->Text(row.row(), column); });
    QApplication::clipboard()->setText(lines.join("\r\n"_L1));
}

void CMeasurementPane::DeleteObjects()
{
    CScopeView* view = m_shell.GetFrontView().Get();
    auto* layer = view ? view->FindLayer<MeasureLayer>() : nullptr;
    if (layer) Guarded([&] { layer->Edit(EditAction::Delete); });
}

void RegisterMeasureList(CommandTable& table, Measuring& measuring)
{
    constexpr Editions kEdition = Editions::Microscope;
    table.Add(PaneRow{CMeasurementPane::kId, "ids_sheet", "view-list-details", Qt::BottomDockWidgetArea, false,
                      [&](Shell& shell) { return new CMeasurementPane(shell, table, measuring); }, kEdition});
    table.Add(PreferenceRow{kMeasureListPage, 400, [&](Shell& shell) { return MakeMeasureListPage(shell, measuring); },
                            kEdition, kMeasureOptions});
}
