#include "measure/panes/measurelistmodel.h"

#include <QFont>
#include <QScopedValueRollback>

MeasureListModel::MeasureListModel(Measuring& measuring, QObject* parent)
    : QAbstractTableModel(parent), m_measuring(measuring)
{
    connect(&measuring.Definitions(), &CustomDefinitions::Changed, this, &MeasureListModel::RebuildRows);
    connect(&measuring.GetCustomValues(), &CustomValues::Deferred, this, &MeasureListModel::RedrawAllRows);
}

void MeasureListModel::SetDoc(CMeasureDoc* doc)
{
    if (m_doc) disconnect(m_doc, nullptr, this, nullptr);
    m_doc = doc;
    if (doc) {
        connect(doc, &CMeasureDoc::Changed, this, &MeasureListModel::OnDocChanged);
        connect(doc, &QObject::destroyed, this, &MeasureListModel::RebuildRows);
    }
    RebuildRows();
}

void MeasureListModel::RebuildRows()
{
    beginResetModel();
    const CLayer* layer = m_doc ? m_doc->CurrentLayer() : nullptr;
    m_rows = layer ? std::make_unique<ResultRowSet>(*m_doc, *layer, m_measuring.Definitions().Get(),
                                                    m_measuring.GetCustomValues())
                   : nullptr;
    m_columns = VisibleColumns(m_measuring.Definitions().Get().layout);
    m_count = m_rows ? m_rows->Count() : 0;
    endResetModel();
}

void MeasureListModel::RedrawAllRows()
{
    if (m_count > 0) emit dataChanged(index(0, 0), index(m_count - 1, columnCount() - 1));
}

void MeasureListModel::OnDocChanged(const MeasureChange& change)
{
    if (change.kind == MeasureChangeKind::Selection) return;
    const CLayer* layer = m_rows ? &m_rows->Layer() : nullptr;
    if (change.kind == MeasureChangeKind::Loaded || layer != m_doc->CurrentLayer()) return RebuildRows();
    if (!m_rows) return;
    m_rows->OnDocChanged(change);
    {
        const QScopedValueRollback changing(m_isChanging, true);
        AddMissingRows();
    }
    RedrawAllRows();
    if (change.kind == MeasureChangeKind::Scale) emit headerDataChanged(Qt::Horizontal, 0, columnCount() - 1);
}

void MeasureListModel::AddMissingRows()
{
    const int count = m_rows->Count();
    if (count > m_count) {
        beginInsertRows({}, m_count, count - 1);
        m_count = count;
        endInsertRows();
    } else if (count < m_count) {
        beginRemoveRows({}, count, m_count - 1);
        m_count = count;
        endRemoveRows();
    }
}

int MeasureListModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_columns.size());
}

QVariant MeasureListModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid()) return {};
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignVCenter | (index.column() == 0 ? Qt::AlignLeft : Qt::AlignHCenter));
    const bool isSummary = index.row() >= m_rows->GetListRowCount();
    if (role == Qt::FontRole && isSummary) {
        QFont font;
        font.setItalic(true);
        return font;
    }
    const CustomValues::Deferring deferring(m_measuring.GetCustomValues());
    return role == Qt::DisplayRole ? m_rows->Text(index.row(), index.column()) : QVariant();
}

QVariant MeasureListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? Title(section) : QVariant();
}

QString MeasureListModel::Title(int column) const
{
    const QString caption = m_measuring.Definitions().Get().Caption(m_columns[size_t(column)].column);
    const QString unit = m_rows ? m_rows->Unit(column).trimmed() : QString();
    return unit.isEmpty() ? caption : QStringLiteral("%1 (%2)").arg(caption, unit);
}
