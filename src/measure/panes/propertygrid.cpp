#include "measure/panes/propertygrid.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFontDialog>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMetaProperty>
#include <QPainter>
#include <QSignalBlocker>
#include <QStyledItemDelegate>
#include <QTimer>

using namespace Qt::StringLiterals;
using enum PropertyEditor;

namespace {

constexpr int kValue = 1; // the column
constexpr int kSampleWidth = 80;

bool IsSample(PropertyEditor editor)
{
    return editor == LineStyle || editor == Arrow || editor == ArrowHead;
}

bool IsChosen(PropertyEditor editor)
{
    return editor == Choice || IsSample(editor);
}

void DrawLineStyleSample(QPainter& canvas, QLine line, const QColor& color, int style)
{
    constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine};
    if (size_t(style) >= std::size(kStyles)) return;
    canvas.setPen(QPen(color, 0, kStyles[style]));
    canvas.drawLine(line);
}

// arrow: as in ObjectLook.
void DrawArrowSample(QPainter& canvas, QLine line, const QColor& color, int arrow)
{
    const QPoint tip = line.p2(), across(0, 4), base = tip - QPoint(16, 0);
    const QPolygon head{base - across, tip, base + across};
    canvas.setPen(QPen(color, 0));
    canvas.setBrush(color);
    canvas.drawLine(line);
    if (arrow % 3 == 1) canvas.drawPolyline(head);
    if (arrow % 3 == 2) canvas.drawPolygon(head);
    if (arrow >= 3) canvas.drawLine(tip - across, tip + across);
}

// A line as it is drawn, in place of words.
QIcon SampleIcon(const QWidget& widget, PropertyEditor editor, int value)
{
    QIcon icon;
    const QSize size(kSampleWidth, widget.fontMetrics().height());
    const QLine line(0, size.height() / 2, size.width() - 4, size.height() / 2);
    const double ratio = widget.devicePixelRatioF();
    for (const auto& [mode, role] :
         {std::pair{QIcon::Normal, QPalette::Text}, {QIcon::Selected, QPalette::HighlightedText}}) {
        QPixmap pixmap(size * ratio);
        pixmap.setDevicePixelRatio(ratio);
        pixmap.fill(Qt::transparent);
        QPainter canvas(&pixmap);
        if (editor == LineStyle)
            DrawLineStyleSample(canvas, line, widget.palette().color(role), value);
        else
            DrawArrowSample(canvas, line, widget.palette().color(role), editor == ArrowHead ? value + 1 : value);
        icon.addPixmap(pixmap, mode);
    }
    return icon;
}

// The list in a row, for as long as it is open.
class RowList : public QComboBox {
public:
    using QComboBox::QComboBox;
    std::function<void()> onHidden;
    void showPopup() override
    {
        QComboBox::showPopup();
        view()->window()->installEventFilter(this);
    }
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() == QEvent::Hide) QTimer::singleShot(0, this, onHidden); // what was chosen comes first
        return QComboBox::eventFilter(watched, event);
    }
};

QString FontText(const QFont& font)
{
    return u"%1, %2"_s.arg(font.family()).arg(font.pointSize());
}

} // namespace

// ---- Rows

PropertyRow MakePropertyRow(const SheetProperty& property, const Appearance& current, const Appearance& defaults)
{
    PropertyRow row{property.GetPropertyItemName(), property.editor, property.Get(current), property.min, property.max};
    row.options = property.Options();
    if (property.editor == Color) row.automaticColor = property.Get(defaults).toUInt();
    return row;
}

PropertyRow MakeLabelRow(const std::vector<LabelEntry>& entries)
{
    PropertyRow row{glossan_string("ids_labeltype")};
    QStringList checked;
    for (const LabelEntry& entry : entries) {
        const auto same = std::ranges::find(row.children, entry.name, &PropertyRow::name);
        if (same != row.children.end()) {
            same->apply = [first = same->apply, set = entry.setChecked](const QVariant& value) {
                first(value);
                set(value.toBool());
            };
            continue;
        }
        if (entry.checked) checked << entry.name;
        row.children.push_back({.name = entry.name,
                                .editor = Boolean,
                                .value = entry.checked,
                                .apply = [set = entry.setChecked](const QVariant& value) { set(value.toBool()); },
                                .isLabelEntry = true});
    }
    row.value = checked.isEmpty() ? glossan_string("ids_none") : checked.join("; "_L1);
    return row;
}

