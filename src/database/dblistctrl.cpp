#include "database/dblistctrl.h"

#include "database/celleditor.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"
#include "widgets/plaintexts.h"
#include "widgets/timefield.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>
#include <QToolTip>
#include <set>

using namespace Qt::StringLiterals;

namespace {

int RecordRowHeight(const QFontMetrics& metrics)
{
    return metrics.height() * 3 / 2; // room for the editors
}

// Grid lines, and a tip for a text that is cut off.
class RecordCellDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        return {QStyledItemDelegate::sizeHint(option, index).width(), RecordRowHeight(option.fontMetrics)};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        QColor line = option.palette.color(QPalette::Text);
        line.setAlphaF(0.12f);
        const QRect cell = option.rect;
        painter->fillRect(cell.right(), cell.top(), 1, cell.height() - 1, line);
        painter->fillRect(cell.left(), cell.bottom(), cell.width(), 1, line);
    }

    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override
    {
        if (!index.isValid() || sizeHint(option, index).width() <= option.rect.width()) return false;
        QToolTip::showText(event->globalPos(), WrapTip(index.data().toString()), view);
        return true;
    }
};

} // namespace

CDbListCtrl::CDbListCtrl(QWidget* parent) : CListCtrlCy({}, parent)
{
    setItemDelegate(new RecordCellDelegate(this));
    setSelectionMode(ExtendedSelection);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // a page is what fits
    header()->setSectionResizeMode(QHeaderView::Interactive);
    header()->setStretchLastSection(false);
    header()->setFirstSectionMovable(true);
    header()->setSectionsClickable(true);
    header()->setSortIndicatorShown(true);
    header()->setTextElideMode(Qt::ElideRight);
    header()->viewport()->installEventFilter(this);
    connect(header(), &QHeaderView::sectionClicked, this,
            [this](int shown) { emit HeaderClicked(FindColumnByListIndex(shown)); });
    connect(header(), &QHeaderView::sectionMoved, this, &CDbListCtrl::OnHeaderEndDrag);
}

// ---- Columns

void CDbListCtrl::RebuildColumns(const ColumnList& columns)
{
    const QScopedValueRollback rebuilding(m_rebuilding, true);
    ShowRecords({}, m_formats);
    m_columns = columns;
    const std::vector<int> visible = VisibleColumns(columns);
    m_shown = {visible.begin(), visible.end()};
    QStringList captions;
    for (int column : m_shown)
        captions << columns[column].caption;
    setColumnCount(int(captions.size()));
    setHeaderLabels(captions);
    for (int shown = 0; shown < columnCount(); ++shown)
        header()->moveSection(header()->visualIndex(shown), shown);
    ApplyColumnWidths();
}

void CDbListCtrl::ShowSortMark(const QString& columnId, bool descending)
{
    header()->setSortIndicator(ShownAt(FindColumnById(m_columns, columnId)),
                               descending ? Qt::DescendingOrder : Qt::AscendingOrder);
}

int CDbListCtrl::UsableWidth() const
{
    constexpr int kMargin = 8;
    return std::max(1, contentsRect().width() - kMargin - style()->pixelMetric(QStyle::PM_ScrollBarExtent));
}

void CDbListCtrl::ApplyColumnWidths()
{
    m_laidOutWidth = width();
    m_pixelWidths.clear();
    for (int shown = 0; shown < m_shown.size(); ++shown) {
        setColumnWidth(shown, int(int64_t(UsableWidth()) * m_columns[m_shown[shown]].width / kWholeWidth));
        m_pixelWidths << columnWidth(shown);
    }
    PlaceEditor();
}

bool CDbListCtrl::OnHeaderEvent(QEvent& event)
{
    if (event.type() == QEvent::MouseButtonPress) EndEdit(true);
    if (event.type() == QEvent::MouseButtonRelease) OnHeaderEndTrack();
    if (event.type() != QEvent::ContextMenu) return false;
    const auto& request = static_cast<QContextMenuEvent&>(event);
    const int x = request.pos().x(), grip = style()->pixelMetric(QStyle::PM_HeaderGripMargin);
    const bool onDivider = header()->logicalIndexAt(std::max(0, x - grip)) != header()->logicalIndexAt(x + grip);
    if (!onDivider) emit HeaderMenuRequested(FindColumnByListIndex(header()->logicalIndexAt(x)), request.globalPos());
    return true;
}

