/*
 * Shows rows whose names, check marks and colours can be changed in place, and reports each change
 * as a signal without storing it. SetRows keeps the rows in m_rows and copies their texts and
 * check marks into tree items; colours and full names are read from m_rows by the delegate. A
 * click, or the space key, leads to ShowColorPopup, and a finished name edit goes through the
 * delegate to CommitNameEdit. The owner is expected to answer a signal with new rows.
 */
#include "count/countlistctrl.h"

#include "count/category.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/settingcontrols.h"

#include <QHeaderView>
#include <QMenu>
#include <QPainter>
#include <QStyledItemDelegate>

namespace {

constexpr int kCheckColumn = 0, kNameColumn = 1;

} // namespace

// Paints the colour cells and edits names from the list's rows, not from the item's text.
class CCountListCtrl::Delegate : public QStyledItemDelegate {
public:
    explicit Delegate(CCountListCtrl& list) : QStyledItemDelegate(&list), m_list(list) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        // The margin left around the colour lets the selection show behind it.
        if (const ColorCell* cell = m_list.ColorAt(index))
            painter->fillRect(option.rect.adjusted(3, 2, -3, -2), cell->color);
    }
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        return {QStyledItemDelegate::sizeHint(option, index).width(), option.fontMetrics.height() + 6};
    }
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        // An item's editable flag holds for all its columns, so the other columns are refused
        // here.
        return index.column() == kNameColumn ? QStyledItemDelegate::createEditor(parent, option, index) : nullptr;
    }
    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        // The item shows shownName, which may differ; the user must edit the real name. The cast
        // holds because Qt's default editor for text is a QLineEdit.
        static_cast<QLineEdit*>(editor)->setText(m_list.m_rows[size_t(index.row())].name);
    }
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override
    {
        // The model is left as it is. The new name appears only when the owner sets the rows
        // again, so a refused name needs no undoing.
        m_list.CommitNameEdit(index.row(), static_cast<QLineEdit*>(editor)->text());
    }

private:
    CCountListCtrl& m_list;
};

CCountListCtrl::CCountListCtrl(std::initializer_list<const char*> titles) : CListCtrlCy(TextsOf(titles))
{
    setItemDelegate(new Delegate(*this));
    setSelectionMode(SingleSelection);
    setEditTriggers(SelectedClicked | DoubleClicked | EditKeyPressed);
    // Otherwise the last column would also take spare width, which is meant for the name column.
    header()->setStretchLastSection(false);
    header()->setSectionsMovable(false);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setSectionResizeMode(kNameColumn, QHeaderView::Stretch);
    for (int column = kNameColumn; column < columnCount(); ++column)
        headerItem()->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
    setMinimumWidth(fontMetrics().averageCharWidth() * 12 * columnCount());

    connect(this, &QAbstractItemView::clicked, this, &CCountListCtrl::ShowColorPopup);
    // Names aren't written to the items by editing and SetRows blocks this signal, so what arrives
    // here is a change of a check box.
    connect(this, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) {
        Guarded([&] { emit Checked(indexOfTopLevelItem(item), item->checkState(kCheckColumn) == Qt::Checked); });
    });
}

void CCountListCtrl::SetRows(std::vector<Row> rows)
{
    // Items are reused and only surplus ones deleted, so that the selection and the current cell
    // survive an update.
    while (topLevelItemCount() > int(rows.size()))
        delete topLevelItem(topLevelItemCount() - 1);
    m_rows = std::move(rows);
    // Filling the items would otherwise emit itemChanged, and each row would be reported as if the
    // user had checked it.
    const QSignalBlocker blocker(this);
    for (int index = 0; const Row& row : m_rows) {
        QTreeWidgetItem* item = index < topLevelItemCount() ? topLevelItem(index) : new QTreeWidgetItem(this);
        ++index;
        item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable |
                       (row.checked ? Qt::ItemIsUserCheckable | Qt::ItemIsEditable : Qt::NoItemFlags));
        // An empty variant removes the check box altogether, unlike Unchecked.
        item->setData(kCheckColumn, Qt::CheckStateRole,
                      row.checked ? QVariant(*row.checked ? Qt::Checked : Qt::Unchecked) : QVariant());
        item->setText(kNameColumn, row.shownName);
        for (const auto& [column, text] : row.texts)
            item->setText(column, text);
        for (int column = kNameColumn; column < columnCount(); ++column)
            item->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
    }
    // Colours aren't part of the items, so a change of colour alone would not cause a repaint.
    viewport()->update();
}

// Space does what a click does.
void CCountListCtrl::keyPressEvent(QKeyEvent* event)
{
    const QModelIndex cell = currentIndex();
    if (event->key() != Qt::Key_Space || cell.column() == kCheckColumn) return CListCtrlCy::keyPressEvent(event);
    // On a name without a colour cell, the call after this one does nothing.
    if (cell.column() == kNameColumn) edit(cell, AllEditTriggers, event);
    ShowColorPopup(cell);
}

void CCountListCtrl::CommitNameEdit(int row, const QString& name)
{
    // Trimming serves only the test: " a " is passed on with its spaces, while a blank name is
    // dropped and the old one stays.
    if (!name.trimmed().isEmpty()) Guarded([&] { emit Renamed(row, name); });
}

const CCountListCtrl::ColorCell* CCountListCtrl::ColorAt(const QModelIndex& index) const
{
    // An invalid index has row -1, which becomes a huge size_t and fails this test too.
    if (size_t(index.row()) >= m_rows.size()) return nullptr;
    const auto& colors = m_rows[size_t(index.row())].colors;
    return colors.contains(index.column()) ? &colors.at(index.column()) : nullptr;
}

void CCountListCtrl::ShowColorPopup(const QModelIndex& index)
{
    const ColorCell* cell = ColorAt(index);
    if (!cell) return;
    QMenu popup(this);
    popup.setAttribute(Qt::WA_NoMouseReplay); // a second click on the cell only closes it
    // The automatic colour is copied because the cell may be gone by the time a colour is chosen.
    FillColorMenu(popup, {cell->color, cell->automatic, CountColorPopupColors(), 5},
                  [this, index, automatic = cell->automatic](std::optional<QColor> color) {
                      // The menu runs its own event loop, in which the rows may have been
                      // replaced.
                      if (!ColorAt(index)) return;
                      // No colour means the automatic one, so the receiver always gets a definite
                      // value.
                      Guarded([&] { emit ColorChosen(index.row(), index.column(), color.value_or(automatic).rgb()); });
                  });
    popup.exec(viewport()->mapToGlobal(visualRect(index).bottomLeft()));
}