// ---- The grid

class CPropertyGrid::Item : public QTreeWidgetItem {
public:
    void Set(PropertyRow next, bool isHeading, const QWidget& grid)
    {
        const bool isDrawn = next.value == m_row.value && next.editor == m_row.editor;
        m_row = std::move(next); // first: an open editor reads it at each change
        const PropertyRow& row = m_row;
        setText(0, row.name);
        setToolTip(kValue, row.toolTip);
        if (row.editor == Number || row.editor == TextLine || IsChosen(row.editor))
            setFlags(flags() | Qt::ItemIsEditable); // also by Tab in the row before
        const QVariant& value = row.value;
        switch (row.editor) {
        case Boolean:
            setCheckState(kValue, value.toBool() ? Qt::Checked : Qt::Unchecked);
            if (!row.isLabelEntry) setText(kValue, glossan_string(value.toBool() ? "ids_true" : "ids_false"));
            break;
        case Color:
            setText(kValue, QColor(value.toUInt()).name());
            break;
        case LineStyle:
        case Arrow:
        case ArrowHead:
            break;
        case Choice:
            setText(kValue, row.options.value(value.toInt()));
            break;
        case Font:
            setText(kValue, FontText(value.value<QFont>()));
            break;
        default:
            setText(kValue, value.toString().simplified());
        }
        setFirstColumnSpanned((row.editor == None || row.editor == Dialog) && !value.isValid());
        if (isFirstColumnSpanned() && isHeading) {
            QFont bold = grid.font();
            bold.setBold(true);
            setFont(0, bold);
        }
        if (!isDrawn) DrawInStyle(grid);
    }
    // What has colours of the visual style.
    void DrawInStyle(const QWidget& grid)
    {
        const int side = grid.fontMetrics().height() - 2;
        if (m_row.editor == Color)
            setData(kValue, Qt::DecorationRole, ColorSwatch(m_row.value.toUInt(), grid, {side, side}));
        if (IsSample(m_row.editor)) setIcon(kValue, SampleIcon(grid, m_row.editor, m_row.value.toInt()));
        if (m_row.editor == Dialog) setForeground(m_row.value.isValid() ? kValue : 0, grid.palette().link());
    }
    const PropertyRow& Row() const { return m_row; }
    void ApplyChangedProperty(const QVariant& value) const
    {
        const auto apply = m_row.apply; // the row may go by it
        Guarded([&] { apply(value); });
    }

private:
    PropertyRow m_row;
};

class CPropertyGrid::Delegate : public QStyledItemDelegate {
public:
    explicit Delegate(CPropertyGrid& grid) : QStyledItemDelegate(&grid), m_grid(grid) {}

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        const PropertyRow& row = RowAt(index);
        if (index.column() != kValue) return nullptr;
        if (row.editor == Number) {
            // A value that is outside the range already may stay.
            const int value = row.value.toInt();
            auto* edit =
                new CNumEdit(std::min(row.min, value), std::max(row.max, value), CNumEdit::Policy::Clamp, parent);
            connect(edit, &CNumEdit::Stepped, this,
                    [this, edit] { emit const_cast<Delegate*>(this)->commitData(edit); });
            connect(edit, &CNumEdit::TextEdited, &m_grid, &CPropertyGrid::Typing);
            return edit;
        }
        if (row.editor == TextLine) {
            auto* edit = new QLineEdit(parent);
            connect(edit, &QLineEdit::textEdited, &m_grid, &CPropertyGrid::Typing);
            return edit;
        }
        return IsChosen(row.editor) ? MakeCombo(parent, row) : nullptr;
    }

    // All of a boolean's value can be clicked, and Space works wherever in its row the cursor is.
    bool editorEvent(QEvent* event, QAbstractItemModel*, const QStyleOptionViewItem&, const QModelIndex& index) override
    {
        const bool isClick = event->type() == QEvent::MouseButtonRelease && index.column() == kValue &&
                             static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton;
        const bool isSpace =
            event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Space;
        if (RowAt(index).editor != Boolean || !(isClick || isSpace)) return false;
        QTreeWidgetItem* item = m_grid.itemFromIndex(index);
        item->setCheckState(kValue, item->checkState(kValue) == Qt::Checked ? Qt::Unchecked : Qt::Checked);
        return true;
    }

    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex&) const override
    {
        editor->setGeometry(option.rect);
    }

    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        const PropertyRow& row = RowAt(index);
        if (row.value == editor->property(kKnown)) return; // what is being typed stays
        const QSignalBlocker blocker(editor);
        if (auto* number = qobject_cast<CNumEdit*>(editor)) number->SetValue(row.value.toInt());
        if (auto* edit = qobject_cast<QLineEdit*>(editor)) edit->setText(row.value.toString());
        if (auto* combo = qobject_cast<QComboBox*>(editor)) combo->setCurrentIndex(row.value.toInt());
        editor->setProperty(kKnown, ValueOf(*editor));
    }

    // Also called when an editor closes: what the user has left as it was isn't changed.
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override
    {
        const QVariant value = ValueOf(*editor);
        if (value == editor->property(kKnown)) return;
        editor->setProperty(kKnown, value);
        ItemAt(index).ApplyChangedProperty(value);
    }

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QSize hint = QStyledItemDelegate::sizeHint(option, index);
        return {hint.width(), option.fontMetrics.height() * 3 / 2}; // room for the editors
    }