void CDbListCtrl::OnHeaderEndTrack()
{
    for (int shown = 0; shown < m_pixelWidths.size(); ++shown) {
        const int pixels = columnWidth(shown), column = FindColumnByListIndex(shown);
        if (std::exchange(m_pixelWidths[shown], pixels) == pixels) continue;
        m_columns[column].width = int(int64_t(pixels) * kWholeWidth / UsableWidth());
        emit WidthDragged(column, m_columns[column].width);
    }
}

void CDbListCtrl::OnHeaderEndDrag()
{
    if (m_rebuilding) return;
    std::vector<int> order;
    for (int place = 0; place < columnCount(); ++place)
        order.push_back(FindColumnByListIndex(header()->logicalIndex(place)));
    emit OrderDragged(order);
}

// Also called when only the viewport changes, as when a drag brings up the scroll bar.
void CDbListCtrl::resizeEvent(QResizeEvent* event)
{
    CListCtrlCy::resizeEvent(event);
    if (width() != m_laidOutWidth) ApplyColumnWidths();
    if (std::exchange(m_laidOutRows, RowsPerPage()) != RowsPerPage()) emit RowsPerPageChanged();
}

// ---- Rows

int CDbListCtrl::RowsPerPage() const
{
    return viewport()->height() / RecordRowHeight(fontMetrics());
}

void CDbListCtrl::SetEmptyText(const QString& text)
{
    m_emptyText = text;
    viewport()->update();
}

void CDbListCtrl::paintEvent(QPaintEvent* event)
{
    CListCtrlCy::paintEvent(event);
    if (!m_records.empty()) return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_emptyText);
}

// What was selected stays so, and a cell stays open with all that was typed: a page is also filled anew when its window
// gets another height.
void CDbListCtrl::ShowRecords(std::vector<DbRecord> records, const DbFormats& formats)
{
    const int edited = m_editor ? m_records[m_editedCell.row()].id : 0, editedColumn = m_editedCell.column();
    if (const auto kept = std::ranges::find(records, edited, &DbRecord::id); kept != records.end()) {
        const int column = FindColumnByListIndex(editedColumn);
        kept->values[column] = m_records[m_editedCell.row()].values[column]; // below the editor, no other was seen
    } else {
        EndEdit(true);
        if (m_editor) CloseEditor(); // a refused value comes back with its record
    }
    std::set<int> selected;
    for (const DbRecord& record : SelectedRecords())
        selected.insert(record.id);
    const QModelIndex cell = currentIndex();
    const int current = cell.isValid() ? m_records[cell.row()].id : 0;
    clear();
    m_records = std::move(records);
    m_sent.clear();
    m_formats = formats;
    for (const DbRecord& record : m_records) {
        QStringList cells;
        for (int column : m_shown)
            cells << GetDbCellText(m_columns[column], record.values.value(column), formats);
        auto* item = new QTreeWidgetItem(cells);
        addTopLevelItem(item);
        item->setSelected(selected.contains(record.id));
        if (record.id == current) setCurrentItem(item, cell.column(), QItemSelectionModel::NoUpdate);
        if (record.id == edited) m_editedCell = indexFromItem(item, editedColumn);
    }
    if (m_editor) return PlaceEditor();
    OpenRefused();
    if (m_editor && hasFocus()) m_editor->setFocus();
}

