#include "measure/panes/measurelist.h"

#include "measure/panes/columnpresets.h"
#include "measure/panes/exportcommands.h"
#include "platform/glossan/glossan.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMenu>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <unordered_set>

using namespace Qt::StringLiterals;

CMeasureList::CMeasureList(Measuring& measuring)
    : m_measuring(measuring), m_model(new MeasureListModel(measuring, this))
{
    setModel(m_model);
    setFrameShape(QFrame::NoFrame);
    setSelectionBehavior(QAbstractItemView::SelectRows);
    setAlternatingRowColors(true);
    setWordWrap(false);
    setTabKeyNavigation(false);
    setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    QHeaderView* header = horizontalHeader();
    header->setHighlightSections(false);
    header->setMinimumSectionSize(ListColumnSetting::kMinWidth);
    header->setMaximumSectionSize(ListColumnSetting::kMaxWidth);
    header->setResizeContentsPrecision(0); // only the rows on the screen
    header->setContextMenuPolicy(Qt::CustomContextMenu);

    m_fitTimer.setSingleShot(true);
    m_fitTimer.callOnTimeout(this, &CMeasureList::FitColumns);
    const auto fitSoon = [this] { m_fitTimer.start(0); };
    connect(m_model, &QAbstractItemModel::dataChanged, this, fitSoon);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, fitSoon);
    connect(m_model, &QAbstractItemModel::modelReset, this, &CMeasureList::InitColumns);
    connect(header, &QWidget::customContextMenuRequested, this, &CMeasureList::ShowHeaderMenu);
    connect(header, &QHeaderView::sectionResized, this, &CMeasureList::SaveColumnWidths);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &CMeasureList::SelectObjects);
}

void CMeasureList::ActivateMeasureDoc(CMeasureDoc* doc)
{
    if (m_model->Doc()) disconnect(m_model->Doc(), nullptr, this, nullptr);
    m_model->SetDoc(doc);
    if (!doc) return;
    connect(doc, &CMeasureDoc::Changed, this, [this](const MeasureChange& change) {
        using enum MeasureChangeKind;
        if (change.kind != Values && change.kind != Scale) ShowSelectedObjectRow();
    });
}

// ---- Columns

void CMeasureList::InitColumns()
{
    {
        const QScopedValueRollback updating(m_isUpdating, true);
        for (int column = 0; const ListColumnSetting& each : m_model->Columns())
            setColumnWidth(column++, each.width);
    }
    m_fitTimer.start(0);
    ShowSelectedObjectRow();
}

// A column that the user hasn't sized grows with its texts: a pair of coordinates never fits the default width.
void CMeasureList::FitColumns()
{
    if (!isVisible()) return;
    const QScopedValueRollback updating(m_isUpdating, true);
    const MeasureListLayout columns = VisibleColumns(m_measuring.Definitions().Get().layout);
    for (int column = 0; column < int(columns.size()); ++column) {
        if (columns[size_t(column)].width != ListColumnSetting::kDefaultWidth) continue;
        const int needed = std::max(sizeHintForColumn(column), horizontalHeader()->sectionSizeHint(column));
        if (needed > columnWidth(column)) setColumnWidth(column, needed);
    }
}

void CMeasureList::SaveColumnWidths(int column)
{
    if (!m_isUpdating)
        m_measuring.Definitions().SaveColumnWidth(m_model->Columns()[size_t(column)].column, columnWidth(column));
}

void CMeasureList::HideColumn(int column)
{
    DefinitionSet set = m_measuring.Definitions().Get();
    for (ListColumnSetting& each : set.layout)
        if (each.visible && column-- == 0) each.visible = false;
    m_measuring.Definitions().Set(std::move(set));
}

void CMeasureList::ShowHeaderMenu(QPoint at)
{
    const int column = horizontalHeader()->logicalIndexAt(at);
    if (column < 0) return;
    QMenu menu;
    menu.addAction(glossan_string("ids_menuhide"), this, [this, column] { Guarded([&] { HideColumn(column); }); });
    menu.addAction(glossan_string("ids_menuselect"), this, &CMeasureList::OptionsWanted);
    menu.addSeparator();
    ColumnPresets presets(m_measuring.Definitions());
    presets.FillMenu(*menu.addMenu(glossan_string("ids_menupreset")), this);
    menu.exec(horizontalHeader()->mapToGlobal(at));
}

// ---- Selecting