private:
    static constexpr const char* kKnown = "known"; // the value that was last read or written

    static QVariant ValueOf(const QWidget& editor)
    {
        if (const auto* number = qobject_cast<const CNumEdit*>(&editor)) return number->GetInt();
        const auto* combo = qobject_cast<const QComboBox*>(&editor);
        return combo ? combo->currentIndex() : editor.property(editor.metaObject()->userProperty().name());
    }

    const Item& ItemAt(const QModelIndex& index) const { return *static_cast<Item*>(m_grid.itemFromIndex(index)); }
    const PropertyRow& RowAt(const QModelIndex& index) const { return ItemAt(index).Row(); }

    QWidget* MakeCombo(QWidget* parent, const PropertyRow& row) const
    {
        auto* combo = new RowList(parent);
        if (IsSample(row.editor)) combo->setIconSize({kSampleWidth, parent->fontMetrics().height()});
        for (int value = row.min; value <= row.max; ++value)
            IsSample(row.editor) ? combo->addItem(SampleIcon(*combo, row.editor, value), QString())
                                 : combo->addItem(row.options.value(value));
        auto* self = const_cast<Delegate*>(this);
        connect(combo, &QComboBox::activated, this, [=] { emit self->commitData(combo); });
        combo->onHidden = [=] {
            if (combo->isVisible()) emit self->closeEditor(combo);
        };
        QTimer::singleShot(0, combo, &QComboBox::showPopup);
        return combo;
    }

    CPropertyGrid& m_grid;
};

CPropertyGrid::CPropertyGrid(QWidget* parent) : QTreeWidget(parent)
{
    setColumnCount(2);
    setHeaderHidden(true);
    setAlternatingRowColors(true);
    setUniformRowHeights(true);
    setIconSize({kSampleWidth, fontMetrics().height()});
    setIndentation(fontMetrics().height());
    setEditTriggers(NoEditTriggers); // see Edit
    setItemDelegate(new Delegate(*this));
    connect(this, &QTreeWidget::itemClicked, this, [this](QTreeWidgetItem* item, int column) {
        if (column == kValue || static_cast<Item*>(item)->Row().editor == Dialog) Edit(item);
    });
    connect(this, &QTreeWidget::itemActivated, this, [this](QTreeWidgetItem* item) {
        if (static_cast<Item*>(item)->Row().editor != None) Edit(item); // headings open by themselves
    });
    connect(this, &QTreeWidget::itemChanged, this, &CPropertyGrid::OnItemChanged);
    connect(this, &QTreeWidget::itemExpanded, this,
            [this](QTreeWidgetItem* item) { m_expanded[item->text(0)] = true; });
    connect(this, &QTreeWidget::itemCollapsed, this,
            [this](QTreeWidgetItem* item) { m_expanded[item->text(0)] = false; });
}