void CDbListCtrl::ShowValue(int recordId, int column, const QVariant& value)
{
    const auto record = std::ranges::find(m_records, recordId, &DbRecord::id);
    m_sent.erase({recordId, column});
    if (record == m_records.end()) return;
    record->values[column] = value;
    const ColumnConfig& config = m_columns[column];
    // Not rounded, or it would look as if the digits that were typed had been lost.
    const QString text =
        config.kind == KindFloat ? GetDbEditText(config.kind, value) : GetDbCellText(config, value, m_formats);
    if (config.visible) topLevelItem(int(record - m_records.begin()))->setText(ShownAt(column), text);
}

const DbRecord* CDbListCtrl::FindRecord(int id) const
{
    const auto record = std::ranges::find(m_records, id, &DbRecord::id);
    return record == m_records.end() ? nullptr : &*record;
}

std::vector<DbRecord> CDbListCtrl::SelectedRecords() const
{
    std::vector<DbRecord> selected;
    for (int row = 0; row < topLevelItemCount(); ++row)
        if (topLevelItem(row)->isSelected()) selected.push_back(m_records[row]);
    return selected;
}

void CDbListCtrl::mousePressEvent(QMouseEvent* event)
{
    EndEdit(true);
    const QModelIndex cell = indexAt(event->pos());
    if (event->button() == Qt::LeftButton && cell.isValid()) BeginEdit(cell.row(), cell.column());
    if (!m_editor || m_editedCell != indexAt(event->pos())) CListCtrlCy::mousePressEvent(event);
}

void CDbListCtrl::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_editor) CListCtrlCy::mouseMoveEvent(event); // the click that began an edit selects nothing
}

void CDbListCtrl::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QModelIndex cell = indexAt(event->pos());
    if (event->button() == Qt::LeftButton && !m_editor) OpenCell(cell);
}

void CDbListCtrl::OpenCell(const QModelIndex& cell)
{
    if (cell.isValid()) emit CellOpened(m_records[cell.row()].id, FindColumnByListIndex(cell.column()));
}

void CDbListCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    const QModelIndex cell = event->reason() == QContextMenuEvent::Mouse ? indexAt(event->pos()) : currentIndex();
    if (cell.isValid())
        emit CellMenuRequested(m_records[cell.row()].id, FindColumnByListIndex(cell.column()), event->globalPos());
}

// Enter opens as a double click does. Space edits as a click does, and F2 as in other lists while no camera takes it.
void CDbListCtrl::keyPressEvent(QKeyEvent* event)
{
    const QModelIndex cell = currentIndex();
    const int key = event->key();
    if (key == Qt::Key_Return || key == Qt::Key_Enter) return OpenCell(cell);
    const bool edits = key == Qt::Key_F2 || (key == Qt::Key_Space && event->modifiers() == Qt::NoModifier);
    if (edits && cell.isValid()) BeginEdit(cell.row(), cell.column());
    if (!m_editor || !m_editor->hasFocus()) CListCtrlCy::keyPressEvent(event);
}

// ---- Editing in place

bool CDbListCtrl::CanEdit(int listColumn) const
{
    const int column = FindColumnByListIndex(listColumn);
    return column >= kFixedColumns && m_columns[column].kind != KindFile;
}

void CDbListCtrl::BeginEdit(int row, int listColumn, Qt::FocusReason reason)
{
    EndEdit(true);
    if (!CanEdit(listColumn)) return;
    const QPersistentModelIndex cell = model()->index(row, listColumn);
    if (m_editor && m_editedCell == cell) return m_editor->setFocus();
    if (!m_refused.empty() && !GivesUpRefused()) return;
    if (!cell.isValid()) return; // the page was filled anew below the question
    const int column = FindColumnByListIndex(listColumn);
    const ColumnKind kind = m_columns[column].kind;
    const QVariant value = m_records[row].values.value(column);
    const auto sent = m_sent.find({m_records[row].id, column}); // a slow server may still be at it
    if (sent != m_sent.end())
        OpenEditor(row, listColumn, sent->second);
    else
        OpenEditor(row, listColumn, IsTypedKind(kind) ? GetDbEditText(kind, value) : value);
    m_valueBefore = GetEditorValue(*m_editor, kind);
    m_editor->setFocus(reason);
    auto* line = qobject_cast<QLineEdit*>(m_editor);
    if (line && kind != KindText) line->selectAll(); // also while its window isn't active, after a question
}

