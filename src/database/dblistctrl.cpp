#include "database/dblistctrl.h"

#include "database/celleditor.h"
#include "platform/glossan/glossan.h"
#include "widgets/messages.h"
#include "widgets/opendialogs.h"
#include "widgets/plaintexts.h"
#include "widgets/timefield.h"

#include <QApplication>
#include <QComboBox>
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
        QStyleOptionViewItem own = option;
        if (index.data(Qt::ForegroundRole).isValid()) { // its colour tells something, also in a selected record
            painter->fillRect(option.rect, option.palette.base());
            own.state &= ~QStyle::State_Selected;
        }
        QStyledItemDelegate::paint(painter, own, index);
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

std::optional<Failure> RefusalOf(ColumnKind kind, const QVariant& entered)
{
    try {
        ParseEditorValue(kind, entered);
        return std::nullopt;
    } catch (const Failure& refusal) {
        return refusal;
    }
}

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
    EndEdit();
    const std::vector<DbRecord> records = m_records;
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
    ShowRecords(records, m_formats);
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
    if (event.type() == QEvent::MouseButtonPress) EndEdit();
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
    if (m_editor) scrollTo(m_editedCell);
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
    const int edited = m_editor ? EditedCell().recordId : 0, editedColumn = m_editedCell.column();
    std::set<int> selected;
    for (const DbRecord& record : SelectedRecords())
        selected.insert(record.id);
    const QModelIndex cell = currentIndex();
    const int current = cell.isValid() ? m_records[cell.row()].id : 0;
    clear();
    m_records = std::move(records);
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
    for (const DbEntry& entry : m_entries)
        ShowEntry(entry);
    PlaceEditor();
}

void CDbListCtrl::ShowValue(const DbCell& cell, const QVariant& value)
{
    const auto record = std::ranges::find(m_records, cell.recordId, &DbRecord::id);
    if (record == m_records.end()) return;
    const int column = FindColumnById(m_columns, cell.columnId);
    record->values[column] = value;
    if (const DbEntry* entry = FindEntry(cell)) return ShowEntry(*entry);
    const ColumnConfig& config = m_columns[column];
    // Not rounded, or it would look as if the digits that were typed had been lost.
    ShowText(cell,
             config.kind == KindFloat ? GetDbEditText(config.kind, value) : GetDbCellText(config, value, m_formats),
             {});
}

void CDbListCtrl::ShowText(const DbCell& cell, const QString& text, const QBrush& colour)
{
    const auto record = std::ranges::find(m_records, cell.recordId, &DbRecord::id);
    const int shown = ShownAt(FindColumnById(m_columns, cell.columnId));
    if (record == m_records.end() || shown < 0) return;
    QTreeWidgetItem* item = topLevelItem(int(record - m_records.begin()));
    item->setText(shown, text);
    item->setForeground(shown, colour);
}