// Return is for the row; a dialog around the grid must not take it for its own.
void CPropertyGrid::keyPressEvent(QKeyEvent* event)
{
    QTreeWidget::keyPressEvent(event);
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && currentItem()) event->accept();
}

void CPropertyGrid::changeEvent(QEvent* event)
{
    QTreeWidget::changeEvent(event);
    if (event->type() != QEvent::PaletteChange) return;
    for (QTreeWidgetItemIterator item(this); *item; ++item)
        static_cast<Item*>(*item)->DrawInStyle(*this);
}

void CPropertyGrid::resizeEvent(QResizeEvent* event)
{
    QTreeWidget::resizeEvent(event);
    setColumnWidth(0, viewport()->width() * m_leftColumnPercent / 100);
}

void CPropertyGrid::SetRows(std::vector<PropertyRow> rows)
{
    const QSignalBlocker blocker(this);
    Fill(*invisibleRootItem(), rows);
}

void CPropertyGrid::EndEdit(bool apply)
{
    QWidget* editor = state() == EditingState ? indexWidget(currentIndex().siblingAtColumn(kValue)) : nullptr;
    if (!editor) return;
    if (apply) commitData(editor);
    closeEditor(editor, QAbstractItemDelegate::NoHint);
}

void CPropertyGrid::Fill(QTreeWidgetItem& parent, std::vector<PropertyRow>& rows)
{
    const auto isSame = [&](int i) {
        const PropertyRow& shown = static_cast<Item*>(parent.child(i))->Row();
        return shown.name == rows[size_t(i)].name && shown.editor == rows[size_t(i)].editor;
    };
    int same = 0;
    while (same < std::min(parent.childCount(), int(rows.size())) && isSame(same))
        ++same;
    while (parent.childCount() > same)
        delete parent.takeChild(parent.childCount() - 1);

    for (int i = 0; i < int(rows.size()); ++i) {
        const bool isNew = i >= same;
        if (isNew) parent.addChild(new Item);
        auto& item = static_cast<Item&>(*parent.child(i));
        PropertyRow& row = rows[size_t(i)];
        std::vector<PropertyRow> inner = std::move(row.children);
        const bool expanded = row.expanded;
        item.Set(std::move(row), expanded || !inner.empty(), *this);
        Fill(item, inner);
        if (isNew) item.setExpanded(m_expanded.value(item.text(0), expanded));
    }
}

void CPropertyGrid::Edit(QTreeWidgetItem* item)
{
    auto& edited = static_cast<Item&>(*item);
    const PropertyRow row = edited.Row(); // the item may go while a dialog is open
    switch (row.editor) {
    case None:
        item->setExpanded(!item->isExpanded());
        break;
    case Boolean: // the click did it already
        break;
    case Color:
        EditColor(edited);
        break;
    case Dialog:
        edited.ApplyChangedProperty({});
        break;
    case Font: {
        QFontDialog dialog(row.value.value<QFont>(), this);
        dialog.setOption(QFontDialog::ScalableFonts);
        for (QCheckBox* effect : dialog.findChildren<QCheckBox*>())
            effect->setEnabled(false); // texts are neither underlined nor struck out
        if (dialog.exec() == QDialog::Accepted) Guarded([&] { row.apply(dialog.selectedFont()); });
        break;
    }
    default:
        setCurrentItem(item, kValue);
        editItem(item, kValue);
    }
}

// The menu of a colour button that stands there for as long as it is open.
void CPropertyGrid::EditColor(Item& item)
{
    const PropertyRow row = item.Row(); // the item may go while the menu is open
    auto* button = new CColorButton(viewport());
    button->setGeometry(visualItemRect(&item).intersected({columnViewportPosition(kValue), 0, width(), height()}));
    button->SetAutomatic(QColor(row.automaticColor));
    button->SetColor(QColor(row.value.toUInt()));
    connect(button, &CColorButton::Changed, this,
            [=] { Guarded([&] { row.apply(button->Color().value_or(QColor(row.automaticColor)).rgb()); }); });
    button->show();
    button->showMenu();
    button->deleteLater();
}

void CPropertyGrid::OnItemChanged(QTreeWidgetItem* item)
{
    const auto& changed = static_cast<Item&>(*item);
    if (changed.Row().editor == Boolean) changed.ApplyChangedProperty(item->checkState(kValue) == Qt::Checked);
}