std::vector<int> CMeasureList::SelectedRows() const
{
    std::vector<int> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows())
        rows.push_back(index.row());
    std::ranges::sort(rows);
    return rows;
}

// On the image an object is selected with its group. The rows stay as the user chose them, since Delete takes just
// those.
void CMeasureList::SelectObjects()
{
    const ResultRowSet* rows = m_model->Rows();
    if (m_isUpdating || m_model->IsChanging() || !rows) return;
    std::vector<Mobj*> objects;
    std::unordered_set<const MeasureGroup*> groups;
    for (int row : SelectedRows()) {
        const ListRowItem* item = rows->GetListRowItem(row);
        if (!item) continue;
        const MeasureGroup* group = item->group ? item->group : rows->Layer().FindGroupOf(item->object);
        if (!group)
            objects.push_back(item->object);
        else if (groups.insert(group).second)
            objects.insert(objects.end(), group->members.begin(), group->members.end());
    }
    const QScopedValueRollback updating(m_isUpdating, true);
    if (!objects.empty()) m_model->Doc()->Selection().Select(objects);
}

void CMeasureList::ShowSelectedObjectRow()
{
    if (m_isUpdating || !m_model->Rows()) return;
    const QScopedValueRollback updating(m_isUpdating, true);
    QItemSelection selection;
    int last = -1;
    for (const Mobj* object : m_model->Doc()->Selected()) {
        const int row = m_model->Rows()->GetListRowOfObject(*object);
        if (row < 0 || row == last) continue;
        last = row;
        if (!selection.isEmpty() && selection.back().bottom() == row - 1)
            selection.back() = QItemSelectionRange(selection.back().topLeft(), m_model->index(row, 0));
        else
            selection.append(QItemSelectionRange(m_model->index(row, 0)));
    }
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    if (last < 0) return;
    executeDelayedItemsLayout(); // the scroll bar must know the rows of the image that came to the front
    scrollTo(m_model->index(last, std::max(0, columnAt(0))));
}

// ---- Keys

bool CMeasureList::event(QEvent* event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::Resize) m_fitTimer.start(0);
    // These keys are for the rows here, not for the commands of the Edit menu.
    const auto* key = event->type() == QEvent::ShortcutOverride ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!key ||
        !(key->matches(QKeySequence::Copy) || key->matches(QKeySequence::SelectAll) || key->key() == Qt::Key_Delete))
        return QTableView::event(event);
    event->accept();
    return true;
}

void CMeasureList::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Copy))
        Guarded([this] { CopySelectedRows(); });
    else if (event->key() == Qt::Key_Delete)
        Guarded([&] { DeleteObjectsAt(SelectedRows(), !event->modifiers().testFlag(Qt::ShiftModifier)); });
    else
        QTableView::keyPressEvent(event);
}

// The menu of the pane is for its frame and toolbar.
void CMeasureList::contextMenuEvent(QContextMenuEvent* event)
{
    event->accept();
}

void CMeasureList::CopySelectedRows()
{
    if (!selectionModel()->hasSelection()) return;
    const auto rows = [this] { return SelectedRowsAsText(*this, true); };
    AwaitScripts(this, *m_model->Doc(), m_measuring, rows);
    QApplication::clipboard()->setText(rows());
}

// The row of a custom object stands for all its members. Other members of an object's group stay, ungrouped.
void CMeasureList::DeleteObjectsAt(const std::vector<int>& rows, bool asks)
{
    const auto objectsOfRows = [&] {
        std::vector<Mobj*> objects;
        std::unordered_set<const Mobj*> known;
        for (int row : rows)
            if (const ListRowItem* item = m_model->Rows() ? m_model->Rows()->GetListRowItem(row) : nullptr)
                std::ranges::copy_if(item->Objects(), std::back_inserter(objects),
                                     [&](const Mobj* each) { return known.insert(each).second; });
        return objects;
    };
    const std::vector<Mobj*> objects = objectsOfRows();
    if (objects.empty()) return;
    const CsvLog& log = m_measuring.Log();
    if (asks && !log.IsEnabled() && !AskYesNo(this, glossan_string("ids_removeitem"))) return;
    if (m_model->Doc())
        AwaitScripts(this, *m_model->Doc(), m_measuring, [&] { log.LinesOf(*m_model->Doc(), objectsOfRows()); });
    if (objectsOfRows() != objects) return; // another image came to the front meanwhile
    log.WriteCsvLog(*m_model->Doc(), objects);
    m_model->Doc()->DeleteObjects(objects);
}