void CDbListCtrl::ShowEntry(const DbEntry& entry)
{
    ShowText(entry.cell, TextOf(entry), entry.state == DbEntry::Waiting ? palette().placeholderText() : Qt::red);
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
    EndEdit();
    const QModelIndex cell = indexAt(event->pos());
    if (event->button() == Qt::LeftButton && cell.isValid()) BeginEdit(cell.row(), cell.column());
    if (!cell.isValid()) setCurrentIndex({}); // the keys are for none
    if (!m_editor) CListCtrlCy::mousePressEvent(event);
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
// Who goes on typing after a cell has ended is not to begin another one between two words.
void CDbListCtrl::keyPressEvent(QKeyEvent* event)
{
    const QModelIndex cell = currentIndex();
    const int key = event->key();
    if (key == Qt::Key_Return || key == Qt::Key_Enter) return OpenCell(cell);
    const bool wasTyping = std::exchange(m_isTyping, !event->text().isEmpty() && event->text().at(0).unicode() > ' ');
    const bool edits =
        key == Qt::Key_F2 || (key == Qt::Key_Space && event->modifiers() == Qt::NoModifier && !wasTyping);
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
    EndEdit();
    if (!CanEdit(listColumn)) return;
    const ColumnConfig& column = m_columns[FindColumnByListIndex(listColumn)];
    const QVariant stored = m_records[row].values.value(FindColumnByListIndex(listColumn));
    const DbCell cell{m_records[row].id, column.id};
    const DbEntry* entry = FindEntry(cell);
    const bool isNoDate = entry && IsNoDate(column.kind, entry->entered);
    m_known = entry ? entry->known : stored;
    m_wasRefused = IsRefused(cell);
    if (entry && !isNoDate)
        OpenEditor(row, listColumn, entry->entered);
    else
        OpenEditor(row, listColumn, IsTypedKind(column.kind) ? GetDbEditText(column.kind, stored) : stored);
    auto* line = qobject_cast<QLineEdit*>(m_editor);
    if (const auto* choice = qobject_cast<QComboBox*>(m_editor)) line = choice->lineEdit();
    if (isNoDate) line->setText(entry->entered.toString());
    m_valueBefore = GetEditorValue(*m_editor, column.kind);
    m_editor->setFocus(reason);
    const bool isNumber = IsNumericKind(column.kind) && !RefusalOf(column.kind, m_valueBefore);
    if (line && (isNumber || IsDateKind(column.kind))) line->selectAll(); // also while its window isn't active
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
    EndEdit();
    if (cell.isValid()) BeginEdit(cell.row(), cell.column(), forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}

DbCell CDbListCtrl::EditedCell() const
{
    return {m_records[m_editedCell.row()].id, m_columns[FindColumnByListIndex(m_editedCell.column())].id};
}

bool CDbListCtrl::IsEditedOutside(const std::vector<DbRecord>& records) const
{
    return m_editor && std::ranges::find(records, EditedCell().recordId, &DbRecord::id) == records.end();
}

// The picker of an empty cell proposes the present: Enter accepts that, and so does whoever types it. A click elsewhere
// and Tab don't.
bool CDbListCtrl::IsProposal() const
{
    const int column = FindColumnByListIndex(m_editedCell.column());
    return IsDateKind(m_columns[column].kind) && !m_records[m_editedCell.row()].values.value(column).isValid();
}

bool CDbListCtrl::HasTyped() const
{
    if (!m_editor) return false;
    if (IsProposal() && static_cast<TimeField*>(m_editor)->isModified()) return true;
    return GetEditorValue(*m_editor, m_columns[FindColumnByListIndex(m_editedCell.column())].kind) != m_valueBefore;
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

void CDbListCtrl::EndEdit(EditEnd end)
{
    if (!m_editor) return;
    const DbCell cell = EditedCell();
    const int column = FindColumnById(m_columns, cell.columnId);
    const ColumnKind kind = m_columns[column].kind;
    const QVariant entered = GetEditorValue(*m_editor, kind), stored = FindRecord(cell.recordId)->values.value(column);
    const DbEntry* entry = FindEntry(cell);
    const bool isRefused = IsRefused(cell), isKnownKind = std::ranges::count(kColumnKinds, kind) > 0;
    const bool isGivenUp = isRefused && m_wasRefused && end == EditEnd::Escape;
    const bool isMeant = isKnownKind && (end == EditEnd::Enter || (end == EditEnd::Leave && HasTyped()));
    const QVariant before = isRefused || IsProposal() ? stored : m_valueBefore;
    const bool isEntered = isMeant && entered != before;
    const std::optional<Failure> refusal = isEntered ? RefusalOf(kind, entered) : std::nullopt;
    CloseEditor();
    if (isEntered)
        Enter({cell, entered, m_known, refusal ? DbEntry::Refused : DbEntry::Waiting});
    else if (isGivenUp && entry->earlier.isValid())
        Enter({cell, entry->earlier, entry->known});
    else if (isGivenUp || (isRefused && isMeant))
        GiveUp(cell, stored);
    emit EditEnded();
    if (!refusal) return;
    emit CellRefused(cell, *refusal);
    if (end == EditEnd::Enter) BeginEdit(m_editedCell.row(), m_editedCell.column()); // it can be corrected at once
}

// ---- What is entered, but not stored

const DbEntry* CDbListCtrl::FindEntry(const DbCell& cell) const
{
    const auto entry = std::ranges::find(m_entries, cell, &DbEntry::cell);
    return entry == m_entries.end() ? nullptr : &*entry;
}

bool CDbListCtrl::IsRefused(const DbCell& cell) const
{
    const DbEntry* entry = FindEntry(cell);
    return entry && entry->state != DbEntry::Waiting;
}

DbEntry* CDbListCtrl::EntryAt(const DbCell& cell)
{
    return const_cast<DbEntry*>(FindEntry(cell));
}

QString CDbListCtrl::TextOf(const DbEntry& entry) const
{
    const ColumnConfig& config = m_columns[FindColumnById(m_columns, entry.cell.columnId)];
    const bool isText = IsTypedKind(config.kind) || IsNoDate(config.kind, entry.entered);
    return isText ? entry.entered.toString() : GetDbCellText(config, entry.entered, m_formats);
}

QString CDbListCtrl::Describe(const DbEntry& entry) const
{
    constexpr int kLongest = 60;
    return u"%1 %2, %3: %4"_s.arg(m_columns[kIdColumn].caption, QString::number(entry.cell.recordId),
                                  m_columns[FindColumnById(m_columns, entry.cell.columnId)].caption,
                                  TextOf(entry).left(kLongest));
}

void CDbListCtrl::Forget(const DbCell& cell)
{
    std::erase_if(m_entries, [&](const DbEntry& entry) { return entry.cell == cell; });
}

void CDbListCtrl::Enter(DbEntry entry)
{
    if (const DbEntry* before = FindEntry(entry.cell); before && entry.state == DbEntry::Refused)
        entry.earlier = before->state == DbEntry::Refused ? before->earlier : before->entered;
    Forget(entry.cell);
    m_entries.push_back(entry);
    ShowEntry(entry);
    if (entry.state == DbEntry::Waiting) emit CellEdited(entry.cell);
}

void CDbListCtrl::TakeEntries(const std::vector<DbEntry>& entries)
{
    m_entries = entries;
    std::erase_if(m_entries,
                  [this](const DbEntry& entry) { return FindColumnById(m_columns, entry.cell.columnId) < 0; });
    LeaveUnsent();
}

void CDbListCtrl::OnStored(const DbCell& cell, const QVariant& entered, const QVariant& stored)
{
    if (DbEntry* entry = EntryAt(cell)) {
        if (entry->earlier == entered) entry->earlier.clear();
        if (entry->entered == entered) Forget(cell);
    }
    SetKnown(cell, stored);
}

void CDbListCtrl::SetKnown(const DbCell& cell, const QVariant& value)
{
    if (m_editor && EditedCell() == cell) m_known = value;
    if (DbEntry* entry = EntryAt(cell)) entry->known = value;
    ShowValue(cell, value);
}

void CDbListCtrl::GiveUp(const DbCell& cell, const QVariant& found)
{
    const bool isEdited = m_editor && EditedCell() == cell;
    if (isEdited) CloseEditor();
    Forget(cell);
    ShowValue(cell, found);
    if (isEdited) emit EditEnded();
}

void CDbListCtrl::Refuse(const DbCell& cell, const QVariant& entered)
{
    DbEntry* entry = EntryAt(cell);
    if (!entry || entry->entered != entered) return;
    entry->state = DbEntry::Refused;
    ShowEntry(*entry);
}

void CDbListCtrl::RefuseAll()
{
    for (DbEntry& entry : m_entries) {
        entry.state = DbEntry::Refused;
        entry.earlier.clear();
        ShowEntry(entry);
    }
}

bool CDbListCtrl::SendAgain(const DbCell& cell)
{
    DbEntry* entry = EntryAt(cell);
    if (!entry) return false;
    const ColumnKind kind = m_columns[FindColumnById(m_columns, cell.columnId)].kind;
    // What isn't valid stays red, and what was entered before it is sent.
    if (!RefusalOf(kind, entry->entered)) entry->state = DbEntry::Waiting;
    ShowEntry(*entry);
    return true;
}

void CDbListCtrl::LeaveUnsent()
{
    for (DbEntry& entry : m_entries) {
        if (entry.state == DbEntry::Waiting) entry.state = DbEntry::Unsent;
        ShowEntry(entry);
    }
}

std::vector<DbCell> CDbListCtrl::TakeUnsent()
{
    std::vector<DbCell> cells;
    for (const DbEntry& entry : m_entries)
        if (entry.state == DbEntry::Unsent || entry.earlier.isValid()) cells.push_back(entry.cell);
    for (const DbCell& cell : cells)
        if (FindEntry(cell)->state == DbEntry::Unsent) SendAgain(cell);
    return cells;
}

void CDbListCtrl::ForgetDeleted(const std::set<int>& recordIds)
{
    std::erase_if(m_entries, [&](const DbEntry& entry) {
        return entry.state != DbEntry::Waiting && recordIds.contains(entry.cell.recordId);
    });
}

// ---- Events of the editor

bool CDbListCtrl::OnEditorEvent(QEvent& event)
{
    // Not when the focus goes to the editor's own list, calendar or menu, to another program, or to a dialog.
    if (event.type() == QEvent::FocusOut && !IsDialogOpen() && MovesInWindow(static_cast<QFocusEvent&>(event)))
        EndEdit();
    if (event.type() != QEvent::KeyPress) return false;
    const int key = static_cast<QKeyEvent&>(event).key();
    if (key == Qt::Key_Tab || key == Qt::Key_Backtab) return EditNext(key == Qt::Key_Tab), true;
    if (key != Qt::Key_Return && key != Qt::Key_Enter && key != Qt::Key_Escape) return false;
    EndEdit(key == Qt::Key_Escape ? EditEnd::Escape : EditEnd::Enter);
    return true;
}

bool CDbListCtrl::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == m_editor) return OnEditorEvent(*event);
    if (watched == header()->viewport()) return OnHeaderEvent(*event);
    return CListCtrlCy::eventFilter(watched, event);
}
