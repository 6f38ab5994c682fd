#include "count/resultlist.h"

#include "base/bytes.h"
#include "widgets/listctrlcy.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

static constexpr auto kWidthsSection = "Workspace"_L1;
static constexpr int kMinColumnWidth = 8;

// Texts are made only for the rows on the screen.
class CMFCListCtrlCountResult::Model : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    const CountTable& Table() const { return m_table; }
    void SetTable(CountTable table)
    {
        beginResetModel();
        m_table = std::move(table);
        m_titles = m_table.Titles();
        endResetModel();
    }

    int rowCount(const QModelIndex& = {}) const override { return m_table.RowCount(); }
    int columnCount(const QModelIndex& = {}) const override { return int(m_titles.size()); }
    QVariant data(const QModelIndex& index, int role) const override
    {
        return index.isValid() && role == Qt::DisplayRole ? m_table.Text(index.row(), index.column()) : QVariant();
    }
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override
    {
        if (orientation != Qt::Horizontal || column >= columnCount()) return {};
        if (role == Qt::DisplayRole) return QString(m_titles[column]).replace(" ("_L1, "\n("_L1); // columns are narrow
        if (role != Qt::ToolTipRole) return {};
        const QString unit = m_table.UnitOf(column);
        return unit.isEmpty() ? m_titles[column] : u"%1, %2"_s.arg(m_titles[column], unit);
    }

private:
    CountTable m_table;
    QStringList m_titles;
};

CMFCListCtrlCountResult::CMFCListCtrlCountResult(Profile& profile) : m_profile(profile), m_model(new Model(this))
{
    setModel(m_model);
    setFrameShape(QFrame::NoFrame);
    setSelectionBehavior(SelectRows);
    setAlternatingRowColors(true);
    setWordWrap(false);
    setTabKeyNavigation(false);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    QHeaderView* header = horizontalHeader();
    header->setHighlightSections(false);
    header->setMinimumSectionSize(kMinColumnWidth);
    header->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    header->setTextElideMode(Qt::ElideRight);
    header->setSortIndicatorShown(true);
    disconnect(header, &QHeaderView::sectionPressed, this, nullptr); // a click sorts, and selects nothing

    connect(header, &QHeaderView::sectionClicked, this, [this](int column) {
        emit SortWanted({column, column != m_sort.column || !m_sort.ascending});
    });
    connect(header, &QHeaderView::sectionResized, this, &CMFCListCtrlCountResult::SaveColumnWidths);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &CMFCListCtrlCountResult::SelectionChanged);
}

const CountTable& CMFCListCtrlCountResult::Table() const
{
    return m_model->Table();
}

void CMFCListCtrlCountResult::FillRows(CountTable table, CountSort sort)
{
    const QScopedValueRollback applying(m_applyingWidths, true);
    m_sort = sort;
    m_model->SetTable(std::move(table));
    horizontalHeader()->setSortIndicator(sort.column, sort.ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
    ApplyColumnWidths();
    emit SelectionChanged();
}

std::vector<int> CMFCListCtrlCountResult::GetSelectedIds() const
{
    std::vector<int> ids;
    for (const QItemSelectionRange& range : selectionModel()->selection())
        for (int row = range.top(), last = range.bottom(); row <= last; ++row)
            if (const int id = Table().IdAt(row); id >= 0) ids.push_back(id);
    return ids;
}

// Here Select All is for the rows, not for the image, and so is Copy when some are selected. Cut and Delete would take
// measurements that the user doesn't look at.
bool CMFCListCtrlCountResult::event(QEvent* event)
{
    const auto* key = event->type() == QEvent::ShortcutOverride ? static_cast<QKeyEvent*>(event) : nullptr;
    const auto matches = [key](auto... edits) { return (key->matches(edits) || ...); };
    using enum QKeySequence::StandardKey;
    const bool isForRows =
        key && (matches(SelectAll) || (selectionModel()->hasSelection() && matches(Copy, Cut, Delete)));
    if (!isForRows) return QTableView::event(event);
    event->accept();
    return true;
}

void CMFCListCtrlCountResult::keyPressEvent(QKeyEvent* event)
{
    if (!event->matches(QKeySequence::Copy)) return QTableView::keyPressEvent(event);
    if (selectionModel()->hasSelection()) QApplication::clipboard()->setText(SelectedRowsAsText(*this, true));
}

void CMFCListCtrlCountResult::resizeEvent(QResizeEvent* event)
{
    QTableView::resizeEvent(event);
    ApplyColumnWidths();
}

int CMFCListCtrlCountResult::ColumnRoom() const
{
    return width() - 16 - style()->pixelMetric(QStyle::PM_ScrollBarExtent);
}

QString CMFCListCtrlCountResult::WidthsName() const
{
    return u"CountResult%1"_s.arg(m_model->columnCount());
}

void CMFCListCtrlCountResult::ApplyColumnWidths()
{
    if (ColumnRoom() <= 0) return;
    const QScopedValueRollback applying(m_applyingWidths, true);
    const int columns = m_model->columnCount();
    const QByteArray stored = m_profile.GetProfileBinary(kWidthsSection, WidthsName());
    ByteReader reader(stored);
    for (int column = 0; column < columns; ++column) {
        const double fraction = size_t(stored.size()) == sizeof(double) * size_t(columns) ? reader.Read<double>() : 0;
        const bool isSound = fraction >= 0.001 && fraction < 100;
        const int usual = std::max(ColumnRoom() / columns, horizontalHeader()->sectionSizeHint(column));
        setColumnWidth(column, std::max(kMinColumnWidth, isSound ? qRound(ColumnRoom() * fraction) : usual));
    }
}

void CMFCListCtrlCountResult::SaveColumnWidths()
{
    if (m_applyingWidths || ColumnRoom() <= 0) return;
    ByteWriter writer;
    for (int column = 0; column < m_model->columnCount(); ++column)
        writer.Write(double(columnWidth(column)) / ColumnRoom());
    m_profile.WriteProfileBinary(kWidthsSection, WidthsName(), writer.Bytes());
}