// As the cells are read; invalid beyond the page.
QModelIndex CDbListCtrl::NextToEdit(const QModelIndex& cell, int step) const
{
    const int columns = columnCount(), cells = columns * topLevelItemCount();
    for (int next = cell.row() * columns + header()->visualIndex(cell.column()) + step; next >= 0 && next < cells;
         next += step)
        if (const int column = header()->logicalIndex(next % columns); CanEdit(column))
            return model()->index(next / columns, column);
    return {};
}

void CDbListCtrl::EditNext(bool forward)
{
    const QModelIndex cell = NextToEdit(m_editedCell, forward ? 1 : -1);
    FinishEdit(true);
    if (cell.isValid() && !m_editor)
        BeginEdit(cell.row(), cell.column(), forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}

// The picker of an empty cell proposes the present: Enter accepts that, and so does whoever types it. A click elsewhere
// and Tab don't.
bool CDbListCtrl::IsProposal() const
{
    const int column = FindColumnByListIndex(m_editedCell.column());
    return IsDateKind(m_columns[column].kind) && !m_records[m_editedCell.row()].values.value(column).isValid();
}

void CDbListCtrl::OpenEditor(int row, int listColumn, const QVariant& value)
{
    const ColumnConfig& config = m_columns[FindColumnByListIndex(listColumn)];
    m_editor = MakeCellEditor(config, value, u"yyyy-MM-dd"_s);
    m_editedCell = model()->index(row, listColumn);
    selectionModel()->setCurrentIndex(m_editedCell, QItemSelectionModel::NoUpdate); // the keys go on from there
    m_editor->setAccessibleName(config.caption);
    m_editor->setParent(viewport());
    m_editor->setAttribute(Qt::WA_NoMousePropagation);
    m_editor->installEventFilter(this);
    PlaceEditor();
    m_editor->show();
}

void CDbListCtrl::Refuse(int recordId, int column, const QVariant& entered)
{
    EndEdit(true);
    if (m_editor) CloseEditor(); // it was refused before, and comes back after this one
    m_sent.erase({recordId, column});
    m_refused.push_back({recordId, m_columns[column].id, entered});
    OpenRefused();
    if (m_editor) m_editor->setFocus();
}

void CDbListCtrl::TakeRefused(const std::vector<Refused>& refused)
{
    m_refused = refused;
    std::erase_if(m_refused, [this](const Refused& each) { return FindColumnById(m_columns, each.columnId) < 0; });
}

std::vector<int> CDbListCtrl::RecordsOfRefused() const
{
    std::vector<int> records;
    for (const Refused& refused : m_refused)
        records.push_back(refused.recordId);
    return records;
}

void CDbListCtrl::KeepRefusedOf(const std::vector<DbRecord>& existing)
{
    std::erase_if(m_refused, [&](const Refused& refused) {
        return std::ranges::find(existing, refused.recordId, &DbRecord::id) == existing.end();
    });
    if (!m_editor) OpenRefused(); // the one before it
}

void CDbListCtrl::OpenRefused()
{
    if (m_refused.empty()) return;
    const auto& [recordId, columnId, entered] = m_refused.back();
    const auto record = std::ranges::find(m_records, recordId, &DbRecord::id);
    const int column = FindColumnById(m_columns, columnId), shown = ShownAt(column);
    if (record == m_records.end() || shown < 0) return;
    // What is no date stays to be corrected; what isn't typed then is as the cell has it.
    const QVariant stored = record->values.value(column);
    const bool isNoDate = IsNoDate(m_columns[column].kind, entered);
    OpenEditor(int(record - m_records.begin()), shown, isNoDate ? stored : entered);
    if (isNoDate) {
        auto* field = static_cast<TimeField*>(m_editor);
        field->setText(entered.toString());
        field->selectAll();
    }
    m_valueBefore = stored;
}

// Without a question, what is typed next would go into the refused cell instead of the one that was clicked. One on
// another page would be forgotten.
bool CDbListCtrl::GivesUpRefused()
{
    const bool givesUp = AskYesNo(this, glossan_string("ids_dbgiveup"), DefaultAnswer::No);
    if (givesUp && !m_refused.empty()) { // it may have gone with its record meanwhile
        if (m_editor) CloseEditor();
        m_refused.pop_back();
        OpenRefused();
    }
    if (m_editor) m_editor->setFocus();
    return m_refused.empty();
}

// Over its cell; a date needs all of its digits seen, however narrow the column is.
void CDbListCtrl::PlaceEditor()
{
    if (!m_editor || !m_editedCell.isValid()) return;
    QRect place = visualRect(m_editedCell);
    if (IsDateKind(m_columns[FindColumnByListIndex(m_editedCell.column())].kind)) {
        place.setWidth(std::max(place.width(), m_editor->sizeHint().width()));
        place.moveRight(std::min(place.right(), viewport()->rect().right()));
    }
    m_editor->setGeometry(place);
}

void CDbListCtrl::scrollContentsBy(int dx, int dy)
{
    CListCtrlCy::scrollContentsBy(dx, dy);
    PlaceEditor();
}

void CDbListCtrl::CloseEditor()
{
    QWidget* editor = std::exchange(m_editor, nullptr);
    if (window()->focusWidget() == editor) setFocus(); // also while a dialog is in front
    editor->hide();
    editor->deleteLater();
}

void CDbListCtrl::EndEdit(bool commit)
{
    if (!m_editor) return;
    const ColumnKind kind = m_columns[FindColumnByListIndex(m_editedCell.column())].kind;
    const bool isRefused = !m_refused.empty() && GetEditorValue(*m_editor, kind) == m_refused.back().entered;
    if (!commit || !isRefused) FinishEdit(commit);
}

void CDbListCtrl::FinishEdit(bool commit)
{
    const int column = FindColumnByListIndex(m_editedCell.column());
    const ColumnKind kind = m_columns[column].kind;
    if (IsProposal() && static_cast<TimeField*>(m_editor)->isModified()) m_valueBefore.clear();
    const QVariant entered = GetEditorValue(*m_editor, kind);
    if (!m_refused.empty()) m_refused.pop_back();
    CloseEditor();
    const bool isKnownKind = std::ranges::count(kColumnKinds, kind) > 0;
    const DbRecord& record = m_records[m_editedCell.row()];
    if (commit && isKnownKind && entered != m_valueBefore) {
        m_sent[{record.id, column}] = entered;
        emit CellEdited(record.id, column, entered, record.values.value(column));
    }
    OpenRefused(); // one from before
    if (m_editor && window()->focusWidget() == this) m_editor->setFocus();
}

bool CDbListCtrl::OnEditorEvent(QEvent& event)
{
    // Not when the focus goes to the editor's own list, calendar or menu, to another program, or to a dialog: the
    // server may still have the cell before, and a question about it, while the user has begun with this one.
    const bool comesBack = QApplication::activePopupWidget() || QApplication::activeModalWidget();
    if (event.type() == QEvent::FocusOut && !comesBack && MovesInWindow(static_cast<QFocusEvent&>(event)))
        EndEdit(true);
    if (event.type() != QEvent::KeyPress) return false;
    const int key = static_cast<QKeyEvent&>(event).key();
    if (key == Qt::Key_Tab || key == Qt::Key_Backtab) return EditNext(key == Qt::Key_Tab), true;
    if (key != Qt::Key_Return && key != Qt::Key_Enter && key != Qt::Key_Escape) return false;
    if (IsProposal()) m_valueBefore.clear();
    FinishEdit(key != Qt::Key_Escape);
    return true;
}

bool CDbListCtrl::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == m_editor) return OnEditorEvent(*event);
    if (watched == header()->viewport()) return OnHeaderEvent(*event);
    return CListCtrlCy::eventFilter(watched, event);
}
